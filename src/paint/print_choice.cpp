#include "paint/print_choice.h"

#include "core/control_view.h"
#include "core/instance_registry.h"
#include "platform/quietly.h"

namespace rowvane {

PrintChoiceScope::PrintChoiceScope(RVInstance& instance, const PrintChoice& choice)
    : id_(instance.id), before_(instance.print) {
    PrintSettings& print = instance.print;
    const auto set = [](auto& setting, const auto& value) {
        if (value) setting = *value;
    };
    set(print.pageRange, choice.pageRange);
    set(print.pageRangeInclude, choice.pageRangeInclude);
    set(print.copies, choice.copies);
    set(print.collate, choice.collate);
    set(print.fileName, choice.fileName);
    set(print.printerName, choice.filePrinter);
    chosen_ = print;
    instance.printRun.choice = this;
}

PrintChoiceScope::~PrintChoiceScope() {
    RVInstance* instance = findInstance(id_);
    if (!instance) return;
    instance->printRun.choice = nullptr;
    removeFrom(instance->print);
    // The layout depends on the printer.
    if (before_.printerName != chosen_.printerName && instance->view)
        quietly([&] { instance->view->definitionChanged(Effect::Relayout); });
}

void PrintChoiceScope::removeFrom(PrintSettings& print) const {
    const auto restore = [&](auto setting) {
        if (print.*setting == chosen_.*setting) print.*setting = before_.*setting;
    };
    restore(&PrintSettings::pageRange);
    restore(&PrintSettings::pageRangeInclude);
    restore(&PrintSettings::copies);
    restore(&PrintSettings::collate);
    restore(&PrintSettings::fileName);
    restore(&PrintSettings::printerName);
}

bool removeUserChoices(const RVInstance& instance, PrintSettings& copy) {
    const PrintChoiceScope* choice = instance.printRun.choice;
    const std::optional<std::u16string>& printer = instance.print.replacedPrinter;
    if (choice) choice->removeFrom(copy);
    if (printer) copy.printerName = *printer;
    return choice || printer;
}

}  // namespace rowvane
