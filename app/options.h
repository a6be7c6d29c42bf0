#pragma once

#include <optional>
#include <string>
#include <vector>

#include "rowvane/codes.h"

// What the command line asks for.

// A format in which a report can be written, known by the ending of its files.
struct Format {
    const char* ending;
    const char* name;
    int saveAs;  // an RVSaveAsType, or one of these
    static constexpr int pages = 0, definition = -1, library = -2, xhtml = -3, xmlWeb = -4;
    int ofPoints = 0;  // the same for BGR_SaveAs; 0 for what isn't made of rows
    bool hasHeadings = false;

    // Others show rows.
    bool holdsDefinition() const { return saveAs == definition || saveAs == library; }
    // Whether it holds nothing but rows, so that it doesn't matter how the report looks.
    bool isData() const { return ofPoints != 0; }
};
const std::vector<Format>& formats();

struct Output {
    std::string path;  // "-": standard output
    const Format* format;
};

struct Options {
    std::string definition, database;
    std::string library;        // where the definition stands under its name
    std::string select, style;  // in place of a definition
    std::vector<std::string> imports;
    std::vector<std::string> arguments;
    std::vector<std::string> changes, requests;
    std::optional<std::string> sort, filter;
    std::optional<std::string> graph;  // the only thing to write
    std::vector<Output> outputs;
    int encoding = RV_UTF8;
    bool headings = true;
    bool showsRows = true;  // not only properties
    bool window = false;    // for people to work in
    bool outline = false, help = false, reference = false, version = false;
};

// Throws a std::runtime_error for people who made a mistake.
Options readOptions(int count, char** words);
std::string usage();
