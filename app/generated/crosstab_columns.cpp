#include "generated/crosstab_columns.h"

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "generated/generated_report.h"

namespace {

constexpr const char* staticMode = "rowvane.crosstab.staticmode";

void show(GeneratedReport& report, bool made) {
    report.change();
    report.add(std::string(staticMode) + (made ? "=yes" : "=no"));
    report.change();
}

// Returns true if a column was generated from this object. Its name then is the name of the object with a
// number.
bool isGeneratedFrom(const GeneratedObject& made, const GeneratedObject& object) {
    return made.kind == object.kind && made.band == object.band && made.name.starts_with(object.name) &&
           made.name.find_first_not_of("_0123456789", object.name.size()) == std::string::npos;
}

// Returns the width of the widest column that was generated from an object; 0 if there is none.
double widestGeneratedFrom(const GeneratedObject& object, const std::vector<GeneratedObject>& columns) {
    double width = 0;
    for (const GeneratedObject& made : columns)
        if (isGeneratedFrom(made, object)) width = std::max(width, made.width);
    return width;
}

}  // namespace

bool showGeneratedColumns(GeneratedReport& report) {
    if (report.property(staticMode) != "no") return false;
    show(report, true);
    return true;
}

void equalizeGeneratedColumns(GeneratedReport& report) {
    const std::vector<GeneratedObject> objects = report.objects();
    for (const GeneratedObject& object : objects) {
        if (!object.isOfRow()) continue;
        double width = object.width;
        for (const GeneratedObject& first : objects)
            if (isGeneratedFrom(object, first)) width = std::max(width, widestGeneratedFrom(first, objects));
        if (width > object.width) report.setAcross(object.name + ".width", width);
    }
    report.change();
}

void copyColumnsToDefinition(GeneratedReport& report) {
    const std::vector<GeneratedObject> made = report.objects();
    std::map<std::string, std::string> looks;  // by the property
    for (const GeneratedObject& object : made) {
        const std::string band = "rowvane." + object.band;
        looks[band + ".height"], looks[band + ".height.autosize"];
        for (const char* name :
             {".y", ".height", ".format", ".height.autosize", ".edit.autohscroll", ".edit.autovscroll"})
            looks[object.name + name];
    }
    for (auto& [name, look] : looks) look = report.property(name);
    show(report, false);
    const std::vector<GeneratedObject> objects = report.objects();
    for (const GeneratedObject& object : objects) {
        constexpr double usual = 100;
        const double width = widestGeneratedFrom(object, made);
        report.setAcross(object.name + ".width", width > 0 ? width : usual);
    }
    for (const auto& [name, look] : looks) {
        const std::string before = report.property(name);
        if (look != before && look != "!" && look != "?" && before != "!") report.set(name, look);
    }
    // The headings of a crosstab contain values of the rows, which may need several lines.
    for (const GeneratedObject& object : objects) {
        if (object.kind != "text") continue;
        report.set(object.name + ".height.autosize", "yes");
        report.set("rowvane." + object.band + ".height.autosize", "yes");
    }
    report.change();
}
