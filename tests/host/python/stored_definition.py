"""Parses compiled definitions independently of the library. The positions of all fields are listed here a second time:
with lists shared by both, a mistake would cancel out when writing and reading.

Each byte must belong to a field in the lists below or be 0, and each block must be referenced by another one.
"""
import struct

# --- Records: the size, then the position, kind and name of each field. Kinds of attributes: n number, x and y lengths
# along an axis, s string, p pointer, b condition, f display format, d floating point, a any, l list. "text" is a string
# in a separate block. The format characters of the struct module are numbers in the record itself; &80 selects bits.

HEAD = "8 text name, 12 n visible, 20 s tag, 24 p pointer, " + ", ".join(
    "34 H&%x %s" % (bit, name) for bit, name in (
        (0x10, "righttoleft"), (0x20, "width.autosize"), (0x40, "hidesnaked"), (0x80, "slideup.directly"),
        (0x100, "slideup.all"), (0x200, "slideleft"), (0x400, "sizetodisplay"), (0x800, "height.autosize"),
        (0x2000, "moveable"), (0x4000, "resizeable")))
FONT = """0 n font.charset, 4 s font.face, 8 n font.family, 12 n font.height, 16 n font.italic, 20 n font.pitch,
    24 n font.strikethrough, 28 n font.weight, 32 x font.width, 36 n font.underline, 40 n font.orientation,
    44 n font.escapement"""
GRAPH_TEXT = FONT + """, 60 n backcolor, 64 n textcolor, 68 n alignment, 72 s format, 76 n autosize,
    80 s displayexpression"""
GRAPH_AXIS = """0 n autoscale, 4 n displayeverynlabels, 8 n droplines, 12 n frame, 16 s label, 20 n majordivisions,
    24 n majorgridline, 28 n majortic, 32 d maximumvalue, 36 d minimumvalue, 48 n minordivisions, 52 n minorgridline,
    56 n minortic, 60 n originline, 64 n primaryline, 68 d roundto, 72 n roundtounit, 76 n scaletype, 80 n scalevalue,
    84 n secondaryline, 88 n shadebackedge"""


def place(at):
    return ", %d x x, %d y y, %d y height, %d x width" % (at, at + 4, at + 8, at + 12)


def background(at):
    return ", %d n background.mode, %d n background.color" % (at, at + 4)


def pen(at):
    return ", %d n pen.style, %d x pen.width, %d n pen.color" % (at, at + 4, at + 8)


def accessible(at):
    return ", %d s accessiblename, %d s accessibledescription, %d i accessiblerole" % (at, at + 4, at + 8)


SHAPE = HEAD + pen(36) + ", 56 n brush.hatch, 60 n brush.color" + background(72) + place(80)
OBJECTS = [  # by their kinds
    ("bitmap", 104, HEAD + place(40) + accessible(92) + """, 36 s filename, 56 n stretch, 60 n invert, 64 n border,
        68 n transparentcolor, 72 n rotation, 76 n page, 84 link html.link, 88 s html.appendedhtml"""),
    ("column", 176, HEAD + background(40) + place(52) + accessible(140) + """, 36 font font, 48 n color,
        68 n alignment, 72 n border, 76 f format, 80 n protect, 84 i row_in_detail, 88 h id, 90 H tabsequence,
        96 link html.link, 100 b html.valueishtml, 104 s html.appendedhtml, 112 text edit.name, 122 h editor,
        124 H imemode, 130 H accelerator, 136 H&2 multiline, 136 H&4 lineremove, 136 H&10 crosstab.repeat,
        136 H&20 bitmapname, 136 H&40 criteria.override_edit, 136 H&80 criteria.required,
        136 H&100 useinternalleading"""),
    ("compute", 124, HEAD + background(40) + place(52) + accessible(112) + """, 36 font font, 48 n color,
        68 f format, 72 a expression, 76 n alignment, 80 n border, 84 link html.link, 88 b html.valueishtml,
        92 s html.appendedhtml, 100 H number, 102 h crosstab.repeat, 104 h lineremove, 108 h multiline"""),
    ("ellipse", 96, SHAPE),
    ("line", 80, HEAD + background(36) + pen(44) + ", 64 x x1, 68 y y1, 72 x x2, 76 y y2"),
    ("rectangle", 96, SHAPE),
    ("roundrectangle", 104, SHAPE + ", 96 y ellipseheight, 100 x ellipsewidth"),
    ("text", 104, HEAD + background(40) + place(60) + accessible(92) + """, 36 font font, 48 n color, 52 n alignment,
        56 n border, 76 s text, 80 link html.link, 84 b html.valueishtml, 88 s html.appendedhtml"""),
    ("tableblob", 116, HEAD + place(36) + accessible(80) + """, 52 text table, 56 text keyclause, 60 s template,
        64 s oleclass, 68 a clientname, 72 n border, 76 H id"""),
    ("graph", 1192, HEAD + place(40) + accessible(1180) + """, 36 n graphtype, 56 n color, 60 n backcolor,
        64 n shadecolor, 68 l series, 72 n series.sort, 76 l category, 80 n category.sort, 84 l values, 88 s title,
        92 d plotnulldata, 264 n border, 1048 n perspective, 1052 n rotation, 1056 n elevation, 1060 n depth,
        1064 n spacing, 1068 n overlappercent, 1072 n legend, 1160 I first, 1164 I last, 1176 h range"""),
    ("crosstab", 76, accessible(64)[2:] + """, 34 H flags, 36 l columns, 40 l rows, 44 l values,
        48 text sourcenames, 52 I first, 56 I last, 60 B crosstabonly, 61 B dynamic"""),
    ("report", 88, HEAD + place(36) + accessible(76) + """, 52 n border, 56 text criteria, 60 text dataobject,
        68 expressions nest_arguments, 72 H number, 74 H&8000 newpage, 74 H&4000 trail_footer"""),
    ("ole", 164, HEAD + place(36) + accessible(128) + """, 52 n border, 56 l groupby, 60 l target, 76 i activation,
        80 i displaytype, 84 i contentsallowed, 88 i linkupdateoptions, 92 i binaryindex, 112 h range,
        114 H&8000 isdragtarget, 114 H&4000 numbered, 116 text clientname, 124 h type"""),
    ("button", 128, HEAD + background(40) + place(72) + accessible(116) + """, 36 font font, 48 n color, 52 n action,
        56 n border, 60 n vtextalign, 64 n htextalign, 68 s filename, 88 s text, 92 n transparentcolor, 96 n rotation,
        100 n page, 108 H&80 defaultpicture, 108 H&40 suppresseventprocessing, 108 H&20 enabled"""),
    ("groupbox", 92, HEAD + background(40) + place(60) + accessible(80) + """, 36 font font, 48 n color, 56 n border,
        76 s text"""),
    ("inkpic", 188, HEAD + place(36) + accessible(152) + """, 52 text table, 56 text keyclause, 60 s backimage,
        64 n border, 68 H id, 72 h inkpic.autoerase, 76 i inkpic.backcolor, 80 h inkpic.collectionmode,
        82 h inkpic.editmode, 84 i inkpic.dynamicrendering, 88 i enabled, 92 i inkpic.eraserwidth,
        96 i inkpic.highcontrastink, 100 i inkpic.inkenabled, 104 i inkpic.marginx, 108 i inkpic.marginy, 112 p pointer,
        116 h inkpic.erasermode, 118 h inkpic.picturesizemode, 120 i ink.antialiased, 124 i ink.ignorepressure,
        128 i ink.color, 132 i ink.height, 136 i ink.width, 140 h ink.pentip, 142 h ink.transparency"""),
]
EDIT_STYLES = {  # options in the record of the column, beginning with the highest bit; size and fields of the block
    1: ("edit.upper lower autoselect password autohscroll autovscroll hscrollbar vscrollbar codetable validatecode"
        " displayonly nilisnull required", "limit", 8, "0 f edit.format, 4 H edit.focusrectangle"),
    2: ("ddlb.sorted allowedit autohscroll vscrollbar showlist useasborder upper lower nilisnull required", "limit",
        0, ""),
    4: ("checkbox.lefttext hasother threed scale", "", 16,
        "0 text checkbox.text, 4 text checkbox.on, 8 text checkbox.off, 12 text checkbox.other"),
    8: ("radiobuttons.lefttext threed scale", "columns", 0, ""),
    16: ("ddrv.allowedit autohscroll vscrollbar showlist upper lower hscrollbar hsplitscroll nilisnull required"
         " useasborder autoretrieve", "limit", 20,
         """0 text ddrv.name, 4 text ddrv.displaycolumn, 8 text ddrv.datacolumn, 12 H ddrv.percentwidth,
         14 H ddrv.lines"""),
    32: ("editmask.required autoskip spin readonly codetable useformat ddcalendar", "spinincr", 36,
         """0 s editmask.mask, 4 text editmask.spinrange, 8 H editmask.focusrectangle, 10 H editmask.spinincr,
         12 i editmask.ddcal_textcolor, 16 i editmask.ddcal_titletextcolor, 20 i editmask.ddcal_trailingtextcolor,
         24 i editmask.ddcal_backcolor, 28 i editmask.ddcal_titlebackcolor, 32 H editmask.ddcal_alignright"""),
    64: ("inkedit.upper lower autoselect - autohscroll autovscroll hscrollbar vscrollbar - - displayonly nilisnull"
         " required", "limit", 16,
         """0 text inkedit.factoid, 4 i inkedit.recognitiontimer, 8 H inkedit.inkmode, 12 H inkedit.zoomfactor,
         14 H&1 inkedit.editbar, 14 H&2 inkedit.insertastext, 14 H&4 inkedit.usemouseforinput,
         14 H&8 inkedit.focusrectangle"""),
}
INK = """0 i ink.color, 4 i ink.height, 8 i ink.width, 12 H ink.pentip, 14 H ink.transparency, 16 H ink.rasteroperation,
    18 H&1 ink.antialiased, 18 H&2 ink.fittocurve, 18 H&4 ink.ignorepressure"""

REPORT = """0 I signature, 60 i groupheaders, 128 H characterwidth, 130 H characterheight, 132 H dots, 134 H dots,
    136 H dots, 138 H dots, 164 i color, 204 i designwidth, 268 h layout, 270 h units, 336 i timer_interval,
    352 I objects, 372 text sparse, 384 H processing, 392 i grid.color, 400 text print.documentname,
    404 text print.printername, 408 text print.filename, 412 text print.page.range, 416 i print.margin.left,
    420 i print.margin.right, 424 i print.margin.top, 428 i print.margin.bottom, 432 i print.columns.width,
    436 h print.orientation, 438 h print.paper.size, 440 h print.paper.source, 442 h print.copies,
    444 h print.quality, 446 h print.color, 448 h print.duplex, 450 h print.scale, 452 h print.columns,
    454 h print.page.rangeinclude, 480 I&8000000 print.canusedefaultprinter, 480 I&20000000 print.overrideprintjob,
    480 I&40000000 print.cliptext, 492 text label.name, 496 h label.width, 498 h label.height, 500 h label.rows,
    502 h label.rows.spacing, 504 h label.columns, 506 h label.columns.spacing, 508 h label.topdown,
    510 h label.sheet, 512 h label.shape, 514 h label.ellipse_height, 516 h label.ellipse_width,
    520 i rows_per_detail, 524 p pointer, 562 h lastfield, 566 h grid.lines, 572 text message.title,
    632 h help.command, 684 h font.bias, 690 h row.resize, 876 text tracefile, 880 I&80 hasexpressions,
    880 I&100 selected.mouse, 880 I&1000 print.preview, 880 I&20000 haspointers, 888 I&80 nouserprompt,
    888 I&10000 crosstab.dynamic, 888 I&20000 grid.columnmove, 888 I&80000 print.collate, 888 I&2000000 holdsreports,
    888 I&10000000 print.prompt, 896 I&800 print.preview.outline, 896 I&200000 hidegrayline, 896 I&4000000 htmlrv,
    896 I&40000000 print.preview.buttons, 896 I&80000000 print.buttons, 960 i print.custompage.width,
    964 i print.custompage.length"""
RICH_TEXT = """12 text detail, 16 text header, 20 text footer, 24 text initialfile, 40 i backcolor,
    44 i inputfieldbackcolor, 48 H unitfactor, 50 I flags"""
BAND = """8 i height, 12 n color, 24 p pointer, 44 h index, 46 h scrollsdown, 48 h scrollsacross,
    50 h height.autosize"""
GROUP = "28 H level, 30 H count, 36 B newpage, 37 B resetpagecount, 38 B header.suppress"
TREE = """0 i levels, 4 i showconnectlines, 8 i showleafnodeconnectlines, 12 i indent, 16 i showtreenodeicon, 28 i type,
    36 i defaultexpandtolevel, 40 H stateiconalignmode"""
TREE_LEVEL = """0 s expandedtreenodeiconname, 4 s collapsedtreenodeiconname, 8 n expandedtreenodeicontranscolor,
    12 n collapsedtreenodeicontranscolor"""
TABLE = """20 text updatetable, 44 H data.storage, 108 text source, 144 text language, 168 text sort.sequence,
    172 text ole.client.class, 176 text ole.client.name, 200 I rows, 224 H objectsperrow, 234 h entries,
    236 H computed, 238 H largevalues, 240 H free, 242 H allocated, 246 H updatewhere, 248 I&8000000 retrieve.asneeded,
    248 I&40000000 updatekeyinplace, 292 B kind"""
COLUMN = """12 text name, 16 text dbname, 20 text dbalias, 24 a compute, 28 text initial, 32 text values,
    40 a validation, 44 a validationmsg, 52 I id, 56 I size, 62 B type, 63 B decimals, 64 H&8000 key, 64 H&4000 update,
    64 H&2000 free, 64 H&800 notwhere, 64 H&400 criteria.dialog, 64 H&200 identity, 64 H&80 binaryhex"""
FILES = "0 s resourcebase, 4 s publishpath"
SETTINGS = {  # beginning with the position of the reference in the record of the report
    "htmltable": (832, 28, """0 b generatecss, 4 b nowrap, 8 n border, 12 n cellspacing, 16 n cellpadding,
        20 text stylesheet, 24 n width"""),
    "htmlgen": (844, 104, """0 b generatejavascript, 4 b clientevents, 8 b clientvalidation, 12 b clientcomputedfields,
        16 b clientformatting, 20 b clientscriptable, 24 b firstonpage, 28 n pagesize, 32 link selflink,
        36 b encodeselflinkargs, 40 s objectname, 44 s browser, 48 s htmlversion, 52 s resourcebase, 56 s commonjsfile,
        60 s datejsfile, 64 s numberjsfile, 68 s stringjsfile, 72 s userjsfile, 76 b netscapelayers, 80 n tabindexbase,
        84 h pagingmethod, 88 b generateddrvframes"""),
    "xhtmlgen": (848, 12, "0 s browser"),
    "cssgen": (852, 16, FILES + ", 8 b sessionspecific"),
    "xmlgen": (856, 16, FILES + ", 8 b inline"),
    "xsltgen": (860, 12, FILES),
    "jsgen": (864, 12, FILES),
    "import.xml": (872, 8, "4 a usetemplate"),
}
EXPORTS = [  # each refers to the next and the previous one
    ("export.xml", 24, "4 a usetemplate, 8 a headgroups, 12 a includewhitespace, 16 h metadatatype, 18 h savemetadata",
     20, "name comment xml encoding publicid systemid internalsubset options"),
    ("export.pdf", 20, "8 h method, 12 a distill.custompostscript, 16 a xslfop.print", 0, ""),
    ("export.xhtml", 16, "8 a usetemplate", 12, "name comment xhtml"),
]

# --- Expressions: the contents of the nodes of a tree, by opcode


def opcodes(text):
    ranges = (part.partition("-") for part in text.split())
    return {number for first, _, last in ranges for number in range(int(first), int(last or first) + 1)}


OPERANDS = [  # the number of operands, which follow each other
    (0, opcodes("130 134 147 168 169 190 208 243 244 270 276")),
    (1, opcodes("46 47 92 93 97-99 104-114 116 117 119-122 124 125 127 128 131-133 136 138 142 149-156 160-166 176 178"
                " 181 188 189 245 246 263-268 273-275 277 284 292 297 298 310")),
    (2, opcodes("0-23 44 45 48-51 94-96 103 115 118 123 126 129 135 137 139-141 146 159 179 180 249 251-253 262 271"
                " 278-280 286-291 293-296 324 332 333 338")),
    (3, opcodes("100 101 143-145 177 202 203 248 254-257 269 272 281 282 318 334")),
    (4, opcodes("102 157 158 283")),
]
VALUES = {  # nodes without operands: their size and the numbers in them
    12: ({29}, "4d"), 16: ({31, 32, 33}, "4I 8h 10B 11B 12B 13B 14B"), 20: ({335}, "4H 6H 8H 10H 12H 14H 16H 18H"),
    10: (opcodes("24-28 285"), "4H 6H 8h"), 6: (opcodes("148 239-242 331"), "4h"),
    8: (opcodes("91 170 323 336 191-201 311-314"), "4h 6H"),
}
SLOTS = {91, 170, 323, 336}
CALLS, CASES, COMPUTED = opcodes("183-187 337"), opcodes("258-261 317"), opcodes("204-207 301")
CROSSTAB_CELLS = opcodes("228-238 327-330")
ROOTS = {34: 20, 35: 36, 36: 28, 37: 24, 38: 28, 39: 40, 40: 40, 41: 40, 42: 16, 43: 28, 247: 16, 299: 52}
ROOT_KINDS = {"n": {36}, "x": {36}, "y": {36}, "s": {37}, "p": {43}, "b": {34}, "f": {38}, "d": {35}, "l": {182}}
LITERALS = {34: "16h", 35: "28d", 36: "20i", 299: "36H 38H 40H 42H 44H 46H 48H 50H",
            **dict.fromkeys((39, 40, 41), "28I 32h 34B 35B 36B 37B 38B")}
STORED_VALUES = {2: (8, "0d"), **dict.fromkeys((3, 4, 5), (12, "0I 4h 6B 7B 8B 9B 10B")),
                 10: (16, "0H 2H 4H 6H 8H 10H 12H 14H"), 11: (4, "0f"), 12: (4, "0i"), 13: (4, "0I")}
AGGREGATES = opcodes("53-59 71-78 83-90 171-174 217 218 300 302 303 306-309 315 316 320 325 326")
RANKED = opcodes("209-216 319 321")
RUNNING = {59: 170, 303: 323}  # and the opcodes that refer to their position
DECIMALS = opcodes("300 302 306-309 315 316 319-321 325 326")


class StoredDefinition:
    """Stores everything in dictionaries, with the names above as keys. Raises AssertionError if the data is invalid."""

    def __init__(self, image):
        assert image[:7] == b"QRV1050" and image[7] < 2
        self.order = "<>"[image[7]]
        self.blocks, self.known = [b""], [None]  # by number; the use of each block
        self.numbers = set()  # block, position and width of each number
        self.slots, self.fonts, self.trees = [], {}, {0: "-"}
        count, at = struct.unpack_from(self.order + "I", image, 8)[0], 12
        while at < len(image):
            size, = struct.unpack_from(self.order + "I", image, at)
            self.blocks.append(image[at + 4:at + 4 + size])
            self.known.append(None)
            at += 4 + size
        assert at == len(image) and count == len(self.blocks) - 1
        self.report = self.read_report()
        self.check_all_is_told()

    # Blocks

    def peek(self, block, at, form="I"):
        return struct.unpack_from(self.order + form, self.blocks[block], at)[0]

    def number(self, block, at, form="I"):
        self.numbers.add((block, at, struct.calcsize("=" + form)))
        return self.peek(block, at, form)

    def enter(self, block, use, size):
        """Returns whether the block is new. Only some kinds of blocks can be used twice."""
        assert 0 < block < len(self.blocks), (use, block)
        assert self.known[block] in (None, use) and len(self.blocks[block]) == size, (use, self.known[block], block)
        is_new = self.known[block] is None
        self.known[block] = use
        return is_new

    def take(self, block, use, size):
        assert self.enter(block, use, size), "%s %d is used twice" % (use, block)

    def text(self, block):
        if block == 0:
            return None
        content = self.blocks[block]
        assert len(content) % 2 == 0 and content[-2:] == b"\0\0"
        self.enter(block, "text", len(content))
        return content[:-2].decode("utf-16-le")

    def check_all_is_told(self):
        told = {}
        for block, at, width in self.numbers:
            told.setdefault(block, set()).update(range(at, at + width))
        for block, use in enumerate(self.known[1:], 1):
            assert use, "block %d is never named: %r" % (block, self.blocks[block])
            rest = {at: byte for at, byte in enumerate(self.blocks[block]) if byte and at not in told.get(block, ())}
            assert use == "text" or use == "counted text" or not rest, (use, block, rest)

    # Fields

    def fields(self, block, fields, at=0, prefix=""):
        found = {}
        for field in fields.replace("\n", " ").split(","):
            place, kind, name = field.split()
            found.setdefault(prefix + name, self.field(block, at + int(place), kind))
        return found

    def field(self, block, at, kind):
        form, _, bits = kind.partition("&")
        if len(form) == 1 and form in "bBhHiI" and (bits or kind != "b"):
            value = self.number(block, at, form)
            return int(value & int(bits, 16) != 0) if bits else value
        value = self.number(block, at)
        if kind in ("text", "link", "font", "expressions"):
            return getattr(self, kind)(value)
        return self.attribute(value, kind)

    def counted(self, block, use, entry, head=4):
        """Returns the positions of the entries, which follow their count."""
        if block == 0:
            return []
        count = self.peek(block, 0, "H")
        self.take(block, use, head + entry * count)
        self.number(block, 0, "H")
        return range(head, head + entry * count, entry)

    def expressions(self, block):
        return [self.attribute(self.number(block, at), "a") for at in self.counted(block, "expressions", 4)]

    def link(self, block):
        if block == 0:
            return None
        self.take(block, "link", 8 * (self.peek(block, 12, "H") + 2))
        arguments = [(self.text(self.number(block, at)), self.attribute(self.number(block, at + 4), "a"))
                     for at in range(16, 16 + 8 * self.number(block, 12, "H"), 8)]
        found = self.fields(block, "0 s link, 4 s target, 8 text arguments")
        return found["link"], found["target"], found["arguments"], arguments

    def font(self, block):
        if self.enter(block, "font", 60):
            self.number(block, 54, "H")
            self.fonts[block] = self.fields(block, FONT)
        else:
            assert self.peek(block, 54, "H") == 1, "a font doesn't know that it is shared"
        return self.fonts[block]

    def chain(self, first, use, size, next_at=0, last=None):
        """Returns the blocks of a doubly linked list."""
        found = [0]
        while first != 0:
            self.take(first, use, size if isinstance(size, int) else size(first))
            assert self.number(first, next_at + 4) == found[-1]
            found.append(first)
            first = self.number(first, next_at)
        assert last in (None, found[-1])
        return found[1:]

    # Attributes and their trees

    def attribute(self, block, kind):
        """Returns the text of an attribute."""
        if block == 0:
            return None
        opcode = self.peek(block, 0, "H")
        assert opcode in ROOT_KINDS.get(kind, {*ROOTS, 182}), (kind, opcode)
        if opcode == 182:
            count = self.peek(block, 8, "H")
            self.take(block, "list", 12 + 4 * count)
            self.number(block, 0, "H"), self.number(block, 2, "H"), self.number(block, 8, "H")
            for at in range(12, 12 + 4 * count, 4):
                self.attribute(self.number(block, at), "a")
            return self.text(self.number(block, 4))
        has_mark = opcode in (36, 37, 38, 43)
        if not self.enter(block, "root", ROOTS[opcode]):
            assert has_mark and self.peek(block, 14, "H") == 1, "an attribute doesn't know that it is shared"
            return self.text(self.peek(block, 4))
        self.number(block, 0, "H"), self.number(block, 2, "H")
        self.tree(self.number(block, 8))
        if opcode not in (42, 247):
            assert self.number(block, 12, "H") == (opcode != 34), "whether it has to be evaluated first"
        if has_mark:
            self.number(block, 14, "H")
        if opcode == 36:
            assert self.number(block, 24, "H") == {"x": 1, "y": 2, "n": 0}.get(kind, 0), "the axis of a measure"
        if opcode == 38:
            self.number(block, 24, "B")
        if opcode in (37, 38, 43):
            self.text(self.number(block, 20))
        self.plain(block, LITERALS.get(opcode, ""))
        return self.text(self.number(block, 4))

    def plain(self, block, places):
        for place in places.split():
            self.number(block, int(place[:-1]), place[-1])

    def tree(self, block):
        """Returns a tree as text: opcodes with their operands."""
        if block not in self.trees:
            self.trees[block] = self.read_tree_of(block)
        return self.trees[block]

    def read_tree_of(self, block):
        opcode = self.peek(block, 0, "H")
        if opcode in ROOTS:
            self.attribute(block, "a")
            return self.tree(self.peek(block, 8))
        self.node(block, opcode)
        operands = [self.tree(self.peek(block, at)) for at in self.operands(block, opcode)]
        return "%d%s" % (opcode, "(%s)" % " ".join(operands) if operands else "")

    def operands(self, block, opcode):
        for count, those in OPERANDS:
            if opcode in those:
                return range(4, 4 + 4 * count, 4)
        if opcode == 250:
            return range(8, 8 + 4 * self.peek(block, 4, "H"), 4)
        if opcode in CALLS:
            return range(12, 12 + 4 * self.peek(block, 8, "H"), 4)
        if opcode in CASES:
            return [4, 8, *range(16, 16 + 8 * self.peek(block, 12, "H"), 4)]
        return []

    def node(self, block, opcode):
        operands = self.operands(block, opcode)
        size = operands[-1] + 4 if operands else 4
        for each, (those, places) in VALUES.items():
            if opcode in those:
                size = each
                self.enter(block, "node", size)
                self.plain(block, places)
        if opcode in SLOTS:
            self.slots.append((opcode, self.peek(block, 4, "h"), self.peek(block, 6, "H")))
        texts = {30: (8, 4), **dict.fromkeys(COMPUTED, (12, 4)), **dict.fromkeys(CALLS, (max(size, 12), 4)),
                 **dict.fromkeys(CROSSTAB_CELLS, (16, 8))}
        size, text = texts.get(opcode, (size, None))
        self.enter(block, "node", size)
        self.number(block, 0, "H")
        for at in operands:
            self.number(block, at)
        if opcode == 30:
            counted = self.number(block, text)
            self.enter(counted, "counted text", len(self.blocks[counted]))
            assert self.number(counted, 0) == 1 and self.blocks[counted][-2:] == b"\0\0"
        elif text:
            self.text(self.number(block, text))
        self.plain(block, "4H 6H" if opcode == 250 else "8H" if opcode in CALLS else "12H 14H" if opcode in CASES else
                   "4H 6H 12H" if opcode in CROSSTAB_CELLS else "")

    def aggregates(self, rows, calls, results=None):
        """Reads the aggregates of a range of rows. Trees refer to them by position."""
        self.calls[rows] = []
        for at in self.counted(calls, "aggregates", 4):
            call = self.number(calls, at)
            opcode = self.peek(call, 0, "H")
            assert opcode in AGGREGATES | RANKED, opcode
            self.take(call, "aggregate", 24 if opcode in RANKED else 16)
            assert self.number(call, 12, "h") == rows
            self.number(call, 0, "H")
            for place in (4, 16, 20) if opcode in RANKED else (4,):
                self.tree(self.number(call, place))
            distinct = self.number(call, 8)
            for place in self.counted(distinct, "distinct", 8):
                self.tree(self.number(distinct, place))
                assert self.number(distinct, place + 4, "h") in (0, 1, 5, 6, 9)
            self.calls[rows].append(opcode)
        if calls:
            assert self.number(calls, 2, "H") == any(opcode in RUNNING for opcode in self.calls[rows])
        if results is not None:
            assert len(self.counted(results, "results", 4)) == len(self.calls[rows])

    # Parts of the report

    def read_report(self):
        self.take(1, "report", 1004)
        assert self.blocks[1][:4] == b"qrv\0"
        report = self.fields(1, REPORT)
        self.objects, self.bands = [], {}
        for name, at in (("background", 48), ("foreground", 52), ("footer", 36), ("detail", 40), ("summary", 44)):
            self.band(name, self.number(1, at))
        for index, band in enumerate(self.chain(self.number(1, 32), "band", 64)):
            self.band("header[%d]" % (index + 1), band, True)
        rich_text = self.number(1, 744)
        if rich_text:
            self.take(rich_text, "rich text", 58)
            report["richtext"] = self.fields(rich_text, RICH_TEXT)
            for at in (32, 36):
                self.read_objects(self.number(rich_text, at), None, 0)
        groups = self.chain(self.number(1, 56), "group", lambda group: 40 + 4 * self.peek(group, 30, "H"))
        self.groups = [self.group(level, group) for level, group in enumerate(groups)]
        self.read_table(self.number(1, 28))
        self.read_tree(self.number(1, 980))
        self.read_settings()
        self.read_lists(groups)
        return report

    def band(self, name, block, is_taken=False):
        if block == 0:
            return
        if not is_taken:
            self.take(block, "band", 64)
        self.bands[name] = self.fields(block, BAND)
        self.read_objects(self.number(block, 16), self.number(block, 20), block)

    def read_objects(self, first, last, band):
        for block in self.chain(first, "object", lambda each: OBJECTS[self.peek(each, 32, "H")][1], last=last):
            kind, _, fields = OBJECTS[self.number(block, 32, "H")]
            found = {"kind": kind, "block": block, **self.fields(block, fields)}
            assert self.number(block, 16) == band
            found.update(found.pop("font", {}))
            if kind == "column":
                found.update(self.edit_style(block))
            if kind == "graph":
                for at, name in ((268, "category."), (528, "series."), (788, "values.")):
                    found.update(self.fields(block, GRAPH_AXIS, at, name))
                    found.update(self.fields(block, GRAPH_TEXT, at + 92, name + "dispattr."))
                    found.update(self.fields(block, GRAPH_TEXT, at + 176, name + "labeldispattr."))
                for at, name in ((96, "title."), (180, "pie."), (1076, "legend.")):
                    found.update(self.fields(block, GRAPH_TEXT, at, name + "dispattr."))
            self.objects.append(found)

    def edit_style(self, column):
        word = self.number(column, 92)
        options, limit, size, fields = EDIT_STYLES[word & 0xFF]
        first, *others = options.split()
        style = first.partition(".")[0] + "."
        found = {style + name: word >> (31 - bit) & 1 for bit, name in enumerate([first[len(style):], *others])}
        if limit:
            found[style + limit] = self.number(column, 120, "H")
        own, ink = self.number(column, 116), self.number(column, 152)
        assert (own != 0) == (size != 0)
        for block, use, length, those in ((own, style, size, fields), (ink, "ink", 20, INK)):
            if block:
                self.take(block, use, length)
                found = {**found, **self.fields(block, those)}
        return found

    def group(self, level, block):
        found = self.fields(block, GROUP)
        self.band("header.%d" % (level + 1), self.take_band(block, 8), True)
        self.band("trailer.%d" % (level + 1), self.take_band(block, 12), True)
        found["sort"] = self.sort(self.number(block, 16))
        found["by"] = [self.attribute(self.number(block, at), "a") for at in range(40, len(self.blocks[block]), 4)]
        return found

    def take_band(self, group, at):
        band = self.number(group, at)
        self.take(band, "band", 64)
        return band

    def sort(self, block):
        return [(self.attribute(self.number(block, at), "a"), self.number(block, at + 4, "B"))
                for at in self.counted(block, "sort", 8)]

    def read_tree(self, block):
        self.tree_settings = None
        if block == 0:
            return
        self.take(block, "tree", 44)
        self.tree_settings = self.fields(block, TREE)
        levels = self.chain(self.number(block, 20), "level", 32, 16, self.number(block, 24))
        assert len(levels) == self.tree_settings["levels"]
        self.tree_settings["level"] = [self.fields(level, TREE_LEVEL) for level in levels]
        selection = self.number(block, 32)
        if selection:
            self.take(selection, "selection", 32)
            self.tree_settings.update(self.fields(selection, "0 i selectnodebymouse, 4 i rtollayout"))

    def read_settings(self):
        self.settings = {}
        for name, (at, size, fields) in SETTINGS.items():
            block = self.number(1, at)
            if block:
                self.take(block, name, size)
                self.settings[name] = self.fields(block, fields)
        block, before = self.number(1, 868), 0
        for name, size, fields, templates, texts in EXPORTS:
            if block == 0:
                return
            self.take(block, name, size)
            assert self.number(block, 4) == before or name == "export.xml"
            found = self.settings[name] = self.fields(block, fields)
            if templates:
                places = ", ".join("%d text %s" % (8 + 4 * i, text) for i, text in enumerate(texts.split()))
                found["template"] = [self.fields(each, places) for each in self.chain(
                    self.number(block, templates), "template", 8 + 4 * len(texts.split()))]
            before, block = block, self.number(block, 0)

    # The data source

    def read_table(self, block):
        entries = self.peek(block, 234, "h")
        self.take(block, "table", 304 + 68 * entries)
        table = self.table = self.fields(block, TABLE)
        table["sort"] = self.sort(self.number(block, 4))
        for name, at in (("references", 8), ("arguments", 12)):
            table[name] = [(self.text(self.number(own, each)), self.number(own, each + 4, "H"),
                            self.number(own, each + 6, "H"))
                           for own in [self.number(block, at)] for each in self.counted(own, name, 8)]
        keys, texts, methods, where = (self.number(block, at) for at in (16, 220, 24, 256))
        table["keys"] = [self.number(keys, at, "H") for at in self.counted(keys, "keys", 2, 2)]
        table["crosstabdata"] = [self.text(self.number(texts, at)) for at in self.counted(texts, "texts", 4)]
        if methods:
            self.take(methods, "methods", 12)
            table["methods"] = [self.method(self.number(methods, at)) for at in (0, 4, 8)]
        if where:
            self.take(where, "filter", 38)
            table["filter"] = self.attribute(self.number(where, 30), "b")
        self.columns = [self.fields(block, COLUMN, 304 + 68 * entry) for entry in range(entries)]
        rows = self.number(block, 204)
        if rows:
            self.take(rows, "rows", 4 * table["rows"])
            table["data"] = [self.row(self.number(rows, at)) for at in range(0, 4 * table["rows"], 4)]

    def method(self, block):
        if block == 0:
            return None
        self.take(block, "method", 12)
        arguments = self.number(block, 8)
        return self.number(block, 0, "H"), self.text(self.number(block, 4)), [
            tuple(self.fields(arguments, """0 B source, 1 B direction, 2 H column, 4 H version, 8 text of, 12 text name,
                16 a expression""", at).values()) for at in self.counted(arguments, "arguments of a method", 20)]

    def row(self, block):
        self.take(block, "row", 4 * len(self.columns))
        values = []
        for entry, column in enumerate(self.columns[1:], 1):
            value, kind = self.number(block, 4 * entry), column["type"]
            if value == 0 or kind in (1, 6):
                values.append(self.text(value))
                continue
            size, places = STORED_VALUES[kind]
            self.take(value, "value", size)
            self.plain(value, places)
            values.append(self.peek(value, 0, places[1]))
        return values

    # Data that several parts use

    def read_lists(self, groups):
        table, self.calls = self.peek(1, 28), {}
        for rows, block, at in ((-3, 1, 308), (-2, 1, 316), (-1, table, 156)):
            self.aggregates(rows, self.number(block, at), self.number(block, at + 4))
        for level, group in enumerate(groups):
            self.aggregates(level, self.number(group, 20))
        for opcode, rows, place in self.slots:
            call = self.calls[rows][place]
            assert opcode == RUNNING.get(call, 336 if call in DECIMALS else 91), (opcode, call)
        self.readers = {name: self.reader_list(self.number(block, at)) for name, block, at in (
            ("page", 1, 328), ("time", 1, 332), ("current row", 1, 748), ("rows", table, 52))}
        for entry, column in enumerate(self.columns):
            at = 304 + 68 * entry
            self.readers[entry] = self.reader_list(self.number(table, at))
            shown = self.number(table, at + 8)
            assert shown == 0 or column["type"] == 7 and self.known[shown] == "object"

    def reader_list(self, first):
        """Returns the object, the computed column through which it reads, and whether it refers to another row."""
        names = {each["block"]: each.get("name") for each in self.objects}
        return [(names[self.number(node, 8)], self.number(node, 12, "H"), self.number(node, 14, "H"))
                for node in self.chain(first, "reader", 16)]
