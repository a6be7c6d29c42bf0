#pragma once

#include <sstream>
#include <string>

#include "layout/layout.h"

namespace rowvane {

// Returns the contents of each page from top to bottom, with their positions on the page: "page 1: header
// 0-20, header.1 21-31, rows 0-4 at 31 by 10, footer 91-100".
inline std::string dump(const RVLayout& layout) {
    const PageFrame& frame = layout.frame();
    std::ostringstream text;
    for (int page = 0; page < layout.pages(); ++page) {
        text << "page " << page + 1;
        const char* before = ": ";
        auto add = [&](const auto&... parts) {
            ((text << before) << ... << parts);
            before = ", ";
        };
        for (auto& header : frame.headers)
            if (header.height > 0) add("header ", header.top, "-", header.bottom());

        std::int64_t top = std::int64_t{page} * layout.pageHeight();
        std::int64_t bottom = layout.pageHeight() > 0 ? top + layout.pageHeight() : layout.height();
        auto onPage = [&](std::int64_t y) { return y - top + frame.rows.top; };
        for (std::size_t i = layout.stripAt(top); i < layout.strips().size(); ++i) {
            const LayoutStrip& strip = layout.strips()[i];
            if (strip.top >= bottom) break;
            std::int64_t end = layout.stripBottom(i);
            if (end == strip.top) continue;  // hidden rows
            if (strip.kind == RVBandKind::Detail) {
                LayoutLine first = layout.lineAt(std::max(strip.top, top));
                LayoutLine last = layout.lineAt(std::min(end, bottom) - 1);
                add("row ", first.firstRow);
                if (last.lastRow() != first.firstRow) text << "-" << last.lastRow();
                text << " at " << onPage(first.top) << " by " << strip.height;
            } else if (strip.kind == RVBandKind::Summary) {
                add("summary ", onPage(strip.top), "-", onPage(end));
            } else {
                add(strip.kind == RVBandKind::GroupHeader ? "header." : "trailer.", strip.level + 1, " ",
                    onPage(strip.top), "-", onPage(end));
            }
        }
        if (frame.footer.height > 0) add("footer ", frame.footer.top, "-", frame.footer.bottom());
        text << "\n";
    }
    return text.str();
}

}  // namespace rowvane
