/*
 * Stores reports by name in SQLite files and finds them again through readLibraryReport, which
 * searches a list of libraries in order. The tests work on real files below the temporary folder,
 * with the process id in their names so that parallel runs don't collide. Within a test, the steps
 * depend on their order, since later ones read, replace or damage what earlier ones wrote. Limits,
 * signals and kills stand in for a full disk and a crash.
 */
#include "platform/library_file.h"

#include <signal.h>
#include <sqlite3.h>
#include <sys/resource.h>
#include <sys/wait.h>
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
    // Opening for reading must not create the file, so this has to come before the first
    // ReadWrite.
    EXPECT_FALSE(LibraryFile::open(path, LibraryFile::Access::Read));
    {
        Result<LibraryFile> library = LibraryFile::open(path, LibraryFile::Access::ReadWrite);
        ASSERT_TRUE(library) << toUtf8(library.error().text);
        EXPECT_TRUE(library->write(u"Übersicht.rvo", "release 7;"));
        // This replaces the entry above, as names differ only in case, even outside ASCII. The
        // explicit length 3 keeps the zero byte, where a plain literal would end after "a".
        EXPECT_TRUE(library->write(u"übersicht.rvo", std::string("a\0b", 3)));
    }
    // The first library doesn't exist; the search has to pass over it and go on to the second.
    const std::u16string libraries[] = {u"absent.qfl", fromUtf8(path)};
    EXPECT_EQ(std::string("a\0b", 3), readLibraryReport(libraries, u"ÜBERSICHT.rvo")->definition);
    EXPECT_FALSE(readLibraryReport(libraries, u"other.rvo"));

    // Older versions stored documents in a separate entry.
    EXPECT_TRUE(LibraryFile::open(path, LibraryFile::Access::ReadWrite)->write(u"sales.bin", "old"));
    // The first round writes no documents, so those of sales.bin, "old", are still found for
    // sales.2024. The second writes an empty string, which counts as documents and hides the old
    // ones.
    for (const bool isNew : {false, true}) {
        auto library = LibraryFile::open(path, LibraryFile::Access::ReadWrite);
        const std::optional<std::string> documents = isNew ? std::optional("") : std::nullopt;
        EXPECT_TRUE(library->writeReport(u"sales.2024", {"d", documents}));
        EXPECT_EQ(readLibraryReport(libraries, u"sales.2024")->documents, isNew ? "" : "old");
    }

    // A folder can be used as a library of its files.
    std::ofstream(folder / "Staff.rv") << "release 10.5;";
    const std::u16string folders[] = {folder.u16string()};
    EXPECT_EQ("release 10.5;", readLibraryReport(folders, u"staff")->definition);
    std::ofstream(folder / "KID2.RV") << "release 7;";
    EXPECT_EQ("release 7;", readLibraryReport(folders, u"kid2")->definition);
    // The path leads back to Staff.rv in the same folder, so only the refusal of the name itself
    // can make this fail.
    EXPECT_FALSE(readLibraryReport(folders, u"../" + folder.filename().u16string() + u"/staff"));

    // A report that can't be read may be available later.
    std::filesystem::create_symlink("/proc/self/mem", folder / "locked.rv");
    EXPECT_EQ(readLibraryReport(folders, u"absent").error().code, noLibraryHasIt);
    // The link leads to the memory of this process, where reading from offset 0 fails with EIO
    // because nothing is mapped there.
    EXPECT_EQ(readLibraryReport(folders, u"locked").error().code, EIO);

    // Triggers and views of a manipulated file could run forever.
    for (const char* trap : {"ALTER TABLE entry RENAME TO old", "CREATE VIEW entry AS SELECT * FROM old"}) {
        sqlite3* database = nullptr;
        sqlite3_open(path.c_str(), &database);
        EXPECT_EQ(sqlite3_exec(database, trap, nullptr, nullptr, nullptr), SQLITE_OK);
        sqlite3_close(database);
    }
    // The view yields the same rows as the renamed table, so a plain query would still succeed.
    EXPECT_FALSE(readLibraryReport(libraries, u"sales.2024"));

    std::string foreign = folder / "foreign.qfl";
    std::ofstream(foreign) << std::string(2000, 'x');
    EXPECT_FALSE(LibraryFile::open(foreign, LibraryFile::Access::ReadWrite));
    std::filesystem::remove_all(folder);
}

TEST(LibraryFile, CreatesNoEmptyLibraryWhenTheDiskIsFull) {
    const std::string path =
        std::filesystem::temp_directory_path() / ("rowvane-full-" + std::to_string(getpid()));
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit changes, as a lowered hard limit couldn't be raised again without
    // privileges.
    const rlimit small{.rlim_cur = 20'000, .rlim_max = before.rlim_max};
    // By default, this signal ends a process that writes beyond the limit. When it is ignored, the
    // write fails with an error instead.
    const auto told = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const auto save = [&](std::size_t size) {
        auto library = LibraryFile::open(path, LibraryFile::Access::ReadWrite);
        return library && library->writeReport(u"report", {std::string(size, 'a')});
    };
    EXPECT_FALSE(save(300'000));
    // The failed save leaves a file of zero length, and the next save must accept that file as a
    // new library.
    EXPECT_EQ(std::filesystem::file_size(path), 0);
    EXPECT_TRUE(save(10));
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, told);
    std::filesystem::remove(path);
}

TEST(LibraryFile, IsIntactAfterAProgramIsKilledWhileSaving) {
    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowvane-killed-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    const std::string path = folder / "reports.qfl", other = folder / "other.qfl";
    for (const std::string& file : {path, other}) {
        auto library = LibraryFile::open(file, LibraryFile::Access::ReadWrite);
        // Both libraries contain "small", each with its own path as the text, which tells later
        // from which one a report came.
        EXPECT_TRUE(library->writeReport(u"large", {std::string(300'000, 'a')}));
        EXPECT_TRUE(library->writeReport(u"small", {file}));
    }
    const pid_t child = fork();
    if (child == 0) {
        sqlite3* database = nullptr;
        sqlite3_open(path.c_str(), &database);
        // With such a small cache, SQLite writes to the file before the commit.
        sqlite3_exec(database, "PRAGMA cache_size = 1; BEGIN; UPDATE entry SET content = zeroblob(400000)",
                     nullptr, nullptr, nullptr);
        // SIGKILL can't be handled, so the transaction is neither committed nor rolled back and
        // its journal stays behind.
        kill(getpid(), SIGKILL);
    }
    int ended = 0;
    ASSERT_EQ(waitpid(child, &ended, 0), child);
    // Without a journal, the kill would have missed the transaction and the next check would prove
    // nothing.
    ASSERT_TRUE(std::filesystem::exists(path + "-journal"));
    const std::u16string libraries[] = {fromUtf8(path), fromUtf8(other)};
    // The content on disk may already be partly overwritten, so the reader has to roll back the
    // journal first.
    EXPECT_EQ(readLibraryReport(libraries, u"small")->definition, path);

    // If a report can't be read, the search must not continue in other libraries.
    std::filesystem::resize_file(path, 8192);
    const Result<LibraryReport> damaged = readLibraryReport(libraries, u"small");
    ASSERT_FALSE(damaged);
    EXPECT_THAT(toUtf8(damaged.error().text), testing::HasSubstr("malformed"));
    std::filesystem::remove_all(folder);
}

}  // namespace rowvane
