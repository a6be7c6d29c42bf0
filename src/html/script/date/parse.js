// Dates and times that people type.

// The order of day, month and year in the short date of the region: "mdy".
function RV_dateOrder() {
    const order = RV_shortDateFormat.toLowerCase().replace(/[^dmy]/g, "").replace(/(.)\1+/g, "$1");
    return [.../^(?!.*(.).*\1)[dmy]{3}$/.test(order) ? order : "mdy"];
}

// From 1, for a long or short name of the region or in English, in any case; -1 for others.
function RV_monthSearch(name) {
    const wanted = name.toLowerCase().replace(/\.$/, "");
    const isWanted = (month) => month.toLowerCase().replace(/\.$/, "") === wanted;
    const lists = [RV_shortMonthNames, RV_longMonthNames, RV_englishMonthNames.map((month) => month.slice(0, 3)),
        RV_englishMonthNames];
    return lists.map((names) => names.findIndex(isWanted) + 1).find(Boolean) ?? -1;
}

// The year that two digits stand for.
function RV_fullYear(year) {
    return year < 50 ? 2000 + year : 1900 + year;
}

// A value of a type (date, time or datetime) from its parts, undefined when there is no such day or time.
function RV_makeDatetime(type, {y = 1900, m = 1, d = 1, hour = 0, min = 0, sec = 0, msec = 0}) {
    if (hour > 23 || min > 59 || sec > 59) return undefined;
    if (type === "time") return new RV_TimeClass(hour, min, sec, msec);
    if (y > 9999 || m < 1 || m > 12 || d < 1 || d > RV_daysInMonth(y, m)) return undefined;
    if (type === "date") return new RV_DateClass(y - 1900, m - 1, d);
    return new RV_DatetimeClass(y - 1900, m - 1, d, hour, min, sec, msec);
}

// Reads "7/4/03 10:30 pm" or "July 4, 2003" in the order of the region, and otherwise the forms that programs
// exchange, which begin with the year: "20030704", and "65-03-04" where that can be no day. Undefined when it is
// no such value.
function RV_parseDatetimeString(text, type) {
    const plain = text.trim().replace(/^(\d{4})(\d\d)(\d\d)(?!\d)/, "$1-$2-$3").replace(/^(.{10})T/, "$1 ");
    const value = RV_readDatetime(plain, type, RV_dateOrder());
    const isYearFirst = type === "time" || /^(\d{4}(?!\d)|(3[2-9]|[4-9]\d)-\d\d-\d\d(?!\d))/.test(plain);
    return value ?? (isYearFirst ? RV_readDatetime(plain, type, [..."ymd"]) : undefined);
}

function RV_readDatetime(plain, type, order) {
    const time = ["hour", "min", "sec", "msec"];
    const sections = {date: order, time, datetime: [...order, ...time]}[type];
    const parts = {};
    let at = 0, isSeparated = true;
    // "Jan." is an abbreviation; May is none.
    for (const [token] of plain.matchAll(/[/,.:-]|\d+|(?!may)\p{L}{3}\.|\p{L}+|\S/giu)) {
        const section = sections[at];
        if (/^[/,.:-]$/.test(token)) {
            if (isSeparated || !section) return undefined;
            isSeparated = true;
            continue;
        }
        const half = /^([ap])m$/i.exec(token)?.[1].toLowerCase();
        if (half && parts.hour !== undefined) {
            if (at > sections.length || !RV_setHalfDay(parts, half)) return undefined;
            at = sections.length + 1;  // nothing may follow
            continue;
        }
        if (!section) return undefined;
        const value = RV_readDatePart(section, token);
        if (value === undefined) return undefined;
        parts[section] = value;
        ++at;
        isSeparated = false;
    }
    const needed = type === "time" ? "hour" : order[2];
    return parts[needed] === undefined ? undefined : RV_makeDatetime(type, parts);
}

function RV_readDatePart(section, token) {
    if (!/^\d/.test(token)) {
        const month = section === "m" ? RV_monthSearch(token.replace(".", "")) : -1;
        return month > 0 ? month : undefined;
    }
    const number = Number(token);
    if (section === "y" && token.length === 4) return number;
    if (section === "y") return token.length === 2 ? RV_fullYear(number) : undefined;
    if (section === "msec") return token.length <= 6 ? Number(token.padEnd(6, "0")) : undefined;
    return token.length <= 2 ? number : undefined;
}

// Puts an hour from 1 to 12 into its half of the day.
function RV_setHalfDay(parts, half) {
    if (parts.hour > 12 || (parts.hour === 0 && half === "a" && !parts.min)) return false;
    parts.hour = (parts.hour % 12) + (half === "p" ? 12 : 0);
    return true;
}

// Reads a text along an edit mask; null when it shows no value, undefined when it doesn't fit.
function RV_parseDatetimeStringAgainstMask(text, type, mask) {
    const sections = RV_readFormat(mask, RV_DateSection, 2);
    const plain = text.trim();
    if (!sections) return plain ? RV_parseDatetimeString(plain, type) : null;
    // A null shows zeros in the places of a date; a time of zeros is midnight.
    const showsNull = plain === RV_FormatDate(mask, null).trim() && (type !== "time" || sections[1]);
    if (plain === "" || showsNull) return null;

    const typed = new RV_TypedText(plain);
    const parts = {};
    const takeNumber = (digits) => {
        const taken = typed.takeMatch(new RegExp(`\\d{${digits}}`, "y"));
        return taken === "" ? undefined : Number(taken);
    };
    const read = ({place, length, isUpper}) => {
        if (place === "y") {
            const digits = typed.takeMatch(length === 2 ? /\d{2}/y : /\d{4}|\d{2}/y);
            return digits.length === 2 ? RV_fullYear(Number(digits)) : digits ? Number(digits) : undefined;
        }
        if (place === "m" && length > 2) {
            const month = RV_monthSearch(typed.takeMatch(/\p{L}+/uy));
            if (length === 3 && RV_shortMonthNames[month - 1]?.endsWith(".")) typed.take(".");
            return month > 0 ? month : undefined;
        }
        if (place === "msec") {
            const digits = typed.takeMatch(new RegExp(`\\d{${length}}`, "y"));
            return digits ? Number(digits.padEnd(6, "0")) : undefined;
        }
        if (place !== "half") return takeNumber("1,2");
        const half = typed.takeMatch(length > 1 ? /[ap]m/iy : /[ap]/iy);
        const expected = isUpper ? half.toUpperCase() : half.toLowerCase();
        return half && half === expected ? half[0].toLowerCase() : undefined;
    };
    for (const part of sections[0].parts) {
        if (typeof part === "string") {
            if (!typed.take(part)) return undefined;
        } else if (part.place !== "d" || part.length <= 2) {  // the name of a day can't be typed
            parts[part.place] = read(part);
            if (parts[part.place] === undefined) return undefined;
        } else {
            return undefined;
        }
    }
    if (typed.rest !== "") return undefined;
    if (parts.half && (parts.hour > 12 || (parts.half === "p" && parts.hour === 0))) return undefined;
    if (parts.half) parts.hour = (parts.hour % 12) + (parts.half === "p" ? 12 : 0);
    return RV_makeDatetime(type, parts);
}

function RV_parseTyped(text, type) {
    return gMask ? RV_parseDatetimeStringAgainstMask(text, type, gMask) : RV_parseDatetimeString(text, type);
}

// These read a text along the edit mask in force; null when it doesn't fit or shows no value.
function RV_DateParse(text) {
    return RV_parseTyped(text, "date") ?? null;
}

function RV_DatetimeParse(text) {
    return RV_parseTyped(text, "datetime") ?? null;
}

function RV_TimeParse(text) {
    return RV_parseTyped(text, "time") ?? null;
}

function RV_IsDate(text, nilIsNull = false) {
    return text === "" ? nilIsNull : RV_parseTyped(text, "date") !== undefined;
}

function RV_IsDatetime(text, nilIsNull = false) {
    return text === "" ? nilIsNull : RV_parseTyped(text, "datetime") !== undefined;
}

function RV_IsTime(text, nilIsNull = false) {
    return text === "" ? nilIsNull : RV_parseTyped(text, "time") !== undefined;
}
