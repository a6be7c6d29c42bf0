#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/result.h"

struct sqlite3;

namespace rowvane {

struct LibraryEntry {
    std::u16string name, comment;
    std::int64_t time = 0;  // when it was written, in seconds since 1970
};

// A report as libraries keep it. Its documents have an entry of their own beside the definition, which only
// reports have that have a place for some: there may be none in it.
struct LibraryReport {
    std::string definition;
    std::optional<std::string> documents = {};
};

// A file that holds report definitions and whatever belongs to them, each under a name. Names are found in
// any case. An entry is replaced as a whole or not at all.
class LibraryFile {
 public:
    // ReadWrite makes the file if there is none.
    enum class Access : std::uint8_t { Read, ReadWrite };

    static Result<LibraryFile> open(const std::string& path, Access);

    // None when there is no such entry.
    Result<std::optional<std::string>> read(std::u16string_view entry) const;
    // Both parts as they were written together.
    Result<std::optional<LibraryReport>> readReport(std::u16string_view name) const;
    std::vector<LibraryEntry> entries() const;  // by name
    Status write(std::u16string_view entry, std::string_view content, std::u16string_view comment = {});
    // All of it or nothing.
    Status writeReport(std::u16string_view name, const LibraryReport&);

 private:
    struct Close {
        void operator()(sqlite3* connection) const;
    };
    explicit LibraryFile(std::unique_ptr<sqlite3, Close> connection) : connection_(std::move(connection)) {}
    bool setUp() const;

    std::unique_ptr<sqlite3, Close> connection_;
};

// The report of this name from the first of these libraries that has it. A folder is a library as well: its
// entries are the files in it, whose names may end in ".rv". A name without an ending also finds the entry
// that ends in ".rvo". Two libraries are always there: the lists of the dialogs come from "qfvm105.dll", and
// "qfrvo105.dll" is empty. What isn't there or is no library is passed over; one that can't be read is an
// error, since another may have a report of that name, too.
Result<LibraryReport> readLibraryReport(std::span<const std::u16string> libraries, std::u16string_view name);

// What a library holds, by name.
Result<std::vector<LibraryEntry>> listLibrary(std::u16string_view library);

}  // namespace rowvane
