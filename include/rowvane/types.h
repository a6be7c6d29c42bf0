#ifndef ROWVANE_TYPES_H
#define ROWVANE_TYPES_H

/* The handles and values that all functions share. */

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

/* A control: what rvCompile and rvCreateWindow return. Every function takes either. */
typedef struct RVControl *RVHandle;
/* A connection to a database, with its transaction. */
typedef struct RVConnection *RVTransactionHandle;

/* A date lacks the time (hour 255), a time lacks the date (year -32767), null lacks both. */
typedef struct RVDateTime {
    uint32_t microsecond;
    int16_t year;  /* less 1900 */
    uint8_t month; /* January is 0 */
    uint8_t day;
    uint8_t hour;
    uint8_t minute;
    uint8_t second;
    uint8_t reserved;
} RVDateTime;

/* A decimal number of 28 digits in its stored form. */
typedef struct RVDecimal {
    uint8_t bytes[16];
} RVDecimal;
/* Reads "-12.34". RV_DONE when the decimal says just the same; 0 when the text had more decimals, as "12.340" has;
 * RV_ERR_FAILED for a text that is no number, and null as the decimal. */
RV_API int32_t rvDecimalFromText(const char16_t *text, RVDecimal *decimal);
/* Fills in "-12.34", for which 40 characters are enough: RV_DONE, or RV_ERR_NULL with an empty text. */
RV_API int32_t rvDecimalToText(const RVDecimal *decimal, char16_t *text, int32_t length);

/* Pixels from the upper left corner of the window's inside. */
typedef struct RVPoint {
    int32_t x, y;
} RVPoint;
/* Right and bottom lie outside. */
typedef struct RVRect {
    int32_t left, top, right, bottom;
} RVRect;

/* Frees a text or a record that a call handed out; also when the control is gone. */
RV_API void rvStgFree(RVHandle control, void *text);

#ifdef __cplusplus
}
#endif
#endif
