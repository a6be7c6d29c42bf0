#ifndef ROWVANE_ROWVANE_H
#define ROWVANE_ROWVANE_H

/* Rowvane for programs in C and C++.
 *
 *   A program connects to a database (rvTransactionConnect), makes a control out of a definition (rvCompile), binds it
 * to the connection (rvSetTrans), fills it (rvRetrieve), reads and changes its rows, sorts, saves and prints them, and
 * ends it (rvFree).
 *
 * - Texts are UTF-16 and end with a zero. Rows and columns count from 1; numbers from 1001 name computed fields.
 * - A handle is checked before every use: that of a control that is gone answers RV_ERR_HANDLE (-5), or null where the
 *   answer is a pointer. Other failures answer one of the negative RVApiResult codes.
 * - A call that fills a text into `text` writes at most `length` characters. A text that takes them all stays without a
 *   zero behind it. The call with "Length" in its name answers how long the text is: give one character more.
 * - A control belongs to the thread that made it.
 * - A program that forks does so before its threads make pages or connect to databases. A child that is forked meanwhile
 *   may wait for ever, at the fonts or in ODBC.
 *
 * The functions, as a program needs them: */

#include "rowvane/types.h" /* handles, dates, decimals; the numbers of codes.h */

#include "rowvane/database.h"    /* connecting */
#include "rowvane/control.h"     /* compiling a definition, its properties */
#include "rowvane/libraries.h"   /* keeping compiled definitions */
#include "rowvane/rows.h"        /* retrieving, moving and sharing rows */
#include "rowvane/items.h"       /* reading and changing items */
#include "rowvane/columns.h"     /* what columns hold, check and offer */
#include "rowvane/find.h"        /* finding, sorting, filtering, grouping */
#include "rowvane/save.h"        /* saving and printing */
#include "rowvane/snapshots.h"   /* reports with their rows in one file */
#include "rowvane/web_pages.h"   /* pages on which people edit */
#include "rowvane/window.h"      /* the window, its places and its current cell */
#include "rowvane/edit_text.h"   /* the text that is being typed */
#include "rowvane/tree.h"        /* opening and closing the nodes of a tree */
#include "rowvane/owner.h"       /* what the program is told, and what it does for its reports */
#include "rowvane/definitions.h" /* writing definitions */
#include "rowvane/old_callers.h" /* nothing that new programs need */

/* Not included here: documents.h, for documents in cells, ink.h, for handwriting, chains.h for scripts,
 * definition_walk.h, which reads definitions as records, graph.h and graph_functions.h; for the desktop gtk.h, desktop.h
 * and accessible.h; for C++ alone export_settings.h and storage.h. */

#endif
