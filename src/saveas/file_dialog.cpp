#include "saveas/file_dialog.h"

#include <algorithm>
#include <iterator>

#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/show_help.h"
#include "platform/files.h"
#include "platform/text/string_table.h"
#include "platform/window/user_interface.h"

namespace rowvane {

namespace {

// What a line of the dialog's list stands for; its text and pattern are in the string table.
struct SavedType {
    std::int32_t code;
    bool headings = false;
    bool isText = false;  // its characters can be stored in several ways
    bool isInShortList = false;
};
constexpr SavedType savedTypes[] = {
    {RV_SAVE_CSV, false, true, true},
    {RV_SAVE_CSV, true, true, true},
    {RV_SAVE_DBASE2},
    {RV_SAVE_DBASE3},
    {RV_SAVE_DIF, false, true},
    {RV_SAVE_ENHANCED_METAFILE, false, false, true},
    {RV_SAVE_EXCEL},
    {RV_SAVE_EXCEL, true},
    {RV_SAVE_EXCEL5},
    {RV_SAVE_EXCEL5, true},
    {RV_SAVE_EXCEL8, false, false, true},
    {RV_SAVE_EXCEL8, true, false, true},
    {RV_SAVE_HTML_TABLE, false, true, true},
    {RV_SAVE_PDF, false, false, true},
    {RV_SAVE_SNAPSHOT, false, false, true},
    {RV_SAVE_SQL, false, true, true},
    {RV_SAVE_SYLK},
    {RV_SAVE_SYLK, true},
    {RV_SAVE_TEXT, false, true, true},
    {RV_SAVE_TEXT, true, true, true},
    {RV_SAVE_WKS},
    {RV_SAVE_WKS, true},
    {RV_SAVE_WK1},
    {RV_SAVE_WK1, true},
    {RV_SAVE_METAFILE},
    {RV_SAVE_XML, false, false, true},
    {RV_SAVE_XSLFO},
};

// "CSV|*.csv|Text|*.txt|"
void appendTypes(std::vector<FileType>& types, std::u16string_view list) {
    auto next = [&list] {
        std::size_t end = list.find(u'|');
        std::u16string part(list.substr(0, end));
        list.remove_prefix(end == list.npos ? list.size() : end + 1);
        return part;
    };
    while (!list.empty()) {
        std::u16string description = next();
        types.push_back({std::move(description), next()});
    }
}

FileRequest::Encodings encodingsFor(const SavedType& type, std::int32_t wanted) {
    if (!type.isText) return {};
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
    std::vector<SavedType> offered;
    std::copy_if(std::begin(savedTypes), std::end(savedTypes), std::back_inserter(offered),
                 [&](const SavedType& type) { return !args.shortList || type.isInShortList; });
    auto indexOf = [&](std::int32_t code, bool headings) {
        auto isIt = [=](const SavedType& type) { return type.code == code && type.headings == headings; };
        return std::find_if(offered.begin(), offered.end(), isIt) - offered.begin();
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
    if (!args.shortList) {
        for (int part : {text_id::SaveTypes1, text_id::SaveTypes2, text_id::SaveTypes3, text_id::SaveTypes4})
            appendTypes(question.types, *loadString(part));
    } else {
        appendTypes(question.types, *loadString(text_id::SaveTypesReduced));
    }
    question.encodings = [&](int type) {
        bool isKnown = type >= 0 && type < count;
        return isKnown ? encodingsFor(offered[static_cast<std::size_t>(type)], args.encoding)
                       : FileRequest::Encodings();
    };
    if (!instance.help.file.empty()) question.help = [&] { rvShowHelp(instance, instance.help.saveAs); };

    std::uint32_t id = instance.id;
    WindowHandle focused = focusWindow();
    std::optional<FileChoice> choice = shrGetSaveFileName(std::move(question));
    setFocus(focused);
    if (!findInstance(id)) throw InstanceGone{id};
    if (!choice) return false;

    bool isKnown = choice->type >= 0 && choice->type < count;
    SavedType type =
        isKnown ? offered[static_cast<std::size_t>(choice->type)] : SavedType{RV_SAVE_TEXT, true};
    args.fileName = std::move(choice->path);
    args.type = type.code;
    args.headings = type.headings;
    args.encoding = choice->encoding;
    return true;
}

}  // namespace rowvane
