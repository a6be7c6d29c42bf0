#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "rowvane/documents.h"
#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"

namespace {

class LostDocuments : public testing::Test {
 protected:
    void SetUp() override {
        std::filesystem::create_directory(folder);
        std::ofstream(folder / "photos.db").close();
    }
    void TearDown() override { std::filesystem::remove_all(folder); }

    RVTransactionHandle connect() const {
        RVLogin login{};
        const std::u16string file = (folder / "photos.db").u16string();
        login.database = file.c_str();
        return rvTransactionConnect(&login, nullptr);
    }

    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("rowvane-lost-" + std::to_string(getpid()));
};

}  // namespace

// A program that becomes a daemon closes all files, including the one with the documents.
TEST_F(LostDocuments, AreNeverSavedAsEmptyOnes) {
    RVTransactionHandle connection = connect();
    rvTransactionExecute(connection, u"CREATE TABLE person (id INTEGER PRIMARY KEY, photo BLOB)", nullptr);
    rvTransactionExecute(connection, u"INSERT INTO person VALUES (1, X'AB')", nullptr);
    rvTransactionCommit(connection, nullptr);
    const RVHandle control = compileControl(uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=long key=yes update=yes name=id dbname="id") column=(type=blob name=photo dbname="photo")
            retrieve="SELECT id FROM person" update="person" updatewhere=0)
        tableblob(band=detail name=p id=2 x="0" y="0" width="50" height="16" table="person" keyclause="id = :id"
            oleclass="picture" clientname="'photo'"))");
    rvSetTrans(control, connection);
    ASSERT_EQ(rvRetrieve(control, nullptr, 0), 1);
    const std::string photo(1 << 20, 'x');
    ASSERT_EQ(rvSetDocument(control, u"p", 1, photo.data(), std::ssize(photo)), 0);

    const pid_t daemon = fork();
    if (daemon != 0) {
        int status = -1;
        waitpid(daemon, &status, 0);
        EXPECT_EQ(status, 0);
        std::string same = photo;
        EXPECT_EQ(rvGetDocument(control, u"p", 1, same.data(), std::ssize(same)), std::ssize(photo));
        EXPECT_EQ(same, photo);
        rvFree(control);
        rvTransactionFree(connection);
        return;
    }
    close_range(3, ~0U, 0);
    const std::u16string_view lost = u"A document is lost";
    const auto reportsIt = [&] { return std::u16string_view(rvGetMessageText(control)).starts_with(lost); };
    connection = connect();
    rvSetTrans(control, connection);
    EXPECT_LT(rvUpdate(control, 0, 0), 0);
    EXPECT_TRUE(reportsIt());
    char byte = 0;
    EXPECT_LT(rvGetDocument(control, u"p", 1, &byte, 1), 0);
    void* bytes = nullptr;
    EXPECT_EQ(rvWriteChangeBlob(control, &bytes, nullptr), RV_ERR_STORAGE);
    EXPECT_EQ(rvSnapshotSaveToBlob(control, &bytes, nullptr), RV_ERR_FAILED);
    const std::filesystem::path file = folder / "saved.hlx";
    EXPECT_LT(rvSaveAs(control, RV_SAVE_SNAPSHOT, file.u16string().c_str(), 0), 0);
    EXPECT_TRUE(reportsIt());
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(rvRetrieve(control, nullptr, 0), 1);
    EXPECT_EQ(rvGetDocument(control, u"p", 1, &byte, 1), 1);
    EXPECT_EQ(byte, '\xAB');
    _exit(HasFailure());
}
