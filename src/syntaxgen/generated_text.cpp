#include "syntaxgen/generated_text.h"

#include "core/describe_write.h"

namespace rowvane {

StatementWriter::StatementWriter(std::u16string& out, std::u16string_view keyword) : out_(out) {
    out_.append(u"\r\n").append(keyword) += u'(';
}

StatementWriter::~StatementWriter() {
    if (out_.ends_with(u' ')) out_.pop_back();
    out_ += u')';
}

StatementWriter& StatementWriter::word(std::u16string_view name, std::u16string_view value) {
    out_.append(name).append(u"=").append(value) += u' ';
    return *this;
}

StatementWriter& StatementWriter::number(std::u16string_view name, std::int64_t value) {
    out_.append(name) += u'=';
    writeNumber(out_, value);
    out_ += u' ';
    return *this;
}

StatementWriter& StatementWriter::yesNo(std::u16string_view name, bool value) {
    return word(name, value ? u"yes" : u"no");
}

StatementWriter& StatementWriter::quoted(std::u16string_view name, std::u16string_view text) {
    writeQuoted(out_, name, text);
    return *this;
}

StatementWriter& StatementWriter::quoted(std::u16string_view name, std::int64_t value) {
    return quoted(name, numberText(value));
}

}  // namespace rowvane
