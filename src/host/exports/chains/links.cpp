#include <algorithm>

#include "core/definition/describe_write.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_requests.h"
#include "data/query/query_mode.h"
#include "host/exports/chains/data_range.h"
#include "host/exports/chains/document_calls.h"
#include "host/exports/host_services.h"
#include "objects/column_gob.h"
#include "objects/graph_gob.h"
#include "platform/text/text.h"

// The links of a chain. Each link refers to a part of the report, or returns a value.

using namespace rowvane;

namespace {

using Storage = ChainPart;
using Indexes = std::span<const std::uint32_t>;

// Reads rows, even while the control shows criteria.
int readRows(const Storage& object, RVInstance& report, Indexes indexes, RVFunctionValue& value) {
    auto memory = std::make_unique<ValueMemory>();
    RVFunctionValue found{};
    const int fault = withDataShown(report, [&] {
        return readData({object, report, indexes}, found, *memory);
    });
    if (fault) return fault;
    value = found;
    value.memory = memory.release();
    return 0;
}
// Writes rows. If several controls share them, they belong to one of these controls.
int writeRows(const Storage& object, RVInstance& report, Indexes indexes, const RVFunctionValue& value) {
    RVInstance& owner = rowsOwner(report);
    return withDataShown(owner, [&] { return writeData({object, owner, indexes}, value); });
}

int handOver(Storage object, RVFunctionValue& value) {
    value = {.type = RV_OBJECT, .object = enterPart(std::move(object))};
    return 0;
}

std::u16string indexText(Indexes indexes) {
    std::u16string text;
    for (std::uint32_t index : indexes) (text += text.empty() ? u'[' : u',') += numberText(index);
    return text.empty() ? text : text + u']';
}

// Reads a property. Returns false if it doesn't exist. The text is "!" in this case, but this could also be
// its value. So read a second property after it, which is only reached if the first one exists.
bool describe(RVInstance& report, const std::u16string& property, std::u16string& text) {
    text = describeReport(report, property);
    return text != u"!" || describeReport(report, property + u" rowvane.units") != u"!";
}

int readProperty(const Storage& object, RVInstance& report, const std::u16string& path, bool isLast,
                 RVFunctionValue& value) {
    if (!isLast) {
        Storage next = object;
        next.name = path;
        return handOver(std::move(next), value);
    }
    std::u16string text;
    if (!describe(report, path, text)) return RV_CHAIN_FAILED;
    auto memory = std::make_unique<ValueMemory>();
    value = textValue(text, *memory);
    value.memory = memory.release();
    return 0;
}

bool isNestedReport(const RVInstance& report, const std::u16string& name) {
    const RVGob* object = report.findObject(name);
    return object && object->kind() == RVGobKind::Report;
}

bool isIndexCount(const Storage& object, std::size_t count) {
    return object.has(Storage::Column | Storage::Computed) ? count <= 2 : count <= 2 || count == 4;
}

// Reads one link. `indexes` is empty if the link has no brackets.
int read(Storage object, std::u16string_view word, Indexes indexes, bool isLast, RVFunctionValue& value) {
    RVInstance* report = object.report();
    if (!report) return RV_CHAIN_FAILED;
    const bool isControl = object.isControl(), hasIndexes = !indexes.empty();
    if (isControl && !hasIndexes && equalCaseBlind(word, u"rowvane")) {
        object.name = u"rowvane";
        return handOver(std::move(object), value);
    }
    if (isControl && equalCaseBlind(word, u"data")) {
        if (!isIndexCount(object, indexes.size())) return RV_CHAIN_INDEXES;
        if (hasIndexes && isLast) return readRows(object, *report, indexes, value);
        object.applyQualifier(word);
        return isLast ? readRows(object, *report, indexes, value) : handOver(std::move(object), value);
    }
    if (isControl) {
        if (!object.applyName(*report, word)) return RV_CHAIN_NAME;
        if (!hasIndexes) return handOver(std::move(object), value);
        if (isNestedReport(*report, object.name)) {
            if (indexes.size() != 1 || indexes[0] == 0) return RV_CHAIN_INDEXES;
            object.row = static_cast<int>(std::min<std::uint32_t>(indexes[0], INT32_MAX)) - 1;
            object.flags |= Storage::AtRow;
            return handOver(std::move(object), value);
        }
        if (!isIndexCount(object, indexes.size())) return RV_CHAIN_INDEXES;
        const bool hasItems = object.has(Storage::Column | Storage::Computed);
        return isLast && hasItems ? readRows(object, *report, indexes, value) : int{RV_CHAIN_FAILED};
    }

    if (object.has(Storage::Itself))
        return isLast && !hasIndexes ? readDocument(object, *report, word, value) : int{RV_CHAIN_FAILED};
    if (!hasIndexes && equalCaseBlind(word, u"object")) {
        const bool isDocument = object.has(Storage::Document);
        if (isDocument) object.flags |= Storage::Itself;
        if (isDocument || object.enterReport(*report)) return handOver(std::move(object), value);
    }
    if (object.has(Storage::Data | Storage::Column | Storage::Computed)) {
        if (!isIndexCount(object, indexes.size())) return RV_CHAIN_INDEXES;
        if (object.applyQualifier(word)) {
            if (!isLast) return handOver(std::move(object), value);
            return readRows(object, *report, indexes, value);
        }
    }
    if (object.name.empty()) return RV_CHAIN_FAILED;
    std::u16string path = object.name + u'.';
    (path += word) += indexText(indexes);
    const int fault = readProperty(object, *report, path, isLast, value);
    return fault && !hasIndexes ? readDocument(object, *report, word, value) : fault;
}

// --- Changing properties

// Returns a value as it is written in a statement. Strings are escaped, so that they can't end their quotes.
std::optional<std::u16string> statementValue(const RVFunctionValue& value) {
    switch (value.type) {
        case 0:
            return u"\"\"";
        case RV_BOOLEAN:
            return value.number != 0 ? u"TRUE" : u"FALSE";
        case RV_NUMBER:
        case RV_LONG:
        case RV_ULONG:
            if (value.number != static_cast<double>(static_cast<std::int64_t>(value.number)))
                return std::nullopt;
            return numberText(static_cast<std::int64_t>(value.number));
        case RV_TEXT:
            break;
        default:
            return std::nullopt;
    }
    const std::u16string_view text = textOf(value.text);
    if (equalCaseBlind(text, u"yes") || equalCaseBlind(text, u"no")) return std::u16string(text);
    TokenStream tokens(text);
    const bool isQuoted =
        text.starts_with(u'"') && tokens.match(TokenKind::String) && tokens.mark() == text.size();
    if (isQuoted) return std::u16string(text);
    std::u16string quoted = u"\"";
    bool isEscaped = false;
    for (char16_t sign : text) {
        if (sign == u'"' && !isEscaped) quoted += u'~';
        quoted += sign;
        isEscaped = sign == u'~' && !isEscaped;
    }
    if (isEscaped) quoted += u'~';
    return quoted += u'"';
}

int writeProperty(const Storage& object, RVInstance& report, std::u16string_view word, Indexes indexes,
                  const RVFunctionValue& value, std::u16string& message) {
    const auto text = statementValue(value);
    if (!text) return RV_CHAIN_TYPE;
    if (object.name.empty()) return RV_CHAIN_FAILED;
    std::u16string statement = object.name + u'.';
    (statement += word).append(indexText(indexes)).append(u" = ").append(*text);
    const std::u16string fault = modifyReport(report, statement);
    if (fault.empty()) return 0;
    message.append(u"\n(").append(fault).append(u")\n");
    return RV_CHAIN_FAILED;
}

int write(Storage object, std::u16string_view word, Indexes indexes, const RVFunctionValue& value,
          std::u16string& message) {
    RVInstance* report = object.report();
    if (!report || isInHostCallback(*report)) return RV_CHAIN_FAILED;
    if (object.has(Storage::Itself))
        return indexes.empty() ? writeDocument(object, *report, word, value) : int{RV_CHAIN_FAILED};
    const Storage before = object;
    bool namesRows = false;
    if (object.isControl() && !equalCaseBlind(word, u"data") && !indexes.empty()) {
        if (!object.applyName(*report, word)) return RV_CHAIN_NAME;
        namesRows = object.has(Storage::Column);
    } else if (object.isControl() || object.has(Storage::Data | Storage::Column)) {
        namesRows = object.applyQualifier(word);
        if (!namesRows && object.has(Storage::Data)) return RV_CHAIN_FAILED;
    }
    if (!namesRows) return writeProperty(before, *report, word, indexes, value, message);
    if (!isIndexCount(object, indexes.size())) return RV_CHAIN_INDEXES;
    return writeRows(object, *report, indexes, value);
}

// --- The functions

// Calls `step` for the last link, after following the previous ones.
template <typename Step>
int withLastLink(Storage object, std::u16string_view name, Step step) {
    for (std::size_t dot; (dot = name.find(u'.')) != name.npos; name.remove_prefix(dot + 1)) {
        RVFunctionValue next{};
        if (const int fault = read(object, name.substr(0, dot), {}, false, next)) return fault;
        object = *findPart(next.object);
        rvDestroyObjectStorage(next.object);
    }
    return name.empty() ? int{RV_CHAIN_NAME} : step(object, name);
}

// Calls `work` for the last link. If it fails, the host program is notified first, and can provide another
// result.
template <typename Work>
int32_t answer(const RVObjectStorage* object, const char16_t* name, const uint32_t* indexes, int32_t count,
               RVFunctionValue* value, Work work) {
    return guarded([&]() -> int32_t {
        const auto part = findPart(object);
        if (!part || !name || count < 0 || (count > 0 && !indexes)) return RV_CHAIN_FAILED;
        const Indexes given(indexes, static_cast<std::size_t>(count));
        std::u16string message(name);
        int number = guarded([&]() -> int {
            return withLastLink(*part, name, [&](const Storage& last, std::u16string_view word) {
                return work(last, word, given, message);
            });
        });
        if (number < 0) number = RV_CHAIN_FAILED;  // an exception interrupted the call
        RVInstance* control = number != 0 ? findControl(part->control) : nullptr;
        return control ? chainFailed(*control, part->control, number, message, value) : number;
    });
}

}  // namespace

int32_t rvGetPropertyItem(const RVObjectStorage* object, const char16_t* name, const uint32_t* indexes,
                          int32_t count, int32_t isLast, RVFunctionValue* value) {
    if (!value) return RV_CHAIN_FAILED;
    *value = {};
    return answer(object, name, indexes, count, value,
                  [=](const Storage& last, std::u16string_view word, Indexes given, std::u16string&) {
                      return read(last, word, given, isLast != 0, *value);
                  });
}

int32_t rvGetProperty(const RVObjectStorage* object, const char16_t* name, int32_t isLast,
                      RVFunctionValue* value) {
    return rvGetPropertyItem(object, name, nullptr, 0, isLast, value);
}

int32_t rvSetPropertyItem(const RVObjectStorage* object, const char16_t* name, const uint32_t* indexes,
                          int32_t count, const RVFunctionValue* value) {
    return answer(object, name, indexes, count, nullptr,
                  [=](const Storage& last, std::u16string_view word, Indexes given, std::u16string& message) {
                      return value ? write(last, word, given, *value, message) : int{RV_CHAIN_TYPE};
                  });
}

int32_t rvSetProperty(const RVObjectStorage* object, const char16_t* name, const RVFunctionValue* value) {
    return rvSetPropertyItem(object, name, nullptr, 0, value);
}

int32_t rvInvokeMethod(const RVObjectStorage* object, const char16_t* name, const RVFunctionValue* arguments,
                       int32_t count, RVFunctionValue* value) {
    if (!value || count < 0 || (count > 0 && !arguments)) return RV_CHAIN_FAILED;
    *value = {};
    return answer(object, name, nullptr, 0, value,
                  [=](const Storage& last, std::u16string_view word, Indexes, std::u16string&) {
                      RVInstance* report = last.report();
                      if (!report || isInHostCallback(*report)) return int{RV_CHAIN_FAILED};
                      const std::span given(arguments, static_cast<std::size_t>(count));
                      return callDocument(last, *report, word, given, *value);
                  });
}
