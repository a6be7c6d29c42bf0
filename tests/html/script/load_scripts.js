// Loads the scripts of web pages into a separate context, as a page does.
const fs = require("node:fs");
const path = require("node:path");
const vm = require("node:vm");

const folder = path.join(__dirname, "../../../src/html/script");

// `globals` can contain a document, for example.
module.exports = function loadScripts(globals = {}) {
    const context = vm.createContext({...globals});
    for (const script of ["common", "date", "number", "string"]) {
        const files = fs.readdirSync(path.join(folder, script)).sort();
        const text = files.map((file) => fs.readFileSync(path.join(folder, script, file), "utf8")).join("\n");
        vm.runInContext(text, context, {filename: script + ".js"});
    }
    return context;
};
