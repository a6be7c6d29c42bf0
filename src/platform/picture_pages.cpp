#include "platform/picture_pages.h"

#include <cstdio>

#include "platform/image.h"

namespace rowvane {

void PicturePages::setPage(const PageFormat& page) {
    page_ = page;
    DeviceFacts facts;
    facts.technology = DeviceFacts::Technology::Printer;
    facts.dotsPerInchX = facts.dotsPerInchY = page.resolution;
    facts.width = page.width - 2 * page.border;
    facts.height = page.height - 2 * page.border;
    facts.physicalWidth = page.width;
    facts.physicalHeight = page.height;
    facts.offsetX = facts.offsetY = page.border;
    canvas_.emplace(Size{page.width, page.height}, 0xFFFFFF, facts);
    canvas_->moveOrigin(page.border, page.border);
}

Status PicturePages::open(const std::string& path, std::u16string_view) {
    path_ = path;
    written_.clear();
    return ok();
}

Status PicturePages::beginPage() {
    setPage(page_);
    return ok();
}

Status PicturePages::endPage(int) {
    std::string path = path_;
    if (!written_.empty()) {
        std::size_t dot = path.rfind('.');
        path.insert(std::min(dot, path.size()), "-" + std::to_string(written_.size() + 1));
    }
    Status status = writePng(canvas_->image(), path);
    if (status) written_.push_back(std::move(path));
    return status;
}

Status PicturePages::close() {
    written_.clear();
    return ok();
}

void PicturePages::abandon() {
    for (const std::string& path : written_) std::remove(path.c_str());
    written_.clear();
}

}  // namespace rowvane
