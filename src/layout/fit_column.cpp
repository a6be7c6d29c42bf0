#include "layout/fit_column.h"

#include <algorithm>
#include <optional>
#include <string>

#include "core/attributes/units.h"
#include "core/expression.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "layout/device_scale.h"
#include "layout/number_lengths.h"
#include "layout/printer.h"
#include "layout/report_root.h"
#include "objects/column_data.h"
#include "objects/column_gob.h"
#include "objects/compute_gob.h"
#include "objects/paint_context.h"
#include "objects/text_gob.h"
#include "platform/draw/text_layout.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int least = 4;

class Measure {
 public:
    explicit Measure(RVInstance& instance) : instance_(instance), context_(instance) {}

    const RealFont& font(const RVFont& font) { return context_.font(font); }
    int width(const RVFont& font, std::u16string_view text) {
        return measureText({.font = &context_.font(font)}, text, 0, DT_NOPREFIX).width;
    }
    // Returns the width of the text that an object shows in a row; 0 for an object without text.
    int width(const RVGob& object, int row) {
        const AtRow at(instance_, row);
        std::u16string text;
        switch (object.kind()) {
            case RVGobKind::Column: {
                auto& cell = static_cast<const RVColumnGob&>(object);
                rvCellText(text, instance_, cell, row);
                return width(cell.font, text);
            }
            case RVGobKind::Compute: {
                auto& field = static_cast<const RVComputeGob&>(object);
                rvComputeFormatText(text, instance_, field);
                return width(field.font, text);
            }
            case RVGobKind::Text: {
                auto& title = static_cast<const RVTextGob&>(object);
                return width(title.font, rvExprTextAttr(instance_, title.text, text));
            }
            default:
                return 0;
        }
    }

 private:
    RVInstance& instance_;
    RVPaintContext context_;
};

// Returns the objects above and below a column in a grid.
std::vector<RVGob*> companionsOf(const RVInstance& instance, const RVGob& column) {
    auto* root = dynamic_cast<const RVReportRoot*>(instance.root.get());
    if (!root || !instance.isGridLike()) return {};
    const auto& columns = root->gridColumns.columns();
    auto found = std::ranges::find_if(columns, [&](const RVGridColumnOrder::Column& candidate) {
        return std::ranges::find(candidate.objects, &column) != candidate.objects.end();
    });
    return found == columns.end() ? std::vector<RVGob*>() : found->objects;
}

}  // namespace

std::optional<std::int32_t> fittingWidth(RVInstance& instance, int column, int rows, FontsOf fonts,
                                         std::u16string_view extraText) {
    const RVColumnGob* object = findColumnObject(instance, column);
    if (!object) return std::nullopt;
    std::optional<DeviceScaleScope> scale;
    if (fonts == FontsOf::Printer) {
        if (auto printer = RVPrinter(instance).GetPrinterDC()) {
            const DeviceFacts& device = printer->canvas().device();
            scale.emplace(instance, device.dotsPerInchX, device.dotsPerInchY,
                          DeviceScaleScope::Zoom::OfReport);
        }
    }
    Measure measure(instance);
    const int measured = std::min(rows, instance.table->rowCount());
    int width = least;
    NumberLengths lengths(instance, *object, measure.font(object->font));
    const RowSet& values = instance.table->rows();
    for (int row = 0; row < measured; ++row)
        if (!lengths.isKnown(values.value(*instance.table->row(row), column)))
            width = std::max(width, measure.width(*object, row));
    for (const RVGob* companion : companionsOf(instance, *object))
        if (companion != object) width = std::max(width, measure.width(*companion, 0));
    width += measure.width(object->font, extraText);

    std::int32_t units = rvPixelsToUnitsX(instance, width);
    while (rvUnitsToPixelsX(instance, units) < width) ++units;
    return units;
}

}  // namespace rowvane
