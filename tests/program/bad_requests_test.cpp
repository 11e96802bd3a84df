// Requests that cannot be executed: each must get exactly one answer, and the next request must work.
#include <memory>
#include <string>
#include <vector>

#include "messages/m-o/browser.h"
#include "messages/m-o/values.h"
#include "tests/program/database_run.h"

namespace {

struct BadRequests : DatabaseRun {
    BadRequests() : DatabaseRun(Engine::sqlite) {
        run("database SHUT " + database.data_source() + " OFF");
        run("structure ITEM id:INT");
        run("table ITEMS PLANT ITEM items");
        run("table READABLE PLANT ITEM items 1 1");
        run("table HIDDEN PLANT ITEM items 1 0");
        run("connect c PLANT");
        run("execute c CREATE TABLE items (id INTEGER PRIMARY KEY)");
    }
    void expect_service() {
        expect({{"select PLANT INT SELECT 7", "OK\n7"}, {"read ITEMS", "OK"}, {"execute c DELETE FROM items", "OK, 0 rows"}});
    }
    void expect_refusals(std::initializer_list<Exchange> exchanges) {
        for (const Exchange& exchange : exchanges) {
            expect({exchange});
            expect_service();
        }
    }
    template <class Request>
    void expect_refusal(Request request, const std::string& answer) {
        EXPECT_EQ(stand_in::outcome_of(*ask(kernel, request).message), answer) << request.Image();
        expect_service();
    }
};

} // namespace

TEST_F(BadRequests, UnknownHandles) {
    expect({{"connect nobody SHUT", "TR_ERROR QLN_OFF"}}); // a handle that no request has opened
    expect_refusals({
        {"prepare nobody INT SELECT 1", "TR_ERROR OBJECT_NOT_FOUND"},
        {"bind nobody (1)", "TR_ERROR OBJECT_NOT_FOUND"},
        {"fetch nobody 1", "TR_ERROR OK"},
        {"execute nobody DELETE FROM items", "TR_ERROR OK"},
        {"call nobody (1) CALL twice(inout ?)", "TR_ERROR OK"},
        {"free nobody", ""},
        {"commit nobody", "TR_ERROR OBJECT_NOT_FOUND"},
        {"close nobody", ""},
    });
    m::db::CDB_CTRLMSG control;
    control.ctrlData.DbTableId = static_cast<std::uint32_t>(words.number("ITEMS"));
    control.ctrlData.Handle = words.number("nobody");
    expect_refusal(control, "TR_ERROR OK");
    m::db::CPG_CTRLMSG page;
    page.Handle = words.number("nobody");
    expect_refusal(page, "TR_ERROR QLN_SEQUENCE_ERROR");
}

TEST_F(BadRequests, ImpossibleOrders) {
    run("begin t PLANT");
    m::db::CDBTRANSACTIONCONTROL end;
    end.dbTransId = words.number("t");
    end.control = static_cast<m::db::TDBTRANSCONTROL>(7);
    expect_refusal(end, "TR_ERROR OTHER_ERROR");

    m::db::CDB_CTRLMSG control;
    control.ctrlData.DbTableId = static_cast<std::uint32_t>(words.number("ITEMS"));
    control.ctrlData.bDbsOperation = true;
    control.ctrlData.operation = static_cast<m::db::TDBOPERATION>(9);
    expect_refusal(control, "TR_ERROR OTHER_ERROR");

    expect_refusals({
        {"fetch c 1", "TR_ERROR QLN_SEQUENCE_ERROR"},
        {"select DSN=" + std::string(296, 'x') + " INT SELECT 1", "TR_ERROR OTHER_ERROR"},
        {"connect own DSN=" + database.data_source() + ";CLOSE=3000000", "OK"},
        {"execute own DELETE FROM items", "OK, 0 rows"},
    });
}

TEST_F(BadRequests, WritesToWhatMayOnlyBeRead) {
    expect({{"insert ITEMS (1)", "OK"}, {"connect r READABLE", "OK"}, {"open h READABLE", "OK"}});
    for (const Exchange& exchange : std::initializer_list<Exchange>{
             {"execute r DELETE FROM items", "TR_ERROR EDIT_DISABLE"},
             {"call r (1) DELETE FROM items", "TR_ERROR EDIT_DISABLE"},
             {"prepare r INT DELETE FROM items", "TR_ERROR EDIT_DISABLE"},
             {"select READABLE INT DELETE FROM items", "TR_ERROR EDIT_DISABLE"},
             {"delete READABLE (1)", "TR_ERROR EDIT_DISABLE"},
             {"delete h (1)", "TR_ERROR EDIT_DISABLE"},
             {"connect x HIDDEN", "TR_ERROR INVALID_ACCESS"},
             {"open x HIDDEN", "TR_ERROR INVALID_ACCESS"},
             {"read HIDDEN", "TR_ERROR INVALID_ACCESS"},
         }) {
        expect({exchange, {"select READABLE INT SELECT id FROM items", "OK\n1"}});
    }
}
