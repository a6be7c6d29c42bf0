const assert = require("node:assert");
const fs = require("node:fs");
const path = require("node:path");
const {test} = require("node:test");
const loadScripts = require("./load_scripts.js");

test("Pages have the operations that are marked for them, and no others", () => {
    const list = fs.readFileSync(path.join(__dirname, "../../../src/expr/opcodes.def"), "utf8");
    const names = (macro) => [...list.matchAll(new RegExp(`^${macro}\\(\\d+, (\\w+),`, "gm"))].map(([, name]) => name);
    const {RV_Expr} = loadScripts();
    assert.deepStrictEqual(names("PAGE_OPCODE").filter((name) => typeof RV_Expr[name] !== "function"), []);
    // These take more than their operands.
    const others = /^(IsRowModified|IsRowNew|CurrentRow|When.*)$/;
    assert.deepStrictEqual(names("OPCODE").filter((name) => name in RV_Expr && !others.test(name)), []);
});
