const assert = require("node:assert");
const fs = require("node:fs");
const path = require("node:path");
const {test} = require("node:test");
const loadScripts = require("./load_scripts.js");

test("Pages support exactly the operations that are marked for them", () => {
    const list = fs.readFileSync(path.join(__dirname, "../../../src/expr/opcodes.def"), "utf8");
    const names = (macro) => [...list.matchAll(new RegExp(`^${macro}\\(\\d+, (\\w+),`, "gm"))].map(([, name]) => name);
    const {RV_Expr} = loadScripts();
    assert.deepStrictEqual(names("PAGE_OPCODE").filter((name) => typeof RV_Expr[name] !== "function"), []);
    // These operations need more than their operands.
    const others = /^(IsRowModified|IsRowNew|CurrentRow|When.*)$/;
    assert.deepStrictEqual(names("OPCODE").filter((name) => name in RV_Expr && !others.test(name)), []);
});

test("Expressions that compare long keys are left to the library", () => {
    const {RV_Expr} = loadScripts();
    const rows = [[{}, "1234567890123456789", 5]], exprCtx = {row: 0, rv: {rows, rowCount: 1}};
    const id = () => RV_Expr.decimalColumn(exprCtx, 1, 0);
    for (const [expression, value] of [
        [() => RV_Expr.Equal(id(), 1234567890123456788), undefined],
        [() => RV_Expr.In(id(), 5, 1234567890123456788), undefined],
        [() => id(), undefined],
        [() => RV_Expr.Concat("no. ", id()), undefined],
        [() => RV_Expr.Equal(id(), 5), false],
        [() => RV_Expr.IsNull(id()) ? 0 : RV_Expr.column(exprCtx, 2, 0), 5],
    ])
        assert.strictEqual(RV_Expr.evaluate(expression), value, String(expression));
});
