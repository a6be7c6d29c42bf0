#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

// The program, run as people run it.

namespace {

class Program : public testing::Test {
 protected:
    void SetUp() override {
        folder = testing::TempDir() + "rowvane_program" + std::to_string(getpid()) + "/";
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
        std::ofstream(folder + "staff.rv")
            << "release 10.5; rowvane(units=1) detail(height=20) "
               "table(column=(type=char(10) name=dept dbname=\"dept\") column=(type=number name=amt "
               "dbname=\"amt\") "
               "retrieve=\"SELECT dept, amt FROM staff WHERE amt > :least\" arguments=((\"least\", number)))";
        std::ofstream(folder + "wrong.rv") << "release 10.5;\nrowvane(unitz=1)";
        std::string script = "sqlite3 " + folder +
                             "staff.db \"CREATE TABLE staff (dept TEXT, amt REAL); "
                             "INSERT INTO staff VALUES ('A', 10), ('Zürich', 20.5), ('B', 30)\"";
        ASSERT_EQ(std::system(script.c_str()), 0);
    }
    void TearDown() override { std::filesystem::remove_all(folder); }

    // What it prints, on both ways out; its exit status goes to `status`.
    std::string run(const std::string& arguments) {
        std::string command = "cd " + folder + " && " ROWVANE_PROGRAM " " + arguments + " 2>&1", output;
        std::FILE* pipe = popen(command.c_str(), "r");
        for (int sign; (sign = std::fgetc(pipe)) != EOF;) output += static_cast<char>(sign);
        int ended = pclose(pipe);
        status = WIFEXITED(ended) ? WEXITSTATUS(ended) : -1;
        return output;
    }

    std::string content(const std::string& name) {
        std::ifstream file(folder + name, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::string folder;
    int status = 0;
};

}  // namespace

TEST_F(Program, ShowsTheRowsOfAReport) {
    EXPECT_EQ(run("staff.rv -d staff.db -a 15 --sort='amt D'"), "B\t30\r\nZürich\t20.5\n");
    EXPECT_EQ(status, 0);
    EXPECT_EQ(run("staff.rv -d staff.db -a 0 -f 'amt < 25' -q \"rowvane.units evaluate('sum(amt)', 1)\""),
              "1\n30.5\n");
}

TEST_F(Program, ShowsNumbersAsTheUserWritesThem) {
    std::ofstream(folder + "german.ini") << "[intl]\nsDecimal=,\nsThousand=.\n";
    setenv("ROWVANE_SETTINGS", "german.ini", 1);
    EXPECT_EQ(run("staff.rv -d staff.db -a 15 --sort='amt D'"), "B\t30\r\nZürich\t20,5\n");
    unsetenv("ROWVANE_SETTINGS");
}

TEST_F(Program, WritesWhatTheEndingSays) {
    EXPECT_EQ(run("staff.rv -d staff.db -a 15 -o staff.csv -o staff.txt -o staff.pdf -o staff.png"), "");
    EXPECT_EQ(run("staff.rv -d staff.db -a 15 -o - -t csv"), content("staff.csv"));
    EXPECT_EQ(content("staff.csv"), "dept,amt\r\nZürich,20.5\r\nB,30\r\n");
    EXPECT_EQ(run("staff.rv -d staff.db -a 25 -o staff.html"), "");
    EXPECT_THAT(content("staff.html"), testing::StartsWith("<!DOCTYPE html>"));
    EXPECT_THAT(content("staff.html"), testing::HasSubstr("<td>B</td><td>30</td>"));
    EXPECT_EQ(content("staff.txt"), "dept\tamt\r\nZürich\t20.5\r\nB\t30\r\n");
    EXPECT_TRUE(content("staff.pdf").starts_with("%PDF"));
    EXPECT_TRUE(content("staff.png").starts_with("\x89PNG"));
}

TEST_F(Program, EndsAtOnceWhenItIsInterrupted) {
    std::ofstream(folder + "endless.rv")
        << "release 10.5; table(column=(type=number name=n dbname=\"n\") retrieve=\"WITH RECURSIVE n(i) AS "
           "(SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT i FROM n WHERE i < 0\")";
    std::ofstream(folder + "old.csv") << "old";
    const std::string command = "cd " + folder +
                                " && timeout -s INT 0.3 " ROWVANE_PROGRAM
                                " endless.rv -d staff.db -o old.csv 2>message";
    EXPECT_NE(std::system(command.c_str()), 0);
    EXPECT_EQ(content("message"), "\nrowvane: Interrupted.\n");
    EXPECT_EQ(content("old.csv"), "old");
}

TEST_F(Program, TellsWhatWentWrong) {
    struct {
        const char* arguments;
        const char* message;
    } cases[] = {
        {"", "Which definition?"},
        {"none.rv", "none.rv: No such file or directory"},
        {"wrong.rv", "wrong.rv: Line 2 "},
        {"staff.rv", "staff.rv: The rows are in a database"},
        {"staff.rv -d none.db", "none.db: No such file or directory"},
        {"staff.rv -d staff.rv -a 1", "not a database"},
        {"staff.rv -d staff.db", "Expecting 1 retrieval arguments but got 0."},
        {"staff.rv -d staff.db -a 1 -f 'amt <'", "amt <: Expression is not valid."},
        {"staff.rv -d staff.db -a 1 -t csv -o /dev/full", "/dev/full: No space left"},
        {"staff.rv -d staff.db -a 1 -o none/staff.csv", "none/staff.csv"},
        {"staff.rv -d staff.db -a 1 -o none/staff.pdf", "none/staff.pdf"},
        {"staff.rv -d staff.db -a 1 -o staff.xyz", "There is no format 'xyz'."},
        {"staff.rv --size 3", "There is no option '--size'."},
    };
    for (auto& wrong : cases) {
        EXPECT_THAT(run(wrong.arguments), testing::HasSubstr(wrong.message)) << wrong.arguments;
        EXPECT_EQ(status, 1) << wrong.arguments;
    }
}
