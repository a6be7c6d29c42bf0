#include "host/test_automation.h"

#include <cstdlib>
#include <filesystem>

#include "crosstab/crosstab_requests.h"
#include "data/editing/item.h"
#include "platform/files.h"
#include "platform/profile_file.h"
#include "platform/text/text.h"
#include "rowvane/codes.h"
#include "rowvane/file_formats.h"
#include "saveas/save_as.h"

namespace rowvane {

namespace {

struct Requests {
    std::u16string path;

    std::u16string text(std::u16string_view section, std::u16string_view key) const {
        return profileText(path, section, key, {});
    }
    std::int32_t number(std::u16string_view section, std::u16string_view key) const {
        return profileNumber(path, section, key, 0);
    }
};

Requests requestsOfUser() {
    const char* settings = std::getenv("ROWVANE_SETTINGS");
    const auto folder = std::filesystem::path(settings ? settings : "").parent_path();
    return {fromUtf8((folder / "hlqarvi.ini").string())};
}

std::int32_t saveRows(RVInstance& instance, const Requests& requests) {
    const std::u16string fileName = requests.text(u"Save", u"Filename");
    if (fileName.empty()) return RV_ERR_FAILED;
    const std::int32_t type = requests.number(u"Save", u"Type") + 1;
    const bool hasHeadings = requests.number(u"Save", u"Headings") != 0;
    const auto saved = saveRowsAs(instance, {fileName, hasHeadings ? -type : type, RV_UTF16LE});
    return saved ? 0 : saved.error().code;
}

std::int32_t write(const std::u16string& fileName, std::u16string_view text) {
    if (fileName.empty()) return RV_ERR_FAILED;
    auto file = OutputFile::create(toUtf8(fileName));
    const bool isWritten = file && file->writeText(text, TextEncoding::Utf16LittleEndian) && file->close();
    return isWritten ? 0 : int{RV_ERR_FAILED};
}

}  // namespace

std::int32_t RunTestAutomation(RVInstance& instance, std::int32_t command) {
    constexpr std::int32_t describe = 1, item = 2, save = 3;
    const Requests requests = requestsOfUser();
    std::u16string answer;
    if (command == describe) {
        const std::u16string request = requests.text(u"Describe", u"Command");
        if (request.empty()) return RV_ERR_HANDLE;
        answer = describeReport(instance, request);
    } else if (command == item) {
        const ItemPlace place{requests.number(u"Item", u"Row"), requests.number(u"Item", u"Column")};
        if (place.row == 0 || place.column == 0) return RV_ERR_HANDLE;
        if (const int failure = rvItemGetText(instance, place, answer); failure < 0) return failure;
    } else if (command == save) {
        if (const std::int32_t failure = saveRows(instance, requests); failure < 0) return failure;
    }
    return write(requests.text(u"Output", u"Filename"), answer);
}

}  // namespace rowvane
