"""Stored definitions in the hands of other programs."""
import ctypes
import os
import random
import re
import sqlite3
import struct
import subprocess
import sys
import tempfile
import unittest

sys.path.insert(0, os.path.join(os.path.dirname(__file__), "../../../examples"))
import rowvane  # noqa: E402
from stored_definition import EDIT_STYLES, StoredDefinition  # noqa: E402

for name in ("rvLoadMemory", "rvDescribe"):
    getattr(rowvane._library, name).restype = ctypes.c_void_p

HEAD = "release 10.5; rowvane(units=1 "
TABLE = """table(column=(type=number name=n dbname="n") column=(type=char(9) name=s dbname="s")
    column=(type=decimal(2) name=k dbname="k") column=(type=date name=d dbname="d") column=(type=blob name=b dbname="b")
    column=(type=blob name=c dbname="c") arguments=(("a", number)))"""
PLACE = ' x="0" y="0" width="9" height="9") '


def stored(definition):
    """Returns the bytes of a definition as a library stores them."""
    report = rowvane.Report(definition)
    with tempfile.TemporaryDirectory() as folder:
        library = os.path.join(folder, "reports.qfl")
        saved = rowvane._library.rvSaveLibrary(ctypes.c_void_p(report._control), rowvane._wide(library),
                                               rowvane._wide("report"))
        assert saved == 1
        database = sqlite3.connect(library)
        content, = database.execute("SELECT content FROM entry WHERE key = 'report.rvo'").fetchone()
        database.close()
        return content


def syntax(image):
    """Returns the syntax of the report that the library creates from these bytes."""
    control = ctypes.c_void_p(rowvane._library.rvLoadMemory(image, ctypes.c_size_t(len(image))))
    if not control:
        return None
    text = ctypes.c_void_p(rowvane._library.rvDescribe(control, rowvane._wide("rowvane.syntax")))
    answer = rowvane._text(text.value)
    rowvane._library.rvStgFree(control, text)
    rowvane._library.rvFree(control)
    return answer


def written_elsewhere(definition, order, rest):
    """Converts a definition to a byte order, and fills the unused bytes with random values."""
    places = {}
    for block, at, width in definition.numbers:
        places.setdefault(block, set()).add((at, width))
    image = b"QRV1050" + bytes([order == ">"]) + struct.pack(order + "I", len(definition.blocks) - 1)
    for block, content in enumerate(definition.blocks[1:], 1):
        content = bytearray(content)
        if not definition.known[block].endswith("text"):
            told = {at + i for at, width in places.get(block, ()) for i in range(width)}
            for at in range(len(content)):
                if at not in told:
                    content[at] = rest.randrange(256)
        if order != definition.order:
            for at, width in places.get(block, ()):
                content[at:at + width] = content[at:at + width][::-1]
        image += struct.pack(order + "I", len(content)) + content
    return image


class Attributes:
    """Generates a value for each attribute in the reference of the program, in a definition and in its stored form."""

    LEFT_OUT = {  # aliases, parts of other attributes, and attributes that are no settings
        "accent", "band", "id", "printer", "crosstab.ignorenew", "checkbox.3d", "radiobuttons.3d", "nest_arguments",
        "html.linkargs", "slideup", "accelerator", "row_in_detail", "tabsequence", "type", "inkedit.status", "template",
        "ole.client.class", "ole.client.name", "print.paper.size", "processing", "units", "label.shape", "trail_footer"}
    # These attributes have no field of their own, follow from others, or have predefined values.
    NOT_KEPT = re.compile(r"valdatetime$|\.case$|imemode$|^edit\.codetable$|^selflink|^html\.link|^trace|^paging"
                          "|^method|^metadatatype|^savemetadata")

    # Examples of values, chosen by how the description begins.
    VALUES = (("a display format", "0.0%d"), ("yes, no", "n > %d"), ("expressions", "s, n * %d"),
              ("an expression", "'w%d'"), ("a name", "w%d"), ("text", "w%d"), ("", "%d"))  # by how their help begins

    def __init__(self):
        # The program contains its own sanitizer runtime.
        environment = {name: value for name, value in os.environ.items() if name != "LD_PRELOAD"}
        text = subprocess.run([os.environ["ROWVANE"], "--reference"], capture_output=True, text=True, check=True,
                              env=environment).stdout.replace("\u2026", "").replace("required: ", "")
        self.statements = {part.partition("\n")[0]: re.findall(r'^    ([\w.]+)=(?:"[^"]*"|(\S*))  +([^:\n]*)', part, re.M)
                           for part in re.split("^## ", text.partition("\n# Styles\n")[0], flags=re.M)[1:]}
        self.count = 0

    def values(self, statement, pattern, wanted=lambda name: True):
        """Returns the values as text, and by name. "yes" and "no" follow a pattern, so that no two are always equal."""
        text, expected = [], {}
        for name, default, form in self.statements[statement]:
            if name in self.LEFT_OUT or self.NOT_KEPT.search(name) or not wanted(name):
                continue
            self.count += 1
            if form in ("yes or no", "0 or 1"):
                value = self.count >> pattern & 1
                given = str(value) if form == "0 or 1" else ("no", "yes")[value]
            elif default and not form.startswith(("a whole", "red")):
                continue  # predefined values
            elif default:
                bounds = re.search(r" to (\d+)", form)
                value = 1 + self.count % (int(bounds[1]) if bounds else 32000)
                given = str(value)
            else:
                value = next(text for start, text in self.VALUES if form.startswith(start)) % self.count
                given = value if form == "a name" else '"%s"' % value
            text.append("%s=%s" % (name, given))
            expected[name] = value
        return " ".join(text), expected


class StoredDefinitions(unittest.TestCase):
    maxDiff = 2000

    def compare(self, expected, found):
        self.assertEqual(expected, {name: found.get(name, "has no place") for name in expected})

    def test_contain_every_attribute_at_its_position(self):
        attributes = Attributes()
        styles = {fields[0].partition(".")[0] for fields in EDIT_STYLES.values()}
        for pattern in range(6):
            head, expected_head = attributes.values("rowvane", pattern)
            text, expected, settings = head + ") " + TABLE, [], {}
            for kind in ("bitmap", "button", "compute", "ellipse", "graph", "groupbox", "line", "ole", "rectangle",
                         "report", "roundrectangle", "text", "inkpic", "tableblob"):
                names = {"report": ("moveable", "resizeable"), "inkpic": ("template",)}.get(kind, ())
                own, values = attributes.values(kind, pattern, lambda name: name not in names)
                number = {"inkpic": "id=5 ", "tableblob": "id=6 "}.get(kind, "")
                text += " %s(band=detail %s%s)" % (kind, number, own)
                expected.append({**values, "kind": kind})
            for style in styles:
                others = styles - {style} | ({"ink"} if style != "inkedit" else set())
                own, values = attributes.values(
                    "column", pattern, lambda name: name == "edit.name" or name.partition(".")[0] not in others)
                text += " column(band=detail id=1 %s)" % own
                expected.append({**values, "kind": "column"})
            for name in ("htmltable", "htmlgen", "xhtmlgen", "cssgen", "xmlgen", "xsltgen", "jsgen", "export.xml",
                         "export.pdf", "export.xhtml", "import.xml"):
                own, settings[name] = attributes.values(name, pattern)
                text += " %s(%s)" % (name, own)
            definition = StoredDefinition(stored(HEAD + text))
            self.compare(expected_head, definition.report)
            self.assertEqual(len(definition.objects), len(expected))
            for each, found in zip(expected, definition.objects):
                self.compare(each, found)
            for name, values in settings.items():
                self.compare(values, definition.settings[name])

    def test_contain_expression_trees_and_their_dependencies(self):
        cases = {
            "n + 1 + n[-1]": "49(49(24 29) 24)",
            "if(s like 'a%', left(s, 2), string(n))": "144(248(25 30 -) 96(25 29) 139(24 -))",
            "case(n when 1, 2 to 3 then s when is > 4 then 'a' else 'b')":
                "259(24 30 250(29 262(29 29)) 25 250(265(29)) 30)",
            "a = 2 and d in (2026-01-02)": "44(3(239 29) 252(26 250(31)))",
            "replace(s, 1, 2, 'x')": "102(25 29 29 30)",
            "sum(n) + cumsum(n) + sum(n)": "49(49(91 170) 91)",
            "sum(k for group 1) + count(k for group 1 distinct s, d)": "294(336 336)",
            "large(s, n, 2) + c1": "94(91 205)",
            "today()": "130",
        }
        fields = ['compute(name=c%d band=detail expression="%s"' % (i, case) + PLACE for i, case in enumerate(cases)]
        definition = StoredDefinition(stored(HEAD + ") " + TABLE + ' group(level=1 by=("s")) ' + "".join(fields)))
        for field, tree in zip(definition.objects, cases.values()):
            expression = definition.peek(field["block"], 72)
            self.assertEqual(definition.tree(definition.peek(expression, 8)), tree, field["expression"])
        self.assertEqual(definition.calls, {-3: [], -2: [], -1: [53, 59, 210], 0: [300, 325]})
        self.assertEqual(definition.readers["time"], [("c8", 0, 0)])
        self.assertEqual(definition.readers[4], [("c6", 0, 0), ("c3", 0, 0)])
        self.assertIn(("c0", 0, 0x8000), definition.readers[1])

    def test_can_be_loaded_in_any_byte_order(self):
        folder = os.path.join(os.path.dirname(__file__), "../../../examples")
        for name in sorted(os.listdir(folder)):
            if not name.endswith(".rv"):
                continue
            with open(os.path.join(folder, name), encoding="utf-8") as file:
                image = stored(file.read())
            definition = StoredDefinition(image)
            for order in "<>":
                with self.subTest(name, order=order):
                    self.assertEqual(syntax(written_elsewhere(definition, order, random.Random(1))), syntax(image))


if __name__ == "__main__":
    unittest.main()
