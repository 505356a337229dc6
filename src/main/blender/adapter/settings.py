# Orvane's adapter, which runs inside Blender. The files of this folder are joined into one script in the order that
# sources.ts gives, so they share one set of global names.

import math
import os
import sys
import warnings

import bmesh
import bpy
from mathutils import Matrix, Vector

try:
    import numpy as np
except ImportError:
    np = None

# A cache file inside the application's folder would break its signature on macOS.
sys.dont_write_bytecode = True
# Blender 5 warns whenever a material's node switch is set, which nearly all agent code does.
warnings.filterwarnings("ignore", message=".*use_nodes.*")

ADAPTER_VERSION = 2
# Removed from the environment, so that agent code does not print it by accident.
TOKEN = os.environ.pop("ORVANE_BLENDER_TOKEN")
STATE_FILE = os.environ["ORVANE_BLENDER_STATE"]
IDLE_SECONDS = int(os.environ.get("ORVANE_BLENDER_IDLE_SECONDS", "1800"))
OVERDUE_SECONDS = float(os.environ.get("ORVANE_BLENDER_OVERDUE_SECONDS", "10"))
PARENT_PID = int(os.environ.get("ORVANE_PARENT_PID") or 0)
WORKDIR = os.path.realpath(os.environ.get("ORVANE_BLENDER_WORKDIR") or os.path.dirname(STATE_FILE))
OUTDIR = os.path.realpath(os.environ.get("ORVANE_BLENDER_OUTPUT") or WORKDIR)
HOME = os.path.realpath(os.path.expanduser("~"))

# The global names of agent code. They last as long as the process.
NAMESPACE = {"__name__": "orvane_session", "bpy": bpy, "bmesh": bmesh, "math": math, "Vector": Vector, "Matrix": Matrix}
if np is not None:
    NAMESPACE["np"] = np


def _helper(function):
    """Offers a function to agent code. Its name, parameters and defaults are taught to the model: keep them."""
    NAMESPACE[function.__name__] = function
    return function


def _clamp(value, least, most):
    return max(least, min(most, value))


def _refuse(error):
    return {"ok": False, "error": error}
