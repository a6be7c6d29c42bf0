// Criteria that a person types in query mode: "> 5", "in (1, 2)", "like "A%"", "or 7".

function RV_criterionTokens(text) {
    const kinds = [
        /([()])/, /(<=|>=|<>|[<>=,])/, /"([^"]*)"/,
        /([+-]?(?:\d+\.?\d*|\.\d+)(?:E[+-]?\d+)?)/, /([A-Z][\w#$]*)/, /(\S)/,
    ];
    const token = new RegExp(`\\s*(?:${kinds.map((kind) => kind.source).join("|")})`, "gy");
    return [...text.toUpperCase().matchAll(token)].map(([, bracket, sign, quoted, number, name, other]) => {
        if (bracket) return {type: bracket};
        if (quoted !== undefined) return {type: "quoted"};
        if (number) return {type: "number"};
        return name ? {type: "name", text: name} : {type: "sign", text: sign ?? other};
    });
}

// A list of items in parentheses, with nothing behind it.
function RV_isCriterionList(tokens, isNumber) {
    const isItem = ({type}) => (isNumber ? type === "number" : type === "name" || type === "quoted");
    const items = tokens.slice(1, -1);
    return tokens.length > 2 && tokens[0].type === "(" && tokens.at(-1).type === ")" && items.length % 2 === 1 &&
        items.every((token, index) => (index % 2 === 0 ? isItem(token) : token.text === ","));
}

Object.assign(HTRV_RowvaneClass.prototype, {
    // Whether a criterion stands before this one, so that AND and OR have something to follow.
    hasCriterionBefore(row, column) {
        for (let above = this.bIsQuerySort ? 1 : 0; above <= row; ++above) {
            const last = above < row ? Infinity : column;
            for (let i = 1; i < Math.min(this.rows[above]?.numCols ?? 0, last); ++i)
                if (this.rows[above][i]) return true;
        }
        return false;
    },

    ValidateQueryCriterion(text, columnType, row, column) {
        const isNumber = columnType === "NUMBER";
        const tokens = RV_criterionTokens(text);
        const takeName = (...names) => {
            const isThere = tokens[0]?.type === "name" && (names.length === 0 || names.includes(tokens[0].text));
            return isThere ? tokens.shift().text : "";
        };
        if (takeName("AND", "OR") && !this.hasCriterionBefore(row, column)) return false;
        const isNegated = takeName("NOT") !== "";
        if (takeName("IN")) return RV_isCriterionList(tokens, isNumber);
        // A name that is no operator is the start of a value.
        if (!takeName("LIKE") && (isNegated || takeName())) return !isNumber;
        if (tokens[0]?.type === "sign" && !/^(<=|>=|<>|[<>=+-])$/.test(tokens.shift().text)) return false;
        if (tokens[0]?.type === "quoted" || (isNumber && tokens[0]?.type === "number")) return tokens.length === 1;
        return !isNumber || tokens.length === 0;
    },
});
