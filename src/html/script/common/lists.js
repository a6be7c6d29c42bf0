// Columns whose list is a report that opens below the field.

var DDRV_SelectRowColor = "blue";
var DDRV_SelectTextColor = "white";

Object.assign(HTRV_RowvaneClass.prototype, {
    listenToLists() {
        for (const object of Object.values(this.gobs)) {
            const list = document.getElementById(`${this.name}_${object.name}_ddrv`);
            if (!list || !object.options) continue;
            list.dataset.openedBy = this.name;
            list.tabIndex = -1;
            // The field keeps the focus while the list is open.
            list.onmousedown = (event) => event.preventDefault();
            list.onclick = ({target}) => {
                const row = /_detail_(\d+)$/.exec(target.closest('[id*="_detail_"]')?.id)?.[1];
                if (row !== undefined) this.setDDRVItem(object, list, Number(row) + this.addedEntries(object, list));
            };
        }
        const opens = (target) => target.options && this.openingList(target);
        this.area.addEventListener("mousedown", (event) => {
            const list = opens(event.target);
            if (!list) return;
            event.preventDefault();
            event.target.focus();
            this.setDDRVVisible(event.target, list, list.hidden);
        });
        this.area.addEventListener("keydown", (event) => {
            const list = opens(event.target);
            if (list && this.listKey(event.target, list, event)) event.preventDefault();
        });
        this.area.addEventListener("focusout", ({target}) => {
            const list = opens(target);
            if (list) this.setDDRVVisible(target, list, false);
        });
    },

    // Returns 1 if the list has an empty entry before those that are rows of the report, otherwise 0.
    addedEntries({options}, list) {
        return options[0]?.[1] === "" && !list.querySelector(`[id$="_detail_${options.length - 1}"]`) ? 1 : 0;
    },

    openingList(field) {
        const object = this.objectOf(field);
        const isSortCell = this.bIsQuerySort && this.rowOf(field) === 0;
        return !isSortCell && object?.options && document.getElementById(`${this.name}_${object.name}_ddrv`);
    },

    // Returns whether the key had an effect.
    listKey(field, list, {key, altKey}) {
        const object = this.objectOf(field), entries = object.options;
        const chosen = entries.findIndex(([, data]) => data === field.value);
        const next = {ArrowDown: chosen + 1, ArrowUp: chosen - 1, Home: 0, End: entries.length - 1}[key];
        if ([" ", "F4"].includes(key) || (altKey && next !== undefined)) {
            this.setDDRVVisible(field, list, list.hidden);
        } else if (["Escape", "Enter"].includes(key) && !list.hidden) {
            this.setDDRVVisible(field, list, false);
        } else if (entries[next]) {
            this.chooseEntry(field, entries[next]);
            if (!list.hidden) this.markDDRVEntry(object, list, next);
        } else if (key.length === 1) {
            const inTurn = [...entries.slice(chosen + 1), ...entries.slice(0, chosen + 1)];
            const found = inTurn.find(([shown]) => shown.toLowerCase().startsWith(key.toLowerCase()));
            if (found) this.chooseEntry(field, found);
        } else {
            return false;
        }
        return true;
    },

    chooseEntry(field, [shown, data]) {
        field.replaceChildren(new Option(shown, data, true, true));
        field.dispatchEvent(new Event("change", {bubbles: true}));
    },

    setDDRVVisible(field, list, isVisible) {
        list.hidden = !isVisible;
        if (!isVisible) return this.markDDRVRow(list, -1);
        list.field = field;
        list.style.zIndex = 32767;
        const object = this.objectOf(field);
        this.sizeList(field, list, object);
        this.positionComboBox(field, list);
        this.markDDRVEntry(object, list, object.options.findIndex(([, data]) => data === field.value));
    },

    // Sets the size of the list. The definition can specify how many rows are visible. Otherwise, the height
    // is at most twice the width.
    sizeList(field, list, {listLines, listWidth = 100}) {
        const width = (field.getBoundingClientRect().width * listWidth) / 100;
        Object.assign(list.style, {boxSizing: "border-box", width: width + "px", height: ""});
        const last = [...list.querySelectorAll(`[id$="_detail_${listLines - 1}"]`)].at(-1);
        const box = list.getBoundingClientRect(), border = list.clientTop;
        const lines = last ? last.getBoundingClientRect().bottom - box.top + list.scrollTop + border : box.height;
        list.style.height = (listLines ? lines : Math.min(box.height, 2 * width)) + "px";
    },

    // Moves a box below a field, or above it if there is more space. If the box is still too high, it
    // scrolls.
    positionComboBox(field, box) {
        Object.assign(box.style, {position: "absolute", left: "0", top: "0", maxHeight: "", boxSizing: "border-box"});
        const place = field.getBoundingClientRect(), size = box.getBoundingClientRect();
        const below = window.innerHeight - place.bottom;
        const isBelow = size.height <= below || below >= place.top;
        const height = Math.min(size.height, isBelow ? below : place.top);
        if (height < size.height) box.style.maxHeight = height + "px";
        const left = Math.max(Math.min(place.left, document.documentElement.clientWidth - size.width), 0);
        RV_placeBox(box, {left, top: isBelow ? place.bottom : place.top - height});
    },

    // Highlights a row of the list, which can consist of several parts, and resets the previous one.
    markDDRVRow(list, row) {
        for (const [style, own] of list.marked ?? []) Object.assign(style, own);
        const parts = row < 0 ? [] : [...list.querySelectorAll(`[id$="_detail_${row}"]`)];
        const styles = parts.flatMap((part) => [part, ...part.querySelectorAll("*")]).map(({style}) => style);
        list.marked = styles.map((style) => [style, {color: style.color, backgroundColor: style.backgroundColor}]);
        for (const style of styles)
            Object.assign(style, {color: DDRV_SelectTextColor, backgroundColor: DDRV_SelectRowColor});
        if (!parts[0]) return;
        // Only the list scrolls, not the page.
        const marked = parts[0].getBoundingClientRect(), box = list.getBoundingClientRect();
        if (marked.top < box.top || marked.bottom > box.bottom) list.scrollTop += marked.top - box.top;
    },

    markDDRVEntry(object, list, entry) {
        this.markDDRVRow(list, entry - this.addedEntries(object, list));
    },

    setDDRVItem(object, list, entry) {
        const field = list.field;
        this.markDDRVEntry(object, list, entry);
        this.chooseEntry(field, object.options[entry]);
        // Close the list a little later, so that the user sees the choice.
        setTimeout(() => list.field === field && this.setDDRVVisible(field, list, false), 200);
    },
});
