// Many clients open, use and close handles while the kernel defines everything anew: each request that wants an answer gets it
// once, and in the end nothing is left of them.
#include "messages/m-d/database.h"
#include "messages/m-d/structures.h"
#include "platform/process_figures.h"
#include "process/periodic_actions.h"
#include "quillon/intake/handlers.h"
#include "quillon/script/executors.h"
#include "quillon/tables/executors.h"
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
        periodic_actions::Add(nullptr); // its thread is there from the beginning
        on_message_thread([] { handlers::Register_Process_Handlers(); });
        define("NTC=3;MAX=9");
    }
    ~Ownership() override {
        periodic_actions::pause = std::chrono::seconds(1);
        client::Process_Hook = nullptr;
        databases().Clear();
        tables().Clear();
        structures().Clear();
    }

    template <class Message>
    static Message named(std::uint32_t id, std::string_view name) {
        Message message;
        message.object.item.object_id = id;
        message.object.item.object_name = krvu::sbutf8::BOUNDED_64(name);
        return message;
    }
    // The database, its table and the structure of that.
    void define(std::string_view parameters) {
        auto database = named<m::d::CDB_CONNECTDEFMSG>(database_id, "PLANT");
        database.connection.data_source = "sqlite";
        database.connection.parameters = krvu::sbutf8::BOUNDED_80(parameters);
        kernel.send(database);
        auto structure = named<m::d::CSTRUCTMSG>(structure_id, "ITEM");
        structure.columns.resize(1);
        structure.columns.front().column_name = "id";
        structure.columns.front().kind = global::TCOLUMNKIND::INT;
        kernel.send(structure);
        auto table = named<m::d::CDB_TABLEMSG>(table_id, "ITEMS");
        table.object.item.database_id = database_id;
        table.table.structure_id = structure_id;
        table.table.table_name = "items";
        table.table.access_right = TTABLEDEFINITION::read_and_write;
        kernel.send(table);
    }

    // One client's work; its ids begin with `next`.
    class Client {
    public:
        Client(stand_in::Kernel& kernel, std::int32_t first_id) : kernel_(kernel), next_(first_id) {}

        void make_table() {
            const std::int32_t script = open<CSQL_CONNECTMSG>([](auto& request) { request.DbTableId = database_id; });
            EXPECT_TRUE(ask<CSQL_EXECDIRECT>([&](auto& request) {
                request.Handle = script;
                request.Statement = "CREATE TABLE IF NOT EXISTS items (id INTEGER)";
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
            ask<CDB_CTRLMSG>([](auto& request) {
                request.ctrlData.DbTableId = table_id;
                request.ctrlData.bDbsOperation = true;
            });
            close(script);
        }

        int answered = 0, served = 0;

    private:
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
};

// The last thread may still be ending, and others read files now and then.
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
                Client client(kernel, number * 1000);
                for (int round = 0; round < rounds; ++round) client.work();
                answered += client.answered;
                served += client.served;
                --working;
            });
        }
        for (bool off = false; working > 0; off = !off) {
            define(off ? "NTC=3;MAX=9;off" : "NTC=3;MAX=9");
            settle(kernel);
        }
    }
    EXPECT_GT(served, 0);
    EXPECT_LT(served, answered);
    expect_no_more_answers();

    end_connections();
    EXPECT_TRUE(comes_back_to(threads_before, platform::thread_count));
    EXPECT_TRUE(comes_back_to(descriptors_before, platform::descriptor_count));
    EXPECT_TRUE(Trans_Apply([](const TTRANSDETAIL&) { return true; }).empty());
}
