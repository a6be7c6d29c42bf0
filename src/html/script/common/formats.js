// What the formats of numbers, dates and texts share. A format has sections, for example for negative
// numbers; a section is a list of parts: texts that stand for themselves, and places that a value fills.

// The sections as texts, null when a quote or bracket stays open.
function RV_splitFormat(format) {
    const section = /((?:\\[^]|'[^']*'|\[[^\]]*\]|[^;\\'[])*)(;|$)/y;
    const texts = [];
    for (;;) {
        const match = section.exec(format);
        if (!match) return null;
        texts.push(match[1]);
        if (!match[2]) return texts;
    }
}

// Reads a format into sections of a class; null when it is malformed or has more than there can be.
function RV_readFormat(format, Section, most) {
    const sections = RV_splitFormat(format)?.map((text, number) => new Section(number).read(text).finish());
    if (!sections || sections.length > most) return null;
    return sections.every((section) => section.isValid && section.parts.length > 0) ? sections : null;
}

var RV_FormatSection = class {
    constructor(number) {
        this.number = number;
        this.parts = [];
        this.color = "";
        this.isValid = true;
    }

    read(text) {
        // Every class has its `symbols`: what is neither a keyword nor a literal.
        const elements = new RegExp(`\\[([^\\]]*)\\]|'([^']*)'|\\\\([^])|(${this.symbols})|[^]`, "gi");
        for (const [element, keyword, quoted, escaped, symbol] of text.matchAll(elements)) {
            if (keyword !== undefined) this.keyword(keyword.toLowerCase());
            else if (symbol) this.symbol(symbol);
            else this.literal(quoted ?? escaped ?? element);
        }
        return this;
    }

    // The form of the region in place of a keyword. One that names itself would never end.
    insert(format) {
        if (format.includes("[")) this.isValid = false;
        else this.read(format);
    }

    literal(text) {
        if (typeof this.parts.at(-1) === "string") this.parts.push(this.parts.pop() + text);
        else this.parts.push(text);
    }

    keyword(name) {
        if (/^(black|blue|cyan|green|magenta|red|white|yellow)$/.test(name)) this.color = name;
        else if (parseInt(name, 10)) this.color = "#" + convertToRGB(name);
    }

    finish() {
        return this;
    }
};

// Six hexadecimal digits, red first, of a number that has blue in its high byte.
function convertToRGB(color) {
    const number = parseInt(color, 10) || 0;
    const parts = [number, number >> 8, number >> 16];
    return parts.map((part) => (part & 0xff).toString(16).padStart(2, "0")).join("");
}

// A format function may be a method of an object that colours its field.
function RV_setFormatColor(object, control, section) {
    if (control && object?.bStylePositioning) control.style.color = section.color;
}

// Typed text that is read along the parts of a format.
var RV_TypedText = class {
    constructor(text) {
        this.rest = text;
    }

    // Whether the text goes on with the expected one, which it then has passed.
    take(expected) {
        if (!this.rest.startsWith(expected)) return false;
        this.rest = this.rest.slice(expected.length);
        return true;
    }

    // What matches a sticky pattern here, perhaps nothing.
    takeMatch(pattern) {
        pattern.lastIndex = 0;
        const match = pattern.exec(this.rest)?.[0] ?? "";
        this.rest = this.rest.slice(match.length);
        return match;
    }
};
