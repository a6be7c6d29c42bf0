#ifndef ROWVANE_TREE_H
#define ROWVANE_TREE_H

/* Expanding, collapsing and selecting the nodes of a tree.
 *
 * Each group of rows is a node. It is specified by its level and by any row that it contains. The outermost groups have
 * level 1. The rows themselves are also nodes; their level is the number of groups plus 1.
 *
 * The functions that change a node return:
 * - 1 if they succeeded,
 * - 0 if an event handler refused,
 * - RV_ERR_HANDLE if there is no such node,
 * - RV_ERR_NO_TREE if the report isn't a tree. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Expands or collapses a node. */
RV_API int32_t rvExpand(RVHandle control, int32_t row, int32_t level);
RV_API int32_t rvCollapse(RVHandle control, int32_t row, int32_t level);
/* Expands or collapses a node and all nodes inside it. */
RV_API int32_t rvExpandTreeNodeRecursive(RVHandle control, int32_t row, int32_t level);
RV_API int32_t rvCollapseTreeNodeRecursive(RVHandle control, int32_t row, int32_t level);
/* Expands or collapses all nodes of a level. */
RV_API int32_t rvExpandTreeLevel(RVHandle control, int32_t level);
RV_API int32_t rvCollapseTreeLevel(RVHandle control, int32_t level);
/* Expands or collapses all nodes. */
RV_API int32_t rvExpandAllTreeNodes(RVHandle control);
RV_API int32_t rvCollapseAllTreeNodes(RVHandle control);

/* Returns 1 if the node is expanded, 0 if it is collapsed, or one of the errors above. */
RV_API int32_t rvIsExpanded(RVHandle control, int32_t row, int32_t level);

/* Selects a node if `select` is 1, or deselects it if `select` is 0. */
RV_API int32_t rvSelectTreeNode(RVHandle control, int32_t row, int32_t level, int32_t select);

#ifdef __cplusplus
}
#endif
#endif
