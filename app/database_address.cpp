#include "database_address.h"

#include <algorithm>
#include <cctype>
#include <stdexcept>
#include <utility>

#include "text.h"

namespace {

// Returns true if a setting begins with "pwd=" or "password=", in uppercase or lowercase.
bool holdsPassword(std::string settings) {
    std::erase_if(settings, [](unsigned char sign) { return std::isspace(sign); });
    settings = ';' + toLower(std::move(settings));
    return settings.find(";pwd=") != settings.npos || settings.find(";password=") != settings.npos;
}

// Replaces sequences such as "%20". Invalid sequences stay as they are.
std::u16string decoded(const std::string& text) {
    std::string plain;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto isHex = [&](std::size_t place) {
            return place < text.size() && std::isxdigit(static_cast<unsigned char>(text[place]));
        };
        if (text[i] != '%' || !isHex(i + 1) || !isHex(i + 2)) {
            plain += text[i];
            continue;
        }
        plain += static_cast<char>(std::stoi(text.substr(i + 1, 2), nullptr, 16));
        i += 2;
    }
    return toUtf16(plain);
}

[[noreturn]] void refusePassword() {
    throw std::runtime_error(
        "Don't write the password on the command line, where other users can read it. Set the environment "
        "variable ROWVANE_PASSWORD, or wait until you are asked for the password.");
}

}  // namespace

DatabaseAddress readDatabaseAddress(const std::string& text) {
    DatabaseAddress address;
    constexpr std::string_view odbc = "odbc:", separator = "://";
    if (text.starts_with(odbc)) {
        if (holdsPassword(text.substr(odbc.size()))) refusePassword();
        address.vendor = u"ODBC";
        address.settings = toUtf16(text.substr(odbc.size()));
        return address;
    }
    const std::size_t vendorEnd = text.find(separator);
    if (vendorEnd == 0 || vendorEnd == text.npos || text.find('/') < vendorEnd) {
        address.database = toUtf16(text);
        return address;
    }
    address.vendor = toUtf16(text.substr(0, vendorEnd));
    std::string rest = text.substr(vendorEnd + separator.size());
    if (const std::size_t question = rest.find('?'); question != rest.npos) {
        std::string settings = rest.substr(question + 1);
        std::ranges::replace(settings, '&', ';');
        if (holdsPassword(settings)) refusePassword();
        address.settings = toUtf16(settings);
        rest.resize(question);
    }
    const std::size_t slash = std::min(rest.find('/'), rest.size());
    if (slash < rest.size()) address.database = decoded(rest.substr(slash + 1));
    std::string server = rest.substr(0, slash);
    if (const std::size_t at = server.rfind('@'); at != server.npos) {
        const std::string user = server.substr(0, at);
        if (user.find(':') != user.npos) refusePassword();
        address.user = decoded(user);
        server.erase(0, at + 1);
    }
    address.server = decoded(server);
    return address;
}
