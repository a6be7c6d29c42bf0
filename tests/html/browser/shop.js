"use strict";
// A page of a small shop, for tests that use both controls of the library and a browser.
const assert = require("node:assert");
const {execFileSync, spawn} = require("node:child_process");
const {once} = require("node:events");
const {mkdtempSync, rmSync, writeFileSync} = require("node:fs");
const {tmpdir} = require("node:os");
const {join} = require("node:path");
const http = require("node:http");
const readline = require("node:readline");
const {after, before, beforeEach, afterEach} = require("node:test");
const {Browser} = require("./browser.js");

const folder = mkdtempSync(join(tmpdir(), "rowvane-pages-"));
const database = join(folder, "shop.db");
const sql = statement => execFileSync("sqlite3", [database, statement], {encoding: "utf8"}).trim();

// The articles of a shop, two on a page.
const column = (type, name, more = "") => `column=(type=${type} update=yes name=${name} dbname="${name}" ${more}) `;
const place = (number, width) => `x="${number * 110}" y="0" width="${width}" height="20" border="0"`;
const columns = column("long", "id", "key=yes") + column("char(20)", "name") +
    column("char(1)", "size", 'values="Small~tS/Large~tL/"') + column("long", "price");
const report = (name, height, objects) => `release 10.5;
    rowvane(units=1 htmlrv=yes) detail(height=${height}) footer(height=24)
    table(${columns} retrieve="SELECT id, name, size, price FROM article" update="article" sort="id A")
    htmlgen(objectname="${name}" pagesize="2" htmlversion="4.0" selflink="next") ${objects}`;
const fields = `column(band=detail id=1 name=id ${place(0, 90)} tabsequence=10)
    column(band=detail id=2 name=name ${place(1, 90)} tabsequence=20)
    column(band=detail id=3 name=size ${place(2, 90)} tabsequence=30 radiobuttons.columns=2)
    column(band=detail id=4 name=price ${place(3, 90)} tabsequence=40)
    compute(band=detail name=gross expression="price * 2" ${place(4, 90)})`;
const buttons = Object.entries({next: 4, save: 13, look: 18, order: 19, load: 2}).map(([name, action], number) =>
    `button(band=footer name=${name} text="${name}" action="${action}" ${place(number, 90)})`).join(" ");
const articles = report("shop", 20, fields + buttons + ` text(band=foreground text="Draft" ${place(0, 90)})`);

const browser = new Browser();
let controls, answers;
const call = async (...words) => {
    controls.stdin.write(JSON.stringify(words) + "\n");
    return JSON.parse((await answers.next()).value);
};
const make = async (name, definition, statements = "") => {
    await call("make", name, definition, database, folder);
    assert.strictEqual(await call("modify", name, statements), null);
};
const open = async content => {
    writeFileSync(join(folder, "page.html"), `<!DOCTYPE html><meta charset="utf-8">${content}`);
    await browser.open(`file://${folder}/page.html`);
};
const valueOf = field => browser.evaluate(`document.getElementsByName("${field}")[0]?.value`);
const type = async (field, text) => {
    await browser.replace(`[name=${field}]`, text);
    await browser.press("Tab");
};
// Returns what a click on a button would send.
const posted = async button => {
    await browser.evaluate("shop.OnSubmit = () => 1, 0");
    await browser.click("button", button);
    return browser.evaluate("[shop.action, shop.GetFullContext()]");
};

// Serves a page as host programs do, with one control for all requests or with a new one for each. Returns
// the address, and the results of all requests so far.
const serve = async (context, definition, {statements = "", isKept = true, kind = "html", around = "PAGE"} = {}) => {
    await make("shop", definition, statements);
    const served = {answers: [], delay: 0, showPicture: response => response.end()};
    const perform = async ({shop_action: action, shop_context: changes}) => {
        if (action === undefined) return;
        if (!isKept) await make("shop", definition, statements);
        served.answers.push(await call("post", "shop", action, changes));
        served.message = await call("message", "shop");  // before the page is written
        await new Promise(resolve => setTimeout(resolve, served.delay));
    };
    let last = Promise.resolve();
    const server = http.createServer(async (request, response) => {
        const body = Buffer.concat(await request.toArray()).toString();
        if (request.url === "/picture") {
            response.setHeader("cache-control", "no-store");  // requested with each visit
            return void served.showPicture(response);
        }
        if (request.url !== "/next") return response.writeHead(404).end();
        // Requests are processed one after the other.
        last = last.then(() => perform(Object.fromEntries(new URLSearchParams(body)))).then(async () => {
            const page = (request.method === "POST" && await served.respond?.()) || await call("page", "shop", kind);
            response.writeHead(200, {"content-type": "text/html"});
            response.end(`<!DOCTYPE html><meta charset="utf-8">${around.replace("PAGE", () => page)}`);
        });
    });
    await once(server.listen(0, "127.0.0.1"), "listening");
    context.after(() => server.close().closeAllConnections());
    served.address = `http://127.0.0.1:${server.address().port}/next`;
    await browser.open(served.address);
    return served;
};

before(async () => {
    const env = {...process.env, LD_PRELOAD: process.env.PRELOAD ?? "", ASAN_OPTIONS: "detect_leaks=0"};
    controls = spawn("python3", [join(__dirname, "controls.py")], {stdio: ["pipe", "pipe", "inherit"], env});
    answers = readline.createInterface({input: controls.stdout})[Symbol.asyncIterator]();
    await Browser.start(browser);
});
after(async () => {
    await browser.close();
    const ended = once(controls, "exit");
    controls.stdin.end();
    await ended;
    rmSync(folder, {recursive: true});
});
beforeEach(() => {
    rmSync(database, {force: true});
    sql("CREATE TABLE article (id INTEGER PRIMARY KEY, name TEXT, size TEXT, price INTEGER);" +
        "INSERT INTO article VALUES (1, 'Hoe', 'S', 10), (2, 'Pot', 'L', 20), (3, 'Rake', 'S', 30), (4, 'Axe', 'S', 40)");
    browser.problems = [];
    browser.messages = [];
});
afterEach(() => assert.deepStrictEqual(browser.problems, []));

module.exports = {articles, browser, buttons, call, column, fields, folder, make, open, place, posted, report, serve, sql, type, valueOf};
