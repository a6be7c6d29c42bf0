#include <array>

#include "core/instance.h"
#include "graph/draw/text_expressions.h"
#include "host/api_frame.h"
#include "host/graph_frame.h"
#include "objects/compute_gob.h"

// Represents the texts of a graph as a control, so that host programs can let users edit their expressions.

using namespace rowvane;

namespace {

struct TextReport final : ShownGraph::Companion {
    TextReport(RVHandle made, BGRGraph& graph) : control(made) {
        for (int kind = 1; kind < textKindCount; ++kind)
            known_[kind] = *graph.text(static_cast<BGRTextKind>(kind));
    }
    TextReport(const TextReport&) = delete;
    // If the host program owns the control, it continues to exist without the graph.
    ~TextReport() override {
        if (!isHeld) rvFree(control);
    }

    // Copies expressions and formats that the host program has changed in the report to the texts of the
    // graph.
    void update(BGRGraph& graph) override {
        RVInstance* report = findControl(control);
        for (int kind = 1; report && kind < textKindCount; ++kind) {
            const auto text = static_cast<BGRTextKind>(kind);
            const auto* field = static_cast<const RVComputeGob*>(report->findObject(textFieldName(text)));
            if (!field) continue;
            const auto take = [&](const RVAttribute& attribute, std::u16string BGRText::*part) {
                if (!attribute || attribute->source == known_[kind].*part) return;
                graph.text(text)->*part = known_[kind].*part = attribute->source;
                graph.dirty = true;
            };
            take(field->expression, &BGRText::expression);
            take(field->format, &BGRText::format);
        }
    }

    RVHandle control;
    bool isHeld = false;

 private:
    std::array<BGRText, textKindCount> known_;  // as they were at the last update
};

// Returns null if there is no report, or its window was destroyed.
TextReport* reportOf(const ShownGraph& shown) {
    auto* report = static_cast<TextReport*>(shown.companion.get());
    return report && findControl(report->control) ? report : nullptr;
}

TextReport* makeReport(ShownGraph& shown, BGRTextKind columnsFor) {
    if (TextReport* report = reportOf(shown)) return report;
    GraphTexts texts(shown.graph, columnsFor);
    texts.setPoint(1, 1);
    std::unique_ptr<RVInstance> instance = texts.takeReport();
    if (!instance) return nullptr;
    constexpr std::uint32_t popup = 0x80000000;
    const RVHandle control =
        rvCreateWindow(u"qfrv105", u"", popup, 0, 0, 0, 0, nullptr, 0, nullptr, handleOf(*instance));
    if (!control) return nullptr;
    (void)instance.release();  // the window owns it now
    shown.companion = std::make_unique<TextReport>(control, shown.graph);
    return reportOf(shown);
}

bool isText(int32_t text) {
    return text >= BGR_TITLE_TEXT && text <= BGR_PIE_TEXT;
}

}  // namespace

int32_t BGR_GetExpressionAnchor(RVGraphHandle graph, RVHandle* control) {
    if (control) *control = nullptr;
    return onShownGraph(graph, -1, [=](ShownGraph& shown) {
        const TextReport* report = control ? makeReport(shown, BGRTextKind::Graph) : nullptr;
        return report ? (*control = report->control, 0) : -1;
    });
}

int32_t BGR_SetExpressionAnchor(RVGraphHandle graph, RVHandle parent, RVHandle* control) {
    return BGR_SetExpressionAnchorEx(graph, parent, control, 0);
}

int32_t BGR_SetExpressionAnchorEx(RVGraphHandle graph, RVHandle parent, RVHandle* control, int32_t text) {
    return onShownGraph(graph, -1, [=](ShownGraph& shown) {
        if (!control || (text != 0 && !isText(text))) return -1;
        TextReport* report = makeReport(shown, static_cast<BGRTextKind>(text));
        if (!report) return -1;
        setParent(windowOf(report->control), windowOf(parent));
        report->isHeld = true;
        *control = report->control;
        return 0;
    });
}

int32_t BGR_ReleaseExpressionAnchor(RVGraphHandle graph) {
    return onShownGraph(graph, -1, [](ShownGraph& shown) {
        if (TextReport* report = reportOf(shown)) report->isHeld = false;
        return 0;
    });
}

int32_t BGR_DestroyExpressionAnchor(RVGraphHandle graph) {
    return onShownGraph(graph, -1, [](ShownGraph& shown) {
        const TextReport* report = reportOf(shown);
        if (report && report->isHeld) return 1;
        shown.companion.reset();
        return 0;
    });
}

int32_t BGR_GetExpressionComputeColumnNumber(RVGraphHandle graph, int32_t text) {
    return onShownGraph(graph, 0, [=](ShownGraph& shown) -> int32_t {
        const TextReport* report = reportOf(shown);
        if (!report || !isText(text)) return 0;
        const std::u16string name(textFieldName(static_cast<BGRTextKind>(text)));
        return std::max(rvGetColumnNumber(report->control, name.c_str()), 0);
    });
}
