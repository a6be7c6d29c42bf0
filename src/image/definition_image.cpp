#include "image/definition_image.h"

#include <algorithm>

#include "core/definition/compile_finish.h"
#include "core/definition/report_attributes.h"
#include "core/rows/table_block.h"
#include "image/definition_records.h"
#include "image/image_format.h"
#include "image/record_layout.h"
#include "objects/compute_gob.h"

namespace rowvane {

namespace {

using As = StoredAs;

constexpr std::string_view signature = "qrv";
constexpr std::size_t tableOffset = 28, characterWidthOffset = 128, reportWidthOffset = 204,
                      layoutOffset = 268, objectCountOffset = 352, sparseOffset = 372, titleOffset = 572,
                      fieldCounterOffset = 562, helpCommandOffset = 632, stateOffset = 880, modeOffset = 888,
                      optionsOffset = 896, printOffset = 480;
constexpr std::uint32_t hasExpressionsBit = 1U << 7, hasPointersBit = 1U << 17, silentBit = 1U << 7,
                        holdsReportsBit = 1U << 25;

constexpr StoredField instanceFields[] = {
    {164, u"color", As::Long},
    {270, u"units", As::Short},
    {336, u"timer_interval", As::Long},
    {384, u"processing", As::Short},
    {392, u"grid.color", As::Long},
    {400, u"print.documentname"},
    {404, u"print.printername"},
    {408, u"print.filename"},
    {412, u"print.page.range", As::LaterBlock},
    {416, u"print.margin.left", As::Long},
    {420, u"print.margin.right", As::Long},
    {424, u"print.margin.top", As::Long},
    {428, u"print.margin.bottom", As::Long},
    {432, u"print.columns.width", As::Long},
    {436, u"print.orientation", As::Short},
    {438, u"print.paper.size", As::Short},
    {440, u"print.paper.source", As::Short},
    {442, u"print.copies", As::Short},
    {444, u"print.quality", As::Short},
    {446, u"print.color", As::Short},
    {448, u"print.duplex", As::Short},
    {450, u"print.scale", As::Short},
    {452, u"print.columns", As::Short},
    {454, u"print.page.rangeinclude", As::Short},
    {printOffset, u"print.canusedefaultprinter", As::LongBits, 1U << 27},
    {printOffset, u"print.overrideprintjob", As::LongBits, 1U << 29},
    {printOffset, u"print.cliptext", As::LongBits, 1U << 30},
    {492, u"label.name"},
    {496, u"label.width", As::Short},
    {498, u"label.height", As::Short},
    {500, u"label.rows", As::Short},
    {502, u"label.rows.spacing", As::Short},
    {504, u"label.columns", As::Short},
    {506, u"label.columns.spacing", As::Short},
    {508, u"label.topdown", As::Short},
    {510, u"label.sheet", As::Short},
    {512, u"label.shape", As::Short},
    {514, u"label.ellipse_height", As::Short},
    {516, u"label.ellipse_width", As::Short},
    {520, u"rows_per_detail", As::Long},
    {524, u"pointer"},
    {566, u"grid.lines", As::Short},
    {684, u"font.bias", As::Short},
    {690, u"row.resize", As::Short},
    {stateOffset, u"selected.mouse", As::LongBits, 1U << 8},
    {stateOffset, u"print.preview", As::LongBits, 1U << 12},
    {modeOffset, u"crosstab.dynamic", As::LongBits, 1U << 16},
    {modeOffset, u"grid.columnmove", As::LongBits, 1U << 17},
    {modeOffset, u"print.collate", As::LongBits, 1U << 19},
    {modeOffset, u"print.prompt", As::LongBits, 1U << 28},
    {optionsOffset, u"print.preview.outline", As::LongBits, 1U << 11},
    {optionsOffset, u"hidegrayline", As::LongBits, 1U << 21},
    {optionsOffset, u"htmlrv", As::LongBits, 1U << 26},
    {optionsOffset, u"print.preview.buttons", As::LongBits, 1U << 30},
    {optionsOffset, u"print.buttons", As::LongBits, 1U << 31},
    {960, u"print.custompage.width", As::Long},
    {964, u"print.custompage.length", As::Long},
};

const RecordLayout& instanceLayout() {
    static const RecordLayout layout(reportAttributes(), instanceRecordSize, {{0, instanceFields}});
    return layout;
}

// Returns whether a setting belongs to the definition, and not to the host program that shows the report.
bool isOwn(const RVInstance& instance, std::u16string_view setting) {
    return reportAttributes().find(setting)->attribute->writtenIf(&instance);
}

// Writes default measures, which readers use until the control is running.
void writeStartValues(const StoredBlock& record) {
    constexpr std::uint16_t characterWidth = 16, characterHeight = 10, dotsPerInch = 96;
    std::size_t offset = characterWidthOffset;
    for (std::uint16_t value :
         {characterWidth, characterHeight, dotsPerInch, dotsPerInch, dotsPerInch, dotsPerInch}) {
        record.put<std::uint16_t>(offset, value);
        offset += sizeof value;
    }
    record.put<std::int16_t>(layoutOffset, -1);
}

void writeAggregates(ImageWriter& writer, const StoredBlock& instanceRecord, const StoredBlock& table) {
    constexpr std::size_t ofObjectsOffset = 308, ofPageOffset = 316, ofTableOffset = 156, ofGroupOffset = 20;
    const auto write = [&](const StoredBlock& record, std::size_t offset, RVAggregateRange range) {
        const auto [calls, results] = writer.expressions.rvImageOutAggregates(range);
        record.put<std::uint32_t>(offset, calls);
        if (range < 0) record.put<std::uint32_t>(offset + 4, results);
    };
    write(instanceRecord, ofObjectsOffset, objectRows);
    write(instanceRecord, ofPageOffset, pageRows);
    write(table, ofTableOffset, allRows);
    for (std::size_t level = 0; level < writer.groups.size(); ++level)
        write(writer.groups[level], ofGroupOffset, static_cast<RVAggregateRange>(level));
}

// Keeps the numbers of computed fields, because host programs use them. New fields get higher numbers.
void keepFieldNumbers(RVInstance& instance, int counter) {
    constexpr int lastNumber = 32000;
    instance.computedFieldCounter = std::clamp(counter, RVInstance::lastColumnNumber, lastNumber);
    for (const RVBand* band : instance.bands())
        for (const auto& object : band->objects())
            if (object->kind() == RVGobKind::Compute)
                instance.computedFieldCounter =
                    std::max(instance.computedFieldCounter, static_cast<const RVComputeGob&>(*object).number);
}

bool readInstance(RVImageLoadContext& context) {
    RVInstance& instance = context.syntax.instance;
    const ImageRecord record = context.take(1, instanceRecordSize);
    if (!record) return false;
    instanceLayout().read(context, record, &instance);
    instance.print.copies = std::max(instance.print.copies, 1);
    instance.help.command = record.get<std::int16_t>(helpCommandOffset);
    instance.noUserPrompt = (record.get<std::uint32_t>(modeOffset) & silentBit) != 0;
    instance.messageTitle = context.rvImageInString(record.block(titleOffset));
    instance.sparseNames = context.rvImageInString(record.block(sparseOffset));
    rvTableImageIn(context, record.block(tableOffset));
    if (context.failed()) return false;
    readBands(context, record);
    if (context.failed()) return false;
    readSettings(context, record);
    keepFieldNumbers(instance, record.get<std::int16_t>(fieldCounterOffset));
    return !context.failed() && finishDefinition(context.syntax);
}

}  // namespace

std::string rvInstanceImageOut(RVInstance& instance, std::endian order) {
    ImageWriter writer(instance, order);
    const StoredBlock record = writer.blocks.rvImageOutBlock(instanceRecordSize);
    for (std::size_t i = 0; i < signature.size(); ++i)
        record.put<std::uint8_t>(i, static_cast<std::uint8_t>(signature[i]));
    instanceLayout().write(writer.expressions, record, &instance);
    writeStartValues(record);
    writeBands(writer, record);
    const StoredBlock table = rvTableImageOut(writer);
    record.put<std::uint32_t>(tableOffset, table.number);
    writeSettings(writer, record);

    record.put<std::int32_t>(reportWidthOffset, instance.designWidth);
    record.put<std::uint32_t>(objectCountOffset, static_cast<std::uint32_t>(instance.objectNames.size()));
    record.put<std::uint32_t>(sparseOffset, writer.blocks.stringOrNone(instance.sparseNames));
    record.put<std::int16_t>(fieldCounterOffset, static_cast<std::int16_t>(instance.computedFieldCounter));
    record.put<std::int16_t>(helpCommandOffset, static_cast<std::int16_t>(instance.help.command));
    if (isOwn(instance, u"message.title"))
        record.put<std::uint32_t>(titleOffset, writer.blocks.stringOrNone(instance.messageTitle));
    if (instance.noUserPrompt && isOwn(instance, u"nouserprompt"))
        record.set<std::uint32_t>(modeOffset, silentBit);
    if (instance.hasExpressionAttributes) record.set<std::uint32_t>(stateOffset, hasExpressionsBit);
    if (instance.hasPointers) record.set<std::uint32_t>(stateOffset, hasPointersBit);
    if (instance.holdsReports()) record.set<std::uint32_t>(modeOffset, holdsReportsBit);
    writeAggregates(writer, record, table);
    writeReaders(writer, record, table);
    return std::move(writer.blocks).finish();
}

std::unique_ptr<RVInstance> rvInstanceImageIn(std::span<const std::byte> image, HostVm* host) {
    auto instance = std::make_unique<RVInstance>();
    instance->host = host;
    RVImageLoadContext context(image, *instance);
    if (context.failed() || !readInstance(context)) return nullptr;
    completeInstance(*instance, host);
    return instance;
}

}  // namespace rowvane
