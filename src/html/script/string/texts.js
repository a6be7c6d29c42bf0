// Strings, and their formats "value;null". Formats contain @ or X for any character, A for a letter or digit,
// ! for upper case, ^ for lower case, and # or 0 for a digit.

var RV_StringSection = class extends RV_FormatSection {
    get symbols() {
        return "[@xa!^#0]";
    }

    keyword(name) {
        if (name === "general") this.parts.push({place: "rest"});
        else super.keyword(name);
    }

    symbol(symbol) {
        this.parts.push({place: symbol.toLowerCase()});
    }
};

// Returns the character for a placeholder, or a blank if the character isn't allowed there.
function RV_characterAt(place, character) {
    const isLetterOrDigit = /[\p{L}\p{N}]/u.test(character);
    switch (place) {
        case "@":
        case "x":
            return character;
        case "a":
            return isLetterOrDigit ? character : " ";
        case "!":
            return isLetterOrDigit || character === RV_decimalChar ? RV_upperCase(character) : " ";
        case "^":
            return isLetterOrDigit || character === RV_decimalChar ? character.toLowerCase() : " ";
        default:
            return /[0-9]/.test(character) ? character : " ";
    }
}

// Converts text to upper case, except letters that would become two letters.
function RV_upperCase(text) {
    const capitals = text.toUpperCase();
    if (capitals.length === text.length) return capitals;
    return text.replace(/[^]/gu, (letter) => {
        const capital = letter.toUpperCase();
        return capital.length === letter.length ? capital : letter;
    });
}

function RV_FormatString(format, value, control) {
    const sections = RV_readFormat(format ?? "", RV_StringSection, 2);
    if (!sections) return value ?? "";
    const section = (value == null && sections[1]) || sections[0];
    RV_setFormatColor(this, control, section);
    let rest = String(value ?? "");
    if (RV_hasLiterals(section, rest)) return rest;
    return section.parts
        .map((part) => {
            if (typeof part === "string") return part;
            const length = part.place === "rest" ? rest.length : 1;
            const taken = rest.slice(0, length);
            rest = rest.slice(length);
            if (part.place === "rest") return taken;
            return taken ? RV_characterAt(part.place, taken) : " ";
        })
        .join("");
}

// Returns the text without the literals of a mask, or undefined if the text doesn't fit.
function RV_parseStringAgainstMask(text, mask) {
    const sections = mask ? RV_readFormat(mask, RV_StringSection, 2) : null;
    if (!sections) return text;
    const typed = new RV_TypedText(text);
    let value = "";
    for (const part of sections[0].parts) {
        if (typed.rest === "") break;
        if (typeof part === "string") {
            if (!typed.take(part)) return undefined;
        } else if (part.place === "rest") {
            value += typed.takeMatch(/[^]*/y);
        } else {
            const character = typed.takeMatch(/[^]/y);
            const accepted = RV_characterAt(part.place, character);
            if (accepted === " " && character !== " ") return undefined;
            value += accepted;
        }
    }
    return typed.rest === "" ? value.replace(/ +$/, "") : undefined;
}

// Returns whether the text fits a format and already contains all its literals.
function RV_hasLiterals(section, text) {
    const typed = new RV_TypedText(text);
    const fits = (part) => {
        if (typeof part === "string") return typed.take(part);
        const character = typed.takeMatch(/[^]/y);
        return part.place !== "rest" && character !== "" &&
            (character === " " || RV_characterAt(part.place, character) !== " ");
    };
    return section.parts.some((part) => typeof part === "string") && section.parts.every(fits) && typed.rest === "";
}

// Removes the separators from a text if they differ from those of the mask. Each group of characters is a part
// of the mask, and blanks complete it. If the groups don't fit, the user has formed others: "DE 89 3704 0044" for
// "!!## #### ####". Returns the text unchanged if it has a character too many: "1.555" for "##.##", or
// "80-555-10001" for "(###) ###-####". Masks such as "!!!!!!!!" are for words: "O'Neill" isn't "ONEILL".
function RV_withoutSeparators(text, parts) {
    const places = parts.map((part) => (part.place ? "\0" : part)).join("");
    const acceptsSigns = parts.some(({place}) => place === "rest" || (place && RV_characterAt(place, "-") === "-"));
    if (acceptsSigns || /[\p{L}\p{N}]/u.test(places)) return text;
    const groups = text.match(/[\p{L}\p{N}]+/gu) ?? [text], ends = [0];
    for (const part of places.match(/\0+/g) ?? []) ends.push(ends.at(-1) + part.length);
    let inParts = "";
    for (const group of groups) inParts = inParts.padEnd(ends.find((end) => end >= inParts.length)) + group;
    if (inParts.length <= ends.at(-1)) return inParts;
    const isTooLong = groups.at(-1).length > ends.at(-1) - ends.at(-2);
    const hasNumbers = /\0.*[.,:/].*\0/.test(places);
    const hasWords = ends.length === 2 && !parts.some(({place}) => /[#0]/.test(place));
    return hasNumbers || hasWords || (groups.length === ends.length - 1 && isTooLong) ? text : groups.join("");
}

// Returns the value of a text that the user typed in place of another value. It doesn't include the literals
// of the format, unless the previous value did. Returns undefined if the text doesn't fit a mask.
function RV_readTypedString(text, format, before, isMask) {
    const sections = format ? RV_readFormat(format, RV_StringSection, 2) : null;
    if (!sections) return text;
    let typed = text.replace(/ +$/, ""), plain = RV_parseStringAgainstMask(text, format);
    // The user can leave out the literals of a mask, or type other separators. If the mask has none, a space
    // also fits in the place of a digit.
    const {parts} = sections[0], hasDigits = parts.some(({place}) => /[#0]/.test(place));
    const hasGroups = typed.includes(" ") && hasDigits && parts.every(({place}) => place);
    if (isMask && (plain === undefined || hasGroups)) {
        const characters = RV_withoutSeparators(typed, parts);
        typed = RV_FormatString(format, characters);
        plain = RV_parseStringAgainstMask(typed, format);
        if (plain?.toLowerCase() !== characters.toLowerCase()) return undefined;
    }
    if (plain && RV_hasLiterals(sections[0], before ?? "")) return typed;
    // If the format isn't a mask, text without its literals is valid, too.
    return isMask || plain?.length < typed.length ? plain : text;
}

// These functions parse text according to the current edit mask.
function RV_StringParse(text) {
    return RV_parseStringAgainstMask(text, gMask) ?? null;
}

function RV_IsString(text) {
    return text === "" || RV_StringParse(text) !== null;
}

// Letters that Unicode doesn't decompose, and the letters like which they are sorted.
var RV_likeLetters = {
    "\u00df": "ss", "\u00e6": "ae", "\u00f8": "o", "\u0111": "d", "\u0131": "i", "\u0142": "l", "\u0153": "oe",
};

// Returns the properties of each letter that determine the order of names.
function RV_letterWeights(text) {
    const weights = [];
    const add = ([letter, ...accents], isUpper) => {
        const group = /\p{L}/u.test(letter) ? 2 : /[0-9]/.test(letter) ? 1 : 0;
        // A separate accent belongs to the previous letter.
        if (weights.length > 0 && /\p{M}/u.test(letter)) accents.unshift(letter);
        else weights.push({letter: group * 2 ** 24 + letter.codePointAt(0), accents: 0, isUpper});
        const last = weights.at(-1);
        for (const accent of accents) last.accents = last.accents * 0x110000 + accent.codePointAt(0);
    };
    for (const character of text) {
        const [lower] = character.toLowerCase(), isUpper = lower !== character, like = RV_likeLetters[lower];
        if (like) [...like].forEach((letter) => add([letter, lower], isUpper));
        else add(lower.normalize("NFD"), isUpper);
    }
    return weights;
}

// Compares names as users expect it, and in the same way as the library. Symbols come first, then digits,
// then letters. Accents only matter if all letters are the same, and upper and lower case only if the accents
// are the same, too. Returns 0 only for identical strings.
function RV_compareNames(a, b) {
    const left = RV_letterWeights(a), right = RV_letterWeights(b);
    for (const kind of ["letter", "accents", "isUpper"]) {
        for (let i = 0; i < Math.max(left.length, right.length); ++i) {
            const difference = (left[i]?.[kind] ?? -1) - (right[i]?.[kind] ?? -1);
            if (difference !== 0) return difference;
        }
    }
    return a < b ? -1 : Number(a > b);
}

function RV_Trim(text) {
    return text.replace(/^ +| +$/g, "");
}

function RV_LeftTrim(text) {
    return text.replace(/^ +/, "");
}

function RV_RightTrim(text) {
    return text.replace(/ +$/, "");
}

function RV_Fill(text, length) {
    return "".padEnd(length, text);
}

// Positions count from 1.
function RV_Mid(text, start, length = text.length) {
    const first = Math.max(RV_toWhole(start), 1) - 1;
    return text.slice(first, first + Math.max(RV_toWhole(length), 0));
}

function RV_Replace(text, start, length, replacement) {
    const first = Math.max(RV_toWhole(start), 1) - 1;
    return text.slice(0, first) + replacement + text.slice(first + Math.max(RV_toWhole(length), 0));
}

function RV_Right(text, length) {
    return length < 0 ? text : text.slice(Math.max(text.length - length, 0));
}

function RV_Space(count) {
    return "".padEnd(count);
}

function RV_WordCap(text) {
    return text.toLowerCase().replace(/(^| )[^ ]/gu, RV_upperCase);
}

// Returns a LIKE pattern as a regular expression that matches anywhere. Other characters keep their meaning
// in regular expressions.
function RV_ConvertLike(pattern, escape) {
    let source = "";
    for (let i = 0; i < pattern.length; ++i) {
        if (pattern[i] === escape) source += pattern[++i] ?? "";
        else source += {"%": ".*", "_": "."}[pattern[i]] ?? pattern[i];
    }
    return new RegExp(source);
}
