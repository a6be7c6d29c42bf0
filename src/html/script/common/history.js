// People who come back to a page find what they changed there. The browser only fills the fields again, also those of
// another page at the same address, with texts of which the control would know nothing.

// When it has done so; never on other pages.
var RV_cameBack = RV_cameBack ?? new Promise((resolve) => {
    const look = () => performance.getEntriesByType("navigation")[0]?.type !== "navigate" && resolve();
    globalThis.addEventListener?.("pageshow", look, {once: true});
});

Object.assign(HTRV_RowvaneClass.prototype, {
    // A field that the browser fills, too. It belongs to no form.
    addMemory() {
        const id = this.name + "_changes";
        if (!globalThis.document?.body || document.getElementById(id)) return;
        document.body.append(Object.assign(document.createElement("textarea"), {id, name: id, hidden: true}));
    },

    // But for passwords, what goes to the database now, and new rows, which would be stored a second time.
    keepChanges() {
        const memory = globalThis.document?.getElementById(this.name + "_changes");
        if (!memory) return;
        const changes = this.rows.flatMap((row, place) => {
            const {itemStatus, number, colModified} = row[0];
            if (this.action === "Update" || (itemStatus & RV_ITEMSTATUS_NEW) !== 0) return [];
            const columns = Object.keys(colModified).map(Number);
            return columns.filter((column) => !this.objectShowing(place, column)?.password)
                .map((column) => [number, column, row[column]?.toContext?.() ?? row[column]]);
        });
        memory.value = JSON.stringify({context: this.context, changes});
    },

    restoreChanges() {
        this.dataForm?.reset();
        const kept = document.getElementById(this.name + "_changes")?.value;
        const {context, changes} = JSON.parse(kept || "{}");
        if (context !== this.context) return;
        for (const [row, column, value] of changes) this.changeItem(row, column, this.readValue(value, column));
    },
});
