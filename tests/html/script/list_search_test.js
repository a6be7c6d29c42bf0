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
        ["Garbo, García, Garcia Lorca", "garcia", "García"],
        ["García, Garcia", "garcia", "Garcia"],
        ["García, Garcia", "garcía", "García"],
        ["Emil, Émile", "emile", "Émile"],
        ["निशा, नील", "नी", "नील"],  // these marks are vowels
        ["ΚΩΣΤΑ, ΚΩΣΤΑΣ", "κωστας", "ΚΩΣΤΑΣ"],
    ])
        assert.strictEqual(selectedAfter(typed, names.split(", "), ""), expected, typed);
});
