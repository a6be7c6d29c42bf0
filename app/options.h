#pragma once

#include <optional>
#include <string>
#include <vector>

#include "rowvane/file_formats.h"

// The options of the command line.

// An output format. The extension of the file selects it.
struct Format {
    const char* ending;
    const char* name;
    int saveAs;  // an RVSaveAsType, or one of the constants below
    static constexpr int pages = 0, definition = -1, library = -2, xhtml = -3, xmlWeb = -4;
    int ofPoints = 0;  // the format for BGR_SaveAs, or 0 if it can't contain rows
    bool hasHeadings = false;

    bool holdsDefinition() const { return saveAs == definition || saveAs == library; }
    // Returns true if the format only contains rows, without their layout.
    bool isData() const { return ofPoints != 0; }
};
const std::vector<Format>& formats();

struct Output {
    std::string path;  // "-" for standard output
    const Format* format;
};

struct Options {
    std::string definition, database;
    std::string library;        // the library that contains the definition
    std::string select, style;  // instead of a definition
    std::vector<std::string> imports;
    std::vector<std::string> arguments;
    std::vector<std::string> changes, requests;
    std::optional<std::string> sort, filter;
    std::optional<std::string> graph;  // only write this graph
    std::vector<Output> outputs;
    int encoding = RV_UTF8;
    bool headings = true;
    bool showsRows = true;  // false if only properties or the definition are needed
    bool window = false;
    bool outline = false, help = false, reference = false, version = false;
};

// Throws a std::runtime_error with a message for the user if the options are wrong.
Options readOptions(int count, char** words);
std::string usage();
