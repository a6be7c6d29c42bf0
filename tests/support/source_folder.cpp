#include "tests/support/source_folder.h"

std::string sourceFolder() {
    return ROWVANE_SOURCE_DIR;
}
