#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"

namespace rowvane {

class RVInstance;
struct PublishedFile;

// A part of a page that can be published as a separate file, with its path and the address that pages use. If
// the path is empty, the part is contained in the page.
struct PageFile {
    std::u16string address;
    std::string path;

    bool isPublished() const { return !path.empty(); }
    // Replaces the file. Check the result: if this fails, the old file remains, and the page would use it.
    Status write(std::string_view text) const;
    void remove() const;
    bool exists() const;
    bool holds(std::string_view text) const;
    // Returns the file with an address that contains the time of its last change. Browsers cache files, so
    // they would otherwise not notice that a file with the same name has other contents.
    PageFile dated() const;
};

// The names of the files for the pages of a report. They contain a number, which identifies the page or its
// session.
class PageFiles {
 public:
    explicit PageFiles(RVInstance&);

    // Returns the beginning of all names: the name under which the definition was loaded, or "razIV".
    const std::u16string& stem() const { return stem_; }
    PageFile styleSheet(std::u16string_view number) const { return file(css_, number, u".css"); }
    PageFile secondStyleSheet(std::u16string_view number) const {
        return file(css_, std::u16string(u"2").append(number), u".css");
    }
    PageFile data(std::u16string_view number) const { return file(xml_, number, u".xml"); }
    PageFile transform(std::u16string_view number) const { return file(xslt_, number, u".xsl"); }
    PageFile controlScript(std::u16string_view number) const {
        return file(js_, std::u16string(u"_control").append(number), u".js");
    }
    PageFile rowsScript(std::u16string_view number) const {
        return file(js_, std::u16string(u"_rows").append(number), u".js");
    }
    // Publishes a text that several pages can share. It is written to the file with this number. If that file
    // contains another text, the text gets a file with a new number, which is stored in `number`.
    using ByNumber = PageFile (PageFiles::*)(std::u16string_view number) const;
    Status share(ByNumber, std::u16string& number, std::string_view text) const;

    // Returns whether each session has its own style sheets.
    bool areSessionSpecific() const { return sessionSpecific_; }
    bool isDataInPage() const { return !xml_.isPublished || inlineData_; }
    // Returns the parts for which only a path or only an address is specified, such as ".css".
    std::vector<std::u16string_view> incomplete(bool ofDataPage) const;

 private:
    struct Folder {
        bool isPublished = false, isIncomplete = false;
        std::u16string base, stem;
        std::string folder;
    };
    Folder folderOf(const RVInstance&, const PublishedFile*) const;
    PageFile file(const Folder&, std::u16string_view name, std::u16string_view ending) const;

    std::u16string stem_;
    Folder css_, xml_, xslt_, js_;
    bool sessionSpecific_ = false, inlineData_ = false;
};

// Returns a name that is valid for files, CSS and XML. Invalid characters are replaced with "_".
std::u16string nameForFiles(std::u16string_view);

}  // namespace rowvane
