// What page scripts ask of values of any kind.

// The edit mask along which a typed text is read while it is checked; empty for none.
var gMask = "";

function RV_Between(value, low, high) {
    return value !== null && low !== null && high !== null && low <= value && value <= high;
}

function RV_BetweenByFunc(value, low, high, compare) {
    return compare(value, low) >= 0 && compare(value, high) <= 0;
}

function RV_In(value, ...items) {
    return items.some((item) => item == value);
}

function RV_InByFunc(value, compare, ...items) {
    return items.some((item) => compare(item, value) === 0);
}
