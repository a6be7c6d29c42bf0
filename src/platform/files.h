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

// How texts stand in a file, with the numbers by which hosts ask for it.
enum class TextEncoding : int {
    Ansi = 2,  // the code page of the settings; a character that it lacks is an error
    Utf8 = 4,
    Utf16LittleEndian = 8,
    Utf16BigEndian = 9,
};

// A file that is being written. It takes its name only when it is complete and in order; until then, and
// whatever goes wrong, also elsewhere in the job to which it belongs, an older file of that name stays as it
// is. Devices and pipes, too, get all of it at the end or nothing.
class OutputFile {
 public:
    // "/dev/stdout" is the standard output, also where it was redirected to a file.
    static Result<OutputFile> create(const std::string& path);
    OutputFile(OutputFile&&) noexcept;
    OutputFile& operator=(OutputFile&&) = delete;
    // Without close(), nothing is left behind.
    ~OutputFile();

    // Both answer whether all went well so far; the reason for a failure is in status().
    bool write(std::string_view bytes);
    // Replaces bytes that were written before, such as a count in the head.
    bool writeAt(std::uint64_t position, std::string_view bytes);
    // Takes away what stands behind.
    bool cut(std::uint64_t size);
    // UTF-16 gets its byte order mark at the start of the file.
    bool writeText(std::u16string_view text, TextEncoding encoding);

    std::uint64_t position() const { return position_; }
    // A descriptor of its own, to read with pread() what writeAt() wrote. Below 0 when there can't be one.
    int openToRead() const;
    Status status() const;

    // Closes a file that is complete but has to wait for others before it takes its name, so that any number
    // can wait. Devices stay open.
    Status putAside();
    // Gives the file its name. What went wrong on the way, such as a full disk, is reported here at the
    // latest.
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
    std::string temporaryPath_;  // the name until the end; none for what goes to a device
    File device_;
    std::uint64_t position_ = 0;
    std::optional<Error> failure_;  // the first one
};

// The whole content of a file.
Result<std::string> readFile(const std::string& path);

// A file without a name, or memory where no folder takes files. Null when there is room for neither.
std::FILE* openNameless();

// A new, empty file in the temporary folder, for this user only. Its maker removes it. None when there is no
// room or no folder.
std::optional<std::string> makeTemporaryFile();

// Where a file is that a report names: in the current folder, otherwise in the one that the settings name
// ("Row Vane", "Folder"). None when it is in neither.
std::optional<std::string> shrFileFind(const std::string& name);

}  // namespace rowvane
