"""Sends rows to the client library of an application server."""
import ctypes
import datetime
import decimal
import os
import sys
import tempfile
import unittest

FOLDER = tempfile.TemporaryDirectory()
LOG, SETTINGS = (os.path.join(FOLDER.name, name) for name in ("log", "settings.ini"))
with open(SETTINGS, "w") as file:  # the library reads this file when it needs the first setting
    file.write("[server]\ndispatch={0}\nconversion={0}\n".format(os.environ["DISPATCH_LIBRARY"]))
os.environ.update(ROWVANE_SETTINGS=SETTINGS, DISPATCH_LOG=LOG)
sys.path.insert(0, os.path.join(os.path.dirname(__file__), "../../../examples"))
import rowvane  # noqa: E402


class Dispatch(unittest.TestCase):
    def test_sends_rows_in_the_form_of_the_server(self):
        report = rowvane.report_of(
            [("Zürich", 1.5, decimal.Decimal("12.34"), datetime.datetime(1900, 1, 1, 0, 0, 1), datetime.date(2026, 3, 9)),
             ("", None, None, datetime.datetime(1899, 12, 31), None)], ["city", "amount", "price", "moment", "day"])
        send = rowvane._library.rvResultSetSend
        self.assertEqual(send(ctypes.c_void_p(report._control), 0), 0)
        with open(LOG, encoding="cp1252") as log:
            self.assertEqual(log.read().splitlines(), [
                "1 city type 0 length 6 scale 0", "2 amount type 10 length 8 scale 0",
                "3 price type 17 length 35 scale 2", "4 moment type 12 length 8 scale 0",
                "5 day type 0 length 26 scale 0",
                "'Zürich' 1.5 12.34 0:300 '2026-03-09' ", "null null null -1:0 null ", "2 rows"])
        self.assertEqual(send(ctypes.c_void_p(report._control), 3), -5)
        del os.environ["DISPATCH_LOG"]
        self.assertEqual(send(ctypes.c_void_p(report._control), 0), -10)


if __name__ == "__main__":
    unittest.main()
