const assert = require("node:assert");
const fs = require("node:fs");
const path = require("node:path");
const {test} = require("node:test");
const loadScripts = require("./load_scripts.js");

const scripts = loadScripts();

// Returns the entry that is selected after some keys. "<" is Backspace, and "|" is a pause of a second.
function selectedAfter(typed, names, selected) {
    const search = new scripts.RV_ListSearch();
    const list = {options: names.map((text) => ({text})), selectedIndex: names.indexOf(selected)};
    let time = 0;
    for (const key of typed) {
        time += key === "|" ? 1000 : 50;
        if (key === "<") search.erase(time);
        if ("<|".includes(key)) continue;
        const entry = search.type(key, time, list);
        if (entry >= 0) list.selectedIndex = entry;
    }
    return names[list.selectedIndex] ?? "";
}

test("Typed letters select the same entry as in windows", () => {
    const table = fs.readFileSync(path.join(__dirname, "../../control/typed_letters.txt"), "utf8");
    for (const row of table.split("\n").filter((line) => line && !line.startsWith("#"))) {
        const [names, selected, typed, expected] = row.split(";").map((part) => part.trim());
        assert.strictEqual(selectedAfter(typed, names.split(", "), selected), expected, row);
    }
});

// Browsers report "e" if the user types an accent and then this letter.
test("Letters without accents also find names with accents", () => {
    for (const [names, typed, expected] of [
        ["Garbo, Garc\u00eda, Garcia Lorca", "garcia", "Garc\u00eda"],
        ["Garc\u00eda, Garcia", "garcia", "Garcia"],
        ["Garc\u00eda, Garcia", "garc\u00eda", "Garc\u00eda"],
        ["Emil, \u00c9mile", "emile", "\u00c9mile"],
        ["\u0928\u093f\u0936\u093e, \u0928\u0940\u0932", "\u0928\u0940", "\u0928\u0940\u0932"],  // vowels, not accents
        ["\u039a\u03a9\u03a3\u03a4\u0391, \u039a\u03a9\u03a3\u03a4\u0391\u03a3", "\u03ba\u03c9\u03c3\u03c4\u03b1\u03c2", "\u039a\u03a9\u03a3\u03a4\u0391\u03a3"],
    ])
        assert.strictEqual(selectedAfter(typed, names.split(", "), ""), expected, typed);
});
