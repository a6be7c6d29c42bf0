#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/result.h"

namespace rowvane {

// The encodings of text files, with the numbers that host programs use.
enum class TextEncoding : int {
    Ansi = 2,  // the code page of the settings; characters that it lacks are an error
    Utf8 = 4,
    Utf16LittleEndian = 8,
    Utf16BigEndian = 9,
};

// A new file. It is written under a temporary name, and replaces an existing file only when it is complete.
// If an error occurs, also in another part of the current Job, the existing file isn't changed. Data for
// devices and pipes is collected, too, and only sent by close().
class OutputFile {
 public:
    // "/dev/stdout" is the standard output, even if it is redirected to a file. "/dev/fd/3" is the open file
    // with this descriptor.
    static Result<OutputFile> create(const std::string& path);
    OutputFile(OutputFile&&) noexcept;
    OutputFile& operator=(OutputFile&&) = delete;
    // Deletes the file if it wasn't closed.
    ~OutputFile();

    // These functions return false after the first error. status() returns the reason.
    bool write(std::string_view bytes);
    // Overwrites bytes, such as a count in the header.
    bool writeAt(std::uint64_t position, std::string_view bytes);
    // Truncates the file.
    bool cut(std::uint64_t size);
    // Omits U+0000, because many programs ignore the rest of the line after it, also a closing quote. UTF-16
    // files begin with a byte order mark.
    bool writeText(std::u16string_view text, TextEncoding encoding);

    std::uint64_t position() const { return position_; }
    // Returns a new file descriptor, with which pread() can read what writeAt() has written. Returns a
    // negative number if this fails.
    int openToRead() const;
    Status status() const;

    // Closes a complete file without renaming it, so that several files can be renamed together. This limits
    // the number of open files. Devices stay open.
    Status putAside();
    // Completes the file, and renames it to its final name. Returns the first error since the file was
    // created, such as a full disk.
    Status close();

 private:
    struct CloseFile {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    using File = std::unique_ptr<std::FILE, CloseFile>;
    OutputFile(File file, std::string path, std::string temporaryPath, File device);
    void noteError();
    bool copyToDevice();

    File file_;
    std::string path_;
    std::string temporaryPath_;  // name until close(); empty for devices and files without a name
    File device_;
    std::uint64_t position_ = 0;
    std::optional<Error> failure_;  // the first error
};

// Returns the content of a file.
Result<std::string> readFile(const std::string& path);

// Returns the folder for temporary files: TMPDIR, or else /var/tmp, because many systems keep /tmp in memory.
// Returns /tmp if these aren't writable.
std::string temporaryFolder();

// Opens a temporary file without a name. Other programs can't open it, and it is deleted even after a crash.
// Returns its descriptor, or -1 if this fails.
int openNamelessFile();
// Opens a temporary file without a name, or a file in memory if the folder isn't writable. Returns null if
// both fail.
std::FILE* openNameless();

// Returns whether the process may write a file of this size. The system ends processes that exceed their
// limit.
bool isFileSizeAllowed(std::uint64_t size);

// Creates an empty file in the temporary folder, which only the current user can read. The caller deletes it.
// Returns nullopt if this fails.
std::optional<std::string> makeTemporaryFile();

// Returns the path of a file that a report refers to. It is searched in the current folder, then in the
// folder of the settings ("Row Vane", "Folder"). Returns nullopt if it isn't found.
std::optional<std::string> shrFileFind(const std::string& name);

}  // namespace rowvane
