#include "host/exports/graph/records.h"

#include <algorithm>
#include <bit>

#include "core/attributes/text_value.h"
#include "core/attributes/value_text.h"
#include "host/api_frame.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

BGRFont fontOf(const Font& font) {
    BGRFont record{.height = font.height,
                   .width = font.width,
                   .escapement = font.escapement,
                   .orientation = font.escapement,
                   .weight = font.weight,
                   .italic = font.italic,
                   .underline = font.underline,
                   .strikeOut = font.strikeOut,
                   .charSet = font.charSet,
                   .pitchAndFamily = font.pitchAndFamily};
    font.face.copy(record.face, std::size(record.face) - 1);
    return record;
}

Font fontOf(const BGRFont& record) {
    const char16_t* end = std::find(std::begin(record.face), std::end(record.face), u'\0');
    return {.height = record.height,
            .width = record.width,
            .escapement = record.escapement,
            .weight = record.weight,
            .italic = record.italic != 0,
            .underline = record.underline != 0,
            .strikeOut = record.strikeOut != 0,
            .charSet = record.charSet,
            .pitchAndFamily = record.pitchAndFamily,
            .face = std::u16string(std::begin(record.face), end)};
}

::RVDateTime momentOf(const BGRValue& value) {
    return std::bit_cast<::RVDateTime>(value.moment() ? *value.moment() : DateTime());
}

// Copies the settings that the record and the axis have in common, in either direction.
template <typename Copy>
void copySettings(Copy copy) {
    copy(&BGRAxisValues::autoscale, &BGRAxis::autoscale);
    copy(&BGRAxisValues::roundTo, &BGRAxis::roundTo);
    copy(&BGRAxisValues::majorDivisions, &BGRAxis::majorDivisions);
    copy(&BGRAxisValues::minorDivisions, &BGRAxis::minorDivisions);
    copy(&BGRAxisValues::valueType, &BGRAxis::valueType);
    copy(&BGRAxisValues::scaleType, &BGRAxis::scaleType);
    copy(&BGRAxisValues::frame, &BGRAxis::frame);
    copy(&BGRAxisValues::primaryLine, &BGRAxis::primaryLine);
    copy(&BGRAxisValues::secondaryLine, &BGRAxis::secondaryLine);
    copy(&BGRAxisValues::majorGridLine, &BGRAxis::majorGrid);
    copy(&BGRAxisValues::minorGridLine, &BGRAxis::minorGrid);
    copy(&BGRAxisValues::dropLines, &BGRAxis::dropLines);
    copy(&BGRAxisValues::originLine, &BGRAxis::originLine);
    copy(&BGRAxisValues::majorTic, &BGRAxis::majorTick);
    copy(&BGRAxisValues::minorTic, &BGRAxis::minorTick);
    copy(&BGRAxisValues::shadeBackEdge, &BGRAxis::shadesBackEdge);
    copy(&BGRAxisValues::labelEveryN, &BGRAxis::labelEvery);
}

}  // namespace

BGRDisplayAttributes displayAttributesOf(const BGRText& text) {
    BGRDisplayAttributes record{.color = resolveColor(text.attributes.foreground),
                                .backColor = resolveColor(text.attributes.background),
                                .fill = text.attributes.fill,
                                .autosize = text.autosize,
                                .alignment = static_cast<std::int32_t>(text.alignment),
                                .font = fontOf(text.font),
                                .format = text.format.c_str(),
                                .expression = text.expression.c_str()};
    if (text.autosize) record.font.height = 0;
    return record;
}

void setDisplayAttributes(BGRGraph& graph, BGRText& text, const BGRDisplayAttributes& record) {
    const bool isAligned = record.alignment == 1 || record.alignment == 2;
    text.alignment = isAligned ? static_cast<BGRTextAlignment>(record.alignment) : BGRTextAlignment::Left;
    text.autosize = record.autosize != 0;
    text.setFont(fontOf(record.font));
    if (record.format) text.format = record.format;
    if (record.expression) text.expression = record.expression;
    text.attributes.foreground = resolveColor(record.color);
    text.attributes.background = resolveColor(record.backColor);
    text.attributes.fill = record.fill;
    graph.fitFonts();
    graph.dirty = true;
}

BGRAxisValues axisValuesOf(const BGRAxis& axis) {
    BGRAxisValues record{};
    copySettings([&]<typename T, typename U>(T BGRAxisValues::*to, U BGRAxis::*from) {
        record.*to = static_cast<T>(axis.*from);
    });
    record.label = axis.label.c_str();
    record.dataType = static_cast<std::int32_t>(axis.dataType);
    record.roundToUnit = static_cast<std::int32_t>(axis.roundToUnit);
    record.text = displayAttributesOf(axis.tickText);
    record.labelText = displayAttributesOf(axis.labelText);
    if (!axis.autoscale && axis.dataType == BGRDataType::Number) {
        record.minimum = axis.minimum;
        record.maximum = axis.maximum;
    }
    if (!axis.autoscale && isMoment(axis.dataType)) {
        record.minimumDateTime = momentOf(axis.minimumValue);
        record.maximumDateTime = momentOf(axis.maximumValue);
    }
    return record;
}

void setAxisValues(BGRGraph& graph, BGRAxis& axis, const BGRAxisValues& record) {
    graph.setDataType(
        axis.kind,
        static_cast<BGRDataType>(record.dataType));  // comes first, because the range has this type
    axis.setRoundToUnit(static_cast<BGRRoundToUnit>(record.roundToUnit));
    copySettings([&]<typename T, typename U>(T BGRAxisValues::*from, U BGRAxis::*to) {
        axis.*to = static_cast<U>(record.*from);
    });
    if (!axis.autoscale) {
        // Only set a range that the caller has changed. Otherwise, it still depends on the data.
        if (record.minimum != axis.minimum || record.maximum != axis.maximum)
            axis.setRange(record.minimum, record.maximum);
        if (isMoment(axis.dataType))
            axis.setMomentRange(std::bit_cast<DateTime>(record.minimumDateTime),
                                std::bit_cast<DateTime>(record.maximumDateTime));
    }
    axis.label = textOf(record.label);
    setDisplayAttributes(graph, axis.tickText, record.text);
    setDisplayAttributes(graph, axis.labelText, record.labelText);
}

std::optional<BGRValue> graphValue(const RVFunctionValue& value) {
    DateTime moment = std::bit_cast<DateTime>(value.moment);
    switch (value.type) {
        case 0:
            return BGRValue();
        case RV_NUMBER:
        case RV_REAL:
        case RV_LONG:
        case RV_ULONG:
            return BGRValue(value.number);
        case RV_DECIMAL:
            return BGRValue(CellValue(std::bit_cast<Decimal>(value.decimal)));
        case RV_TEXT:
            return value.text ? BGRValue(std::u16string(value.text)) : BGRValue();
        case RV_DATE:
            moment.hour = DateTime().hour;
            return BGRValue(moment);
        case RV_TIME:
            moment.year = DateTime().year;
            return BGRValue(moment);
        case RV_DATETIME:
            return BGRValue(moment);
        default:
            return std::nullopt;
    }
}

std::optional<BGRValue> asCategory(const BGRGraph& graph, const BGRValue& value) {
    const BGRDataType type = graph.categoryAxis().dataType, given = value.dataType();
    if (value.isNull()) return std::nullopt;
    if (given == type || (isMoment(given) && isMoment(type))) return value;
    if (type == BGRDataType::String) return BGRValue(std::u16string(shownText(value, graph.categoryAxis())));
    if (!value.text()) return std::nullopt;
    const TextValue read =
        valueOfText(*value.text(), static_cast<RVColumnType>(type), 0, NumberForm::Regional);
    return read.fits ? std::optional(BGRValue(read.value)) : std::nullopt;
}

const char16_t* shownText(const BGRValue& value, const BGRAxis& axis) {
    if (value.text()) return value.text()->c_str();
    static thread_local std::u16string shown;
    const std::u16string& format = axis.tickText.format;
    const bool isUsual = equalCaseBlind(format, u"[general]") || axis.dataType != value.dataType();
    shown.clear();
    rvValueFormatText(shown, value.cell(), static_cast<RVColumnType>(value.dataType()),
                      isUsual ? std::u16string_view() : format);
    return shown.c_str();
}

}  // namespace rowvane
