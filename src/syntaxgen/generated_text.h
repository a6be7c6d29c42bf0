#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace rowvane {

// Writes one statement of a definition on its own line. The destructor closes the parenthesis.
class StatementWriter {
 public:
    StatementWriter(std::u16string& out, std::u16string_view keyword);
    ~StatementWriter();
    StatementWriter(const StatementWriter&) = delete;
    StatementWriter& operator=(const StatementWriter&) = delete;

    StatementWriter& word(std::u16string_view name, std::u16string_view value);  // band=detail
    StatementWriter& number(std::u16string_view name, std::int64_t value);       // height=20
    StatementWriter& yesNo(std::u16string_view name, bool value);
    StatementWriter& quoted(std::u16string_view name, std::u16string_view text);  // text="Hi"
    StatementWriter& quoted(std::u16string_view name, std::int64_t value);        // x="10"
    StatementWriter& attributes(std::u16string_view text);                        // copied without changes

 private:
    std::u16string& out_;
};

// Returns the name of a header band, such as "header[2]".
std::u16string headerBand(int number);

// Returns whether a text consists only of attributes with values, so that it can be inserted into a
// statement.
bool isAttributeText(std::u16string_view text);
// Removes an attribute from such a text, and returns its value; empty if it doesn't contain the attribute.
std::u16string takeAttribute(std::u16string& attributes, std::u16string_view name);
// Returns whether the attributes specify an edit style, as in "ddlb.limit=0".
bool namesEditStyle(std::u16string_view attributes);

// The lists of a crosstab: expressions, separated by commas.
struct CrosstabLists {
    std::u16string columns, rows, values;

    bool operator==(const CrosstabLists&) const = default;
};
// Writes the statement for a report that only contains a crosstab. `sourceNames` are the names of the columns
// in the data source.
void writeCrosstab(std::u16string& out, const CrosstabLists&, std::u16string_view sourceNames);

}  // namespace rowvane
