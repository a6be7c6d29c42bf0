#ifndef ROWVANE_WEB_PAGES_H
#define ROWVANE_WEB_PAGES_H

/* Web pages on which people edit.
 *
 * rvDescribe of "rowvane.data.html" answers the content of such a page, for definitions with "htmlrv=yes". The page
 * sends two texts back, in the fields NAME_action and NAME_context; NAME is that of "htmlgen(objectname=…)", or
 * "htmlrv".
 *
 * "rowvane.data.xhtml" answers such a page in XML, which looks like the printed report, and "rowvane.data.xmlweb" one
 * that the browser makes of data and an XSLT style sheet; their NAME is "razIV" where the definition gives none.
 * Styles, scripts, data and style sheet stand in the page, or in a folder of a web server:
 * 'cssgen(publishpath="/srv/reports" resourcebase="https://example.org/reports")', and likewise "jsgen", "xmlgen" and
 * "xsltgen". Reports may have one folder: pages share those files that are the same, and an address never leads to
 * another text than before, so that browsers may keep what they got.
 *
 * That server has to answer several requests at once, and to name the usual content types. Scripts fetch data and style
 * sheet: where the page comes from another server, this one has to allow it ("Access-Control-Allow-Origin"). Pages
 * leave their files to those who go back in the browser. A control that lives on removes them after an hour, the rest
 * is for the server to clear away: any file may go after a day, and what is still needed is written again. */

#include "rowvane/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Takes over what was changed on a page, and performs an action: "PageNext", "Update"; an empty one only takes over.
 * 0 and above is success; -1 the row is gone or the work failed, -2 the control can't do this, -4 its owner refused, -5
 * no such action, another text than pages send, or a value that was refused: see rvGetMessageText.
 *
 * The text comes from outside. What people type is checked like in a window, and only cells that are open to them may
 * change. But pages also carry the changes that the control had before, so that any process can go on with them, and
 * these aren't checked: a forged text can change any column. Whoever keeps the control between two requests sets
 * "rowvane.htmlgen.disabledatacontext=yes": then pages carry none, and none are taken. What was typed on earlier pages
 * is only in the control, and when that is gone, as after a new start of the server, the next "Update" succeeds without
 * it: such programs have to notice that a session has ended, and tell people. "clientscriptable" lets pages change all
 * columns, too.
 *
 * A control that lives on knows its pages. One that is made anew for each request knows only what a page says: its rows
 * need key columns, or a change may hit another row; "updatewhere" 1 and 2 protect nothing, so that the second of two
 * people overwrites what the first has saved; and who loads a page again after "Update" stores its new rows once more.
 * Answer a successful "Update" with a redirection to the page (303 See Other), then there is nothing to send again.
 *
 * People sort and search by the columns and computed fields that they see on each row. Of a value that is shown as
 * dots they can only ask whether it is the one that they type. A page holds the values that it shows, and those with
 * which it computes itself, for a rule or a total; with "clientscriptable" or "sharedatarendering" it holds all.
 *
 * Who may change a field may also insert and delete rows, unless the program answers 1 to RV_EVENT_WEB_ACTION for
 * "InsertRow", "AppendRow" and "DeleteRow". It is asked about each such row, also where the browser inserts and deletes
 * them itself ("pagingmethod" 2), and about "Retrieve" when a control that is made anew repeats the search of a page:
 * programs that list what they allow have to name these, too.
 *
 * Of two reports on a page, such as an order and its lines, each sends only its own changes, and what was typed in the
 * other is lost: programs tell by the fields which one was meant. A script of the page can take the other along:
 * "lines_OnSubmit" adds to the form "lines_submitForm" the field "orders_context" with orders.GetFullContext(), and an
 * empty "orders_action".
 *
 * The head of the page belongs to the program. With '<meta name="viewport" content="width=device-width">' in it people
 * on phones see pages at their full size.
 *
 * The address of a picture is enough to send a GET request, so whoever only looks at a page must change nothing by it:
 * actions and contexts count when they were posted. Pages without a script have links in the place of buttons. For
 * these take a GET request that turns pages, retrieves or searches, with the context up to its first ")". */
RV_API int32_t rvSetHTMLAction(RVHandle control, const char16_t *action, const char16_t *context);
/* Rows as inputs for a form of the program, from 1; with an `action` also the form, which is sent there. A number below
 * 1 stands for the first or the last; columns are those of the data source, and count where the objects stand in a
 * table. The texts belong to the caller; that for a style sheet of its own is blank. The last argument isn't used. 0,
 * or -5 for a report without such objects. */
RV_API int32_t rvGenerateHTMLForm(RVHandle control, char16_t **html, char16_t **style, const char16_t *action,
                                  int32_t firstRow, int32_t lastRow, int32_t firstColumn, int32_t lastColumn,
                                  int32_t reserved);
/* Writes the script of such pages into a file: 1 for each part that it gets, the common one, dates, numbers, texts.
 * Three more options aren't used. 0, 0x80004005 without a name or when the file can't be written, 0x80000000 when it
 * can't be opened.
 *
 * It is the same for all pages, and most of their text. With files in its place they are made in half the time:
 * 'htmlgen(commonjsfile="common-1a2b.js" datejsfile=… numberjsfile=… stringjsfile=…)'. Browsers may keep them when
 * their names change with the library, as those do that are made of the text. */
RV_API int32_t rvGenJSFile(const char16_t *fileName, const int32_t *options);

#ifdef __cplusplus
}
#endif
#endif
