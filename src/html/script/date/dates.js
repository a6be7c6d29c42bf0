// Classes for dates and times, and functions that compute with them.

// The formats of the region, which the page sets.
var RV_shortDateFormat = "m/d/yy";
var RV_longDateFormat = "mmmm d, yyyy";
var RV_timeFormat = "hh:mm:ss";

var RV_englishDayNames = ["Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"];
var RV_englishMonthNames = ["January", "February", "March", "April", "May", "June", "July", "August",
    "September", "October", "November", "December"];
var RV_longDayNames = RV_englishDayNames;
var RV_longMonthNames = RV_englishMonthNames;
var RV_shortDayNames = RV_longDayNames.map((name) => name.slice(0, 3));
var RV_shortMonthNames = RV_longMonthNames.map((name) => name.slice(0, 3));

// `year` counts from 1900, `month` from 0, and `msec` contains microseconds. Missing parts are 0.
var RV_DatetimeClass = class {
    constructor(year = 0, month = 0, day = 0, hour = 0, min = 0, sec = 0, msec = 0) {
        Object.assign(this, {year, month, day, hour, min, sec, msec});
    }

    get type() {
        return "datetime";
    }

    equals(other) {
        return RV_DatetimeCompare(this, other) === 0;
    }

    // Returns the parts of the date in the order of the region.
    toString() {
        const date = {y: this.year + 1900, m: this.month + 1, d: this.day};
        const dateText = RV_dateOrder().map((part) => date[part]).join("/");
        const time = `${this.hour}:${this.min}:${this.sec}:${String(this.msec).padStart(6, "0")}`;
        return {date: dateText, time, datetime: dateText + " " + time}[this.type];
    }

    // Returns the value as it is sent to the server: "2003-07-04 10:30:00:000000".
    toContext() {
        const pad = (number, width = 2) => String(number).padStart(width, "0");
        const date = [pad(this.year + 1900, 4), pad(this.month + 1), pad(this.day)].join("-");
        const time = [pad(this.hour), pad(this.min), pad(this.sec), pad(this.msec, 6)].join(":");
        return {date, time, datetime: date + " " + time}[this.type];
    }
};

var RV_DateClass = class extends RV_DatetimeClass {
    constructor(year, month, day) {
        super(year, month, day);
    }

    get type() {
        return "date";
    }
};

var RV_TimeClass = class extends RV_DatetimeClass {
    constructor(hour, min, sec, msec) {
        super(0, 0, 0, hour, min, sec, msec);
    }

    get type() {
        return "time";
    }
};

var RV_DatetimeClass2 = class extends RV_DatetimeClass {
    constructor(date, time) {
        super(date.year, date.month, date.day, time.hour, time.min, time.sec, time.msec);
    }
};

// Returns the number of days since 1 January 1970. `month` counts from 1.
function RV_dayCount(year, month, day) {
    return new Date(0).setUTCFullYear(year, month - 1, day) / 86400000;
}

function RV_isLeap(year) {
    return (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0;
}

function RV_daysInYear(year) {
    return RV_isLeap(year) ? 366 : 365;
}

function RV_daysInMonth(year, month) {
    return RV_dayCount(year, month + 1, 1) - RV_dayCount(year, month, 1);
}

function RV_daysInCentury(year) {
    return Math.floor(year / 100) % 4 === 0 ? 36525 : 36524;
}

function RV_dayOfYear(year, month, day) {
    return RV_daysDiff(year, month, day, year, 1, 1) + 1;
}

function RV_dayOfCentury(year, month, day) {
    return RV_daysDiff(year, month, day, year - (year % 100), 1, 1) + 1;
}

function RV_daysDiff(year1, month1, day1, year2, month2, day2) {
    return RV_dayCount(year1, month1, day1) - RV_dayCount(year2, month2, day2);
}

// Returns 0 for Sunday.
function RV_dayOfWeek(year, month, day) {
    return (((RV_dayCount(year, month, day) + 4) % 7) + 7) % 7;
}

// Returns the number of days from the second date to the first.
function RV_DaysAfter(date1, date2) {
    const count = (date) => RV_dayCount(date.year + 1900, date.month + 1, date.day);
    return count(date1) - count(date2);
}

function RV_secondOfDay(time) {
    return time.hour * 3600 + time.min * 60 + time.sec;
}

function RV_SecondsAfter(time1, time2) {
    return RV_secondOfDay(time1) - RV_secondOfDay(time2);
}

function RV_DatetimeToDate(datetime) {
    return new RV_DateClass(datetime.year, datetime.month, datetime.day);
}

function RV_DatetimeToTime(datetime) {
    return new RV_TimeClass(datetime.hour, datetime.min, datetime.sec, datetime.msec);
}

function RV_RelativeDate(date, days) {
    const moved = new Date(0);
    moved.setUTCFullYear(date.year + 1900, date.month, date.day + days);
    return new RV_DateClass(moved.getUTCFullYear() - 1900, moved.getUTCMonth(), moved.getUTCDate());
}

// Returns null if the result is on another day.
function RV_RelativeTime(time, seconds) {
    const total = RV_secondOfDay(time) + seconds;
    if (!(total >= 0 && total < 86400)) return null;
    return new RV_TimeClass(Math.floor(total / 3600), Math.floor(total / 60) % 60, total % 60, time.msec);
}

function RV_compareParts(a, b, parts) {
    for (const part of parts) if (a[part] !== b[part]) return a[part] - b[part];
    return Math.sign(a.msec - b.msec);
}

function RV_DatetimeCompare(a, b) {
    return RV_compareParts(a, b, ["year", "month", "day", "hour", "min", "sec"]);
}

function RV_DateCompare(a, b) {
    return a.year - b.year || a.month - b.month || a.day - b.day;
}

function RV_TimeCompare(a, b) {
    return RV_compareParts(a, b, ["hour", "min", "sec"]);
}

function RV_DayNumber(date) {
    return RV_dayOfWeek(date.year + 1900, date.month + 1, date.day);
}

// Returns the English name in all regions, because definitions compare it.
function RV_DayName(date) {
    return RV_englishDayNames[RV_DayNumber(date)];
}

function RV_Now() {
    const now = new Date();
    return new RV_TimeClass(now.getHours(), now.getMinutes(), now.getSeconds(), now.getMilliseconds() * 1000);
}

function RV_Today() {
    const now = new Date();
    return new RV_DateClass(now.getFullYear() - 1900, now.getMonth(), now.getDate());
}
