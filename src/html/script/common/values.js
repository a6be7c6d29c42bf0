// Functions for page scripts that compare values of any type.

// The edit mask for the text that is being checked, or an empty string.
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
