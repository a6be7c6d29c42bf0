#include <cmath>

#include "host/api_frame.h"
#include "host/exports/graph/records.h"
#include "host/graph_frame.h"

// Settings for the whole graph.

using namespace rowvane;

// --- Groups of settings. Each row defines two functions, BGR_Get… and BGR_Set…

// Settings that are stored unchanged.
#define SETTING(name, member)                                                \
    int32_t BGR_Get##name(RVGraphHandle graph) {                             \
        return askGraph(graph, &BGRGraph::member);                           \
    }                                                                        \
    int32_t BGR_Set##name(RVGraphHandle graph, int32_t value) {              \
        return withGraph(graph, [=](BGRGraph& changed) {                     \
            changed.member = static_cast<decltype(BGRGraph::member)>(value); \
            changed.dirty = true;                                            \
            return 0;                                                        \
        });                                                                  \
    }
SETTING(3DObjects, hasSolids)
SETTING(Border, border)
SETTING(Legend, legend)
SETTING(Stacked, isStacked)
SETTING(XisString, xIsString)
#undef SETTING

// Settings with a limited range. Some are percentages in the interface, but fractions in the model.
#define BOUNDED(name, member, set, factor)                                                                \
    int32_t BGR_Get##name(RVGraphHandle graph) {                                                          \
        return askGraph(graph, [](const BGRGraph& asked) { return std::lround(asked.member * factor); }); \
    }                                                                                                     \
    int32_t BGR_Set##name(RVGraphHandle graph, int32_t value) {                                           \
        return withGraph(graph, [=](BGRGraph& changed) { return changed.set(value); });                   \
    }
BOUNDED(3D, is3D, set3D, 1)
BOUNDED(Elevation, elevation, setElevation, 1)
BOUNDED(Rotation, rotation, setRotation, 1)
BOUNDED(Perspective, perspective, setPerspective, 1)
BOUNDED(Depth, depth, setDepth, 100)
BOUNDED(Gap, gap, setGap, 100)
BOUNDED(Overlap, overlap, setOverlap, 100)
#undef BOUNDED

#define COLOR(name, part)                                                                          \
    uint32_t BGR_Get##name(RVGraphHandle graph) {                                                  \
        return onGraph(graph, uint32_t{0},                                                         \
                       [](const BGRGraph& asked) { return resolveColor(asked.attributes.part); }); \
    }                                                                                              \
    int32_t BGR_Set##name(RVGraphHandle graph, uint32_t color) {                                   \
        return withGraph(graph, [=](BGRGraph& changed) {                                           \
            const int answer = storeNew(changed.attributes.part, resolveColor(color));             \
            changed.regenerateSamples();                                                           \
            changed.dirty = true;                                                                  \
            return answer;                                                                         \
        });                                                                                        \
    }
COLOR(Color, foreground)
COLOR(BkColor, background)
COLOR(ShadeColor, shade)
#undef COLOR

#define DATA_TYPE(name, getAxis, kind)                                                      \
    int32_t BGR_Get##name(RVGraphHandle graph, int32_t* type) {                             \
        return withGraph(graph, [=](BGRGraph& asked) {                                      \
            return type ? (*type = static_cast<int32_t>(asked.getAxis().dataType), 0) : -1; \
        });                                                                                 \
    }                                                                                       \
    int32_t BGR_Set##name(RVGraphHandle graph, int32_t type) {                              \
        return withGraph(graph, [=](BGRGraph& changed) {                                    \
            return changed.setDataType(BGRAxisKind::kind, static_cast<BGRDataType>(type));  \
        });                                                                                 \
    }
DATA_TYPE(SeriesDataType, seriesAxis, Series)
DATA_TYPE(CategoryDataType, categoryAxis, Category)
DATA_TYPE(ValueDataType, valueAxis, Value)
#undef DATA_TYPE

#define SORT(name, get, set)                                                                                 \
    int32_t BGR_Get##name(RVGraphHandle graph, int32_t* sort) {                                              \
        return withGraph(graph, [=](const BGRGraph& asked) {                                                 \
            return sort ? (*sort = static_cast<int32_t>(asked.get), 0) : -1;                                 \
        });                                                                                                  \
    }                                                                                                        \
    int32_t BGR_Set##name(RVGraphHandle graph, int32_t sort) {                                               \
        return withGraph(graph,                                                                              \
                         [=](BGRGraph& changed) { return changed.set(static_cast<BGRSortMode>(sort)), 0; }); \
    }
SORT(SeriesSort, seriesSort(), setSeriesSort)
SORT(CategorySort, categories().sort, setCategorySort)
#undef SORT

// --- Other settings

int32_t BGR_GetGraphType(RVGraphHandle graph) {
    return askGraph(graph, &BGRGraph::type);
}

int32_t BGR_SetGraphType(RVGraphHandle graph, int32_t type) {
    return withGraph(graph, [=](BGRGraph& changed) {
        return type < 0 || type >= graphTypeCount ? -1 : changed.setType(static_cast<BGRGraphType>(type));
    });
}

const char16_t* BGR_GetTitle(RVGraphHandle graph) {
    return onGraph<const char16_t*>(graph, nullptr,
                                    [](const BGRGraph& asked) { return asked.title.c_str(); });
}

int32_t BGR_SetTitle(RVGraphHandle graph, const char16_t* title) {
    return withGraph(graph, [=](BGRGraph& changed) {
        changed.title = textOf(title);
        changed.dirty = true;
        return 0;
    });
}

int32_t BGR_GetNullDataPlotOption(RVGraphHandle graph) {
    return askGraph(graph, &BGRGraph::plotsNulls);
}

int32_t BGR_SetNullDataPlotOption(RVGraphHandle graph, int32_t on) {
    return withGraph(graph, [=](BGRGraph& changed) {
        changed.plotsNulls = on != 0;
        changed.dirty = true;
        return 1;
    });
}

int32_t BGR_SetAllColors(RVGraphHandle graph, uint32_t color) {
    return BGR_SetColor(graph, color);
}

int32_t BGR_SetAllBkColors(RVGraphHandle graph, uint32_t color) {
    return BGR_SetBkColor(graph, color);
}

int32_t BGR_GetFill(RVGraphHandle graph) {
    return askGraph(graph, [](const BGRGraph& asked) { return asked.attributes.fill; });
}

int32_t BGR_SetFill(RVGraphHandle graph, int32_t pattern) {
    return withGraph(graph, [=](BGRGraph& changed) {
        changed.dirty = true;
        return storeNew(changed.attributes.fill, pattern);
    });
}

// --- Texts

namespace {

template <typename Work>
int32_t onText(RVGraphHandle graph, int32_t kind, Work work) {
    return withGraph(graph, [=](BGRGraph& asked) -> int32_t {
        BGRText* text = asked.text(static_cast<BGRTextKind>(kind));
        return text ? work(asked, *text) : -1;
    });
}

}  // namespace

int32_t BGR_GetDisplayAttributes(RVGraphHandle graph, int32_t kind, BGRDisplayAttributes* attributes) {
    return onText(graph, kind, [=](BGRGraph&, BGRText& text) {
        return attributes ? (*attributes = displayAttributesOf(text), 0) : -1;
    });
}

int32_t BGR_SetDisplayAttributes(RVGraphHandle graph, int32_t kind, const BGRDisplayAttributes* attributes) {
    return onText(graph, kind, [=](BGRGraph& changed, BGRText& text) {
        return attributes ? (setDisplayAttributes(changed, text, *attributes), 0) : -1;
    });
}

int32_t BGR_GetFontHeight(RVGraphHandle graph, int32_t kind) {
    return onText(graph, kind, [](BGRGraph&, BGRText& text) { return text.font.height; });
}

int32_t BGR_SetFontHeight(RVGraphHandle graph, int32_t kind, int32_t height) {
    return onText(graph, kind, [=](BGRGraph& changed, BGRText& text) {
        text.font.height = height;
        changed.dirty = true;
        return 0;
    });
}

// --- Data

int32_t BGR_SetAllowDataTypeChange(RVGraphHandle graph, int32_t allow) {
    return withGraph(graph, [=](BGRGraph& changed) {
        changed.allowsDataTypeChange = allow != 0;
        return 0;
    });
}

int32_t BGR_ValidItemDataType(RVGraphHandle graph, int32_t axis, int32_t type) {
    return withGraph(graph, [=](BGRGraph& asked) {
        return asked.takesDataType(static_cast<BGRAxisKind>(axis), static_cast<BGRDataType>(type));
    });
}

int32_t BGR_Reset(RVGraphHandle graph, int32_t what) {
    return withGraph(graph, [=](BGRGraph& changed) { return changed.reset(what); });
}

int32_t BGR_CreateSampleData(RVGraphHandle graph, int32_t threeSeries) {
    return withGraph(graph, [=](BGRGraph& changed) { return changed.setSampleData(threeSeries != 0), 0; });
}

int32_t BGR_CreateTestData(RVGraphHandle graph) {
    return withGraph(graph, [](BGRGraph& changed) { return changed.setTestData(), 0; });
}
