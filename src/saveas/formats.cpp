#include "saveas/formats.h"

#include <algorithm>

#include "core/instance.h"
#include "paint/metafile.h"
#include "platform/text/text.h"
#include "rowvane/file_formats.h"
#include "saveas/column_formats.h"
#include "saveas/report_page.h"
#include "saveas/save_pdf.h"
#include "saveas/snapshot_file.h"
#include "xml/export_rows.h"

namespace rowvane {

namespace {

template <auto savePage>
Status saveAsPage(RVInstance& instance, const SaveJob& job) {
    if (instance.style == RVPresentationStyle::RichText)
        return Error{-1, u"A rich text can't be saved as a web page. PDF shows it as it is printed."};
    return savePage(instance, toUtf8(job.fileName), job.encoding);
}

// Saves the whole report as a single picture.
template <MetafileForm form>
Status saveMetafile(RVInstance& instance, const SaveJob& job) {
    Result<RVMetafile> metafile = reportMetafile(instance, form);
    if (!metafile) return metafile.error();
    Result<OutputFile> file = OutputFile::create(toUtf8(job.fileName));
    if (!file) return file.error();
    if (form == MetafileForm::Windows)
        file->write(placeableHeader(
            {hundredthsOfMillimeter(metafile->size.width), hundredthsOfMillimeter(metafile->size.height)}));
    file->write(metafile->content);
    return file->close();
}

template <auto save>
Status saveFile(RVInstance& instance, const SaveJob& job) {
    return save(instance, toUtf8(job.fileName));
}

constexpr SaveFormat formats[] = {
    {.code = RV_SAVE_CSV,
     .name = u"CSV",
     .pattern = u"*.csv",
     .isInShortList = true,
     .hasHeadings = true,
     .isText = true,
     .makeWriter = [] { return makeTextWriter(u','); },
     .writerType = 3},
    {.code = RV_SAVE_DBASE2,
     .name = u"Dbase 2",
     .pattern = u"*.dbf",
     .makeWriter = [] { return makeDBaseWriter(2); },
     .writerType = 8,
     .graphName = u"dBase 2"},
    {.code = RV_SAVE_DBASE3,
     .name = u"Dbase 3",
     .pattern = u"*.dbf",
     .makeWriter = [] { return makeDBaseWriter(3); },
     .writerType = 9,
     .graphName = u"dBase 3"},
    {.code = RV_SAVE_DIF,
     .name = u"DIF",
     .pattern = u"*.dif",
     .isText = true,
     .makeWriter = makeDifWriter,
     .writerType = 7},
    {.code = RV_SAVE_ENHANCED_METAFILE,
     .name = u"Enhanced Metafile",
     .pattern = u"*.emf",
     .isInShortList = true,
     .save = saveMetafile<MetafileForm::Enhanced>},
    {.code = RV_SAVE_EXCEL,
     .name = u"Excel",
     .pattern = u"*.xls",
     .hasHeadings = true,
     .needsValidText = true,
     .omitsBinaryColumns = true,
     .makeWriter = makeWorksheetWriter,
     .writerType = 1,
     .graphName = u"Excel Spreadsheet"},
    {.code = RV_SAVE_EXCEL5,
     .name = u"Excel5",
     .pattern = u"*.xls",
     .hasHeadings = true,
     .makeWriter = [] { return makeExcelWriter(5); },
     .writerType = 11},
    {.code = RV_SAVE_EXCEL8,
     .name = u"Excel8 (97 / 2000 / XP / 2003)",
     .pattern = u"*.xls",
     .isInShortList = true,
     .hasHeadings = true,
     .makeWriter = [] { return makeExcelWriter(8); },
     .writerType = 13},
    {.code = RV_SAVE_HTML_TABLE,
     .name = u"HTML Table",
     .pattern = u"*.html;*.htm",
     .isInShortList = true,
     .isText = true,
     .save = saveAsPage<saveHtmlTable>},
    {.code = RV_SAVE_PDF,
     .name = u"PDF",
     .pattern = u"*.pdf",
     .isInShortList = true,
     .save = saveFile<savePdf>},
    {.code = RV_SAVE_SNAPSHOT,
     .name = u"Halvern Report",
     .pattern = u"*.hlx",
     .isInShortList = true,
     .save = [](RVInstance& instance,
                const SaveJob& job) { return saveSnapshotFile(instance, job.fileName); }},
    {.code = RV_SAVE_SQL,
     .name = u"SQL",
     .pattern = u"*.sql",
     .isInShortList = true,
     .isText = true,
     .makeWriter = makeSqlWriter,
     .writerType = 10},
    {.code = RV_SAVE_SYLK,
     .name = u"SYLK",
     .pattern = u"*.xls",
     .hasHeadings = true,
     .makeWriter = makeSylkWriter,
     .writerType = 4,
     .graphPattern = u"*.slk"},
    {.code = RV_SAVE_TEXT,
     .name = u"Text",
     .pattern = u"*.txt",
     .isInShortList = true,
     .hasHeadings = true,
     .isText = true,
     .needsValidText = true,
     .omitsBinaryColumns = true,
     .makeWriter = [] { return makeTextWriter(u'\t'); },
     .writerType = 2},
    {.code = RV_SAVE_WKS,
     .name = u"WKS",
     .pattern = u"*.wks",
     .hasHeadings = true,
     .makeWriter = [] { return makeLotusWriter(1); },
     .writerType = 5},
    {.code = RV_SAVE_WK1,
     .name = u"WK1",
     .pattern = u"*.wk1",
     .hasHeadings = true,
     .makeWriter = [] { return makeLotusWriter(2); },
     .writerType = 6},
    {.code = RV_SAVE_METAFILE,
     .name = u"Windows Metafile",
     .pattern = u"*.wmf",
     .save = saveMetafile<MetafileForm::Windows>},
    {.code = RV_SAVE_XML,
     .name = u"XML",
     .pattern = u"*.xml",
     .isInShortList = true,
     .countsRows = false,
     .save = [](RVInstance& instance,
                const SaveJob& job) { return saveXml(instance, job.fileName, job.encoding); },
     .writerType = 12},
    {.code = RV_SAVE_XSLFO, .name = u"XSL-FO", .pattern = u"*.fo", .save = saveFile<saveXslFo>},
    {.code = RV_SAVE_HTML, .save = saveAsPage<saveHtmlPage>},
    {.code = RV_SAVE_CLIPBOARD, .makeWriter = makeClipboardWriter, .writerType = 15},
};

}  // namespace

std::span<const SaveFormat> saveFormats() {
    return formats;
}

const SaveFormat& saveFormat(std::int32_t code) {
    const auto known = std::ranges::find(formats, code, &SaveFormat::code);
    return known != std::end(formats) ? *known : saveFormat(RV_SAVE_TEXT);
}

const SaveFormat* graphFormat(int writerType) {
    const auto known = std::ranges::find(formats, writerType, &SaveFormat::writerType);
    return writerType != 0 && known != std::end(formats) ? known : nullptr;
}

}  // namespace rowvane
