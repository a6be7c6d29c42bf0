#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace rowvane {

// Writes one statement of a definition on a line of its own; its end closes the parenthesis.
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
    StatementWriter& attributes(std::u16string_view text);                        // as they stand

 private:
    std::u16string& out_;
};

// "header[2]"
std::u16string headerBand(int number);

// Whether a text holds nothing but attributes with their values, so that it can stand in a statement.
bool isAttributeText(std::u16string_view text);
// Takes one out of such a text; empty when it isn't there.
std::u16string takeAttribute(std::u16string& attributes, std::u16string_view name);
// Whether they say how a column is edited: "ddlb.limit=0".
bool namesEditStyle(std::u16string_view attributes);

// What a crosstab is made of: expressions with commas between them.
struct CrosstabLists {
    std::u16string columns, rows, values;

    bool operator==(const CrosstabLists&) const = default;
};
// The statement of a report that shows nothing else. The names are for the columns of its data source.
void writeCrosstab(std::u16string& out, const CrosstabLists&, std::u16string_view sourceNames);

}  // namespace rowvane
