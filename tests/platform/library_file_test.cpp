#include "platform/library_file.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/text/text.h"

namespace rowvane {

TEST(LibraryFile, KeepsEntriesByName) {
    std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowvane-library-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    std::string path = folder / "reports.qfl";
    EXPECT_FALSE(LibraryFile::open(path, LibraryFile::Access::Read));
    {
        Result<LibraryFile> library = LibraryFile::open(path, LibraryFile::Access::ReadWrite);
        ASSERT_TRUE(library) << toUtf8(library.error().text);
        EXPECT_TRUE(library->write(u"Übersicht.rvo", "release 7;"));
        EXPECT_TRUE(library->write(u"übersicht.rvo", std::string("a\0b", 3)));
    }
    const std::u16string libraries[] = {u"absent.qfl", fromUtf8(path)};
    EXPECT_EQ(std::string("a\0b", 3), readLibraryReport(libraries, u"ÜBERSICHT.rvo")->definition);
    EXPECT_FALSE(readLibraryReport(libraries, u"other.rvo"));

    // Documents from before reports had an entry of their own for them.
    EXPECT_TRUE(LibraryFile::open(path, LibraryFile::Access::ReadWrite)->write(u"sales.bin", "old"));
    for (const bool isNew : {false, true}) {
        auto library = LibraryFile::open(path, LibraryFile::Access::ReadWrite);
        const std::optional<std::string> documents = isNew ? std::optional("") : std::nullopt;
        EXPECT_TRUE(library->writeReport(u"sales.2024", {"d", documents}));
        EXPECT_EQ(readLibraryReport(libraries, u"sales.2024")->documents, isNew ? "" : "old");
    }

    // A folder is a library of the files in it.
    std::ofstream(folder / "Staff.rv") << "\xEF\xBB\xBFrelease 10.5;";
    const std::u16string folders[] = {folder.u16string()};
    EXPECT_EQ("release 10.5;", readLibraryReport(folders, u"staff")->definition);
    EXPECT_FALSE(readLibraryReport(folders, u"../" + folder.filename().u16string() + u"/staff"));

    std::string foreign = folder / "foreign.qfl";
    std::ofstream(foreign) << std::string(2000, 'x');
    EXPECT_FALSE(LibraryFile::open(foreign, LibraryFile::Access::ReadWrite));
    std::filesystem::remove_all(folder);
}

}  // namespace rowvane
