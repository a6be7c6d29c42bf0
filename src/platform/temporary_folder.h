#pragma once

#include <stdlib.h>

#include <filesystem>
#include <string>
#include <system_error>

#include "platform/files.h"

namespace rowvane {

// A temporary folder that only the current user can access. The destructor deletes it with its content.
class TemporaryFolder {
 public:
    TemporaryFolder() {
        std::string name = temporaryFolder() + "/rowvane-XXXXXX";
        if (mkdtemp(name.data())) path_ = name;
    }
    ~TemporaryFolder() {
        std::error_code ignored;
        if (!path_.empty()) std::filesystem::remove_all(path_, ignored);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    // Returns an empty path if the folder couldn't be created.
    const std::filesystem::path& path() const { return path_; }

 private:
    std::filesystem::path path_;
};

}  // namespace rowvane
