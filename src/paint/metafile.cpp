#include "paint/metafile.h"

#include <algorithm>
#include <utility>

#include "core/attributes/units.h"
#include "core/control_view.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/report_job.h"
#include "data/retrieve/retrieve.h"
#include "layout/device_scale.h"
#include "objects/graph_gob.h"
#include "paint/painter.h"
#include "paint/report_view.h"
#include "platform/quietly.h"

namespace rowvane {

namespace {

// Restores the preview and the visible rows of a control after its picture was drawn.
class ShownRows {
 public:
    explicit ShownRows(RVInstance& instance)
        : id_(instance.id), wasPreview_(std::exchange(instance.print.preview, false)) {
        if (!instance.table) return;
        first_ = instance.table->firstVisibleRow;
        last_ = instance.table->lastVisibleRow;
    }
    ~ShownRows() {
        RVInstance* instance = findInstance(id_);
        if (!instance) return;
        instance->print.preview = wasPreview_;
        if (instance->table) {
            instance->table->firstVisibleRow = first_;
            instance->table->lastVisibleRow = last_;
        }
        // The layout of the preview was for paper.
        if (wasPreview_ && instance->view)
            quietly([&] { instance->view->definitionChanged(Effect::Relayout); });
    }
    ShownRows(const ShownRows&) = delete;
    ShownRows& operator=(const ShownRows&) = delete;

 private:
    std::uint32_t id_;
    bool wasPreview_;
    std::int32_t first_ = 0, last_ = 0;
};

}  // namespace

Result<RVMetafile> reportMetafile(RVInstance& instance, MetafileForm form, Size wanted) {
    constexpr std::int64_t tooLong = 32768;
    constexpr int margin = 8;
    if (instance.table)
        if (Status came = retrieveRest(instance); !came) return Error{-1, came.error().text};
    const ReportJob job(instance);
    arrangeGroups(instance);
    const ShownRows rows(instance);
    const DeviceScaleScope scale(instance, screenResolution, screenResolution,
                                 DeviceScaleScope::Zoom::OfReport);
    ReportView view(instance);
    constexpr int inchesOfText = 6;  // rich text has no width of its own
    const int textWidth =
        instance.style == RVPresentationStyle::RichText ? inchesOfText * screenResolution : 0;
    view.layout = layout(instance, {.width = textWidth});

    PageFrame frame = view.layout.frame();
    Size graph;
    if (const RVGraphGob* filling = fillingGraph(instance))
        graph = {rvExprEvalIntAttr(instance, filling->place.width),
                 rvExprEvalIntAttr(instance, filling->place.height)};
    const std::int64_t height =
        std::max<std::int64_t>(frame.rows.top + view.layout.height() + frame.footer.height, graph.height);
    const std::int64_t width = std::max({reportWidth(view) + margin, textWidth + margin, graph.width});
    const bool isGiven = wanted.width != 0 && wanted.height != 0;
    if (std::max(width, height) >= tooLong && !isGiven)
        return Error{-1, u"The report is too large for a metafile: it has 32768 pixels or more."};
    const Size size = isGiven ? wanted : Size{static_cast<int>(width), static_cast<int>(height)};
    if (std::max(size.width, size.height) >= tooLong || std::min(size.width, size.height) < 1)
        return Error{-1, u"A metafile has less than 32768 pixels on each side."};

    frame.rows.height = static_cast<std::int32_t>(std::min<std::int64_t>(view.layout.height(), tooLong));
    frame.footer.top = frame.rows.bottom();
    view.ownFrame = std::move(frame);
    view.size = size;
    rvVisibleRowsCompute(view);
    MetafileCanvas canvas(form, size);
    RVPainter(view, canvas).paint({0, 0, size.width, size.height});
    if (const Status whole = job.status(); !whole) return whole.error();
    return RVMetafile{canvas.finish(), size};
}

}  // namespace rowvane
