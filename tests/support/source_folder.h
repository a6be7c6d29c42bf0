#pragma once

#include <string>

// Where the files of the tests lie. Told to one file alone, so that all others compile alike in every folder.
std::string sourceFolder();
