// Columns of the data, and the objects of the page that show them.

var HTRV_ColumnClass = class {
    // A column has a name and type, the name of the object that shows it, a rule with its message, and the names of
    // objects that depend on it.
    constructor(definition) {
        Object.assign(this, definition);
    }

    get isNumber() {
        return ["number", "decimal", "real", "long", "ulong"].includes(this.type);
    }

    // The value of a typed text; null when it has none.
    convertFromString(text) {
        switch (this.type) {
            case "long":
            case "ulong":
                return RV_IntParse(text);
            case "decimal": {
                const plain = gMask ? RV_parseNumberStringAgainstMask(text, gMask) : RV_plainNumber(text);
                return plain ? RV_exactNumber(plain, this.decimals) : null;
            }
            case "number":
            case "real":
                return RV_FloatParse(text);
            case "date":
                return RV_DateParse(text);
            case "time":
                return RV_TimeParse(text);
            case "datetime":
                return RV_DatetimeParse(text);
            case "boolean":
                return /^(1|true|yes)$/i.test(text);
            default:
                return RV_StringParse(text);
        }
    }

    validateByType(text, nilIsNull) {
        switch (this.type) {
            case "ulong":
                return RV_IsNonNegativeNumber(text, nilIsNull);
            case "date":
                return RV_IsDate(text, nilIsNull);
            case "time":
                return RV_IsTime(text, nilIsNull);
            case "datetime":
                return RV_IsDatetime(text, nilIsNull);
            default:
                return this.isNumber ? RV_IsNumber(text, nilIsNull) : RV_IsString(text);
        }
    }

    // The server refuses all changes together with one that a column has no room for.
    hasRoom(value) {
        if (!this.isNumber) return !(value?.length > this.length);
        const most = {long: 2 ** 31 - 1, ulong: 2 ** 32 - 1, real: 3.4e38, decimal: 2 ** 112}[this.type] ?? Number.MAX_VALUE;
        const least = this.type === "long" ? -(2 ** 31) : -most;
        return !(value > most || value < least);
    }
};

// A value as lists and check boxes have it, in the general form.
function RV_plainText(value) {
    if (value === null || value === undefined) return "";
    return value.toContext?.() ?? (typeof value === "number" ? RV_FormatNumber("[general]", value) : String(value));
}

// Shows the text of a value in the list of a column, or the value itself.
function RV_ShowCodeTableDisplayValue(codeTable, value) {
    const text = RV_plainText(value);
    return codeTable.find(([, data]) => data === text)?.[0] ?? text;
}

// What columns and computed fields of the page have in common. Regions are 0 detail, 1 header, 2 footer, 3 summary,
// 4 a group's.
var HTRV_Gob = class {
    constructor(rowvane, definition) {
        Object.assign(this, definition);
        this.region ??= 0;
        this.rowvane = rowvane;
        this.bStylePositioning = rowvane.bStylePositioning;
    }

    get format() {
        if (/^date|^time/.test(this.type)) return RV_FormatDate;
        return ["char", "boolean"].includes(this.type) ? RV_FormatString : RV_FormatNumber;
    }

    // A format is a text, or a function that makes one for a row.
    formatText(format, row) {
        return typeof format === "function" ? this.rowvane.ask(format, row) : format;
    }

    // The text of a value, null included, in a format or else in the form that its type has.
    textOf(value, formatText, element) {
        if (this.rowvane.bIsQueryMode) return value ?? "";
        const isGeneralText = this.type === "char" && /^\[general\]$/i.test(formatText ?? "");
        if (formatText && !isGeneralText) {
            const showsNull = this.format === RV_FormatNumber || RV_splitFormat(formatText)?.length > 1;
            return value === null && !showsNull ? "" : this.format(formatText, value, element);
        }
        if (value === null || value === undefined) return "";
        return value.toContext ? RV_plainDate(value) : RV_plainText(value);
    }

    displayText(value, row, element) {
        if (this.codeTable) return RV_ShowCodeTableDisplayValue(this.codeTable, value);
        return this.textOf(value, this.formatText(this.displayFormat, row), element);
    }

    // Shows the present value wherever the page has it for a row.
    update(row, skipped = null) {
        const found = this.rowvane.findControl(this.name, row, this.region === 0);
        if (!found) return;
        const isList = !found.tagName;  // radio buttons, or the fields of several groups
        for (const element of isList ? [...found] : [found]) {
            if (element === skipped || this.password) continue;
            const own = this.region === 0 ? row : this.rowvane.rowShownBy(element, this.region);
            const value = this.valueOn(own);
            if (value !== undefined) this.show(element, value, own);
        }
    }

    // What a field stands for.
    fieldText(element) {
        if (element.type === "checkbox") {
            const {on = this.on, off = this.off} = element.dataset;
            return element.checked ? on : off;
        }
        return element.value;
    }

    show(element, value, row) {
        const text = RV_plainText(value);
        if (element.type === "radio") {
            element.checked = element.value === text;
        } else if (element.type === "checkbox") {
            element.checked = text === (element.dataset.on ?? this.on);
            element.value = text;
        } else if (element.options) {
            RV_chooseOption(element, this.displayText(value, row), text);
        } else {
            element.value = this.displayText(value, row, element);
        }
        element.shownText = element.value;
    }
};

var HTRV_ColumnGob = class extends HTRV_Gob {
    constructor(rowvane, definition) {
        super(rowvane, definition);
        this.colNum = this.column;
        this.type = rowvane.cols[this.column].type;
        this.isMask = this.style === "editmask";
    }

    valueOn(row) {
        return this.rowvane.rows[row]?.[this.column];
    }

    // The text that a person changes.
    editText(value, row) {
        if (this.codeTable) return RV_ShowCodeTableDisplayValue(this.codeTable, value);
        return this.textOf(value, this.formatText(this.editFormat, row));
    }

    // The value of a typed text; undefined when it has none. A field reads what it shows, and keeps what it doesn't show.
    readText(text, row) {
        if (text === "" && this.nilIsNull) return null;
        const column = this.rowvane.cols[this.column], before = this.valueOn(row);
        const format = (!this.codeTable && this.formatText(this.editFormat, row)) || "";
        const read = () => (column.validateByType(text, this.nilIsNull) ? column.convertFromString(text) : undefined);
        if (text === "" || this.codeTable) return read();
        if (/^date|^time/.test(this.type))
            return RV_readTypedDatetime(this.isMask ? RV_withSigns(text, format) : text, this.type,
                                        format || RV_defaultDateFormat(this), before);
        if (this.type === "char") return RV_readTypedString(text, format, before, this.isMask);
        const value = read();
        if (value !== undefined || !format || gMask) return value;
        gMask = format;
        try {
            return read();
        } finally {
            gMask = "";
        }
    }

    // Typed numbers follow the format of a mask only.
    maskOn(row) {
        return this.isMask && !this.rowvane.bIsQueryMode ? this.formatText(this.editFormat, row) ?? "" : "";
    }
};

var HTRV_ComputeGob = class extends HTRV_Gob {
    // Undefined when that takes a row that isn't on the page.
    valueOn(row) {
        return this.rowvane.ask(this.compute, row);
    }
};

// A list that opens as a report holds no more than the present choice.
function RV_chooseOption(list, shown, value) {
    let option = [...list.options].find((entry) => entry.value === value);
    if (!option) {
        option = new Option(shown, value);
        list.add(option);
    }
    option.selected = true;
}

Object.assign(HTRV_RowvaneClass.prototype, {
    // The answer of a function of the page for a row.
    ask(question, row, currentText = "") {
        const context = this.exprCtx;
        const before = {row: context.row, currentText: context.currentText};
        Object.assign(context, {row, currentText});
        try {
            return question(context);
        } finally {
            Object.assign(context, before);
        }
    },

    rowOf(element) {
        return Number(element.closest("[data-row]")?.dataset.row ?? -1);
    },

    // Fields outside the detail band tell about the first or last row of the page, those of a group about theirs.
    rowShownBy(element, region) {
        const row = this.rowOf(element);
        if (region === 4 && row >= 0) return row;
        return region === 1 ? this.firstRow : this.lastRow;
    },

    // Where a detail band shows several rows, each has its own objects.
    objectShowing(row, column) {
        const place = this.placeInDetail(row);
        const isThere = (object) =>
            object.column === column && object.region === 0 && (object.rowInDetail ?? 0) === place;
        return Object.values(this.gobs).find(isThere) ?? this.gobs[this.cols[column]?.object];
    },

    updateDependents(column, row, skipped) {
        for (const name of this.cols[column].dependents ?? []) this.gobs[name]?.update(row, skipped);
    },

    // Stores a value and shows it wherever it has an effect.
    changeItem(row, column, value, skipped = null) {
        const wasModified = this.rows[row].isModified;
        if (!this.rows[row].change(column, value)) return;
        if (!wasModified) ++this.modifiedCount;
        this.updateDependents(column, row, skipped);
        this.refreshSharedRowvanes(row, column);
    },
});
