#include <filesystem>

#include "platform/database/database.h"
#include "platform/text/text.h"
#include "saveas/column_formats.h"

namespace rowvane {

namespace {

// Writes an INSERT statement for each row. The table has the name of the file.
class SqlWriter final : public ColumnWriter {
    bool takesHeadings() const override { return false; }

    Status begin() override {
        std::string table = std::filesystem::path(path_).stem().string();
        insert_ = u"INSERT INTO " + identifier(fromUtf8(table)) + u" (";
        for (const Column& column : columns_) {
            if (&column != &columns_.front()) insert_ += u", ";
            insert_ += identifier(column.name);
        }
        insert_ += u") VALUES (";
        return ok();
    }

    Status writeCell(std::size_t column, const CellValue& value) override {
        line_ += column == 0 ? insert_ : u", ";
        const auto literal = this->literal(column, value);
        if (!literal)
            return Error{-1, u"The column \"" + columns_[column].name +
                                 u"\" contains a value that can't be written in SQL."};
        line_ += *literal;
        return ok();
    }

    Status endRow() override {
        line_ += u");\r\n";
        file_->writeText(line_, options_.encoding);
        line_.clear();
        return ok();
    }

    std::optional<std::u16string> literal(std::size_t column, const CellValue& value) const {
        const Database* database = options_.database;
        const auto* text = std::get_if<std::u16string_view>(&value);
        // In SQLite, binary columns can also contain ordinary text.
        if (text && columns_[column].isBinary && startsWithCaseBlind(*text, u"0x"))
            if (auto binary = database ? database->binaryLiteral(*text) : sqlBinaryLiteral(*text))
                return binary;
        return database ? database->literal(value) : sqlLiteral(value);
    }

    // Quotes the name of a column or file, which can contain any character. A dot doesn't separate two names
    // here.
    std::u16string identifier(std::u16string_view name) const {
        const bool isKnown = options_.database && options_.database->features.nameQuote;
        const char16_t quote = isKnown ? options_.database->features.nameQuote : u'"';
        std::u16string quoted(1, quote);
        for (char16_t unit : name) quoted.append(unit == quote ? 2 : 1, unit);
        return quoted + quote;
    }

    std::u16string insert_;
    std::u16string line_;
};

}  // namespace

std::unique_ptr<ColumnWriter> makeSqlWriter() {
    return std::make_unique<SqlWriter>();
}

}  // namespace rowvane
