#include "data/retrieve/argument_text.h"

#include "core/attributes/text_value.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/transaction.h"
#include "platform/settings.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"

namespace rowvane {

namespace {

// Nothing when the text isn't of the type.
std::optional<RetrieveArguments::Value> rvArgValueFromText(std::u16string_view text, RVColumnType type) {
    const TextValue read = valueOfText(text, type, type == RVColumnType::Decimal ? Decimal::mostDecimals : 0,
                                       NumberForm::Regional);
    if (!read.fits) return std::nullopt;
    if (auto* moment = std::get_if<DateTime>(&read.value)) return *moment;
    if (auto* number = std::get_if<double>(&read.value)) return *number;
    if (auto* decimal = std::get_if<Decimal>(&read.value)) return *decimal;
    return std::u16string(text);
}

std::vector<std::u16string_view> listItems(std::u16string_view text) {
    bool commaSeparates = settings().regional().decimalMark != u',';
    auto separates = [&](char16_t sign) { return sign == u' ' || (sign == u',' && commaSeparates); };
    std::vector<std::u16string_view> items;
    for (std::size_t at = 0; at < text.size();) {
        if (separates(text[at])) {
            ++at;
            continue;
        }
        std::size_t start = at, end;
        if (text[at] == u'\'') {
            end = std::min(text.find(u'\'', ++start), text.size());
            at = end + 1;
        } else {
            while (at < text.size() && !separates(text[at])) ++at;
            end = at;
        }
        items.push_back(text.substr(start, end - start));
    }
    return items;
}

}  // namespace

std::optional<RVArgumentValue> rvArgumentFromText(const RVArgument& declared, std::u16string_view text) {
    std::vector<std::u16string_view> items = {text};
    if (declared.list) items = listItems(text);
    RVArgumentValue argument{declared.type, declared.list, {}};
    for (std::u16string_view item : items) {
        auto value = rvArgValueFromText(item, declared.type);
        if (!value) return std::nullopt;
        argument.values.push_back(std::move(*value));
    }
    return argument;
}

std::optional<RetrieveArguments> rvRetrieveArgsFromTexts(RVInstance& instance,
                                                         std::span<const std::u16string> texts) {
    const std::vector<RVArgument>& declared = instance.table->source.arguments;
    auto refuse = [&](int message, std::size_t first, std::size_t second) {
        showMessage(instance, rvMessageFormat(message, {first, second}).value_or(u""));
        return std::nullopt;
    };
    if (texts.size() != declared.size())
        return refuse(text_id::ArgumentCountDiffers, declared.size(), texts.size());
    RetrieveArguments args;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        auto argument = rvArgumentFromText(declared[i], texts[i]);
        if (!argument) return refuse(text_id::ArgumentTypeDiffers, i + 1, 0);
        args.arguments.push_back(std::move(*argument));
    }
    return args;
}

}  // namespace rowvane
