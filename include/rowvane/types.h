#ifndef ROWVANE_TYPES_H
#define ROWVANE_TYPES_H

/* Handles and values that all functions use. */

#include <stddef.h>
#include <stdint.h>
#ifndef __cplusplus
#include <uchar.h>
#endif

#include "rowvane/codes.h"

#define RV_API __attribute__((visibility("default")))

#ifdef __cplusplus
extern "C" {
#endif

/* A control, or its window. Functions that expect a control accept both. */
typedef struct RVControl *RVHandle;
/* A connection to a database, with its transaction. */
typedef struct RVConnection *RVTransactionHandle;

/* A date, a time, or both. In a date without a time, `hour` is 255. In a time without a date, `year` is -32767. In a
 * null value, both are set like this. */
typedef struct RVDateTime {
    uint32_t microsecond;
    int16_t year;  /* minus 1900: 124 for 2024 */
    uint8_t month; /* from 0: January is 0 */
    uint8_t day;   /* from 1 */
    uint8_t hour;
    uint8_t minute;
    uint8_t second;
    uint8_t reserved;
} RVDateTime;

/* A decimal number with up to 28 digits. Use the next two functions to convert it. */
typedef struct RVDecimal {
    uint8_t bytes[16];
} RVDecimal;

/* Converts a string such as "-12.34" to a decimal number.
 *
 * Returns RV_DONE if the result has the same digits after the decimal point as `text`. Returns 0 if they differ,
 * because the number was rounded, or because "12.340" has become 12.34. Returns RV_ERR_FAILED if `text` isn't a number;
 * `decimal` receives a null value then. */
RV_API int32_t rvDecimalFromText(const char16_t *text, RVDecimal *decimal);

/* Converts a decimal number to a string such as "-12.34". 40 characters are always enough.
 *
 * Returns RV_DONE, or RV_ERR_NULL with an empty string if the decimal is null. */
RV_API int32_t rvDecimalToText(const RVDecimal *decimal, char16_t *text, int32_t length);

/* A point in a window, in pixels from the upper left corner of its content. */
typedef struct RVPoint {
    int32_t x, y;
} RVPoint;
/* A rectangle in pixels. The pixels at `right` and `bottom` aren't part of it: the width is right - left. */
typedef struct RVRect {
    int32_t left, top, right, bottom;
} RVRect;

/* Frees memory that another function has returned. `control` isn't used and may be null. */
RV_API void rvStgFree(RVHandle control, void *text);

#ifdef __cplusplus
}
#endif
#endif
