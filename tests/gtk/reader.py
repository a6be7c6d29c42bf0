"""Finds the accessible objects of a program, as a screen reader does."""
import sys
import time

import pyatspi


def wait_for(what, find):
    end = time.monotonic() + 120
    while time.monotonic() < end:
        try:
            if found := find():
                return found
        except Exception:  # the object is being created or destroyed
            pass
        time.sleep(0.05)
    sys.exit(f"Waited in vain for {what}.")


def find_report():
    for application in pyatspi.Registry.getDesktop(0):
        if application:
            return pyatspi.findDescendant(application, lambda each: each.getRole() == pyatspi.ROLE_DOCUMENT_FRAME)


def children(report):
    report.clearCache()
    return [report.getChildAtIndex(i) for i in range(report.childCount)]
