#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"

namespace rowvane {

class RVInstance;
struct PublishedFile;

// A part of a page that stands in a file of its own: where it is written, and where pages find it. Without a
// path the part stands in the page.
struct PageFile {
    std::u16string address;
    std::string path;

    bool isPublished() const { return !path.empty(); }
    // A page asks for the new one when the old one stays.
    Status write(std::string_view text) const;
    void remove() const;
    bool exists() const;
    bool holds(std::string_view text) const;
    // With an address of its own for each time that it was written: a name may get another text once the file
    // was cleared away, and browsers keep what they got.
    PageFile dated() const;
};

// The names of the files that belong to the pages of a report. Pages of one session differ in their numbers.
class PageFiles {
 public:
    explicit PageFiles(RVInstance&);

    // "razIV", or the name under which the definition was loaded.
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
    // For a text that several pages may have: a file under the number, or with another one where that has the
    // text of other reports. The number becomes that of the file.
    using ByNumber = PageFile (PageFiles::*)(std::u16string_view number) const;
    Status share(ByNumber, std::u16string& number, std::string_view text) const;

    // Each session has style sheets of its own.
    bool areSessionSpecific() const { return sessionSpecific_; }
    bool isDataInPage() const { return !xml_.isPublished || inlineData_; }
    // The parts of a page that have a path without an address, or an address without a path: ".css".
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

// For files, styles and XML alike: letters and digits stay, "_" stands for what can't be everywhere.
std::u16string nameForFiles(std::u16string_view);

}  // namespace rowvane
