#include <utility>

#include "platform/text/code_page.h"
#include "platform/text/text.h"
#include "saveas/column_formats.h"

// Writers of the two formats that store the cells of a spreadsheet as text.
namespace rowvane {

namespace {

class SylkWriter final : public ColumnWriter {
    // The cells refer to the formats for dates, times and both by their position in this list.
    Status begin() override {
        file_->write(
            "ID;PRowvane;N;E\r\nP;PGeneral\r\nP;Pyyyy\\-mm\\-dd\r\nP;Phh:mm:ss\r\nP;Pyyyy\\-mm\\-dd\\ "
            "hh:mm:ss\r\n");
        return ok();
    }

    Status writeCell(std::size_t column, const CellValue& value) override {
        SavedValue saved(value);
        if (saved.form == SavedValue::Form::Null) return ok();
        std::string place = ";Y" + std::to_string(row() + 1) + ";X" + std::to_string(column + 1);
        std::string content;
        if (saved.form == SavedValue::Form::Text) {
            Result<std::string> text = quoted(saved.text);
            if (!text) return text.error();
            content = std::move(*text);
        } else if (saved.form == SavedValue::Form::Number) {
            content = saved.digits();
        } else if (const auto date = spreadsheetDate(saved.moment)) {
            const int format = saved.moment.hasDate() + 2 * saved.moment.hasTime();
            file_->write("F;P" + std::to_string(format) + ";FG0G" + place + "\r\n");
            saved.number = *date;
            content = saved.digits();
        } else {
            content = '"' + saved.momentText() + '"';
        }
        file_->write("C" + place + ";K" + content + "\r\n");
        return ok();
    }

    Status finish() override {
        file_->write("E\r\n");
        return ok();
    }

    Result<std::string> quoted(std::u16string_view text) const {
        std::u16string result = u"\"";
        for (std::size_t i = 0; i < text.size(); ++i) {
            if (text[i] == u'\0' || (text[i] == u'\r' && text.substr(i + 1).starts_with(u'\n'))) continue;
            if (text[i] == u'\n' || text[i] == u'\r')
                result += u"\x1B :";
            else
                result.append(text[i] == u';' ? 2 : 1, text[i]);
        }
        result += u'"';
        if (options_.encoding == TextEncoding::Utf8) return toUtf8(result);
        return CodePage::current().encodeAll(result);
    }
};

// Writes DIF files. Their header contains the number of rows, so the cells are collected until the end.
class DifWriter final : public ColumnWriter {
    Status writeCell(std::size_t column, const CellValue& value) override {
        if (column == 0) cells_ += u"-1,0\r\nBOT\r\n";
        SavedValue saved(value);
        if (saved.form == SavedValue::Form::Number) {
            cells_ += u"0," + fromUtf8(saved.digits()) + u"\r\nV\r\n";
            return ok();
        }
        cells_ += u"1,0\r\n\"";
        if (saved.form == SavedValue::Form::Moment) cells_ += fromUtf8(saved.momentText());
        for (char16_t unit : saved.text) cells_.append(unit == u'"' ? 2 : 1, unit);
        cells_ += u"\"\r\n";
        return ok();
    }

    Status finish() override {
        std::u16string head = u"TABLE\r\n0,1\r\n\"Rowvane\"\r\nVECTORS\r\n0," +
                              fromUtf8(std::to_string(columns_.size())) + u"\r\n\"\"\r\nTUPLES\r\n0," +
                              fromUtf8(std::to_string(row())) + u"\r\n\"\"\r\nDATA\r\n0,0\r\n\"\"\r\n";
        file_->writeText(head, options_.encoding);
        file_->writeText(cells_, options_.encoding);
        file_->writeText(u"-1,0\r\nEOD\r\n", options_.encoding);
        return ok();
    }

    std::u16string cells_;
};

}  // namespace

std::unique_ptr<ColumnWriter> makeSylkWriter() {
    return std::make_unique<SylkWriter>();
}

std::unique_ptr<ColumnWriter> makeDifWriter() {
    return std::make_unique<DifWriter>();
}

}  // namespace rowvane
