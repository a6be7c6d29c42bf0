#include "options.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <string_view>
#include <system_error>

const std::vector<Format>& formats() {
    static const std::vector<Format> all = {
        {"pdf", "printed pages", Format::pages},
        {"png", "printed pages as pictures", Format::pages},
        {"html", "a web page", RV_SAVE_HTML},
        {"xhtml", "a web page in XML", Format::xhtml},
        {"xmlweb", "a web page that the browser makes of data and a style sheet", Format::xmlWeb},
        {"emf", "an enhanced metafile", RV_SAVE_ENHANCED_METAFILE},
        {"wmf", "a Windows metafile", RV_SAVE_METAFILE},
        {"txt", "text, separated by tabs", RV_SAVE_TEXT, 2, true},
        {"csv", "comma-separated values", RV_SAVE_CSV, 3, true},
        {"xls", "Excel", RV_SAVE_EXCEL8, 13, true},
        {"xls5", "Excel 5", RV_SAVE_EXCEL5, 11, true},
        {"xls2", "Excel 2", RV_SAVE_EXCEL, 1, true},
        {"slk", "SYLK", RV_SAVE_SYLK, 4, true},
        {"dif", "DIF", RV_SAVE_DIF, 7, true},
        {"wks", "Lotus 1-2-3", RV_SAVE_WKS, 5, true},
        {"wk1", "Lotus 1-2-3, release 2", RV_SAVE_WK1, 6, true},
        {"dbf", "dBase III", RV_SAVE_DBASE3, 9},
        {"dbf2", "dBase II", RV_SAVE_DBASE2, 8},
        {"sql",
         "SQL statements for the kind of database that the rows come from; the table is called like the file",
         RV_SAVE_SQL, 10},
        {"xml", "XML", RV_SAVE_XML, 12},
        {"fo", "XSL-FO, for formatters", RV_SAVE_XSLFO},
        {"hlx", "the report with its rows, which needs no database any more", RV_SAVE_SNAPSHOT},
        {"rv", "the definition, to go on with", Format::definition},
        {"qfl", "a library, which keeps the definition under its name", Format::library},
    };
    return all;
}

namespace {

[[noreturn]] void refuse(const std::string& reason) {
    throw std::runtime_error(reason + "\nTry 'rowvane --help'.");
}

// Null when there is none.
const Format* findFormat(std::string name) {
    std::transform(name.begin(), name.end(), name.begin(),
                   [](unsigned char sign) { return std::tolower(sign); });
    for (const Format& format : formats())
        if (name == format.ending) return &format;
    return nullptr;
}

const Format* formatNamed(const std::string& name) {
    if (const Format* format = findFormat(name)) return format;
    // "xlsx" and "htm" are nearly right.
    for (const Format& format : formats())
        if (const std::string_view ending = format.ending;
            name.starts_with(ending) || ending.starts_with(name))
            refuse("There is no format '" + name + "', but '" + format.ending + "': " + format.name + ".");
    refuse("There is no format '" + name + "'.");
}

int encodingNamed(const std::string& name) {
    if (name == "utf-8") return RV_UTF8;
    if (name == "utf-16") return RV_UTF16LE;
    if (name == "utf-16be") return RV_UTF16BE;
    if (name == "ansi") return RV_ANSI;
    refuse("There is no encoding '" + name + "': utf-8, utf-16, utf-16be or ansi.");
}

struct Switch {
    char letter;
    const char* word;
    const char* value;  // null: none
    const char* help;
};

constexpr Switch switches[] = {
    {'d', "database", "WHERE", "where the rows are: an SQLite file, or the address of a server, see below"},
    {'a', "argument", "VALUE", "a retrieval argument, in the order of the definition; a list as 'a, b'"},
    {'c', "select", "SQL", "write a definition for what this returns"},
    {'y', "style", "TEXT",
     "how it looks: 'style(type=grid)', also form, label, or 'style(type=group) group(1)'"},
    {'i', "import", "FILE",
     "add the rows of a text, CSV, dBase or XML file, whose dates and numbers are written as "
     "ROWVANE_SETTINGS says. To add these rows to a database, leave out --database when you write the SQL "
     "file: otherwise, the file also contains the rows that the database already has"},
    {'m', "modify", "TEXT", "change properties: 'name_t.text=\"Customer\"'"},
    {'f', "filter", "EXPRESSION", "show only rows where it is true: 'amount > 100'"},
    {'s', "sort", "KEYS", "'region A, amount D': up and down"},
    {'g', "graph", "NAME", "write only this graph, or its points as rows"},
    {'q', "describe", "REQUEST", "print properties: 'rowvane.bands name_t.text'"},
    {'o', "output", "FILE", "write the report, or - for the standard output; the ending tells the format"},
    {'w', "window", nullptr, "open the report on the desktop, to look at its rows, change and print them"},
    {'t', "type", "ENDING", "the format, where the ending doesn't tell it: xls5"},
    {'e', "encoding", "NAME", "of text formats: utf-8, utf-16, utf-16be or ansi"},
    {'n', "no-headings", nullptr, "leave the names of the columns out"},
    {'L', "library", "FILE", "take the definition, and those that it names, from this library"},
    {'l', "outline", nullptr, "print the bands of the definition, and what stands where in them"},
    {'r', "reference", nullptr, "show what definitions and expressions are made of"},
    {'V', "version", nullptr, "show which version this is"},
    {'h', "help", nullptr, "show this"},
};

const Switch* findSwitch(const std::string& word) {
    for (const Switch& known : switches)
        if (word == std::string("-") + known.letter || word == std::string("--") + known.word) return &known;
    refuse("There is no option '" + word + "'.");
}

// What was given, before it is clear what to do with it.
struct Given {
    Options options;
    std::vector<std::string> paths;
    const Format* type = nullptr;
};

void take(char letter, const std::string& value, Given& given) {
    Options& options = given.options;
    switch (letter) {
        case 'd':
            options.database = value;
            break;
        case 'a':
            options.arguments.push_back(value);
            break;
        case 'c':
            options.select = value;
            break;
        case 'y':
            options.style = value;
            break;
        case 'i':
            options.imports.push_back(value);
            break;
        case 'm':
            options.changes.push_back(value);
            break;
        case 'f':
            options.filter = value;
            break;
        case 's':
            options.sort = value;
            break;
        case 'g':
            options.graph = value;
            break;
        case 'q':
            options.requests.push_back(value);
            break;
        case 'o':
            given.paths.push_back(value);
            break;
        case 'w':
            options.window = true;
            break;
        case 't':
            given.type = formatNamed(value);
            break;
        case 'e':
            options.encoding = encodingNamed(value);
            break;
        case 'n':
            options.headings = false;
            break;
        case 'L':
            options.library = value;
            break;
        case 'l':
            options.outline = true;
            break;
        case 'r':
            options.reference = true;
            break;
        case 'V':
            options.version = true;
            break;
        case 'h':
            options.help = true;
            break;
    }
}

std::string endingOf(const std::string& path) {
    const std::size_t dot = path.rfind('.'), slash = path.rfind('/');
    return dot != path.npos && (slash == path.npos || dot > slash) ? path.substr(dot + 1) : "";
}

// --type is for files whose ending tells no format, or a kind of which it is one: xls5 for a file.xls. Where
// there is a single file, it can only be meant for that one.
bool takesType(const std::string& path, const Given& given) {
    const Format* own = findFormat(endingOf(path));
    return given.type &&
           (!own || given.paths.size() == 1 || std::string_view(given.type->ending).starts_with(own->ending));
}

void checkReplaced(const std::string& path, const Options& options) {
    std::error_code isElsewhere;
    if (!options.database.empty() && std::filesystem::equivalent(path, options.database, isElsewhere))
        refuse("'" + path + "' is the database.");
}

// A term and what there is to say of it, in lines that terminals have room for.
std::string explained(std::string term, std::size_t indent, std::string_view text) {
    constexpr std::size_t widest = 80;
    term.resize(std::max(term.size() + 2, indent), ' ');
    std::string lines = term;
    for (std::size_t room = widest - term.size(); text.size() > room; room = widest - indent) {
        const std::size_t end = text.rfind(' ', room);
        lines.append(text.substr(0, end)).append("\n").append(indent, ' ');
        text.remove_prefix(end + 1);
    }
    return lines.append(text).append("\n");
}

}  // namespace

std::string usage() {
    std::string text =
        "usage: rowvane [options] definition\n"
        "       rowvane [options] --database WHERE --select SQL\n\n"
        "Retrieves the rows of a report definition and writes them; without an output, it\n"
        "shows them. A report that was written with its rows stands in the place of a\n"
        "definition. From strangers, treat both like their programs.\n\n";
    for (const Switch& known : switches) {
        std::string names = std::string("  -") + known.letter + ", --" + known.word;
        if (known.value) names += std::string(" ") + known.value;
        text += explained(names, 28, known.help);
    }
    text +=
        "\nDatabases:\n"
        "  sales.db                                an SQLite file\n"
        "  postgresql://anna@server:5432/shop      a server\n"
        "  mariadb://anna@server/shop?sslverify=1  with settings of its ODBC driver\n"
        "  odbc:DSN=sales                          whatever else ODBC knows\n"
        "SQLite waits two seconds for a file that somebody else has locked. It waits longer\n"
        "when the file that ROWVANE_SETTINGS names has Patience=60000 (milliseconds) under\n"
        "[SQLite].\n"
        "The password comes from ROWVANE_PASSWORD, or is asked for. In a --select,\n"
        "':city' is an argument, a text; '0.0 + :least' makes a number of it.\n";
    text += "\nFormats by ending:\n";
    for (const Format& format : formats())
        text += explained(std::string("  ") + format.ending, 10, format.name);
    text +=
        "\nAn imported 05.01.2026 is May 1, unless the file that ROWVANE_SETTINGS names has\n"
        "sShortDate=dd.mm.yyyy under [intl]. With sDecimal=, and sThousand=. there, 1,50\n"
        "is one and a half.\n";
    text +=
        "\nSpreadsheets treat text such as =HYPERLINK(...) in a CSV file as a formula. Excel\n"
        "files keep it as text.\n";
    text +=
        "\nImported rows are new: a database that numbers its table by itself gives them\n"
        "new numbers. With --modify 'id.identity=no' the column id keeps its own. Then\n"
        "PostgreSQL has to hear which number was the last:\n"
        "  SELECT setval(pg_get_serial_sequence('orders', 'id'), max(id)) FROM orders\n"
        "An SQL file has NULL for new numbers, which PostgreSQL refuses: --modify\n"
        "'destroy column id' leaves the column out.\n";
    return text +
           "\nFor example:\n  rowvane sales.rv --database sales.db --argument 2025 --output sales.pdf\n"
           "  rowvane --database sales.db --select 'SELECT name, city FROM customer' \\\n"
           "      --output labels.pdf --style 'style(type=label)\n"
           "      rowvane(label.rows=7 label.columns=3 label.sheet=yes)'\n"
           "  rowvane --database sales.db --select 'SELECT name, city FROM customer' \\\n"
           "      --output customers.pdf --style 'title(\"Customers\")'\n";
}

Options readOptions(int count, char** words) {
    Given given;
    Options& options = given.options;
    for (int i = 1; i < count; ++i) {
        std::string word = words[i], value;
        if (word[0] != '-' || word == "-") {
            if (!options.definition.empty()) refuse("There is one definition too many: '" + word + "'.");
            options.definition = word;
            continue;
        }
        std::size_t equals = word.starts_with("--") ? word.find('=') : word.npos;
        const Switch& known = *findSwitch(word.substr(0, equals));
        if (equals != word.npos) {
            if (!known.value) refuse("'--" + std::string(known.word) + "' takes no value.");
            value = word.substr(equals + 1);
        } else if (known.value) {
            if (++i == count) refuse("'" + word + "' needs a value.");
            value = words[i];
        }
        take(known.letter, value, given);
    }
    if (options.help || options.reference || options.version) return options;
    if (!options.select.empty()) {
        if (!options.definition.empty()) refuse("A definition has its own select.");
        if (options.database.empty()) refuse("A select needs a --database.");
    } else if (!options.style.empty()) {
        refuse("A --style is for a --select.");
    } else if (options.definition.empty()) {
        refuse("Which definition?");
    }
    const bool asksForRows = options.requests.empty() && !options.outline;
    options.showsRows = asksForRows && given.paths.empty();
    if (asksForRows && given.paths.empty() && !options.window) {
        // Programs that read them know the columns; people see their names.
        if (isatty(STDOUT_FILENO))
            options.outputs.push_back({"-", formatNamed("txt")});
        else
            options.requests.push_back("rowvane.data");
    }
    const auto isForType = [&](const std::string& path) { return takesType(path, given); };
    if (given.type && !given.paths.empty() && std::ranges::none_of(given.paths, isForType))
        refuse("The endings of all files tell another --type.");
    for (const std::string& path : given.paths) {
        checkReplaced(path, options);
        const std::string ending = endingOf(path);
        const Format* format = isForType(path) ? given.type : formatNamed(ending.empty() ? "txt" : ending);
        bool asPictures = format == formatNamed("png");
        if (asPictures && !path.ends_with(".png")) refuse("Pictures need a name that ends in .png.");
        options.outputs.push_back({path, format});
        options.showsRows |= format->saveAs >= Format::pages;
    }
    // These come last: they change settings that the definition itself isn't to keep.
    std::stable_partition(options.outputs.begin(), options.outputs.end(), [](const Output& output) {
        const int saveAs = output.format->saveAs;
        return saveAs != RV_SAVE_HTML && saveAs != Format::xhtml && saveAs != Format::xmlWeb;
    });
    return options;
}
