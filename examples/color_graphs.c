/* Prints a report whose graphs use your own colors. Color-blind readers can distinguish these, too.
 *
 *   color_graphs examples/sales_graph.rv sales.db sales_graph.png
 *
 * The library sends the event RV_EVENT_GRAPH_MADE when it has created a graph. The event handler changes the colors,
 * before the graph is drawn. */
#include <locale.h>
#include <rowvane/graph.h>
#include <rowvane/rowvane.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <uchar.h>

/* Blue, orange, light blue, brick, slate and sand, in the format 0x00bbggrr. */
static const uint32_t colors[] = {0x7A5224, 0x247FD9, 0xDCB479, 0x3C3CA0, 0x7A7868, 0x8CA9AB};

static uint32_t colorOf(int32_t number) {
    return colors[(number - 1) % (int32_t)(sizeof colors / sizeof *colors)];
}
static uint32_t darker(uint32_t color) {
    return color >> 1 & 0x7F7F7F;
}

static int32_t handleEvent(RVHandle report, uint32_t message, uintptr_t wParam, intptr_t lParam, void *host) {
    (void)message, (void)lParam, (void)host;
    if (wParam >> 16 != RV_EVENT_GRAPH_MADE) return 0;
    /* The first argument of the event is the name of the graph. RV_MSG_GRAPH returns its handle. */
    RVGraphHandle graph = (RVGraphHandle)rvSendMessage(report, RV_MSG_GRAPH, 0, rvGetNotifyArgs(NULL, report)[0]);
    const int32_t type = BGR_GetGraphType(graph), isPie = type == BGR_PIE || type == BGR_PIE_3D;
    for (int32_t series = 1; series <= BGR_GetSeriesCount(graph); ++series) {
        if (!isPie) {
            BGR_SetSeriesColor(graph, series, colorOf(series));
            BGR_SetSeriesShadeColor(graph, series, darker(colorOf(series)));
            continue;
        }
        for (int32_t slice = 1; slice <= BGR_GetItemCount(graph, series); ++slice) {
            BGR_SetItemColor(graph, series, slice, colorOf(slice));
            BGR_SetItemShadeColor(graph, series, slice, darker(colorOf(slice)));
        }
    }
    return 0;
}

/* Converts UTF-8 to the UTF-16 strings of the library. Returns null if the text is invalid. The caller frees it. */
static char16_t *widen(const char *text) {
    const char *end = text + strlen(text) + 1;
    char16_t *wide = malloc((size_t)(end - text) * sizeof *wide), *next = wide;
    mbstate_t state = {0};
    while (wide && text < end) {
        const size_t taken = mbrtoc16(next++, text, (size_t)(end - text), &state);
        if (taken == (size_t)-1 || taken == (size_t)-2) return free(wide), NULL;
        if (taken != (size_t)-3) text += taken > 0 ? taken : 1; /* -3: the second half of a surrogate pair */
    }
    return wide;
}

static char16_t *readDefinition(const char *name) {
    static char text[1 << 20];
    FILE *file = fopen(name, "r");
    const size_t length = file ? fread(text, 1, sizeof text, file) : 0;
    if (file) fclose(file);
    return length > 0 && length < sizeof text ? widen(text) : NULL;
}

static int printError(const char16_t *reason) {
    for (; reason && *reason; ++reason) fputc(*reason < 0x80 ? (char)*reason : '?', stderr);
    fputc('\n', stderr);
    return 1;
}

int main(int count, char **arguments) {
    char16_t error[256] = {0};
    setlocale(LC_CTYPE, "C.UTF-8");
    char16_t *definition = count == 4 ? readDefinition(arguments[1]) : NULL;
    char16_t *file = count == 4 ? widen(arguments[2]) : NULL;
    char target[1024];
    if (!definition || !file || strchr(arguments[3], '"') || strchr(arguments[3], '~') ||
        snprintf(target, sizeof target, "rowvane.print.filename=\"%s\"", arguments[3]) >= (int)sizeof target) {
        fprintf(stderr, "usage: color_graphs report.rv sales.db result.pdf, or result.png\n");
        return 2;
    }
    const RVLogin login = {.database = file};
    RVTransactionHandle database = rvTransactionConnect(&login, error);
    RVHandle report = database ? rvCompile(definition, error, NULL, NULL) : NULL;
    free(definition);
    free(file);
    if (!report) return printError(error);

    char16_t *changes = widen(target);
    rvModify(report, changes);
    free(changes);
    rvSetTrans(report, database);
    DS_SetNotifyFunc(report, handleEvent);
    rvSetEventFlags(NULL, 1u << 23, 0, report); /* RV_EVENT_GRAPH_MADE */
    const int failed = rvRetrieve(report, NULL, 0) < 0 || rvPrint(report, 0) < 0;
    if (failed) printError(rvGetMessageText(report));
    rvFree(report);
    rvTransactionFree(database);
    return failed;
}
