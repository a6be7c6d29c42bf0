#pragma once

#include <sys/types.h>

namespace rowvane {

// A temporary file without a name that stays open between calls of the library.
//
// A host program that becomes a daemon closes all open files. Its next file can then get the same descriptor.
// So check isOpen() before you use the descriptor.
class TemporaryFile {
 public:
    TemporaryFile() = default;  // no file
    // Creates a file. If this fails, isOpen() returns false.
    static TemporaryFile create();
    TemporaryFile(TemporaryFile&&) noexcept;
    TemporaryFile& operator=(TemporaryFile&&) noexcept;
    ~TemporaryFile();

    // Returns false if there is no file, or if the host program has closed it.
    bool isOpen() const;
    int descriptor() const { return descriptor_; }

 private:
    int descriptor_ = -1;
    dev_t device_ = 0;
    ino_t inode_ = 0;
    // An unused mapping of the file. While it exists, no other file can get the same inode.
    void* mapping_ = nullptr;
};

}  // namespace rowvane
