"use strict";
// Checks the parts of a page with other programs: the styles are valid, and each XSLT processor creates the
// same page from the data.
const assert = require("node:assert/strict");
const {execFileSync} = require("node:child_process");
const {mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync} = require("node:fs");
const {tmpdir} = require("node:os");
const {join} = require("node:path");
const {test} = require("node:test");
const css = require("css-tree");

const folder = mkdtempSync(join(tmpdir(), "rowvane-parts-"));
test.after(() => rmSync(folder, {recursive: true}));

const published = ["cssgen", "xmlgen", "xsltgen"].map(part => `${part}(publishpath="${folder}" resourcebase=".")`);
const report = `release 10.5;
rowvane(units=1)
detail(height=40 color="255~tif(id = 2, 16777215, 15790320)")
footer(height=20)
table(column=(type=long name=id dbname="id" key=yes) column=(type=char(40) name=name dbname="name" update=yes)
    column=(type=char(1) name=paid dbname="paid" update=yes))
data(1, "Ann {1}", "Y", 2, "B'ob ~"x~" <b>", "N", 3, null, "Y")
text(band=footer text="Total & more" x="0" y="0" width="200" height="18" font.face="Liberation Sans" font.height="-10")
rectangle(band=detail x="300" y="2" width="30" height="30" brush.color="255" brush.hatch="6" pen.color="0" pen.width="1")
column(band=detail id=2 name=größe x="0" y="0" width="200" height="18" border="2" font.face="Liberation Sans"
    font.height="-10" tabsequence=10)
column(band=detail id=3 name=paid x="210" y="0" width="60" height="18" checkbox.text="Paid" checkbox.on="Y" checkbox.off="N"
    font.face="Liberation Sans" font.height="-10" tabsequence=20)
htmlgen(generatejavascript="0")
${published.join("\n")}`;

function page(type) {
    writeFileSync(join(folder, "report.rv"), report);
    execFileSync(process.env.ROWVANE, [join(folder, "report.rv"), "--type", type, "--output", join(folder, "page." + type)]);
    return readFileSync(join(folder, "page." + type), "utf8");
}
const newest = ending => join(folder, readdirSync(folder).filter(name => name.startsWith("razIV") && name.endsWith(ending)).at(-1));

test("browsers support each style rule", () => {
    page("xhtml");
    const problems = [];
    const text = readFileSync(newest(".css"), "utf8");
    assert.match(text, /^[\0-\x7f]*$/);  // independent of the encoding that the server specifies
    const rules = css.parse(text, {onParseError: error => problems.push(error.message)});
    css.walk(rules, {visit: "Declaration", enter: node => {
        const {error} = css.lexer.matchDeclaration(node);
        if (error) problems.push(error.message);
    }});
    assert.deepEqual(problems, []);
});

test("an XSLT processor creates the same page", () => {
    // Bands have fixed positions, so their order doesn't matter. Names and texts are compared, but not the
    // notation of XML.
    const bands = markup => markup.match(/<form name="razIV_dataForm"[^>]*>([^]*)<\/form>/)[1]
        .replace(/razIV_(band|detail)_\d+/g, "band").replace(/<(\w+)([^>]*?) ?\/>/g, "<$1$2></$1>")
        .replace(/&#x(\w+);/g, (_, code) => String.fromCodePoint(parseInt(code, 16)))
        .replace(/&#34;|&quot;/g, '"').replace(/&#39;|&apos;/g, "'").replace(/>\s+</g, "><").trim()
        .split(/(?=<div class="band")/).sort();
    const whole = page("xhtml");
    page("xmlweb");
    const made = execFileSync("xsltproc", [newest(".xsl"), newest(".xml")], {encoding: "utf8"});
    assert.deepEqual(bands(made), bands(whole));
});
