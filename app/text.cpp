#include "text.h"

#include <filesystem>
#include <stdexcept>

using std::filesystem::path;

std::u16string toUtf16(const std::string& text, const std::string& name) {
    try {
        return path(text).u16string();
    } catch (const std::exception&) {
        throw std::runtime_error(name + ": This is no UTF-8 text.");
    }
}
std::u16string toUtf16(const std::string& text) {
    return toUtf16(text, text);
}

std::string toUtf8(const char16_t* text) {
    std::u16string whole(text);
    const auto isFirstHalf = [](char16_t unit) { return unit >= 0xD800 && unit < 0xDC00; };
    const auto isSecondHalf = [](char16_t unit) { return unit >= 0xDC00 && unit < 0xE000; };
    for (std::size_t i = 0; i < whole.size(); ++i) {
        if (isFirstHalf(whole[i]) && i + 1 < whole.size() && isSecondHalf(whole[i + 1]))
            ++i;
        else if (isFirstHalf(whole[i]) || isSecondHalf(whole[i]))
            whole[i] = u'?';
    }
    return path(whole).string();
}
