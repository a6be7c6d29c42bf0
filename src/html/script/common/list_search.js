// The search for an entry of a list by the letters that the user types. The rules are those of windows, and
// tests/control/typed_letters.txt contains examples.

// Removes accents. Other marks, such as the vowels of Hindi, are letters.
function RV_withoutAccents(text) {
    return text.normalize("NFD").replace(/[\u0300-\u036f]/g, "");
}

var RV_ListSearch = class {
    constructor() {
        this.end();
    }

    end() {
        this.lastKey = -Infinity;
    }

    // Returns whether a key at this time, in milliseconds, continues the search. A pause ends it.
    isActive(time) {
        return time - this.lastKey < 1000;
    }

    // Adds a letter. Returns the entry of the list that it selects, or -1 if it is ignored.
    type(letter, time, {options, selectedIndex}) {
        if (!this.isActive(time)) {
            this.texts = [...options].map(({text}) => RV_upperCase(text));
            this.plainTexts = this.texts.map(RV_withoutAccents);
            this.letters = "";
        }
        this.lastKey = time;
        if (this.letters === "") {
            this.earlierLetters = [];    // before each typed letter, even if it was ignored
            this.afterBackspace = null;  // the letters that were typed since the last Backspace
        }
        const {letters, afterBackspace} = this, capital = RV_upperCase(letter);
        this.earlierLetters.push(letters);
        // After two letters of a name, a letter that continues no entry is a typing error. Some users correct a name
        // with Backspace, others begin another one.
        const continuesName = letters.length > 1 && [...letters].some((other) => other !== capital);
        for (const start of [letters, afterBackspace ?? letters, continuesName ? letters : ""]) {
            const entry = this.find(start + capital, selectedIndex);
            if (entry < 0) continue;
            this.letters = start + capital;
            if (afterBackspace !== null) this.afterBackspace += capital;
            return entry;
        }
        return -1;
    }

    // Removes the last letter, even if it was ignored. Selects no other entry.
    erase(time) {
        if (!this.isActive(time) || this.letters === "") return;
        this.lastKey = time;
        this.letters = this.earlierLetters.pop();
        this.afterBackspace = "";
    }

    // Returns the entry that equals the typed letters, or else begins with them, or -1. A single letter selects the
    // next entry. If no entry has these letters, ignores accents, because browsers report an "e" if the user types it
    // after an accent.
    find(letters, selected) {
        const plain = RV_withoutAccents(letters), current = Math.max(selected, 0);
        const next = letters.length > 1 ? current : selected + 1;
        const search = (texts, first, fits) => {
            const entry = texts.findIndex((text, place) => place >= first && fits(text));
            return entry < 0 ? texts.findIndex(fits) : entry;
        };
        const entries = [
            search(this.texts, current, (text) => text === letters),
            search(this.plainTexts, current, (text) => text === plain),
            search(this.texts, next, (text) => text.startsWith(letters)),
            search(this.plainTexts, next, (text) => text.startsWith(plain)),
        ];
        return entries.find((entry) => entry >= 0) ?? -1;
    }
};
