#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace rowvane {

// Writes values for a script, such as {name: "Ann", rows: [1, null]}. Names aren't escaped.
class ScriptWriter {
 public:
    explicit ScriptWriter(std::u16string& out) : out_(out) {}

    void open(char16_t bracket) {
        separate();
        out_ += bracket;
        isFirst_ = true;
    }
    void close(char16_t bracket) {
        out_ += bracket;
        isFirst_ = false;
    }
    void name(std::u16string_view name) {
        separate();
        out_.append(name).append(u":");
        isFirst_ = true;
    }

    void text(std::u16string_view);
    void number(std::int64_t);
    // Appends code unchanged, such as the name of a function or a formatted number.
    void raw(std::u16string_view text) {
        separate();
        out_ += text;
    }

    // These functions omit a member that is false or empty. `numberMember` always writes it.
    void flag(std::u16string_view name, bool isOn) {
        if (isOn) member(name, u"true");
    }
    void member(std::u16string_view name, std::u16string_view raw) {
        if (raw.empty()) return;
        this->name(name);
        this->raw(raw);
    }
    void textMember(std::u16string_view name, std::u16string_view value) {
        if (value.empty()) return;
        this->name(name);
        text(value);
    }
    void numberMember(std::u16string_view name, std::int64_t value) {
        this->name(name);
        number(value);
    }

 private:
    void separate() {
        if (!isFirst_) out_ += u',';
        isFirst_ = false;
    }

    std::u16string& out_;
    bool isFirst_ = true;
};

}  // namespace rowvane
