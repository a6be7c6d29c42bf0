#ifndef ROWVANE_TREE_H
#define ROWVANE_TREE_H

/* The nodes of a tree. Each group is a node, given by its level and any of its rows; rows are nodes, too, at the level
 * behind the last group. Rows and levels count from 1.
 *
 * Changes answer 1, 0 when the owner refused, -5 for no such node, RV_ERR_NO_TREE for a report that is no tree. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

RV_API int32_t rvExpand(RVHandle control, int32_t row, int32_t level);
RV_API int32_t rvCollapse(RVHandle control, int32_t row, int32_t level);
/* With all nodes below it. */
RV_API int32_t rvExpandTreeNodeRecursive(RVHandle control, int32_t row, int32_t level);
RV_API int32_t rvCollapseTreeNodeRecursive(RVHandle control, int32_t row, int32_t level);
RV_API int32_t rvExpandTreeLevel(RVHandle control, int32_t level);
RV_API int32_t rvCollapseTreeLevel(RVHandle control, int32_t level);
RV_API int32_t rvExpandAllTreeNodes(RVHandle control);
RV_API int32_t rvCollapseAllTreeNodes(RVHandle control);
/* 1 or 0. */
RV_API int32_t rvIsExpanded(RVHandle control, int32_t row, int32_t level);
/* With `select` 0 the node is no longer selected. */
RV_API int32_t rvSelectTreeNode(RVHandle control, int32_t row, int32_t level, int32_t select);

#ifdef __cplusplus
}
#endif
#endif
