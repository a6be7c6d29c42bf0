"""Runs controls for browser tests. Each line of the input is a call as a JSON list. Its result is written as a line."""
import ctypes
import json
import os
import sys
from ctypes import c_void_p

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../../examples"))
import rowvane
from rowvane import _call, _library, _text, _wide

for name in ("rvDescribe", "rvModify"):
    getattr(_library, name).restype = c_void_p
controls = {}


def control(name):
    return c_void_p(controls[name]._control)


def make(name, definition, database, folder):
    """Creates a control and retrieves its rows. Replaces an existing control with this name. `folder` contains nested
    reports."""
    controls[name] = rowvane.Report(definition, database=database, folder=folder)
    rowvane.retrieve(controls[name])


def modify(name, statements):
    return _text(_library.rvModify(control(name), _wide(statements)))


def page(name, kind="html"):
    return _text(_library.rvDescribe(control(name), _wide("rowvane.data." + kind)))


def post(name, action, context):
    return _library.rvSetHTMLAction(control(name), _wide(action), _wide(context))


def message(name):
    return _text(_call("rvGetMessageText", controls[name]._control))


def share(primary, secondary):
    return _library.rvShareData(control(primary), control(secondary))


for line in sys.stdin:
    function, *arguments = json.loads(line)
    print(json.dumps(globals()[function](*arguments)), flush=True)
