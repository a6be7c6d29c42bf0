#include <gmock/gmock.h>

#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "data/editing/row_edit.h"
#include "data/exchange/change_blob.h"
#include "data/retrieve/retrieve.h"
#include "data/update/update.h"
#include "snapshot/load_snapshot.h"
#include "snapshot/save_snapshot.h"
#include "tests/snapshot/snapshot_fixture.h"
#include "tests/support/fake_database.h"

using namespace rowvane;

// A server passes a report to a control on another computer.

namespace {

class Handover : public testing::Test {
 protected:
    Handover() {
        server->table->transaction.bound = database;
        database->answer(u"SELECT", {.columns = {{u"id", DbType::Long}, {u"name", DbType::Text, 20}},
                                     .rows = {{1, std::u16string_view(u"Ada")},
                                              {2, std::u16string_view(u"Bob")},
                                              {3, std::u16string_view(u"Cid")},
                                              {4, std::u16string_view(u"Dora")}}});
        EXPECT_EQ(rvTableRetrieve(*server), 4);
        set(*server, 1, u"Ann");
        rvTableDeleteRow(*server, 2, RVBuffer::Primary);
        set(*server, rvTableInsertRow(*server, 0, RVBuffer::Primary), u"Eve");
    }
    static void set(RVInstance& instance, int row, std::u16string_view name) {
        ASSERT_EQ(rvItemSetTyped(instance, {row, 2}, name), 0);
    }
    std::unique_ptr<RVInstance> handOver() {
        auto client = loadSnapshotFromMemory(saveSnapshotToMemory(*server), nullptr);
        EXPECT_TRUE(client);
        if (!client) std::abort();
        client->noUserPrompt = true;
        return client;
    }
    static std::vector<std::string> statementsOfUpdate(RVInstance& instance) {
        auto other = std::make_shared<FakeDatabase>();
        instance.table->transaction.bound = other;
        EXPECT_EQ(rvUpdateRun(instance), 0);
        return other->log;
    }

    std::shared_ptr<FakeDatabase> database = std::make_shared<FakeDatabase>();
    std::unique_ptr<RVInstance> server = compileReport(
        u"release 10.5; rowvane(units=1) table(column=(type=long name=id dbname=\"id\" key=yes update=yes) "
        u"column=(type=char(20) name=name dbname=\"name\" update=yes) retrieve=\"SELECT id, name FROM "
        u"staff\" "
        u"update=\"staff\")");
};

}  // namespace

TEST_F(Handover, SendsTheStatementsThatTheFirstControlWouldHaveSent) {
    auto client = handOver();
    EXPECT_EQ(rowsOf(*client), rowsOf(*server));
    EXPECT_EQ(client->table->text(*client->table->row(0), 2, CellVersion::Original), u"Ada");
    const std::vector<std::string> sent = statementsOfUpdate(*client);
    EXPECT_EQ(sent, statementsOfUpdate(*server));
    for (const char* kind : {"DELETE", "UPDATE", "INSERT"})
        EXPECT_THAT(sent, testing::Contains(testing::HasSubstr(kind)));
}

TEST_F(Handover, ExchangesChangesAfterwards) {
    auto client = handOver();
    set(*client, 2, u"Cecil");
    set(*client, rvTableInsertRow(*client, 0, RVBuffer::Primary), u"Fay");
    EXPECT_EQ(applyChangeBlob(*server, writeChangeBlob(*client).bytes), 0);
    EXPECT_EQ(rowsOf(*server), rowsOf(*client));
    set(*server, 3, u"Diana");
    EXPECT_EQ(applyChangeBlob(*client, writeChangeBlob(*server).bytes), 0);
    EXPECT_EQ(rowsOf(*client), rowsOf(*server));
    EXPECT_EQ(client->table->rowCount(), 5);
    EXPECT_EQ(client->table->data().deleted.size(), 1u);
}
