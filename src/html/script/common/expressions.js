// What translated expressions call. An operation has the name that it has in expr/opcodes.def and gives what the
// library gives for it. Null stands for what can't be computed.
var RV_Expr = (function() {
    const isMissing = value => value === null || value === undefined;
    // Of a value that isn't there nothing can be computed.
    const strict = compute => (...values) => values.some(isMissing) ? null : compute(...values);
    const test = decide => (...values) => !values.some(isMissing) && decide(...values);

    // Thrown where a row is needed that isn't on the page.
    const elsewhere = {};

    // --- Dates: a date lacks the time, a time the date.

    const hasDate = moment => !(moment instanceof RV_TimeClass);
    const hasTime = moment => !(moment instanceof RV_DateClass);
    const dayCount = date => {
        const day = new Date(0);
        day.setUTCFullYear(date.year + 1900, date.month, date.day);
        return Math.round(day.getTime() / 86400000);
    };
    const seconds = time => time.hour * 3600 + time.min * 60 + time.sec;
    const dateOf = day => new RV_DateClass(day.getUTCFullYear() - 1900, day.getUTCMonth(), day.getUTCDate());
    const withTime = (date, time) =>
        new RV_DatetimeClass(date.year, date.month, date.day, time.hour, time.min, time.sec, time.msec);
    const midnight = {hour: 0, min: 0, sec: 0, msec: 0};
    const ofDate = part => strict(moment => hasDate(moment) ? part(moment) : null);
    const ofDateAnd = compute => strict((date, other) => hasDate(date) ? compute(date, other) : null);
    const ofTime = part => strict(moment => hasTime(moment) ? part(moment) : null);
    const weekDay = date => (dayCount(date) % 7 + 11) % 7;  // 1 January 1970 was a Thursday

    const orderOf = (parts, a, b) => {
        for (const part of parts)
            if (a[part] !== b[part]) return a[part] < b[part] ? -1 : 1;
        return 0;
    };
    const dateParts = ["year", "month", "day"], timeParts = ["hour", "min", "sec", "msec"];
    const dateOrder = (a, b) => hasDate(a) && hasDate(b) ? orderOf(dateParts, a, b) : hasDate(a) - hasDate(b);
    const timeOrder = (a, b) => hasTime(a) && hasTime(b) ? orderOf(timeParts, a, b) : hasTime(a) - hasTime(b);

    // Exactly: numbers without tolerance, texts by character code, a date before its midnight.
    const order = (a, b) => typeof a === "object" ? dateOrder(a, b) || timeOrder(a, b) : a < b ? -1 : a > b ? 1 : 0;

    // The library reads texts by the region alone, never by the mask of the field that is being checked.
    const withoutMask = (read, text) => {
        const mask = gMask;
        gMask = "";
        try {
            return read(text);
        } finally {
            gMask = mask;
        }
    };
    const readDate = (read, text) => {
        const value = withoutMask(read, text);
        if (!isMissing(value)) return value;
        const exchanged = text.trim().replace(/^(\d{4})(\d\d)(\d\d)(?!\d)/, "$1-$2-$3").replace(/^(.{10})T/, "$1 ");
        return withoutMask(read, exchanged) ?? null;
    };

    // --- Texts

    const collator = new Intl.Collator("en");
    const withoutEnd = text => text.replace(/ +$/, "");
    const compareTexts = decide => test((a, b) => decide(collator.compare(withoutEnd(a), withoutEnd(b))));
    const longest = 32000;
    const whole = count => Math.max(0, Math.trunc(count));
    const filled = (text, count) => text === "" ? "" : text.repeat(Math.ceil(count / text.length)).slice(0, count);

    // The parts of a LIKE pattern; null for one that fits nothing.
    const patternParts = (pattern, escape) => {
        const parts = [];
        for (let i = 0; i < pattern.length; ++i) {
            if (pattern[i] === escape) {
                if (++i === pattern.length) return null;
                parts.push({sign: pattern[i]});
            } else if (pattern[i] === "%") {
                if (parts.length > 0 && parts[parts.length - 1].many) return null;
                parts.push({many: true});
            } else {
                parts.push(pattern[i] === "_" ? {any: true} : {sign: pattern[i]});
            }
        }
        return parts;
    };
    const isLike = (text, pattern, escape) => {
        const parts = patternParts(pattern, escape);
        if (!parts) return false;
        let at = 0;
        for (let i = 0; i < parts.length;) {
            if (!parts[i].many) {
                if (at === text.length || (parts[i].sign !== undefined && parts[i].sign !== text[at])) return false;
                ++at;
                ++i;
                continue;
            }
            let sought = "";
            while (++i < parts.length && parts[i].sign !== undefined) sought += parts[i].sign;
            if (i === parts.length) return text.slice(at).endsWith(sought);
            const found = text.indexOf(sought, at);
            if (found < 0) return false;
            at = found + sought.length;
        }
        return at === text.length;
    };

    // --- Numbers

    const rounded = (number, places) => {
        const scale = Math.pow(10, places), scaled = Math.abs(number * scale) + 0.5;
        // 2.675 is stored a little lower and rounds to 2.68 all the same.
        return Math.sign(number) * Math.floor(scaled * (1 + Number.EPSILON)) / scale;
    };
    const truncated = (number, places) => {
        const scale = Math.pow(10, places);
        return Math.sign(number) * Math.floor(Math.abs(number * scale) + 5e-15) / scale;
    };
    // A negative base has odd roots.
    const power = (base, exponent) => {
        if (base >= 0 || exponent <= 0 || exponent >= 1) return Math.pow(base, exponent);
        const root = 1 / exponent;
        return root !== Math.floor(root) || root % 2 === 0 ? null : -Math.pow(-base, exponent);
    };
    const near = (a, b) => a === b || Math.abs(a - b) < 1e-15;

    const isNumberText = text => {
        const escaped = sign => sign.replace(/[^\w]/g, "\\$&");
        const group = escaped(RV_thousandsChar), mark = escaped(RV_decimalChar);
        const digits = group === "" ? "\\d+" : `(?:\\d{1,3}(?:${group}\\d{3})+|\\d+)`;
        return new RegExp(`^\\s*[-+]?(?:${digits}(?:${mark}\\d*)?|${mark}\\d+)(?:[eE][-+]?\\d+)?\\s*$`).test(text);
    };
    const plainNumber = text => text.trim().split(RV_thousandsChar || "\0").join("").replace(RV_decimalChar, ".");
    const readNumber = text => parseFloat(plainNumber(text)) || 0;
    const readWhole = (text, least, most) => {
        if (!isNumberText(text)) return 0;
        if (/[.e]/i.test(plainNumber(text))) return null;
        const value = readNumber(text);
        return value > most || value < least ? 0 : value;
    };

    const general = number => {
        let text = String(Number(number.toPrecision(15)));
        const exponent = text.indexOf("e");
        // Up to 15 places there is no exponent.
        if (exponent >= 0 && Math.abs(Number(text.slice(exponent + 1))) < 15)
            text = number.toFixed(14 - Number(text.slice(exponent + 1))).replace(/0+$/, "");
        else if (exponent < 0 && Math.abs(number) >= 1e15)
            text = Number(number.toPrecision(15)).toExponential();
        return text.replace(".", RV_decimalChar);
    };

    // As people read it, in the default formats.
    const toText = value => {
        if (isMissing(value)) return null;
        if (typeof value === "number") return general(value);
        if (typeof value !== "object") return String(value);
        if (!hasDate(value)) return RV_FormatDate("[TIME]", value);
        const isMidnight = !hasTime(value) || (seconds(value) === 0 && value.msec === 0);
        return RV_FormatDate(isMidnight ? "[SHORTDATE]" : "[SHORTDATE] [TIME]", value);
    };
    // STRING(value, format): the format tells what null looks like.
    const formatted = write => (value, format) => {
        if (format === undefined) return toText(value);
        if (format === null) return null;
        return typeof value === "boolean" ? RV_FormatString(format, String(value)) : write(format, value);
    };
    const formattedMoment = formatted((format, value) =>
        value === null ? null : /^(\[general\])?$/i.test(format) ? toText(value) : RV_FormatDate(format, value));

    const rowOf = (exprCtx, row) => {
        if (row < 0 || row >= exprCtx.rv.rowCount) return null;
        const found = exprCtx.rv.rows[row];
        if (!found) throw elsewhere;
        return found;
    };
    const statusOf = (exprCtx, row) => {
        const found = rowOf(exprCtx, isMissing(row) ? exprCtx.row : Math.trunc(row) - 1);
        return found ? found[0].itemStatus : 0;
    };

    const operations = {
        // The value of an expression; undefined where it needs a row that isn't on the page.
        evaluate(expression) {
            try {
                return expression();
            } catch (problem) {
                if (problem === elsewhere) return undefined;
                throw problem;
            }
        },
        // What a function of the page answered.
        known(value) {
            if (value === undefined) throw elsewhere;
            return value;
        },
        column(exprCtx, column, offset) {
            const row = rowOf(exprCtx, exprCtx.row + offset);
            return row && !isMissing(row[column]) ? row[column] : null;
        },
        // Those with more digits than numbers hold come as texts.
        decimalColumn(exprCtx, column, offset) {
            const value = operations.column(exprCtx, column, offset);
            return value === null ? null : Number(value);
        },

        Less: test((a, b) => a < b),
        LessEqual: test((a, b) => a < b || near(a, b)),
        NotEqual: test((a, b) => a !== b),
        Equal: test(near),
        Greater: test((a, b) => a > b),
        GreaterEqual: test((a, b) => a > b || near(a, b)),
        TextLess: compareTexts(found => found < 0),
        TextLessEqual: compareTexts(found => found <= 0),
        TextNotEqual: test((a, b) => withoutEnd(a) !== withoutEnd(b)),
        TextEqual: test((a, b) => withoutEnd(a) === withoutEnd(b)),
        TextGreater: compareTexts(found => found > 0),
        TextGreaterEqual: compareTexts(found => found >= 0),

        Negate: strict(a => -a),
        Multiply: strict((a, b) => a * b),
        Add: strict((a, b) => a + b),
        Subtract: strict((a, b) => a - b),
        Divide: strict((a, b) => b === 0 ? null : a / b),
        Power: strict(power),
        Mod: strict((a, b) => b === 0 ? null : a % b),
        Abs: strict(Math.abs),
        Acos: strict(Math.acos),
        Asin: strict(Math.asin),
        Atan: strict(Math.atan),
        Ceiling: strict(Math.ceil),
        Cos: strict(Math.cos),
        Exp: strict(Math.exp),
        Fact: strict(number => {
            if (number !== Math.floor(number) || number < 1 || number > 170) return null;
            let product = 1;
            for (let factor = 2; factor <= number; ++factor) product *= factor;
            return product;
        }),
        Int: strict(Math.floor),
        Log: strict(Math.log),
        LogTen: strict(Math.log10),
        Pi: strict(number => number * Math.PI),
        Rand: strict(most => most <= 0 ? null : Math.ceil((1 - Math.random()) * most)),
        Round: strict(rounded),
        Sign: strict(number => Math.sign(number)),
        Sin: strict(Math.sin),
        Sqrt: strict(number => number < 0 ? null : Math.sqrt(number)),
        Tan: strict(Math.tan),
        Truncate: strict(truncated),
        Rgb: strict((...parts) => parts.reduce((sum, part, i) => sum + ((Math.trunc(part) & 255) << 8 * i), 0)),

        Asc: strict(text => text === "" ? 0 : text.charCodeAt(0)),
        Len: strict(text => text.length),
        Pos: strict((text, sought, start = 1) =>
            text === "" || sought === "" ? 0 : text.indexOf(sought, whole(start - 1)) + 1),
        LastPos: strict((text, sought, length = Infinity) => {
            const head = text.slice(0, whole(length));
            return head === "" || sought === "" ? 0 : head.lastIndexOf(sought) + 1;
        }),
        TextToNumber: strict(readNumber),
        TextToReal: strict(text => isNumberText(text) ? readNumber(text) : 0),
        TextToLong: strict(text => readWhole(text, -2147483648, 2147483647)),
        TextToInteger: strict(text => readWhole(text, -32768, 32767)),
        TextToDecimal: strict(text => isNumberText(text) ? readNumber(text) : null),

        Char: strict(code => {
            const unit = Math.trunc(code) & 65535;
            return unit === 0 ? "" : String.fromCharCode(unit);
        }),
        Concat(a, b) {
            const left = toText(a), right = toText(b);
            return left === null || right === null || left.length + right.length > longest ? null : left + right;
        },
        Fill: strict((text, count) => count < 0 || count > longest ? null : filled(text, whole(count))),
        Left: strict((text, count) => text.slice(0, whole(count))),
        Right: strict((text, count) => {
            const length = Math.trunc(count);
            return length < 0 || length >= text.length ? text : text.slice(text.length - length);
        }),
        Mid: strict((text, start, count = Infinity) => text.slice(whole(start - 1)).slice(0, whole(count))),
        Replace: strict((text, start, count, added) => {
            const head = text.slice(0, whole(start - 1));
            return head + added + text.slice(head.length + whole(count));
        }),
        Lower: strict(text => text.toLowerCase()),
        // A letter stays one letter.
        Upper: strict(text => text.replace(/[^\u00df]/g, sign => sign.toUpperCase())),
        WordCap: strict(text => text.toLowerCase().replace(/(^| )([^ ])/g, (_, before, letter) =>
            before + (letter === "\u00df" ? letter : letter.toUpperCase()))),
        LeftTrim: strict(text => text.replace(/^ +/, "")),
        RightTrim: strict(withoutEnd),
        Trim: strict(text => withoutEnd(text).replace(/^ +/, "")),
        Space: strict(count => count > 10e6 ? null : count <= -1 ? "" : " ".repeat(Math.max(1, whole(count)))),
        Bitmap: strict(name => name),

        Day: ofDate(date => date.day),
        Month: ofDate(date => date.month + 1),
        Year: ofDate(date => date.year + 1900),
        DayNumber: ofDate(date => weekDay(date) + 1),
        DayName: ofDate(date => RV_longDayNames[weekDay(date)]),
        Hour: ofTime(time => time.hour),
        Minute: ofTime(time => time.min),
        Second: ofTime(time => time.sec),
        DaysAfter: strict((from, to) => hasDate(from) && hasDate(to) ? dayCount(to) - dayCount(from) : null),
        SecondsAfter: strict((from, to) => hasTime(from) && hasTime(to) ? seconds(to) - seconds(from) : null),
        RelativeDate: ofDateAnd((date, days) => {
            const day = new Date(0);
            day.setUTCFullYear(date.year + 1900, date.month, date.day + Math.trunc(days));
            return hasTime(date) ? withTime(dateOf(day), date) : dateOf(day);
        }),
        RelativeTime: strict((time, added) => {
            if (!hasTime(time)) return null;
            const moment = seconds(time) + Math.trunc(added);
            if (!(moment >= 0 && moment < 86400)) return null;
            return new RV_TimeClass(Math.trunc(moment / 3600), Math.trunc(moment % 3600 / 60), moment % 60, time.msec);
        }),
        Today() {
            const now = new Date();
            const date = new RV_DateClass(now.getFullYear() - 1900, now.getMonth(), now.getDate());
            return withTime(date, operations.Now());
        },
        Now() {
            const now = new Date();
            return new RV_TimeClass(now.getHours(), now.getMinutes(), now.getSeconds(), now.getMilliseconds() * 1000);
        },
        TextToDate: strict(text => readDate(RV_DateParse, text)),
        TextToDateTime: strict(text => readDate(RV_DatetimeParse, text)),
        TextToTime: strict(text => readDate(RV_TimeParse, text)),
        DateOf: ofDate(date => new RV_DateClass(date.year, date.month, date.day)),
        TimeOf: ofTime(time => new RV_TimeClass(time.hour, time.min, time.sec, time.msec)),
        MakeDate: strict((year, month, day) => {
            if (!(year >= 1 && year <= 32000 && month >= 1 && month <= 12 && day >= 1 && day <= 31)) return null;
            const made = new Date(0);
            made.setUTCFullYear(Math.trunc(year), Math.trunc(month) - 1, Math.trunc(day));
            return made.getUTCDate() === Math.trunc(day) ? dateOf(made) : null;
        }),
        MakeDateTime: strict((date, time = midnight) =>
            hasDate(date) && (time === midnight || hasTime(time)) ? withTime(date, time) : null),

        NumberToText: formatted((format, value) =>
            format === "" ? toText(value) ?? "" : RV_FormatNumber(format, value)),
        TextToText: formatted((format, value) => format === "" ? value ?? "" : RV_FormatString(format, value)),
        DateToText: formattedMoment,
        TimeToText: formattedMoment,

        IsNull: isMissing,
        IsNumber: test(isNumberText),
        IsDate: test(text => !isMissing(readDate(RV_DateParse, text))),
        IsTime: test(text => !isMissing(readDate(RV_TimeParse, text))),
        IsDateTime: test(text => !isMissing(readDate(RV_DatetimeParse, text))),
        IsRowModified: (exprCtx, row) => (statusOf(exprCtx, row) & 1) !== 0,
        IsRowNew: (exprCtx, row) => (statusOf(exprCtx, row) & 2) !== 0,
        CurrentRow: exprCtx => exprCtx.rv.currRow >= 0 ? exprCtx.rv.currRow + 1 : null,
        In: (subject, ...items) =>
            !isMissing(subject) && items.some(item => !isMissing(item) && order(subject, item) === 0),
        Between: test((subject, low, high) => order(low, subject) <= 0 && order(subject, high) <= 0),
        Like: test((text, pattern, escape = "\x01") => isLike(text, pattern, escape[0])),
        Match: test((text, pattern) => {
            try {
                return new RegExp(pattern).test(text);
            } catch {
                return false;
            }
        }),

        // One comparison of a CASE.
        WhenEqual: test((a, b) => order(a, b) === 0),
        WhenGreaterEqual: test((a, b) => order(a, b) >= 0),
        WhenGreater: test((a, b) => order(a, b) > 0),
        WhenLessEqual: test((a, b) => order(a, b) <= 0),
        WhenLess: test((a, b) => order(a, b) < 0),
        WhenNotEqual: test((a, b) => order(a, b) !== 0),
    };

    // A date is its midnight.
    const compareDates = decide => test((a, b) => hasDate(a) && hasDate(b) &&
        decide(dateOrder(a, b) || orderOf(timeParts, hasTime(a) ? a : midnight, hasTime(b) ? b : midnight)));
    const compareTimes = decide => test((a, b) => hasTime(a) && hasTime(b) && decide(timeOrder(a, b)));
    const relations = {
        Less: found => found < 0,
        LessEqual: found => found <= 0,
        NotEqual: found => found !== 0,
        Equal: found => found === 0,
        Greater: found => found > 0,
        GreaterEqual: found => found >= 0,
    };
    for (const [name, decide] of Object.entries(relations)) {
        operations["Date" + name] = compareDates(decide);
        operations["Time" + name] = compareTimes(decide);
    }
    return operations;
})();
