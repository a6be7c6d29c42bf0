// Notes for the next page in the same tab: which update was sent.

// Leaves a note for the next page. Null removes it. Browsers can refuse to store notes.
function RV_leaveNote(name, text) {
    try {
        if (text === null) sessionStorage.removeItem("rowvane_" + name);
        else sessionStorage.setItem("rowvane_" + name, text);
    } catch {}
}

// Returns a note and removes it. Returns null if there is none.
function RV_takeNote(name) {
    try {
        return sessionStorage.getItem("rowvane_" + name);
    } catch {
        return null;
    } finally {
        RV_leaveNote(name, null);
    }
}

// Notes that an update is being sent. It replaces all controls of the page. The notes exist until one of their pages
// is shown again.
function RV_noteUpdate() {
    const update = {time: Date.now(), pages: globalThis.history?.length};
    for (const control of RV_controls.values()) {
        control.sentUpdate = update;
        RV_leaveNote(control.name + "_update", String(update.time));
    }
}
