#include "graph/graph_file.h"
#include "host/api_frame.h"
#include "host/graph_frame.h"
#include "platform/window/user_interface.h"
#include "saveas/formats.h"
#include "saveas/save_as.h"

// The data of a graph in files.

using namespace rowvane;

namespace {

// Shows the dialog for the file. Returns false if the user cancels it.
bool askForFile(GraphFile& file) {
    FileRequest question{
        .title = u"Save Graph Data As", .type = 1, .save = true, .headings = file.hasHeadings};
    // The formats for graphs are numbered from 1.
    for (int type = 1; const SaveFormat* format = graphFormat(type); ++type) {
        if (!format->name) break;  // the clipboard isn't a file
        question.types.push_back({format->graphName ? format->graphName : format->name,
                                  format->graphPattern ? format->graphPattern : format->pattern});
    }
    question.encodings = [](int type) -> FileRequest::Encodings {
        const SaveFormat* format = graphFormat(type + 1);
        if (!format || !format->isText) return {};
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
        const SaveFormat* known = graphFormat(format);
        const bool needsName = !known || known->code != RV_SAVE_CLIPBOARD;
        if (needsName && file.name.empty() && !askForFile(file)) return 1;
        // The host program may have destroyed the graph in the meantime.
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
