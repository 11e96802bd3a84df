// Many clients open, use and close handles. At the same time, the kernel changes and withdraws definitions, and everything that
// monitors the workers is active. Each request that needs an answer must get exactly one, and in the end no handle or thread
// may be left.
#include "messages/m-d/database.h"
#include "messages/m-d/structures.h"
#include "platform/process_figures.h"
#include "process/threads/periodic_actions.h"
#include "quillon/databases/database_definitions.h"
#include "quillon/diagnostics/performance_watchdog.h"
#include "quillon/diagnostics/watchdog.h"
#include "quillon/intake/handlers.h"
#include "quillon/script/executors.h"
#include "quillon/tables/executors.h"
#include "quillon/tables/old_rows/periodic_delete.h"
#include "tests/kernel/words/upkeep_words.h"
#include "tests/quillon/databases/databases_run.h"

using namespace utility;
using namespace m::db;

namespace {

constexpr std::uint32_t database_id = 500, structure_id = 550, table_id = 600;

class Ownership : public DatabasesRun {
protected:
    Ownership() {
        Set_Script_Executors();
        Set_Table_Executors();
        periodic_actions::pause = std::chrono::milliseconds(1);
        periodic_actions::Add(nullptr); // starts its thread before the threads are counted
        on_message_thread([] { handlers::Register_Process_Handlers(); });
        define("NTC=3;MAX=9");
        start_watching();
    }
    ~Ownership() override {
        periodic_actions::pause = std::chrono::seconds(1);
        set_watching_times(std::chrono::hours(1));
        Definitions_Complete = false;
        client::Process_Hook = nullptr;
        periodic_deletes().Clear();
        databases().Clear();
        tables().Clear();
        structures().Clear();
    }

    static void set_watching_times(std::chrono::milliseconds time) {
        watchdog_tick = performance_watchdog_tick = pause_between_scans = pause_between_tables = time;
    }
    void start_watching() {
        set_watching_times(std::chrono::milliseconds(2));
        periodic_delete_interval = std::chrono::milliseconds(0);
        upkeep.run("variable PLANT SELF.QLN");
        stand_in::end_definitions(kernel);
        upkeep.run("hark SET_WATCHDOG * 1");
    }
    // Sends other messages of the kernel and of operators at the same time.
    void disturb(int round) {
        const std::string table = std::to_string(table_id), structure = std::to_string(structure_id);
        const std::string words[] = {"trigger watcher " + table,
                                     "declare context 1 round=" + std::to_string(round),
                                     "hark SHOW_CONNECT DETAIL",
                                     "test " + std::to_string(database_id),
                                     "redeclare 1 user=Eva",
                                     round % 3 == 0 ? "withdraw " + structure : "hark SHOW_HANDLE " + structure,
                                     round % 5 == 0 ? "drop " + table : "hark TIME_STATISTICS DETAIL",
                                     "hark SHOW_HANDLE * INFO",
                                     "finish watcher",
                                     "abort context"};
        for (const std::string& line : words) upkeep.run(line);
    }

    template <class Message>
    static Message named(std::uint32_t id, std::string_view name) {
        Message message;
        message.object.item.object_id = id;
        message.object.item.object_name = krvu::sbutf8::BOUNDED_64(name);
        return message;
    }
    // Defines the database, its table and the table's structure.
    void define(std::string_view parameters) {
        auto database = named<m::d::CDB_CONNECTDEFMSG>(database_id, "PLANT");
        database.connection.data_source = "sqlite";
        database.connection.parameters = krvu::sbutf8::BOUNDED_80(parameters);
        kernel.send(database);
        auto structure = named<m::d::CSTRUCTMSG>(structure_id, "ITEM");
        structure.columns.resize(2);
        structure.columns.back().column_name = "taken";
        structure.columns.back().kind = global::TCOLUMNKIND::TIMA;
        structure.columns.front().column_name = "id";
        structure.columns.front().kind = global::TCOLUMNKIND::INT;
        kernel.send(structure);
        auto table = named<m::d::CDB_TABLEMSG>(table_id, "ITEMS");
        table.object.item.database_id = database_id;
        table.table.structure_id = structure_id;
        table.table.table_name = "items";
        table.table.access_right = TTABLEDEFINITION::read_and_write;
        table.table.DB_DeepCol = 2;
        table.table.time_depth = 24;
        kernel.send(table);
    }

    // The work of one client. Its request ids begin with `first_id`.
    class Client {
    public:
        Client(stand_in::Kernel& kernel, std::int32_t first_id) : kernel_(kernel), next_(first_id) {}

        void make_table() {
            const std::int32_t script = open<CSQL_CONNECTMSG>([](auto& request) { request.DbTableId = database_id; });
            EXPECT_TRUE(ask<CSQL_EXECDIRECT>([&](auto& request) {
                request.Handle = script;
                request.Statement = "CREATE TABLE IF NOT EXISTS items (id INTEGER, taken TIMESTAMP)";
            }));
            close(script);
        }

        void work() {
            const std::int32_t script = open<CSQL_CONNECTMSG>([](auto& request) { request.DbTableId = database_id; });
            use(script);
            const std::int32_t transaction = open<CSTARTDBTRANSACTION>([](auto& request) { request.DatabaseId = database_id; });
            use(open<CSQL_CONNECTMSG>([&](auto& request) {
                request.DbTableId = database_id;
                request.dbTransId = transaction;
            }));
            ask<CDBTRANSACTIONCONTROL>([&](auto& request) { request.dbTransId = transaction; });
            close(transaction);
            for (const TDBOPERATION operation : {TDBOPERATION::DB_READ, TDBOPERATION::DB_DELETE}) {
                ask<CDB_CTRLMSG>([&](auto& request) {
                    request.ctrlData.idOwner = stand_in::owner_of("1");
                    request.ctrlData.DbTableId = table_id;
                    request.ctrlData.bDbsOperation = true;
                    request.ctrlData.operation = operation;
                    request.ctrlData.Condition = "id = 0";
                });
            }
            close(script);
            give_up_opening();
        }

        int answered = 0, served = 0;

    private:
        void give_up_opening() {
            CSQL_CONNECTMSG request;
            request.TransactId = next_++;
            request.DbTableId = database_id;
            kernel_.send(request);
            close(request.TransactId);
            kernel_.wait_for<m::CTRANSSTATUS>(
                [&](const m::CTRANSSTATUS& each) { return each.status.TID == request.TransactId; });
        }
        template <class Message>
        bool ask(auto&& fill) {
            Message request;
            if constexpr (requires { request.ctrlData; }) {
                request.ctrlData.TransactId = next_;
            } else {
                request.TransactId = next_;
            }
            fill(request);
            kernel_.send(request);
            const auto answer =
                kernel_.wait_for<m::CTRANSSTATUS>([&](const m::CTRANSSTATUS& each) { return each.status.TID == next_; });
            ++next_;
            ++answered;
            const bool is_served = answer->status.status == mess32::TTRANSSTATUS::TR_SUCCESS;
            served += is_served ? 1 : 0;
            return is_served;
        }
        template <class Message>
        std::int32_t open(auto&& fill) {
            const std::int32_t id = next_;
            ask<Message>(fill);
            return id;
        }
        void use(std::int32_t handle) {
            ask<CSQL_EXECDIRECT>([&](auto& request) {
                request.Handle = handle;
                request.Statement = "SELECT 1";
            });
            ask<CSQL_PREPARE>([&](auto& request) {
                request.Handle = handle;
                request.Statement = "SELECT 1";
                request.colKinds.push_back(global::TUNIVALKIND::INT);
            });
            ask<CSQL_FETCH>([&](auto& request) { request.Handle = handle; });
        }
        void close(std::int32_t handle) {
            m::CTRANSSTATUS end;
            end.status.TID = handle;
            kernel_.send(end);
        }

        stand_in::Kernel& kernel_;
        std::int32_t next_;
    };

    void end_connections() {
        settle(kernel);
        end_workers(*Lookup_Locked(database_id));
    }

    const stand_in::DatabaseWords objects{kernel};
    stand_in::UpkeepWords upkeep{kernel, objects};
};

std::uint32_t handle_count(std::int32_t) {
    return static_cast<std::uint32_t>(Trans_Apply([](const TTRANSDETAIL&) { return true; }).size());
}

// Waits until the count is back, because the last thread may still be ending and other threads sometimes open files.
bool comes_back_to(std::uint32_t before, std::uint32_t (*count)(std::int32_t process)) {
    const std::int64_t start = rt_util::Now();
    while (count(platform::own_id()) > before) {
        if (rt_util::Seconds_Since(start) > 30) return false;
        std::this_thread::yield();
    }
    return true;
}

} // namespace

TEST_F(Ownership, NothingIsLostOrLeft) {
    Client first(kernel, 1'000'000);
    first.make_table();
    first.work();
    end_connections();
    const std::uint32_t threads_before = platform::thread_count(platform::own_id());
    const std::uint32_t descriptors_before = platform::descriptor_count(platform::own_id());

    constexpr int clients = 16, rounds = 8;
    std::atomic<int> answered = 0, served = 0, working = clients;
    {
        std::vector<std::jthread> threads;
        for (int number = 1; number <= clients; ++number) {
            threads.emplace_back([&, number] {
                Client client(kernel, 1'000'000 + number * 1000); // different from the numbers of the text commands
                for (int round = 0; round < rounds; ++round) client.work();
                answered += client.answered;
                served += client.served;
                --working;
            });
        }
        for (int round = 0; working > 0; ++round) {
            define(round % 2 == 1 ? "NTC=3;MAX=9;off" : "NTC=3;MAX=9");
            disturb(round);
        }
    }
    EXPECT_GT(served, 0);
    EXPECT_LT(served, answered);
    expect_no_more_answers();

    // A worker that ends frees its handles. To find handles that were left, they are counted while all workers still run.
    define("NTC=3;MAX=9;CLOSE=60");
    Client last(kernel, 2'000'000);
    for (int round = 0; round < rounds; ++round) last.work();
    EXPECT_TRUE(comes_back_to(0, handle_count));

    end_connections();
    EXPECT_TRUE(comes_back_to(threads_before, platform::thread_count));
    EXPECT_TRUE(comes_back_to(descriptors_before, platform::descriptor_count));
    EXPECT_EQ(handle_count(0), 0u);
}
