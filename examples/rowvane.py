"""Reports for scripts, with nothing but Python itself.

    import rowvane
    report = rowvane.Report(open("orders.rv").read(), database="sales.db")
    rowvane.retrieve(report, "North")

    report.data[2, 3]               # an item, from 1; report.data[2] is the whole row
    report.data.filter[1]           # of the rows that the filter hides
    report.region.original()        # a column as it was retrieved; what has no brackets is read by calling it
    report.region.visible = "0"     # a property
    report.data[6, 3] = 9           # adds the rows that aren't there yet

    rowvane.rows(report)                                       # all rows as tuples
    rowvane.report_of([(1, "Oslo")], ["id", "city"])           # and the other way round

Failures raise a rowvane.Error with a number. The library is found like any other, or named by ROWVANE_LIBRARY.
"""
import ctypes
import datetime
import decimal
import os
from ctypes import POINTER, Structure, byref, c_char_p, c_double, c_int16, c_int32, c_size_t, c_uint8, c_uint16, c_uint32, c_void_p

PRIMARY, DELETED, FILTERED = range(3)
(TEXT, NUMBER, DATETIME, DATE, TIME, BLOB, DECIMAL, REAL, LONG, ULONG, BOOLEAN) = (1, 2, 3, 4, 5, 7, 10, 11, 12, 13, 14)
LIST, STRUCTURE, OBJECT = 0x2000, 0x4000, 0x4098


class Moment(Structure):
    _fields_ = [("microsecond", c_uint32), ("year", c_int16), ("month", c_uint8), ("day", c_uint8),
                ("hour", c_uint8), ("minute", c_uint8), ("second", c_uint8), ("reserved", c_uint8)]


class Value(Structure):
    pass


Value._fields_ = [("type", c_int32), ("count", c_int32), ("number", c_double), ("decimal", c_uint8 * 16),
                  ("moment", Moment), ("text", c_void_p), ("items", POINTER(Value)), ("object", c_void_p),
                  ("memory", c_void_p)]


class Login(Structure):
    _fields_ = [(name, c_char_p) for name in
                ("vendor", "logid", "logpass", "server", "database", "userid", "databasepass", "parm")]


class Error(Exception):
    """A call failed: `number` tells why, as the headers of the library have it."""

    def __init__(self, number, text):
        super().__init__("%s (%d)" % (text, number))
        self.number = number


_library = ctypes.CDLL(os.environ.get("ROWVANE_LIBRARY", "librowvane.so.0"))
for _name in ("rvCompile", "rvTransactionConnect", "rvCreateObjectStorage", "rvGetMessageText"):
    getattr(_library, _name).restype = c_void_p


def _call(name, *arguments):
    """Pointers travel as whole numbers, which are wider than ctypes takes them for."""
    return getattr(_library, name)(*(c_void_p(each) if type(each) is int else each for each in arguments))


def _wide(text):
    return None if text is None else text.encode("utf-16-le") + b"\0\0"


def _text(address):
    if not address:
        return None
    units = ctypes.cast(address, POINTER(c_uint16))
    length = 0
    while units[length]:
        length += 1
    return ctypes.string_at(address, 2 * length).decode("utf-16-le", "replace")


# --- Values

def _moment(value):
    moment = Moment(0, -32767, 0, 0, 255, 0, 0, 0)
    if isinstance(value, datetime.date):  # a datetime, too
        moment.year, moment.month, moment.day = value.year - 1900, value.month - 1, value.day
    if isinstance(value, (datetime.datetime, datetime.time)):
        moment.hour, moment.minute, moment.second = value.hour, value.minute, value.second
        moment.microsecond = value.microsecond
    return moment


def _from_moment(moment):
    date = None if moment.year == -32767 else datetime.date(moment.year + 1900, moment.month + 1, moment.day)
    if moment.hour == 255:
        return date
    time = datetime.time(moment.hour, moment.minute, moment.second, moment.microsecond)
    return datetime.datetime.combine(date, time) if date else time


def _from_decimal(number):
    text = ctypes.create_string_buffer(80)
    _library.rvDecimalToText(byref(number), text, 40)
    return decimal.Decimal(_text(ctypes.addressof(text)))


def _value(given, kept):
    """What the library gets. `kept` holds what lies behind its pointers."""
    value = Value()
    if given is None:
        pass
    elif isinstance(given, bool):
        value.type, value.number = BOOLEAN, given
    elif isinstance(given, int):
        value.type, value.number = LONG if abs(given) < 2 ** 31 else NUMBER, given
    elif isinstance(given, float):
        value.type, value.number = NUMBER, given
    elif isinstance(given, decimal.Decimal):
        value.type = DECIMAL
        _library.rvDecimalFromText(_wide(format(given, "f")), byref(value.decimal))
    elif isinstance(given, str):
        kept.append(ctypes.create_string_buffer(_wide(given)))
        value.type, value.text = TEXT, ctypes.addressof(kept[-1])
    elif isinstance(given, (datetime.date, datetime.time)):
        value.type = DATETIME if isinstance(given, datetime.datetime) else \
            DATE if isinstance(given, datetime.date) else TIME
        value.moment = _moment(given)
    else:  # a dictionary is a structure: one value for each of its fields
        parts = list(given.values() if isinstance(given, dict) else given)
        items = (Value * len(parts))(*(_value(part, kept) for part in parts))
        kept.append(items)
        value.type, value.count = STRUCTURE if isinstance(given, dict) else LIST, len(parts)
        value.items = ctypes.cast(items, POINTER(Value))
    return value


def _result(value):
    if value.type == LIST:
        return [_result(value.items[i]) for i in range(value.count)]
    if value.type == TEXT:
        return _text(value.text)
    if value.type == DECIMAL:
        return _from_decimal(value.decimal)
    if value.type in (DATETIME, DATE, TIME):
        return _from_moment(value.moment)
    if value.type in (LONG, ULONG):
        return int(value.number)
    return bool(value.number) if value.type == BOOLEAN else value.number if value.type else None


# --- Chains

class _Part:
    """A part of a report as far as a chain has come; the next link goes on from it."""

    def __init__(self, address):
        object.__setattr__(self, "_address", address)

    def __del__(self):
        _call("rvDestroyObjectStorage", self._address)

    def __getattr__(self, name):
        if name.startswith("__"):
            raise AttributeError(name)
        return _Link(self, name)

    def __setattr__(self, name, given):
        _write(self, name, (), given)


class _Link:
    """A name behind a part: whether the chain ends here tells what follows."""

    def __init__(self, part, name):
        object.__setattr__(self, "_part", part)
        object.__setattr__(self, "_name", name)

    def __call__(self):
        return _read(self._part, self._name, (), True)

    def __getitem__(self, indexes):
        return _read(self._part, self._name, indexes if isinstance(indexes, tuple) else (indexes,), True)

    def __setitem__(self, indexes, given):
        _write(self._part, self._name, indexes if isinstance(indexes, tuple) else (indexes,), given)

    def __getattr__(self, name):
        return getattr(_read(self._part, self._name, (), False), name)

    def __setattr__(self, name, given):
        setattr(_read(self._part, self._name, (), False), name, given)


_REASONS = {20506: "no number", 20536: "no column or object has this name", 20537: "the value doesn't fit",
            20538: "too many or too few numbers in brackets", 20559: "no such column", 20560: "no such row"}


def _check(number, name):
    if number:
        raise Error(number, name + ": " + _REASONS.get(number, "refused"))


def _read(part, name, indexes, is_last):
    value = Value()
    _check(_library.rvGetPropertyItem(c_void_p(part._address), _wide(name), (c_uint32 * len(indexes))(*indexes),
                                      len(indexes), is_last, byref(value)), name)
    if value.type == OBJECT:
        return _Part(value.object)
    try:
        return _result(value)
    finally:
        _library.rvFreeValue(byref(value))


def _write(part, name, indexes, given):
    kept = []
    value = _value(given, kept)
    _check(_library.rvSetPropertyItem(c_void_p(part._address), _wide(name), (c_uint32 * len(indexes))(*indexes),
                                      len(indexes), byref(value)), name)


def call(document, name, *arguments):
    """Calls a function of the document in an object: call(report.chart, "redraw")"""
    value, kept = Value(), []
    given = (Value * len(arguments))(*(_value(argument, kept) for argument in arguments))
    part = _read(document._part, document._name, (), False)
    _check(_library.rvInvokeMethod(c_void_p(part._address), _wide(name), given, len(arguments), byref(value)), name)
    try:
        return _result(value)
    finally:
        _library.rvFreeValue(byref(value))


class Report(_Part):
    """A control. It has no names of its own, so that all are free for the report's columns and objects.

    The database is a file, or the texts of a Login: {"vendor": "PostgreSQL", "server": "localhost"}
    """

    def __init__(self, definition=None, database=None, _control=None):
        error = ctypes.create_string_buffer(512)
        control = _control or _call("rvCompile", _wide(definition), error, None, None)
        if not control:
            raise Error(-1, _text(ctypes.addressof(error)))
        object.__setattr__(self, "_control", control)
        object.__setattr__(self, "_address", _call("rvCreateObjectStorage", control))
        if database:
            texts = database if isinstance(database, dict) else {"database": database}
            login = Login(**{name: _wide(text) for name, text in texts.items()})
            connection = _call("rvTransactionConnect", byref(login), error)
            if not connection:
                raise Error(-1, _text(ctypes.addressof(error)))
            object.__setattr__(self, "_connection", connection)
            _call("rvSetTrans", control, connection)

    def __del__(self):
        if "_address" in self.__dict__:
            _Part.__del__(self)
        if "_control" in self.__dict__:
            _call("rvFree", self._control)
        if "_connection" in self.__dict__:
            _call("rvTransactionFree", self._connection)


def _checked(report, answer):
    if answer < 0:
        raise Error(answer, _text(_call("rvGetMessageText", report._control)) or "refused")
    return answer


def retrieve(report, *arguments):
    """Fills the report from its database. Arguments are given as people type them. How many rows came"""
    texts = (c_char_p * len(arguments))(*(_wide(str(argument)) for argument in arguments))
    return _checked(report, _library.rvRetrieveWithTexts(c_void_p(report._control), texts, len(arguments), 0))


def save(report, file, code=3, encoding=4):
    """Saves the rows: by default comma-separated, in UTF-8. The numbers are those of rowvane/codes.h."""
    return _checked(report, _library.rvSaveAs(c_void_p(report._control), code, _wide(file), encoding))


def update(report):
    """Writes what was changed to the database, for good."""
    _checked(report, _library.rvUpdate(c_void_p(report._control), 0, 0))
    error = ctypes.create_string_buffer(512)
    if _call("rvTransactionCommit", report._connection, error):
        _call("rvTransactionRollback", report._connection, None)  # or nobody else gets at the database
        raise Error(-1, _text(ctypes.addressof(error)))


# --- Result sets: rows as a struct of functions

class ResultSet(Structure):
    pass


_item = [POINTER(ResultSet), c_int32, c_int32]
_functions = {
    "GetRowCount": ctypes.CFUNCTYPE(c_int32, POINTER(ResultSet), POINTER(c_int32)),
    "GetColumnCount": ctypes.CFUNCTYPE(c_int32, POINTER(ResultSet), POINTER(c_int32)),
    "GetColumnMetadata": ctypes.CFUNCTYPE(c_int32, POINTER(ResultSet), c_int32, POINTER(c_void_p), POINTER(c_int32),
                                          POINTER(c_int32)),
    "GetString": ctypes.CFUNCTYPE(c_int32, *_item, POINTER(c_void_p)),
    "GetDateTime": ctypes.CFUNCTYPE(c_int32, *_item, POINTER(Moment), POINTER(c_int32)),
    "GetDate": ctypes.CFUNCTYPE(c_int32, *_item, POINTER(Moment), POINTER(c_int32)),
    "GetTime": ctypes.CFUNCTYPE(c_int32, *_item, POINTER(Moment), POINTER(c_int32)),
    "GetDouble": ctypes.CFUNCTYPE(c_int32, *_item, POINTER(c_double), POINTER(c_int32)),
    "GetDecimal": ctypes.CFUNCTYPE(c_int32, *_item, POINTER(c_uint8 * 16), POINTER(c_int32)),
}
_release = ctypes.CFUNCTYPE(None, POINTER(ResultSet))
ResultSet._fields_ = [("size", c_size_t), ("data", c_void_p), ("Release", _release)] + list(_functions.items())


def rows(report, buffer=PRIMARY):
    """All rows of a buffer, as tuples."""
    given = POINTER(ResultSet)()
    _checked(report, _library.rvResultSetCreate(c_void_p(report._control), buffer, byref(given)))
    functions = given.contents
    try:
        count, columns, kind, width, name = c_int32(), c_int32(), c_int32(), c_int32(), c_void_p()
        functions.GetRowCount(given, byref(count))
        functions.GetColumnCount(given, byref(columns))
        kinds = []
        for column in range(1, columns.value + 1):
            functions.GetColumnMetadata(given, column, byref(name), byref(kind), byref(width))
            kinds.append(kind.value)
        return [tuple(_item_of(given, row, column + 1, kind) for column, kind in enumerate(kinds))
                for row in range(1, count.value + 1)]
    finally:
        functions.Release(given)


def _item_of(given, row, column, kind):
    functions, is_null = given.contents, c_int32(1)
    if kind == TEXT:
        text = c_void_p()
        functions.GetString(given, row, column, byref(text))
        return _text(text.value)
    if kind in (DATETIME, DATE, TIME):
        moment = Moment()
        get = {DATETIME: functions.GetDateTime, DATE: functions.GetDate, TIME: functions.GetTime}[kind]
        get(given, row, column, byref(moment), byref(is_null))
        return None if is_null.value else _from_moment(moment)
    if kind == DECIMAL:
        number = (c_uint8 * 16)()
        functions.GetDecimal(given, row, column, byref(number), byref(is_null))
        return None if is_null.value else _from_decimal(number)
    number = c_double()
    functions.GetDouble(given, row, column, byref(number), byref(is_null))
    return None if is_null.value else int(number.value) if kind in (LONG, ULONG) else number.value


def _kind(values):
    """Type and width of a column that can hold these values."""
    known = [value for value in values if value is not None]
    if any(isinstance(value, str) for value in known) or not known:
        return TEXT, max([len(str(value)) for value in known], default=1)
    if any(isinstance(value, decimal.Decimal) for value in known):
        return DECIMAL, max(max(0, -decimal.Decimal(value).as_tuple().exponent) for value in known)
    if isinstance(known[0], datetime.datetime):
        return DATETIME, 0
    if isinstance(known[0], datetime.date):
        return DATE, 0
    if isinstance(known[0], datetime.time):
        return TIME, 0
    is_whole = all(isinstance(value, int) and abs(value) < 2 ** 31 for value in known)
    return (LONG if is_whole else NUMBER), 0


def report_of(given, names):
    """A report that has these rows, each a list or tuple, under these names."""
    given = [tuple(row) for row in given]
    kinds = [_kind([row[column] for row in given]) for column in range(len(names))]
    kept = {}

    def text_into(target, text):
        kept["text"] = None if text is None else ctypes.create_string_buffer(_wide(str(text)))
        target[0] = None if text is None else ctypes.addressof(kept["text"])

    def metadata(_, column, name, kind, width):
        text_into(name, names[column - 1])
        kind[0], width[0] = kinds[column - 1]
        return 0

    def count_into(number):
        def count(_, target):
            target[0] = number
            return 0
        return count

    def string(_, row, column, target):
        text_into(target, given[row - 1][column - 1])
        return 0

    def item_into(convert):
        def item(_, row, column, target, is_null):
            value = given[row - 1][column - 1]
            is_null[0] = value is None
            if value is not None:
                convert(target, value)
            return 0
        return item

    def store(target, value):
        target[0] = value

    moment = item_into(lambda target, value: store(target, _moment(value)))
    made = {
        "GetRowCount": count_into(len(given)), "GetColumnCount": count_into(len(names)),
        "GetColumnMetadata": metadata, "GetString": string,
        "GetDateTime": moment, "GetDate": moment, "GetTime": moment, "GetDouble": item_into(store),
        "GetDecimal": item_into(lambda target, value: _library.rvDecimalFromText(_wide(format(value, "f")), target)),
    }
    rows_given = ResultSet(size=ctypes.sizeof(ResultSet),
                           **{name: _functions[name](function) for name, function in made.items()})
    control = c_void_p()
    _check(_library.rvResultSetSyntaxWrite(None, byref(rows_given), byref(control)), "report_of")
    return Report(_control=control.value)
