// The scripts of web pages in a context of their own, as a page holds them.
const fs = require("node:fs");
const path = require("node:path");
const vm = require("node:vm");

const folder = path.join(__dirname, "../../../src/html/script");

// Globals such as a document can be given.
module.exports = function loadScripts(globals = {}) {
    const context = vm.createContext({...globals});
    for (const script of ["common", "date", "number", "string"]) {
        const files = fs.readdirSync(path.join(folder, script)).sort();
        const text = files.map((file) => fs.readFileSync(path.join(folder, script, file), "utf8")).join("\n");
        vm.runInContext(text, context, {filename: script + ".js"});
    }
    return context;
};
