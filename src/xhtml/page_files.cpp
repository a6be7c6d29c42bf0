#include "xhtml/page_files.h"

#include <algorithm>
#include <filesystem>
#include <system_error>

#include "core/attributes/settings_of.h"
#include "core/expression.h"
#include "core/instance.h"
#include "platform/files.h"
#include "platform/text/text.h"
#include "xml/markup.h"
#include "xml/web_settings.h"

namespace rowvane {

Status PageFile::write(std::string_view text) const {
    Result<OutputFile> file = OutputFile::create(path);
    if (!file) return file.error();
    file->write(text);
    return file->close();
}

void PageFile::remove() const {
    std::error_code ignored;
    if (isPublished()) std::filesystem::remove(path, ignored);
}

bool PageFile::exists() const {
    std::error_code ignored;
    return isPublished() && std::filesystem::exists(path, ignored);
}

bool PageFile::holds(std::string_view text) const {
    std::error_code error;
    if (!isPublished() || std::filesystem::file_size(path, error) != text.size() || error) return false;
    const Result<std::string> content = readFile(path);
    return content && *content == text;
}

PageFile PageFile::dated() const {
    std::error_code error;
    const auto time = std::filesystem::last_write_time(path, error).time_since_epoch().count();
    if (error) return *this;
    return {address + u"?" + fromUtf8(std::to_string(static_cast<std::uint64_t>(time))), path};
}

std::u16string nameForFiles(std::u16string_view text) {
    std::u16string name = xmlNameFor(text);
    std::ranges::replace_if(
        name,
        [](char16_t unit) {
            return unit >= 0x80 || !(isLetterOrDigit(unit) || unit == u'_' || unit == u'-');
        },
        u'_');
    return name;
}

PageFiles::PageFiles(RVInstance& instance)
    : stem_(instance.libraryEntry.empty() ? u"razIV" : nameForFiles(instance.libraryEntry)) {
    const auto* css = settingsOf<RVCSSGen>(instance);
    const auto* xml = settingsOf<RVXMLGen>(instance);
    const auto* xslt = settingsOf<RVXSLTGen>(instance);
    const auto* js = settingsOf<RVJSGen>(instance);
    css_ = folderOf(instance, css ? &css->file : nullptr);
    xml_ = folderOf(instance, xml ? &xml->file : nullptr);
    xslt_ = folderOf(instance, xslt ? &xslt->file : nullptr);
    js_ = folderOf(instance, js ? &js->file : nullptr);
    sessionSpecific_ = css && rvExprEvalIntAttr(instance, css->sessionSpecific) != 0;
    inlineData_ = xml && rvExprEvalIntAttr(instance, xml->isInline) != 0;
}

// Reads the settings for one kind of file. The path is a folder, or a file whose name is used as the
// beginning of all names.
PageFiles::Folder PageFiles::folderOf(const RVInstance& instance, const PublishedFile* settings) const {
    if (!settings) return {};
    std::u16string path = rvExprEvalStringAttr(instance, settings->publishPath);
    std::ranges::replace(path, u'\\', u'/');
    Folder result{.isPublished = !path.empty(),
                  .base = rvExprEvalStringAttr(instance, settings->resourceBase),
                  .stem = stem_};
    result.isIncomplete = path.empty() != result.base.empty();
    if (path.empty()) return result;
    std::filesystem::path folder = toUtf8(path);
    std::error_code error;
    const std::size_t name = path.rfind(u'/') + 1;
    if (!std::filesystem::is_directory(folder, error) && path.find(u'.', name) != path.npos) {
        result.stem = nameForFiles(path.substr(name, path.rfind(u'.') - name));
        folder = toUtf8(path.substr(0, name));
    }
    if (!folder.empty()) std::filesystem::create_directory(folder, error);
    result.folder = folder.string();
    if (result.base.empty())
        result.base = u"file://" + fromUtf8(std::filesystem::absolute(folder, error).generic_string());
    if (!result.base.ends_with(u'/')) result.base += u'/';
    if (!result.folder.empty() && !result.folder.ends_with('/')) result.folder += '/';
    return result;
}

std::vector<std::u16string_view> PageFiles::incomplete(bool ofDataPage) const {
    std::vector<std::u16string_view> parts;
    if (css_.isIncomplete) parts.push_back(u".css");
    if (js_.isIncomplete) parts.push_back(u".js");
    if (ofDataPage && xml_.isIncomplete) parts.push_back(u".xml");
    if (ofDataPage && xslt_.isIncomplete) parts.push_back(u".xsl");
    return parts;
}

Status PageFiles::share(ByNumber file, std::u16string& number, std::string_view text) const {
    const PageFile plain = (this->*file)(number);
    if (!plain.isPublished() || plain.holds(text)) return ok();
    const std::u16string ownNumber = number + fromUtf8(std::to_string(std::hash<std::string_view>()(text)));
    const PageFile own = (this->*file)(ownNumber);
    const bool isNew = !own.holds(text);
    if (isNew)
        if (Status written = own.write(text); !written) return written;
    // The first text gets the file with the plain number. A hard link never replaces a file that another
    // process has created in the meantime.
    std::error_code error;
    std::filesystem::create_hard_link(own.path, plain.path, error);
    if (error && !plain.exists())
        if (Status written = plain.write(text); !written) return written;
    if (!plain.holds(text)) {
        number = ownNumber;
        return ok();
    }
    if (isNew) own.remove();
    return ok();
}

PageFile PageFiles::file(const Folder& folder, std::u16string_view name, std::u16string_view ending) const {
    if (!folder.isPublished) return {};
    const std::u16string file = folder.stem + std::u16string(name).append(ending);
    return {folder.base + file, folder.folder + toUtf8(file)};
}

}  // namespace rowvane
