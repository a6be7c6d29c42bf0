#include <algorithm>
#include <utility>

#include "core/definition/describe_write.h"
#include "core/rich_text.h"
#include "image/definition_records.h"
#include "image/object_records.h"
#include "objects/tree_settings.h"

namespace rowvane {

namespace {

using As = StoredAs;

constexpr std::size_t bandSize = 64, groupSize = 40, treeSize = 44, levelSize = 32, selectionSize = 32,
                      richTextSize = 58;

// Offsets of the bands in the record of the instance.
constexpr std::size_t headerOffset = 32, footerOffset = 36, detailOffset = 40, summaryOffset = 44,
                      backgroundOffset = 48, foregroundOffset = 52, groupsOffset = 56,
                      groupHeadersOffset = 60, richTextOffset = 744, treeOffset = 980;

constexpr StoredField bandFields[] = {
    {8, u"height", As::Long}, {12, u"color"}, {24, u"pointer"}, {50, u"height.autosize", As::Short}};
constexpr StoredField groupFields[] = {
    {36, u"newpage", As::Byte}, {37, u"resetpagecount", As::Byte}, {38, u"header.suppress", As::Byte}};
constexpr StoredField treeFields[] = {
    {4, u"showconnectlines", As::Long},
    {8, u"showleafnodeconnectLines", As::Long},
    {12, u"indent", As::Long},
    {16, u"showtreenodeicon", As::Long},
    {28, u"type", As::Long},
    {40, u"stateiconalignmode", As::Short},
};
constexpr StoredField selectionFields[] = {{0, u"selectnodebymouse", As::Long}, {4, u"rtollayout", As::Long}};
constexpr StoredField levelFields[] = {
    {0, u"expandedtreenodeiconname"},
    {4, u"collapsedtreenodeIconname"},
    {8, u"expandedtreenodeicontranscolor"},
    {12, u"collapsedtreenodeicontranscolor"},
};
constexpr StoredField documentFields[] = {
    {24, u"richtext.initialfile", As::LaterBlock},
    {40, u"richtext.backcolor", As::Long},
    {44, u"richtext.inputfieldbackcolor", As::Long},
    {50, u"richtext.displayonly", As::LongBits, 1U << 19},
    {50, u"richtext.toolbar", As::LongBits, 1U << 20},
    {50, u"richtext.rulerbar", As::LongBits, 1U << 21},
    {50, u"richtext.tabbar", As::LongBits, 1U << 22},
    {50, u"richtext.returnsvisible", As::LongBits, 1U << 23},
    {50, u"richtext.spacesvisible", As::LongBits, 1U << 24},
    {50, u"richtext.tabsvisible", As::LongBits, 1U << 25},
    {50, u"richtext.inputfieldsvisible", As::LongBits, 1U << 26},
    {50, u"richtext.inputfieldnamesvisible", As::LongBits, 1U << 27},
    {50, u"richtext.pictureframe", As::LongBits, 1U << 28},
    {50, u"richtext.popmenu", As::LongBits, 1U << 29},
    {50, u"richtext.wordwrap", As::LongBits, 1U << 30},
    {50, u"richtext.headerfooter", As::LongBits, 1U << 31},
};

struct Layouts {
    RecordLayout band{
        statementAttributes(RVPresentationStyle::Tabular, RVBandKind::Detail), bandSize, {{0, bandFields}}};
    RecordLayout group{groupAttributes(), groupSize, {{0, groupFields}}};
    RecordLayout tree{treeAttributes(), treeSize, {{0, treeFields}}};
    RecordLayout selection{treeAttributes(), selectionSize, {{0, selectionFields}}};
    RecordLayout level{levelAttributes(), levelSize, {{0, levelFields}}};
    RecordLayout document{RVRichTextSettings().attributes(), richTextSize, {{0, documentFields}}};
};
const Layouts& layouts() {
    static const Layouts all;
    return all;
}

// --- Chains: each record refers to the next and the previous one

// Appends a record to a chain.
void link(std::pair<StoredBlock, StoredBlock>& chain, const StoredBlock& record, std::size_t nextOffset = 0) {
    auto& [first, last] = chain;
    if (first.number == 0) {
        first = record;
    } else {
        last.put<std::uint32_t>(nextOffset, record.number);
        record.put<std::uint32_t>(nextOffset + 4, last.number);
    }
    last = record;
}
using Chain = std::pair<StoredBlock, StoredBlock>;

void writeObject(ImageWriter& writer, Chain& chain, RVGob& object, std::uint32_t bandNumber) {
    constexpr std::size_t bandOffset = 16;
    const StoredBlock record = rvGobImageOut(writer.expressions, writer.instance, object);
    writer.objects.emplace(&object, record.number);
    record.put<std::uint32_t>(bandOffset, bandNumber);
    link(chain, record);
}

void readObjects(RVImageLoadContext& context, std::uint32_t number, RVBand& band) {
    while (const ImageRecord record = context.take(number, gobHeadSize)) {
        number = record.block(0);
        // A label report that was running contains a copy for each label.
        if (isGeneratedCopy(record)) continue;
        std::unique_ptr<RVGob> object = rvGobImageIn(context, record);
        if (!object) return;
        object->band = &band;
        if (!enterGob(context.syntax, std::move(object))) return context.fail();
    }
}

// --- Bands

constexpr std::size_t firstObjectOffset = 16, lastObjectOffset = 20, headerIndexOffset = 44,
                      scrollsDownOffset = 46, scrollsAcrossOffset = 48;

StoredBlock rvBandRecordImageOut(ImageWriter& writer, RVBand& band) {
    const StoredBlock record = writer.blocks.rvImageOutBlock(bandSize);
    layouts().band.write(writer.expressions, record, &band);
    const RVBandKind kind = band.kind();
    const bool isOfGroup = kind == RVBandKind::GroupHeader || kind == RVBandKind::GroupTrailer;
    record.put<std::int16_t>(headerIndexOffset, static_cast<std::int16_t>(band.headerIndex));
    record.put<std::uint16_t>(scrollsDownOffset, kind == RVBandKind::Detail || kind == RVBandKind::Summary);
    record.put<std::uint16_t>(scrollsAcrossOffset, !isOfGroup);
    // The record of a rich text contains its fields.
    if (writer.instance.style == RVPresentationStyle::RichText) return record;
    Chain objects;
    for (const auto& object : band.objects()) writeObject(writer, objects, *object, record.number);
    record.put<std::uint32_t>(firstObjectOffset, objects.first.number);
    record.put<std::uint32_t>(lastObjectOffset, objects.second.number);
    return record;
}

// Reads a band. Its objects are read after all bands exist.
void rvBandRecordImageIn(RVImageLoadContext& context, const ImageRecord& record, RVBand& band) {
    layouts().band.read(context, record, &band);
    band.height = std::max(band.height, 0);
    band.headerIndex = record.get<std::int16_t>(headerIndexOffset);
    if (band.pointer) context.syntax.instance.hasPointers = true;
}

// --- Groups

constexpr std::size_t groupHeaderOffset = 8, groupTrailerOffset = 12, groupSortOffset = 16,
                      groupLevelOffset = 28, groupCountOffset = 30;

std::uint32_t rvGroupImageOut(ImageWriter& writer) {
    Chain groups;
    for (const auto& group : writer.instance.groups) {
        const StoredBlock record = writer.blocks.rvImageOutBlock(groupSize + 4 * group->by.size());
        link(groups, record);
        writer.groups.push_back(record);
        layouts().group.write(writer.expressions, record, group.get());
        record.put<std::uint32_t>(groupHeaderOffset, rvBandRecordImageOut(writer, *group->header).number);
        record.put<std::uint32_t>(groupTrailerOffset, rvBandRecordImageOut(writer, *group->trailer).number);
        // The sort keys are compiled from this text when the report starts.
        if (!group->sort.empty()) {
            SortKey waiting{std::make_shared<RVExprRoot>(RootKind::Text, sortText(group->sort))};
            waiting.expression->placeholder = true;
            record.put<std::uint32_t>(groupSortOffset, writeSortKeys(writer.expressions, {waiting}));
        }
        record.put<std::uint16_t>(groupLevelOffset, static_cast<std::uint16_t>(group->level + 1));
        record.put<std::uint16_t>(groupCountOffset, static_cast<std::uint16_t>(group->by.size()));
        for (std::size_t i = 0; i < group->by.size(); ++i)
            record.put<std::uint32_t>(groupSize + 4 * i, writer.expressions.rvImageOutExpr(group->by[i]));
    }
    return groups.first.number;
}

struct StoredBand {
    RVBand* band;
    ImageRecord record;
};

void rvGroupImageIn(RVImageLoadContext& context, std::uint32_t number, std::vector<StoredBand>& bands) {
    auto& groups = context.syntax.instance.groups;
    while (const ImageRecord record = context.take(number, groupSize)) {
        // Create all groups before reading their content, because expressions of objects refer to them by
        // level.
        auto& group = groups.emplace_back(std::make_unique<RVGroup>());
        group->level = group->header->groupLevel = group->trailer->groupLevel =
            static_cast<int>(groups.size()) - 1;
        layouts().group.read(context, record, group.get());
        for (auto [band, offset] : {std::pair(group->header.get(), groupHeaderOffset),
                                    std::pair(group->trailer.get(), groupTrailerOffset)})
            if (const ImageRecord stored = context.take(record.block(offset), bandSize)) {
                rvBandRecordImageIn(context, stored, *band);
                bands.push_back({band, stored});
            }
        group->sort = readSortKeys(context, record.block(groupSortOffset));
        const std::size_t count = record.get<std::uint16_t>(groupCountOffset);
        if (count == 0 || record.size() < groupSize + 4 * count) return context.fail();
        for (std::size_t i = 0; i < count; ++i) {
            group->by.push_back(context.rvImageInExpr(record.block(groupSize + 4 * i), RootKind::Any));
            if (!group->by.back()) return context.fail();
        }
        number = record.block(0);
    }
}

// --- Trees

constexpr std::size_t levelCountOffset = 0, firstLevelOffset = 20, lastLevelOffset = 24, selectionOffset = 32,
                      expandOffset = 36, nextLevelOffset = 16;

std::uint32_t rvTreeImageOut(ImageWriter& writer, RVTree& tree) {
    const StoredBlock record = writer.blocks.rvImageOutBlock(treeSize);
    layouts().tree.write(writer.expressions, record, &tree);
    record.put<std::int32_t>(expandOffset, tree.expandToLevel);
    if (tree.selectsByMouse || tree.rightToLeft) {
        const StoredBlock selection = writer.blocks.rvImageOutBlock(selectionSize);
        layouts().selection.write(writer.expressions, selection, &tree);
        record.put<std::uint32_t>(selectionOffset, selection.number);
    }
    Chain levels;
    for (RVTree::Level& level : tree.levels) {
        const StoredBlock stored = writer.blocks.rvImageOutBlock(levelSize);
        layouts().level.write(writer.expressions, stored, &level);
        link(levels, stored, nextLevelOffset);
    }
    record.put<std::uint32_t>(levelCountOffset, static_cast<std::uint32_t>(tree.levels.size()));
    record.put<std::uint32_t>(firstLevelOffset, levels.first.number);
    record.put<std::uint32_t>(lastLevelOffset, levels.second.number);
    return record.number;
}

void rvTreeImageIn(RVImageLoadContext& context, std::uint32_t number) {
    const ImageRecord record = context.take(number, treeSize);
    if (!record) return;
    context.syntax.instance.tree = makeOwned<RVTree>();
    RVTree& tree = *context.syntax.instance.tree;
    layouts().tree.read(context, record, &tree);
    tree.expandToLevel = std::clamp(record.get<std::int32_t>(expandOffset), 0, INT32_MAX - 1);
    layouts().selection.read(context, context.take(record.block(selectionOffset), selectionSize), &tree);
    std::uint32_t next = record.block(firstLevelOffset);
    while (const ImageRecord stored = context.take(next, levelSize)) {
        layouts().level.read(context, stored, &tree.levels.emplace_back());
        next = stored.block(nextLevelOffset);
    }
}

// --- Rich text

constexpr std::size_t detailTextOffset = 12, headerTextOffset = 16, footerTextOffset = 20, fieldsOffset = 32,
                      columnsOffset = 36, unitFactorOffset = 48;

bool isField(const RVGob& object) {
    return object.kind() == RVGobKind::Compute;
}

std::uint32_t rvRichTextImageOut(ImageWriter& writer) {
    constexpr std::uint16_t perInch = 1000, perMetre = 2540;
    RVInstance& instance = writer.instance;
    RVRichTextSettings& settings = richTextOf(instance);
    const StoredBlock record = writer.blocks.rvImageOutBlock(richTextSize);
    layouts().document.write(writer.expressions, record, settings.self());
    record.put<std::uint32_t>(detailTextOffset, writer.blocks.stringOrNone(settings.detail));
    record.put<std::uint32_t>(headerTextOffset, writer.blocks.stringOrNone(settings.header));
    record.put<std::uint32_t>(footerTextOffset, writer.blocks.stringOrNone(settings.footer));
    record.put<std::uint16_t>(unitFactorOffset,
                              instance.units == RVUnits::ThousandthInch ? perInch : perMetre);
    // New fields are inserted at the beginning of the chain.
    const auto& objects = instance.detail->objects();
    for (std::size_t offset : {fieldsOffset, columnsOffset}) {
        Chain chain;
        for (auto object = objects.rbegin(); object != objects.rend(); ++object)
            if (isField(**object) == (offset == fieldsOffset)) writeObject(writer, chain, **object, 0);
        record.put<std::uint32_t>(offset, chain.first.number);
    }
    return record.number;
}

void rvRichTextImageIn(RVImageLoadContext& context, std::uint32_t number) {
    const ImageRecord record = context.take(number, richTextSize);
    if (!record) return;
    RVInstance& instance = context.syntax.instance;
    RVRichTextSettings& settings = richTextOf(instance);
    layouts().document.read(context, record, settings.self());
    settings.detail = context.documentText(record.block(detailTextOffset));
    settings.header = context.documentText(record.block(headerTextOffset));
    settings.footer = context.documentText(record.block(footerTextOffset));
    for (std::size_t offset : {columnsOffset, fieldsOffset}) {
        std::vector<ImageRecord> records;
        for (std::uint32_t next = record.block(offset); next != 0 && !context.failed();) {
            records.push_back(context.take(next, gobHeadSize));
            next = records.back().block(0);
        }
        while (!records.empty() && !context.failed()) {
            std::unique_ptr<RVGob> object = rvGobImageIn(context, records.back());
            records.pop_back();
            if (object) object->band = instance.detail.get();
            if (!object || !enterGob(context.syntax, std::move(object))) return context.fail();
        }
    }
}

}  // namespace

void writeBands(ImageWriter& writer, const StoredBlock& instanceRecord) {
    RVInstance& instance = writer.instance;
    const auto write = [&](const std::unique_ptr<RVBand>& band, std::size_t offset) {
        if (band) instanceRecord.put<std::uint32_t>(offset, rvBandRecordImageOut(writer, *band).number);
    };
    write(instance.background, backgroundOffset);
    write(instance.foreground, foregroundOffset);
    Chain headers;
    for (const auto& header : instance.headers) link(headers, rvBandRecordImageOut(writer, *header));
    instanceRecord.put<std::uint32_t>(headerOffset, headers.first.number);
    write(instance.footer, footerOffset);
    write(instance.detail, detailOffset);
    write(instance.summary, summaryOffset);

    instanceRecord.put<std::uint32_t>(groupsOffset, rvGroupImageOut(writer));
    std::int64_t groupHeaders = 0;
    for (const auto& group : instance.groups) groupHeaders += group->header->height;
    instanceRecord.put<std::int32_t>(groupHeadersOffset, static_cast<std::int32_t>(std::clamp<std::int64_t>(
                                                             groupHeaders, INT32_MIN, INT32_MAX)));
    if (instance.tree) instanceRecord.put<std::uint32_t>(treeOffset, rvTreeImageOut(writer, *instance.tree));
    if (instance.style == RVPresentationStyle::RichText)
        instanceRecord.put<std::uint32_t>(richTextOffset, rvRichTextImageOut(writer));
}

void readBands(RVImageLoadContext& context, const ImageRecord& instanceRecord) {
    RVInstance& instance = context.syntax.instance;
    std::vector<StoredBand> bands;
    const auto read = [&](RVBand& band, const ImageRecord& record) {
        rvBandRecordImageIn(context, record, band);
        bands.push_back({&band, record});
    };
    const auto readOwn = [&](std::unique_ptr<RVBand>& band, RVBandKind kind, std::size_t offset) {
        const ImageRecord record = context.take(instanceRecord.block(offset), bandSize);
        if (!record) return;
        if (!band) band = std::make_unique<RVBand>(kind);
        read(*band, record);
    };
    readOwn(instance.background, RVBandKind::Background, backgroundOffset);
    readOwn(instance.foreground, RVBandKind::Foreground, foregroundOffset);
    readOwn(instance.detail, RVBandKind::Detail, detailOffset);
    readOwn(instance.footer, RVBandKind::Footer, footerOffset);
    readOwn(instance.summary, RVBandKind::Summary, summaryOffset);
    std::uint32_t next = instanceRecord.block(headerOffset);
    for (bool isFirst = true; const ImageRecord record = context.take(next, bandSize); isFirst = false) {
        if (!isFirst) instance.headers.push_back(std::make_unique<RVBand>(RVBandKind::Header));
        const int least = isFirst ? 0 : instance.headers[instance.headers.size() - 2]->headerIndex + 1;
        read(*instance.headers.back(), record);
        // Headers are found by their index, which must increase.
        instance.headers.back()->headerIndex = std::max(instance.headers.back()->headerIndex, least);
        next = record.block(0);
    }
    rvGroupImageIn(context, instanceRecord.block(groupsOffset), bands);
    for (const StoredBand& band : bands)
        readObjects(context, band.record.block(firstObjectOffset), *band.band);
    rvTreeImageIn(context, instanceRecord.block(treeOffset));
    if (instance.style == RVPresentationStyle::RichText)
        rvRichTextImageIn(context, instanceRecord.block(richTextOffset));
}

}  // namespace rowvane
