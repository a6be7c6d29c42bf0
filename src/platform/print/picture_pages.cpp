#include "platform/print/picture_pages.h"

#include <algorithm>
#include <cstdio>

#include "platform/draw/image.h"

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
    abandon();
    path_ = path;
    return ok();
}

Status PicturePages::beginPage() {
    setPage(page_);
    return ok();
}

std::string PicturePages::nameOf(std::size_t page) const {
    std::string name = path_;
    if (page > 0) name.insert(std::min(name.rfind('.'), name.size()), "-" + std::to_string(page + 1));
    return name;
}

Status PicturePages::endPage(int) {
    constexpr std::size_t mostOpenFiles = 200;
    if (waiting_.size() == mostOpenFiles)
        if (Status status = publish(); !status) return status;
    Result<std::string> picture = encodePng(canvas_->image());
    if (!picture) return picture.error();
    Result<OutputFile> file = OutputFile::create(nameOf(written_.size() + waiting_.size()));
    if (!file) return file.error();
    file->write(*picture);
    waiting_.push_back(std::move(*file));
    return waiting_.back().status();
}

Status PicturePages::publish() {
    for (OutputFile& file : waiting_) {
        if (Status status = file.close(); !status) return status;
        written_.push_back(nameOf(written_.size()));
    }
    waiting_.clear();
    return ok();
}

Status PicturePages::close() {
    Status status = publish();
    if (status) written_.clear();
    abandon();
    return status;
}

void PicturePages::abandon() {
    waiting_.clear();
    for (const std::string& path : written_) std::remove(path.c_str());
    written_.clear();
}

}  // namespace rowvane
