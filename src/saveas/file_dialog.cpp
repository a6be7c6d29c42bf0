#include "saveas/file_dialog.h"

#include <algorithm>
#include <vector>

#include "core/instance.h"
#include "core/library_call.h"
#include "core/show_help.h"
#include "platform/files.h"
#include "platform/window/user_interface.h"
#include "rowvane/file_formats.h"
#include "saveas/formats.h"

namespace rowvane {

namespace {

// An entry in the list of formats.
struct SavedType {
    const SaveFormat* format;
    bool headings;
};

std::vector<SavedType> typesFor(const RVSaveAsArgs& args) {
    std::vector<SavedType> types;
    for (const SaveFormat& format : saveFormats()) {
        if (!format.name || (args.shortList && !format.isInShortList)) continue;
        types.push_back({&format, false});
        if (format.hasHeadings) types.push_back({&format, true});
    }
    return types;
}

FileRequest::Encodings encodingsFor(const SaveFormat& format, std::int32_t wanted) {
    if (!format.isText) return {};
    FileRequest::Encodings encodings;
    auto add = [&](const char16_t* name, TextEncoding encoding) {
        int code = static_cast<int>(encoding);
        encodings.all.push_back({name, code});
        if (code == wanted) encodings.chosen = code;
    };
    encodings.chosen = static_cast<int>(TextEncoding::Utf16LittleEndian);
    add(u"ANSI/DBCS", TextEncoding::Ansi);
    add(u"Unicode BE", TextEncoding::Utf16BigEndian);
    add(u"Unicode LE", TextEncoding::Utf16LittleEndian);
    add(u"UTF8", TextEncoding::Utf8);
    return encodings;
}

}  // namespace

RVSaveAsArgs::RVSaveAsArgs(const SaveRequest& request)
    : fileName(request.fileName), encoding(request.encoding) {
    shortList = request.code == SaveRequest::askFromShortList;
    if (shortList) return;
    headings = request.code < 0;
    type = headings ? -std::max(request.code, -INT32_MAX) : request.code;
}

bool rvSaveAsFileDialog(RVInstance& instance, RVSaveAsArgs& args) {
    const std::vector<SavedType> offered = typesFor(args);
    auto indexOf = [&](std::int32_t code, bool headings) {
        auto isIt = [=](const SavedType& type) {
            return type.format->code == code && type.headings == headings;
        };
        return std::ranges::find_if(offered, isIt) - offered.begin();
    };
    auto count = static_cast<std::ptrdiff_t>(offered.size());
    std::ptrdiff_t first = indexOf(args.type, args.headings);
    if (first == count) first = indexOf(args.type, false);
    if (first == count) first = indexOf(RV_SAVE_TEXT, true);

    FileRequest question;
    question.owner = topLevelOf(WindowHandle(instance.window));
    question.type = static_cast<int>(first);
    question.path = args.fileName;
    question.folder = args.fileName.substr(0, args.fileName.rfind(u'/') + 1);
    for (const auto& [format, headings] : offered)
        question.types.push_back(
            {format->name + std::u16string(headings ? u" with headers" : u""), format->pattern});
    question.encodings = [&](int type) {
        bool isKnown = type >= 0 && type < count;
        return isKnown ? encodingsFor(*offered[static_cast<std::size_t>(type)].format, args.encoding)
                       : FileRequest::Encodings();
    };
    if (!instance.help.file.empty()) question.help = [&] { rvShowHelp(instance, instance.help.saveAs); };

    WindowHandle focused = focusWindow();
    std::optional<FileChoice> choice = shrGetSaveFileName(std::move(question));
    setFocus(focused);
    throwIfDestroyed(instance);
    if (!choice) return false;

    bool isKnown = choice->type >= 0 && choice->type < count;
    const SavedType type = isKnown ? offered[static_cast<std::size_t>(choice->type)]
                                   : SavedType{&saveFormat(RV_SAVE_TEXT), true};
    args.fileName = std::move(choice->path);
    args.type = type.format->code;
    args.headings = type.headings;
    args.encoding = choice->encoding;
    return true;
}

}  // namespace rowvane
