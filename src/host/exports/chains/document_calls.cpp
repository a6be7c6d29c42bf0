#include "host/exports/chains/document_calls.h"

#include "core/instance.h"
#include "data/row_range.h"
#include "documents/shown_documents.h"
#include "host/exports/chains/values.h"
#include "objects/ole_gob.h"

namespace rowvane {

namespace {

RVOleGob* documentObject(const ChainPart& part, RVInstance& report) {
    RVGob* object = part.has(ChainPart::Document) ? report.findObject(part.name) : nullptr;
    return object && object->kind() == RVGobKind::Ole ? static_cast<RVOleGob*>(object) : nullptr;
}

// Returns null if the object is empty, or no program can open its document.
ProgramDocumentPointer openedDocument(const ChainPart& part, RVInstance& report) {
    RVOleGob* object = documentObject(part, report);
    const auto cell = object ? documentCell(report, *object, report.evaluation.row) : std::nullopt;
    return cell ? openDocument(*cell).program : nullptr;
}

// Returns whether the document can stay open. If it receives other rows each time it is drawn, it is a new
// document each time.
bool staysOpen(const RVOleGob& object) {
    return !object.target || object.range == allOfTheRows;
}

// Copies a value that the document's program has returned, because it is only valid until the next call.
int answerWith(const RVFunctionValue& given, RVFunctionValue& value) {
    auto memory = std::make_unique<ValueMemory>();
    value = copyOf(given, *memory);
    value.memory = memory.release();
    return 0;
}

}  // namespace

int readDocument(const ChainPart& part, RVInstance& report, std::u16string_view name,
                 RVFunctionValue& value) {
    const ProgramDocumentPointer document = openedDocument(part, report);
    const std::u16string property(name);
    RVFunctionValue given{};
    if (!document || document->ask(report, document->server().getProperty, property.c_str(), &given) != 1)
        return RV_CHAIN_FAILED;
    return answerWith(given, value);
}

int writeDocument(const ChainPart& part, RVInstance& report, std::u16string_view name,
                  const RVFunctionValue& value) {
    const ProgramDocumentPointer document = openedDocument(part, report);
    const std::u16string property(name);
    const bool isTaken =
        document && document->call(report, document->server().setProperty, property.c_str(), &value) == 1;
    return isTaken ? 0 : int{RV_CHAIN_FAILED};
}

int callDocument(const ChainPart& part, RVInstance& report, std::u16string_view name,
                 std::span<const RVFunctionValue> arguments, RVFunctionValue& value) {
    const RVOleGob* object = documentObject(part, report);
    if (!object || !staysOpen(*object)) return RV_CHAIN_FAILED;
    const ProgramDocumentPointer document = openedDocument(part, report);
    const std::u16string method(name);
    RVFunctionValue given{};
    const bool isCalled =
        document && document->call(report, document->server().callMethod, method.c_str(), arguments.data(),
                                   static_cast<int>(arguments.size()), &given) == 1;
    return isCalled ? answerWith(given, value) : int{RV_CHAIN_FAILED};
}

}  // namespace rowvane
