# The loopback server. Connection threads check the token and wait; every route runs on Blender's main thread.

import _thread
import ctypes
import hmac
import http.server
import json
import os
import queue
import signal
import socketserver
import threading
import time

# How long a job that cannot be interrupted may hold up later requests after its time-out.
_STUCK_SECONDS = 120
_STOP = None

_jobs = queue.Queue()
_running_job = None
_stopped_callers = set()
_last_request = time.monotonic()


class _Job:
    def __init__(self, work, caller, timeout):
        self.work = work
        self.caller = caller
        self.timeout = timeout
        self.done = threading.Event()
        self.value = None
        self.deadline = math.inf
        self.is_interrupted = False

    def run(self):
        self.deadline = time.monotonic() + self.timeout
        try:
            stopped = self.caller in _stopped_callers
            self.value = _refuse("The run was stopped before this began.") if stopped else self.work()
        except Exception as error:
            self.value = _refuse(f"{type(error).__name__}: {error}")
        self.done.set()

    def interrupt(self):
        self.is_interrupted = True
        _thread.interrupt_main()


def _handle(path, request):
    routes = {
        "/health": lambda _: {"ok": True, "adapter": ADAPTER_VERSION, "blender": bpy.app.version_string},
        "/run": _capture,
        "/export": _for_own_model(_export),
        "/screenshot": _for_own_model(_screenshot),
        "/image": _for_own_model(_export_image),
    }
    return routes[path](request) if path in routes else _refuse("Unknown route " + path)


def _on_main(work, caller, timeout):
    job = _Job(work, caller, timeout)
    _jobs.put(job)
    if job.done.wait(timeout):
        return job.value
    return _refuse("Timed out after %ss. The job may still be running; check with a short call." % timeout)


def _interrupt(caller):
    """Returns once no code of a stopped run is left. The application kills a Blender in which that takes too long."""
    _stopped_callers.add(caller)
    job = _running_job
    while job and job.caller == caller and not job.done.wait(0.2):
        job.interrupt()


class _Handler(http.server.BaseHTTPRequestHandler):
    disable_nagle_algorithm = True

    def log_message(self, *_):
        pass

    def reply(self, status, answer):
        try:
            body = json.dumps(answer, separators=(",", ":"), allow_nan=False).encode()
        except ValueError:
            # NaN is not JSON, and the application takes an unreadable answer for a dead adapter.
            return self.reply(status, _refuse("The scene holds a number that is not finite (NaN or infinity)."))
        self.send_response(status)
        self.send_header("Content-Type", "application/json")
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def serve(self):
        global _last_request
        if not hmac.compare_digest(self.headers.get("X-Orvane-Token", "").encode(), TOKEN.encode()):
            return self.reply(401, _refuse("unauthorized"))
        _last_request = time.monotonic()
        try:
            body = self.rfile.read(int(self.headers.get("Content-Length") or 0))
            request = json.loads(body) if body and self.command == "POST" else {}
            timeout = _clamp(float(request.get("timeout") or 120), 1, 600)
        except (AttributeError, TypeError, ValueError):
            return self.reply(400, _refuse("bad json"))
        if self.path == "/shutdown":
            self.reply(200, {"ok": True})
            _jobs.put(_STOP)
        elif self.path == "/interrupt":
            _interrupt(request.get("caller"))
            self.reply(200, {"ok": True})
        else:
            self.reply(200, _on_main(lambda: _handle(self.path, request), request.get("caller"), timeout))

    do_GET = do_POST = serve


# Not http.server's own class: that looks up the host name first, which can take many seconds.
class _Server(socketserver.ThreadingTCPServer):
    daemon_threads = True
    request_queue_size = 64

    def handle_error(self, *_):
        # Standard error may be the output of agent code at this moment.
        traceback.print_exc(file=sys.__stderr__)


def _parent_probe():
    """A function that tells whether the application still runs."""
    if not PARENT_PID:
        return lambda: True
    if sys.platform == "win32":
        # Signal 0 is Ctrl+C there.
        synchronize, wait_object_0 = 0x00100000, 0
        kernel = ctypes.WinDLL("kernel32")
        kernel.OpenProcess.restype = ctypes.c_void_p
        wait = kernel.WaitForSingleObject
        wait.argtypes = (ctypes.c_void_p, ctypes.c_ulong)
        handle = kernel.OpenProcess(synchronize, False, PARENT_PID)
        return lambda: not handle or wait(handle, 0) != wait_object_0

    def is_alive():
        try:
            os.kill(PARENT_PID, 0)
        except OSError as error:
            return not isinstance(error, ProcessLookupError)
        return True

    return is_alive


_parent_alive = _parent_probe()


def _watch():
    """Runs on a thread of its own, because agent code may never hand the main thread back."""
    while _parent_alive():
        job = _running_job
        overdue = time.monotonic() - job.deadline if job and not _jobs.empty() else 0
        if overdue > _STUCK_SECONDS:
            # The application launches a new Blender and sends the waiting requests again.
            os._exit(1)
        if overdue > OVERDUE_SECONDS:
            job.interrupt()
        time.sleep(0.5)
    _jobs.put(_STOP)
    time.sleep(2)
    os._exit(1)


def _write_state(port):
    state = {"port": port, "pid": os.getpid(), "adapter": ADAPTER_VERSION, "blender": bpy.app.version_string}
    with open(STATE_FILE + ".tmp", "w") as file:
        json.dump(state, file)
    os.replace(STATE_FILE + ".tmp", STATE_FILE)


def _run_jobs():
    global _running_job
    while True:
        try:
            job = _jobs.get(timeout=1)
        except queue.Empty:
            if 0 < IDLE_SECONDS < time.monotonic() - _last_request:
                return
            continue
        if job is _STOP:
            return
        _running_job = job
        job.run()
        _running_job = None


def main():
    bpy.ops.wm.read_factory_settings(use_empty=True)
    bpy.app.handlers.load_post.append(_follow_temporary_folder)
    signal.signal(signal.SIGINT, _interrupt_agent_code)
    if hasattr(signal, "SIGPIPE"):
        # Unlike plain Python, Blender would die of answering a request that the application has given up on.
        signal.signal(signal.SIGPIPE, signal.SIG_IGN)
    server = _Server(("127.0.0.1", 0), _Handler)
    threading.Thread(target=server.serve_forever, daemon=True).start()
    threading.Thread(target=_watch, daemon=True).start()
    _write_state(server.server_address[1])
    _run_jobs()
    server.shutdown()
