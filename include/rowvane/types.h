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
