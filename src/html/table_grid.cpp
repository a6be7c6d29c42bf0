#include "html/table_grid.h"

#include <algorithm>
#include <array>

#include "core/attributes/units.h"
#include "core/instance.h"
#include "html/cell_content.h"
#include "html/grid_lines.h"
#include "layout/report_root.h"
#include "objects/shape_gobs.h"

namespace rowvane {

namespace {

constexpr int linesPerInch = 8;

struct Area {
    std::vector<RVGob*> objects;
    GridExtent across, down;

    bool meets(const Area& other) const { return across.meets(other.across) && down.meets(other.down); }
};

// Reduces an area to the largest part beside another one. Returns false if no part remains, and leaves the
// area unchanged.
bool cut(Area& area, const Area& other) {
    std::array<Area, 4> parts = {area, area, area, area};
    parts[0].across.last = other.across.first;
    parts[1].down.last = other.down.first;
    parts[2].across.first = other.across.last;
    parts[3].down.first = other.down.last;
    auto size = [](const Area& part) {
        return part.across.lines() > 0 && part.down.lines() > 0
                   ? std::int64_t{part.across.lines()} * part.down.lines()
                   : 0;
    };
    auto largest = std::ranges::max_element(parts, {}, size);
    if (size(*largest) == 0) return false;
    area = std::move(*largest);
    return true;
}

// Reduces overlapping areas, because cells can't overlap. Upper objects take the space of lower ones. If
// neither can be reduced, both objects share an area.
std::vector<Area> separate(std::vector<Area>& areas) {
    std::vector<Area> placed;
    for (Area& area : areas) {
        Area* same = nullptr;
        for (Area& lower : placed) {
            if (!area.meets(lower) || cut(lower, area) || cut(area, lower)) continue;
            same = &lower;
            break;
        }
        if (same)
            same->objects.insert(same->objects.end(), area.objects.begin(), area.objects.end());
        else
            placed.push_back(std::move(area));
    }
    return placed;
}

struct Shape {
    const RVRectGob* gob;
    GridExtent across, down;
};

// Returns the uppermost shape under the center of a cell, or null.
const RVRectGob* shapeBehind(const std::vector<Shape>& shapes, int x, int endX, int y, int endY) {
    auto holds = [](const GridExtent& extent, int begin, int end) {
        return 2 * extent.begin <= begin + end && begin + end < 2 * extent.end;
    };
    const RVRectGob* found = nullptr;
    for (const Shape& shape : shapes)
        if (holds(shape.across, x, endX) && holds(shape.down, y, endY)) found = shape.gob;
    return found;
}

std::vector<TableGrid::Row> makeRows(const std::vector<Area>& areas, const std::vector<Shape>& shapes,
                                     const std::vector<int>& columnLines, const std::vector<int>& lines,
                                     int dpi) {
    const int columns = static_cast<int>(columnLines.size()) - 1;
    const std::size_t width = static_cast<std::size_t>(columns), height = lines.size() - 1;
    constexpr int gap = -1;
    std::vector<int> cells(width * height, gap);
    auto cell = [&](int row, int column) -> int& {
        return cells[static_cast<std::size_t>(row) * width + static_cast<std::size_t>(column)];
    };
    for (std::size_t i = 0; i < areas.size(); ++i)
        for (int row = areas[i].down.first; row < areas[i].down.last; ++row)
            for (int column = areas[i].across.first; column < areas[i].across.last; ++column)
                cell(row, column) = static_cast<int>(i);

    std::vector<TableGrid::Row> rows(height);
    for (int row = 0; row < static_cast<int>(height); ++row) {
        TableGrid::Row& made = rows[static_cast<std::size_t>(row)];
        const auto line = lines.begin() + row;
        made.height = (line[1] - line[0]) * dpi / linesPerInch;
        auto shapeAt = [&](int column, int end, int rowsDown) {
            const auto from = columnLines.begin();
            return shapeBehind(shapes, from[column], from[end], line[0], line[rowsDown]);
        };
        for (int column = 0, next; column < columns; column = next) {
            const int found = cell(row, column);
            next = column + 1;
            if (found == gap) {
                const RVRectGob* shape = shapeAt(column, next, 1);
                while (next < columns && cell(row, next) == gap && shapeAt(next, next + 1, 1) == shape)
                    ++next;
                made.cells.push_back({.columns = next - column, .shape = shape});
                continue;
            }
            const Area& area = areas[static_cast<std::size_t>(found)];
            next = area.across.last;
            const int down = area.down.lines();
            if (area.down.first == row)
                made.cells.push_back({area.objects, next - column, down, shapeAt(column, next, down)});
        }
    }
    return rows;
}

// Returns whether the position and size of a shape are constant. A cell can't follow a shape that changes
// with the row.
bool isSameOnAllRows(const GobPlace& place) {
    const RVAttribute* const lengths[] = {&place.x, &place.y, &place.width, &place.height};
    return std::ranges::all_of(lengths,
                               [](const auto* length) { return !*length || (*length)->isLiteral(); });
}

int rightEdge(const RVInstance& instance, const RVGob& object) {
    return object.x(instance) + object.width(instance);
}

// Extends the headings of a crosstab over all columns that they describe.
void widenHeadings(TableGrid::Row& row, const RVInstance& instance,
                   const std::vector<RVGridColumnOrder::Column>& columns) {
    for (std::size_t i = columns.size(); i-- > 0;) {
        int edge = 0;
        for (const RVGob* object : row.cells[i].objects) edge = std::max(edge, rightEdge(instance, *object));
        const auto next = row.cells.begin() + static_cast<std::ptrdiff_t>(i) + 1;
        auto end = next;
        for (std::size_t column = i + 1; end != row.cells.end() && end->objects.empty() &&
                                         rightEdge(instance, *columns[column].key) <= edge + 1;
             ++column)
            ++end;
        row.cells[i].columns += static_cast<int>(end - next);
        row.cells.erase(next, end);
    }
}

}  // namespace

TableGrid::TableGrid(const RVInstance& instance, int firstColumn, int lastColumn) {
    const int dpiX = instance.screen.dpiX, dpiY = instance.screen.dpiY;
    std::unordered_map<const RVBand*, std::vector<Area>> areas;
    std::unordered_map<const RVBand*, std::vector<Shape>> shapes;
    std::vector<GridExtent*> across;
    for (const RVBand* band : instance.bands()) {
        if (band == instance.foreground.get() || band == instance.background.get()) continue;
        std::vector<Area>& own = areas[band];
        for (const auto& object : band->objects()) {
            const GridExtent x = gridExtent(object->x(instance), object->width(instance), dpiX, linesPerInch),
                             y = gridExtent(object->y(instance), object->height(instance), dpiY,
                                            linesPerInch);
            const int column = object->tableColumn();
            const bool isShown = column == 0 || (column >= firstColumn && column <= lastColumn);
            if (hasCellContent(instance, *object) && isShown) own.push_back({{object.get()}, x, y});
            const bool isBox =
                object->kind() == RVGobKind::Rectangle || object->kind() == RVGobKind::RoundRectangle;
            if (isBox && isSameOnAllRows(object->place))
                shapes[band].push_back({static_cast<const RVRectGob*>(object.get()), x, y});
        }
        for (Area& area : own) across.push_back(&area.across);
    }
    const std::vector<int> columns = drawGridLines(across);
    for (std::size_t i = 1; i < columns.size(); ++i)
        widths_.push_back((columns[i] - columns[i - 1]) * dpiX / linesPerInch);

    for (auto& [band, own] : areas) {
        std::vector<GridExtent*> down;
        for (Area& area : own) down.push_back(&area.down);
        const std::vector<int> lines = drawGridLines(down);
        std::vector<Row>& rows = bands_[band] = makeRows(separate(own), shapes[band], columns, lines, dpiY);
        if (rows.empty()) continue;
        // The last row includes the space below the objects.
        int rest = rvUnitsToPixelsY(instance, band->height);
        for (const Row& row : rows) rest -= row.height;
        rows.back().height += std::max(rest, 0);
    }
}

std::optional<TableGrid> TableGrid::ofGridColumns(const RVInstance& instance) {
    TableGrid grid;
    const auto& columns = static_cast<const RVReportRoot&>(*instance.root).gridColumns.columns();
    // The first column also lists the objects that belong to none.
    const bool hasOtherObjects =
        !columns.empty() && std::ranges::any_of(columns.front().objects, [&](const RVGob* object) {
            const RVGob& key = *columns.front().key;
            return object->band != instance.footer.get() && object->x(instance) > key.x(instance) + 1 &&
                   rightEdge(instance, *object) > rightEdge(instance, key) + 1;
        });
    if (hasOtherObjects) return std::nullopt;
    for (const auto& column : columns) grid.widths_.push_back(column.key->width(instance));
    for (const RVBand* band : instance.bands()) {
        Row row{.height = rvUnitsToPixelsY(instance, band->height)};
        for (const auto& column : columns) {
            Cell& cell = row.cells.emplace_back();
            std::ranges::copy_if(column.objects, std::back_inserter(cell.objects),
                                 [&instance, band](const RVGob* object) {
                                     return object->band == band && hasCellContent(instance, *object);
                                 });
            std::ranges::stable_sort(cell.objects, {}, [&instance](const RVGob* object) {
                return std::pair(object->y(instance), object->x(instance));
            });
        }
        if (instance.style == RVPresentationStyle::Crosstab && band != instance.detail.get())
            widenHeadings(row, instance, columns);
        grid.bands_[band] = {std::move(row)};
    }
    return grid;
}

}  // namespace rowvane
