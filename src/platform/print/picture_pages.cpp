#include "platform/print/picture_pages.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "platform/draw/image_formats.h"

namespace rowvane {

namespace {

constexpr int pictureResolution = 144;

}  // namespace

Status PicturePages::open(const std::string& path, std::u16string_view) {
    abandon();
    path_ = path;
    return ok();
}

Canvas& PicturePages::beginPage(const PageFormat& format) {
    const double scale = pictureResolution * format.scale / format.resolution;
    const Size size{static_cast<int>(std::lround(format.width * scale)),
                    static_cast<int>(std::lround(format.height * scale))};
    Sheet& sheet = sheets_[current_];
    if (sheet.canvas && sheet.size == size) {
        sheet.canvas->clear();
    } else {
        sheet.size = size;
        sheet.canvas.emplace(size, 0xFFFFFF, format.facts(), scale);
    }
    sheet.canvas->moveOrigin(format.border.left, format.border.top);
    return *sheet.canvas;
}

std::string PicturePages::nameOf(std::size_t page) const {
    std::string name = path_;
    if (page > 0) name.insert(std::min(name.rfind('.'), name.size()), "-" + std::to_string(page + 1));
    return name;
}

Status PicturePages::endPage(int) {
    Sheet& sheet = sheets_[current_];
    sheet.picture = std::async(std::launch::async | std::launch::deferred, [&canvas = *sheet.canvas] {
        return encodePng(canvas.image(), pictureResolution);
    });
    current_ = 1 - current_;
    return finish(sheets_[current_]);
}

Status PicturePages::finish(Sheet& sheet) {
    if (!sheet.picture.valid()) return ok();
    Result<std::string> picture = sheet.picture.get();
    if (!picture) return picture.error();
    constexpr std::size_t mostOpenFiles = 200;
    Result<OutputFile> file = OutputFile::create(nameOf(waiting_.size()));
    if (!file) return file.error();
    file->write(*picture);
    waiting_.push_back(std::move(*file));
    return waiting_.size() > mostOpenFiles ? waiting_.back().putAside() : waiting_.back().status();
}

Status PicturePages::close() {
    Status status = finish(sheets_[1 - current_]);
    // Complete all files before the first one is renamed.
    for (Status (OutputFile::*step)() : {&OutputFile::putAside, &OutputFile::close})
        for (std::size_t page = 0; status && page < waiting_.size(); ++page)
            status = (waiting_[page].*step)();
    abandon();
    return status;
}

void PicturePages::abandon() {
    for (Sheet& sheet : sheets_) {
        sheet.picture = {};  // the destructor waits until the other thread no longer reads the canvas
        sheet.canvas.reset();
    }
    waiting_.clear();
}

}  // namespace rowvane
