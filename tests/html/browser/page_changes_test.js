"use strict";
// Pages change what people changed, and nothing else.
const assert = require("node:assert");
const {test} = require("node:test");
const {browser, call, make, open, place, posted} = require("./shop.js");

// A field for each way in which a column can show a value.
const showing = cells => `release 10.5; rowvane(units=1 htmlrv=yes) detail(height=${cells.length * 20}) footer(height=24)
    table(${cells.map(([type], number) => `column=(type=${type} update=yes name=c${number} dbname="c${number}")`).join(" ")}
        retrieve="SELECT ${cells.map(([, value]) => value).join(", ")}" update="none")
    htmlgen(objectname="shop" htmlversion="4.0" selflink="next")
    ${cells.map(([, , look], number) => `column(band=detail id=${number + 1} name=c${number} ${look}
        x="0" y="${number * 20}" width="200" height="20" tabsequence=${number * 10 + 10})`).join(" ")}
    button(band=footer name=save text="save" action="13" ${place(0, 90)})`;

test("Who clicks into a field and leaves it changes nothing", async () => {
    const moment = "'1925-03-04 05:06:07.123456'";
    await make("shop", showing([
        ["number", "2.3456", 'format="0.0"'],
        ["number", "0.256", 'format="0%"'],
        ["number", "1234.567", 'format="$#,##0.00"'],
        ["number", "1234.567", 'edit.format="0"'],
        ["char(9)", "'5678'", 'format="@@-@@"'],
        ["char(9)", "'5678'", 'editmask.mask="@@-@@"'],
        ["date", "'1926-03-04'", 'format="dd.mm.yy"'],
        ["date", "'1925-03-04'", 'edit.format="dd.mm.yyyy"'],
        ["date", "'1925-03-04'", 'format="dd mmm yyyy"'],
        ["date", "'1925-03-04'", 'editmask.mask="dd.mm.yy"'],
        ["datetime", moment, 'format="dd.mm.yy"'],
        ["datetime", moment, 'format="hh:mm"'],
        ["datetime", moment, 'editmask.mask="hh:mm"'],
        ["datetime", moment, ""],
        ["time", "'05:06:07.123456'", ""],
    ]));
    await open(await call("page", "shop"));
    for (let number = 0; number < 15; ++number) {
        const shown = await browser.evaluate(`document.getElementsByName("c${number}_0")[0].value`);
        assert.notStrictEqual(shown, "", number);
        await browser.click(`[name=c${number}_0]`);
        const [action, context] = await posted("save");
        assert.strictEqual(action, "Update", number);
        assert.doesNotMatch(context, /ModifyRow/, number);
        assert.strictEqual(await browser.evaluate(`document.getElementsByName("c${number}_0")[0].value`), shown);
    }
});
