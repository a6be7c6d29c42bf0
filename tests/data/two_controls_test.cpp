// An office with a database and a branch without one change the same orders and exchange their changes.
#include <algorithm>
#include <sstream>
#include <vector>

#include "data/exchange/change_blob.h"
#include "tests/data/saved_rows.h"

using namespace rowvane;

namespace {

class TwoControls : public SavedRows {
 protected:
    void SetUp() override {
        SavedRows::SetUp();
        start(true);
    }

    // Starts with all orders in the branch, or with none.
    void start(bool hasOrders) {
        run({u"DROP TABLE IF EXISTS orders",
             u"CREATE TABLE orders (id INTEGER PRIMARY KEY AUTOINCREMENT, customer TEXT, qty INT, note TEXT)",
             u"INSERT INTO orders (customer) VALUES ('Ann'), ('Bob')"});
        office = retrieved(definition);
        branch = retrieved(definition);
        rvTableReset(*branch);
        for (auto& sent : messages) sent.clear();
        if (!hasOrders) return;
        for (int row : {1, 2}) rvRowSetStatus(*office, row, 0, 1);
        play("office> save office>");
    }

    // Runs steps that are separated by blanks. "branch2customer=Cid" changes the second row, "branch+"
    // inserts a row, and "branch-1" deletes the first one. "branch>" sends the changes to the office. With
    // "branch!", they get lost, and "branch0" repeats the first message of the branch. "save" saves and
    // commits the changes of the office. "undo" saves them and rolls back.
    void play(const std::string& steps) {
        std::istringstream in(steps);
        for (std::string step; in >> step;) {
            SCOPED_TRACE(step);
            if (step == "save" || step == "undo") {
                update(*office);
                ASSERT_TRUE(step == "save" ? database->commit() : database->rollback());
                continue;
            }
            const bool isOffice = step.starts_with("office");
            RVInstance &control = isOffice ? *office : *branch, &other = isOffice ? *branch : *office;
            std::vector<std::vector<std::byte>>& sent = messages[isOffice];
            const std::string what = step.substr(6);
            if (what == ">" || what == "!") {
                const ChangeBlob blob = writeChangeBlob(control);
                hasSpoken = blob.rows > 0;
                if (!hasSpoken) continue;
                sent.push_back(blob.bytes);
                if (what == ">") {
                    ASSERT_EQ(applyChangeBlob(other, blob.bytes), 0);
                }
            } else if (what == "0") {
                ASSERT_EQ(applyChangeBlob(other, sent.front()), 0);
            } else if (what == "+") {
                ASSERT_GT(rvTableInsertRow(control, 0, RVBuffer::Primary), 0);
            } else if (what[0] == '-') {
                ASSERT_EQ(rvTableDeleteRow(control, what[1] - '0', RVBuffer::Primary), 1);
            } else {
                const std::size_t equals = what.find('=');
                const std::string column = what.substr(1, equals - 1), value = what.substr(equals + 1);
                const int number = column == "customer" ? 2 : column == "qty" ? 3 : 4;
                const std::u16string text = fromUtf8(value);
                if (value.empty())
                    set(control, what[0] - '0', number, {});
                else if (number == 3)
                    set(control, what[0] - '0', number, std::stod(value));
                else
                    set(control, what[0] - '0', number, std::u16string_view(text));
            }
        }
    }

    // Exchanges changes until there are none left. Then both controls must show the rows of the database,
    // which are returned.
    std::string end() {
        bool wasSilent = false;
        for (int round = 0; round < 9 && !wasSilent; ++round) {
            play("branch> save");
            wasSilent = !hasSpoken;
            play("office>");
            wasSilent &= !hasSpoken;
        }
        EXPECT_TRUE(wasSilent) << "they never end";
        const std::string kept = stored(u"SELECT id, customer, qty, note FROM orders ORDER BY id");
        EXPECT_EQ(shown(*office), kept);
        EXPECT_EQ(shown(*branch), kept);
        return kept;
    }

    static std::string shown(RVInstance& control) {
        std::vector<std::string> rows;
        for (int row = 0; row < control.table->rowCount(); ++row) {
            rows.emplace_back();
            for (int column = 1; column <= 4; ++column)
                rows.back() +=
                    toUtf8(*sqlLiteral(control.table->data().value(*control.table->row(row), column))) + " ";
        }
        std::ranges::sort(rows);
        std::string all;
        for (const std::string& row : rows) all += row;
        return all;
    }

    static constexpr std::u16string_view definition = uR"(
        release 10.5; rowvane(units=1) detail(height=20)
        table(column=(type=long key=yes identity=yes update=yes name=id dbname="id")
            column=(type=char(9) update=yes name=customer dbname="customer")
            column=(type=long update=yes name=qty dbname="qty")
            column=(type=char(9) update=yes name=note dbname="note")
            retrieve="select id, customer, qty, note from orders order by id"
                update="orders" updatewhere=1))";
    std::unique_ptr<RVInstance> office, branch;
    std::vector<std::vector<std::byte>> messages[2];  // of the branch, of the office
    bool hasSpoken = false;
};

}  // namespace

// If the server is lost after an update, the client must not insert its new row a second time.
TEST_F(TwoControls, LearnThatANewRowIsSavedFromItsNextChange) {
    play("branch+ branch3customer=Cid branch> save office! branch3customer=Cyd branch> office> "
         "branch3note=new");
    update(*branch);
    ASSERT_TRUE(database->commit());
    EXPECT_EQ(stored(u"SELECT id, customer, note FROM orders WHERE id > 2"), "3 'Cyd' 'new' ");
}

TEST_F(TwoControls, EndWithTheChangesOfBoth) {
    const struct {
        const char *steps, *orders;
    } cases[] = {
        // Different columns of one order
        {"office1note=due save branch1customer=Cid branch2customer=Dee branch! office> branch>",
         "1 'Cid' NULL 'due' 2 'Dee' NULL NULL "},
        {"branch+ branch3customer=Cid branch> office3note=ok save office! branch3qty=5 branch>",
         "1 'Ann' NULL NULL 2 'Bob' NULL NULL 3 'Cid' 5 'ok' "},
        // An old message
        {"branch1qty=5 branch> branch1qty=7 branch> save office> branch0 save",
         "1 'Ann' 7 NULL 2 'Bob' NULL NULL "},
        {"branch1qty=5 branch> branch-1 branch> save office> branch0 save", "2 'Bob' NULL NULL "},
        // A value that is corrected before the first reply
        {"branch1customer=Anna branch> save office! branch1customer=Ann branch> undo office>",
         "1 'Ann' NULL NULL 2 'Bob' NULL NULL "},
        {"branch+ branch3customer=Cid branch> save branch3customer=Dee branch> save branch3customer= branch>",
         "1 'Ann' NULL NULL 2 'Bob' NULL NULL 3 NULL NULL NULL "},
        {"branch+ branch3customer=Cid branch> save branch3customer=Dee branch> branch3customer=Cid",
         "1 'Ann' NULL NULL 2 'Bob' NULL NULL 3 'Cid' NULL NULL "},
        // A row that is deleted before the other control receives the update
        {"office+ office3customer=Cid office> save office-3 office> branch> save",
         "1 'Ann' NULL NULL 2 'Bob' NULL NULL "},
    };
    for (const auto& [steps, orders] : cases) {
        SCOPED_TRACE(steps);
        start(true);
        play(steps);
        EXPECT_EQ(end(), orders);
    }
}

TEST_F(TwoControls, AgreeOnOneValueIfBothHaveChangedIt) {
    play("office1customer=Cid branch1customer=Dee office! branch! office> branch>");
    end();
}

TEST_F(TwoControls, ExchangeReselectedValues) {
    run({u"UPDATE orders SET note = 'theirs' WHERE id = 1"});
    ASSERT_EQ(reselectRow(*office, 1), 1);
    EXPECT_EQ(end(), "1 'Ann' NULL 'theirs' 2 'Bob' NULL NULL ");
}

TEST_F(TwoControls, AcceptMessagesAfterTheirOwnChangesWereUndone) {
    play("office1customer=Cid save branch+ branch3customer=Eve");
    const std::vector<std::byte> message = writeChangeBlob(*office).bytes;
    EXPECT_EQ(applyChangeBlob(*branch, message), -2);
    play("branch-3");
    EXPECT_EQ(applyChangeBlob(*branch, message), 0);
}

// The branch has received only one order. Its own orders are also new to the office.
TEST_F(TwoControls, CanStartWithoutRows) {
    start(false);
    play("office1note=x office> branch+ branch2customer=Cid branch1qty=5 branch> save office>");
    EXPECT_EQ(stored(u"SELECT * FROM orders"), "1 'Ann' 5 'x' 2 'Bob' NULL NULL 3 'Cid' NULL NULL ");

    // Another branch replaces the first one. A repeated message of the first branch changes nothing.
    const std::vector<std::byte> late = messages[0].front();
    branch = retrieved(definition);
    rvTableReset(*branch);
    play("office1qty=7 office> branch+ branch3customer=Dee branch> save");
    EXPECT_EQ(applyChangeBlob(*office, late), 0);
    play("save");
    EXPECT_EQ(stored(u"SELECT * FROM orders"),
              "1 'Ann' 7 'x' 2 'Bob' NULL NULL 3 'Cid' NULL NULL 4 'Dee' NULL NULL ");
}
