/* Prints a pie chart in your own colors, and pulls out its largest slice.
 *
 *   pull_out_slice result.pdf
 *
 * The library sends the event RV_EVENT_GRAPH_MADE when it has created a graph. The event handler changes the graph,
 * before it is drawn. */
#include <rowvane/graph.h>
#include <stdio.h>
#include <string.h>

static const char16_t definition[] =
    u"release 10.5; rowvane(units=1) detail(height=0) summary(height=420)"
    u"table(column=(type=char(20) name=region dbname=\"region\") column=(type=number name=sales dbname=\"sales\"))"
    u"data(\"North\", 310, \"South\", 540, \"East\", 220, \"West\", 180)"
    u"graph(band=summary name=shares x=\"0\" y=\"0\" width=\"640\" height=\"400\" graphtype=\"13\""
    u" category=\"region\" values=\"sales\" title=\"Sales by region\")";

static const uint32_t colors[] = {0x8C5A2B, 0x3C6EE0, 0x7DA453, 0xB89B6B}; /* 0x00bbggrr */
enum { colorCount = sizeof colors / sizeof *colors };

static int32_t handleEvent(RVHandle control, uint32_t message, uintptr_t wParam, intptr_t lParam, void *host) {
    (void)message, (void)lParam, (void)host;
    if (wParam >> 16 != RV_EVENT_GRAPH_MADE) return 0;
    /* The first argument of the event is the name of the graph. RV_MSG_GRAPH returns its handle. */
    RVGraphHandle graph = (RVGraphHandle)rvSendMessage(control, RV_MSG_GRAPH, 0, rvGetNotifyArgs(NULL, control)[0]);
    int32_t largest = 1;
    for (int32_t slice = 1; slice <= BGR_GetItemCount(graph, 1); ++slice) {
        BGR_SetItemColor(graph, 1, slice, colors[(slice - 1) % colorCount]);
        if (BGR_GetItemNumber(graph, 1, slice, 1) > BGR_GetItemNumber(graph, 1, largest, 1)) largest = slice;
    }
    BGR_SetItemPieExplodePercent(graph, 1, largest, 15);
    return 0;
}

int main(int count, char **arguments) {
    char16_t file[1024] = {0};
    if (count != 2 || strlen(arguments[1]) >= sizeof file / sizeof *file) {
        fprintf(stderr, "usage: pull_out_slice result.pdf\n");
        return 2;
    }
    for (size_t i = 0; arguments[1][i]; ++i) file[i] = (unsigned char)arguments[1][i]; /* this only works for ASCII */

    RVHandle control = rvCompile(definition, NULL, NULL, NULL);
    DS_SetNotifyFunc(control, handleEvent);
    rvSetEventFlags(NULL, 1u << 23, 0, control); /* RV_EVENT_GRAPH_MADE */
    const intptr_t printed = rvGraphSaveAsPdf(control, u"shares", file);
    rvFree(control);
    if (printed != 0) fprintf(stderr, "%s can't be written.\n", arguments[1]);
    return printed != 0;
}
