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

 private:
    std::u16string& out_;
};

}  // namespace rowvane
