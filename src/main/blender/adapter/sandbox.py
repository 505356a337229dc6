# Keeps agent code from doing harm by mistake. It is no security boundary: audit hooks do not see what bpy itself reads
# and writes. The user's approval of the code is the protection.

import ctypes  # Loading it opens a library, which the hook refuses; numpy and the parent watch need it.
import os
import sys

_ALWAYS_REFUSED = {
    "subprocess.Popen", "os.system", "os.exec", "os.posix_spawn", "os.spawn", "os.fork", "os.forkpty",
    "os.startfile", "os.startfile/2", "_winapi.CreateProcess", "ctypes.dlopen",
    "socket.connect", "socket.bind", "socket.getaddrinfo", "socket.gethostbyname", "socket.sendto", "socket.sendmsg",
}

# For each event that changes files: which argument is a path, and which holds the folder descriptor it is relative to.
_FILE_CHANGES = {
    "os.remove": {0: 1},
    "os.rmdir": {0: 1},
    "os.mkdir": {0: 2},
    "os.chmod": {0: 2},
    "os.truncate": {0: None},
    "os.rename": {0: 2, 1: 3},
    "os.link": {0: 2, 1: 3},
    "os.symlink": {0: None, 1: 2},
    "shutil.rmtree": {0: 1},
    **dict.fromkeys(
        ("shutil.copyfile", "shutil.copymode", "shutil.copystat", "shutil.copytree", "shutil.move"), {0: None, 1: None}
    ),
}

_WRITE_FLAGS = os.O_WRONLY | os.O_RDWR | os.O_CREAT | os.O_TRUNC | os.O_APPEND

# The installed Blender lies in the work folder, and starts without the hook.
_READ_ONLY = [os.path.join(WORKDIR, name) for name in ("install", "download")]

_in_agent_code = False


def _lies_in(path, folder):
    return path == folder or path.startswith(folder.rstrip(os.sep) + os.sep)


def _descriptor_path(descriptor):
    if sys.platform == "darwin":
        import fcntl

        return os.fsdecode(fcntl.fcntl(descriptor, fcntl.F_GETPATH, bytes(1024)).rstrip(b"\0"))
    return os.readlink(f"/proc/self/fd/{descriptor}")


def _real_path(path, folder_descriptor=None):
    """None for a file descriptor and for a path that cannot be resolved."""
    try:
        path = os.fsdecode(path)
        if folder_descriptor is not None and folder_descriptor >= 0:
            path = os.path.join(_descriptor_path(folder_descriptor), path)
        return os.path.realpath(path)
    except (OSError, TypeError, ValueError):
        return None


def _may_write(path):
    # The disks of macOS and Windows ignore case.
    if any(_lies_in(path.lower(), folder.lower()) for folder in _READ_ONLY):
        return False
    # Every factory reset gives Blender a new temporary folder.
    temporary = os.path.realpath(bpy.app.tempdir or WORKDIR)
    return any(_lies_in(path, folder) for folder in (WORKDIR, OUTDIR, temporary))


def _may_read(path):
    if not _lies_in(path, HOME) or _lies_in(path, WORKDIR) or _lies_in(path, OUTDIR):
        return True
    first = path[len(HOME):].lstrip(os.sep).split(os.sep)[0]
    return not first.startswith(".") and first != "Library"


def _block(reason):
    raise PermissionError("Blocked in Orvane's Blender sandbox: " + reason)


def _audit_open(target, mode, flags):
    path = _real_path(target)
    if path is None:
        return
    is_write = any(letter in mode for letter in "wax+") if mode else flags & _WRITE_FLAGS
    if is_write and not _may_write(path):
        _block(f"writing outside {OUTDIR} (save exports and .blend files there).")
    if not is_write and not _may_read(path):
        _block("reading a hidden or system folder in your home directory.")


def _audit(event, args):
    if not _in_agent_code:
        return
    if event in _ALWAYS_REFUSED:
        _block(f"{event} (no launching programs or network access).")
    elif event == "open":
        _audit_open(*args)
    elif event in _FILE_CHANGES:
        for index, folder_index in _FILE_CHANGES[event].items():
            path = _real_path(args[index], None if folder_index is None else args[folder_index])
            if path is not None and not _may_write(path):
                _block(f"changing files outside {OUTDIR}.")


sys.addaudithook(_audit)
