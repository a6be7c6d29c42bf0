#include <iterator>

#include "graph/graph_file.h"
#include "host/api_frame.h"
#include "host/graph_frame.h"
#include "platform/window/user_interface.h"
#include "saveas/column_writer.h"
#include "saveas/save_as.h"

// The data of a graph in files.

using namespace rowvane;

namespace {

struct FileFormat {
    const char16_t *name, *pattern;
    bool isText = false;  // which can be stored in several ways
};
// By their codes, from 1.
constexpr FileFormat formats[] = {
    {u"Excel Spreadsheet", u"*.xls"},
    {u"Text", u"*.txt", true},
    {u"CSV", u"*.csv", true},
    {u"SYLK", u"*.slk"},
    {u"WKS", u"*.wks"},
    {u"WK1", u"*.wk1"},
    {u"DIF", u"*.dif", true},
    {u"dBase 2", u"*.dbf"},
    {u"dBase 3", u"*.dbf"},
    {u"SQL", u"*.sql", true},
    {u"Excel5", u"*.xls"},
    {u"XML", u"*.xml"},
    {u"Excel8 (97 / 2000 / XP / 2003)", u"*.xls"},
};

// False when the user doesn't want to save.
bool askForFile(GraphFile& file) {
    FileRequest question{
        .title = u"Save Graph Data As", .type = 1, .save = true, .headings = file.hasHeadings};
    for (const FileFormat& format : formats) question.types.push_back({format.name, format.pattern});
    question.encodings = [](int type) -> FileRequest::Encodings {
        if (type < 0 || type >= static_cast<int>(std::size(formats)) || !formats[type].isText) return {};
        return {{{u"ANSI/DBCS", RV_ANSI},
                 {u"Unicode LE", RV_UTF16LE},
                 {u"Unicode BE", RV_UTF16BE},
                 {u"UTF8", RV_UTF8}},
                RV_UTF16LE};
    };
    std::optional<FileChoice> choice = shrGetSaveFileName(std::move(question));
    if (!choice) return false;
    file.name = std::move(choice->path);
    file.format = choice->type + 1;
    file.encoding = encodingOf(choice->encoding);
    file.hasHeadings = choice->headings;
    return true;
}

}  // namespace

int32_t BGR_SaveAs(RVGraphHandle graph, const char16_t* name, int32_t format, int32_t headings,
                   int32_t encoding) {
    return guarded([=] {
        if (!findGraph(graph)) return -1;
        GraphFile file{std::u16string(textOf(name)), format, encodingOf(encoding), headings < 0};
        const bool needsName = format != static_cast<int32_t>(ColumnFormat::Clipboard);
        if (needsName && file.name.empty() && !askForFile(file)) return 1;
        // The program may have ended the graph meanwhile.
        return withGraph(graph, [&](const BGRGraph& saved) { return saveGraphData(saved, file) ? 1 : -1; });
    });
}

int32_t BGR_Import(RVGraphHandle graph, const ::RVImportDescriptor* source) {
    return withGraph(graph, [=](BGRGraph& changed) {
        if (!source) return -3;
        return importGraphData(changed, {std::u16string(textOf(source->source)), source->flags,
                                         source->startRow, source->endRow, source->startColumn});
    });
}
