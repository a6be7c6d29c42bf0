#ifndef ROWVANE_FIND_H
#define ROWVANE_FIND_H

/* Finding, sorting, filtering and grouping rows. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The first row, from `start` to `end` upwards or downwards, for which the expression is true; 0 for none, -5 for a
 * wrong expression. */
RV_API int32_t rvFind(RVHandle control, const char16_t *expression, int32_t start, int32_t end);
/* The first row from `start` on at which a group of this level or one around it begins; 0 for none. */
RV_API int32_t rvFindGroupChange(RVHandle control, int32_t start, int32_t level);
/* Finds the next cell, from a place on, that must not be null but is: 0, with its place and the name of its object in
 * `name`, of at least 256 characters; row 0 when there is none. */
RV_API int32_t rvFindRequired(RVHandle control, int32_t buffer, int32_t *row, int32_t *column, char16_t *name,
                              int32_t onlyModified);
/* The first row behind `start` that the next update writes; 0 for none. */
RV_API int32_t rvGetNextModifiedRow(RVHandle control, int32_t start, int32_t buffer);

/* "name A, amount D" sorts upwards by the first column and then downwards by the second, once rvSort is called. 1, or
 * RV_ERR_FAILED for a wrong text */
RV_API int32_t rvSetSort(RVHandle control, const char16_t *keys);
/* 1, or 0 when there is nothing to sort. */
RV_API int32_t rvSort(RVHandle control);
/* An expression that is true for the rows to be shown, empty for all, once rvFilter is called. 0, or RV_ERR_FAILED for a
 * wrong one */
RV_API int32_t rvSetFilter(RVHandle control, const char16_t *condition);
/* How many rows are hidden now. RV_ERR_FAILED, and none has moved, where people or the program stay in a record, or the
 * rest of the rows can't come. */
RV_API int32_t rvFilter(RVHandle control);

/* Finds the groups again and computes what is summed over them. 0 */
RV_API int32_t rvGroupCalc(RVHandle control);
/* In which order two rows come to a graph, by series and category: -1, 0 when they fall on one point, or 1. */
RV_API int32_t rvGraphSortCmp(RVHandle control, const char16_t *graph, int32_t first, int32_t second);

/* Whether criteria can be typed in place of the rows, "rowvane.querymode=yes": 1, 0, or -5 without a control. */
RV_API int32_t rvCanChangeQryMode(RVHandle window, RVHandle control);

/* 0, or RV_ERR_EXPRESSION for a wrong one: rvGetMessageText tells why. */
RV_API int32_t rvExprValidate(RVHandle control, const char16_t *expression);
/* Let the user write an expression, or a condition for typed values. `text` points to what he starts with, or to null,
 * and when he accepts to his own text, which belongs to the caller; null for an empty one, where it may be that. 0, or
 * -9 when he cancelled. The third argument isn't used. */
RV_API int32_t rvExprDialog(RVHandle control, RVHandle owner, void *reserved, char16_t **text, int32_t mayBeEmpty);
RV_API int32_t rvValidationExprDialog(RVHandle control, RVHandle owner, void *reserved, char16_t **text,
                                      int32_t mayBeEmpty);

#ifdef __cplusplus
}
#endif
#endif
