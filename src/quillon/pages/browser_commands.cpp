// The commands of an open browser: go to another page, refresh the browser, refresh the table's other browsers, and close the
// browser.
#include <array>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/text/numbers/image.h"
#include "quillon/pages/browser.h"
#include "quillon/pages/executors.h"
#include "quillon/reports/refresh.h"
#include "quillon/state/db_log.h"
#include "quillon/worker/close.h"

namespace utility {

using namespace nrstruct_sql;
using mess32::TLISTCOMMAND;
using mess32::TRESULTCODE;

namespace {

struct Command {
    std::string_view name;
    Direction direction;
    int position; // the first of two position codes, before and after its work
};

// In the order of the codes of TLISTCOMMAND.
constexpr std::array<Command, 8> commands{{{"PagePrev", Direction::prior, 11},
                                           {"PageNext", Direction::next, 13},
                                           {"PageClose", {}, 15},
                                           {"PageFirst", Direction::first, 17},
                                           {"PageLast", Direction::last, 19},
                                           {"PageGo", Direction::page, 21},
                                           {"PageRefresh", Direction::page, 33},
                                           {"PageRefreshAll", {}, 35}}};

// The position codes for a command that executes the SELECT again. Each number is the first of two, before and after a step.
struct Steps {
    int executing, reading, replacing;
};
constexpr Steps for_lost_result{5, 9, 7}, for_earlier_page{27, 21, 29};
constexpr Steps for_refresh{27, 33, 29}, for_index_organized{27, 31, 29}, for_new_page_size{27, 38, 29};

class PageControl {
public:
    PageControl(Worker& worker, const m::o::CDBPCTRL& request)
        : worker_(worker), con_(worker.con), request_(request), command_(commands[enumeration::code(request.Control)]),
          handle_(Paged_Handle(worker, THANDLEKIND::BROWSER)) {}

    void run() {
        Db_Trace(con_, [&] { return std::string(command_.name) + " BEG"; });
        if (request_.Control == TLISTCOMMAND::CLOSELST) {
            close();
        } else if (!handle_) {
            worker_.refuse({.result = TRESULTCODE::COMMAND_NOT_ACCEPT});
        } else if (request_.Control == TLISTCOMMAND::REFRESHLST && handle_->Det->Doomed) {
            Db_Trace(con_, "Skipping due to Doomed flag");
            worker_.needs_no_answer();
        } else {
            Exec_Page_Command();
        }
        Db_Trace(con_, [&] { return std::string(command_.name) + " END"; });
    }

private:
    void at(int number) const { worker_.at(U_DATABASEDATACTRL(number)); }
    TBROWSERSTATE& browser() const { return *handle_->browser; }

    void set_context() const {
        const auto kind = enumeration::code(TCONTEXTKIND::PG_PREV_LST) + enumeration::code(request_.Control);
        worker_.set_context(static_cast<TCONTEXTKIND>(kind), *handle_->Det);
    }

    void close() {
        if (handle_ && !Is_Not_Open(con_)) set_context();
        at(command_.position);
        Close_Transaction(worker_, request_.ConnectId, true);
        at(command_.position + 1);
    }

    void Exec_Page_Command() {
        const bool goes_forward = request_.Control == TLISTCOMMAND::NEXTLST || request_.Control == TLISTCOMMAND::REFRESHLST;
        if (request_.PageNr < 0 || (browser().cursor.lock && !goes_forward)) return refuse(TRESULTCODE::COMMAND_NOT_ACCEPT);
        at(3);
        const Readiness readiness = worker_.make_ready();
        at(4);
        if (readiness != Readiness::ready) return refuse(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
        at(1);
        set_context();
        if (request_.Control == TLISTCOMMAND::REFRESHALLLST) return refresh_all();
        if (request_.Control == TLISTCOMMAND::REFRESHLST) return Reprepare_Page_Select();
        move({command_.direction, command_.direction == Direction::page ? request_.PageNr : 1});
    }

    // --- moving

    // Goes to another page. The connection also executes other requests. With some drivers, their commit or rollback closes
    // this result, and the browser is not told. So if the fetch fails, the SELECT is executed again.
    void move(PageWish wish) {
        const bool must_restart = browser().select && wish.number >= 1 && Page_Info(*browser().select, wish).restart;
        if (browser().condition == empty_condition || (browser().has_result() && !must_restart)) {
            const TPAGESTATE page = browser().page;
            at(command_.position);
            const PageRead read = ReadPage(browser(), *handle_->columns, wish, PageReader::browser, con_, worker_.caller());
            at(command_.position + 1);
            if (read == PageRead::done || read == PageRead::bad_value) return answer(read);
            browser().page = page;
            if (Is_Not_Open(con_)) return refuse(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
        }
        const Steps& steps = must_restart ? for_earlier_page : for_lost_result;
        show(execute({.query = browser(), .columns = handle_->columns, .previous = handle_, .wish = wish, .goes_on = true},
                     steps),
             steps, must_restart ? TRESULTCODE::COMMAND_NOT_ACCEPT : TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    }

    TPAGERESULT execute(TPAGESELECT select, const Steps& steps) const {
        select.executed = U_DATABASEDATACTRL(steps.executing + 1);
        select.reading = U_DATABASEDATACTRL(steps.reading);
        at(steps.executing);
        TPAGERESULT result = Execute_Page_Select(worker_, select);
        if (result.state) at(steps.reading + 1);
        return result;
    }

    // --- refreshing

    void Reprepare_Page_Select() {
        if (!Find_Table(request_.TableId)) return answer(PageRead::done);
        if (!Make_Way_For_Refresh(worker_, browser(), U_DATABASEDATACTRL(23))) return refuse(TRESULTCODE::COMMAND_NOT_ACCEPT);
        at(26);
        TTABLEDETAIL& table = *handle_->Det->table;
        const auto columns = Columns_For_Refresh(worker_, table);
        if (!columns) return show({}, for_refresh, TRESULTCODE::COMMAND_NOT_ACCEPT);

        TPAGEQUERY query = browser();
        query.page_size = Page_Size(con_, request_.PageSize);
        query.condition = request_.Condition;
        query.order_by = request_.OrderBy;
        if (request_.flag) query.values.assign(request_.values.begin(), request_.values.end());
        query.suit(Table_Storage(worker_, table, *columns));
        const bool has_new_size = query.page_size != browser().page_size;
        if (has_new_size) {
            Db_Trace(con_, "Change of page size detected:" + number::image(browser().page_size) + " ->" +
                               number::image(query.page_size));
        }
        const PageWish wish = query.cursor.lock ? PageWish{Direction::next} : PageWish{Direction::page, request_.PageNr};
        const Steps& steps = query.cursor.lock ? for_index_organized : has_new_size ? for_new_page_size : for_refresh;
        show(execute({.query = query, .columns = columns, .has_new_values = request_.flag, .previous = handle_, .wish = wish},
                     steps),
             steps, TRESULTCODE::COMMAND_NOT_ACCEPT);
    }

    void refresh_all() {
        at(command_.position);
        handle_->Det->refresh_pending = false;
        const std::int32_t refreshes =
            Refresh_Table({.table_id = handle_->Det->table->id, .Comment = "Triggered by browser edit"});
        at(command_.position + 1);
        if (refreshes > 0) Db_Trace(con_, "Browser edit triggered " + number::image(refreshes) + " refresh(s)");
        worker_.needs_no_answer();
    }

    // --- answers

    // Shows a new result. If there is none, the browser keeps its old result and its position.
    void show(TPAGERESULT result, const Steps& steps, TRESULTCODE otherwise) {
        if (Is_Not_Open(con_)) return refuse(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
        if (!result.state) return refuse(otherwise);
        const PageRead read = result.read;
        at(steps.replacing);
        Replace_Result(con_, *handle_, std::move(result));
        at(steps.replacing + 1);
        answer(read);
    }

    void send_error(TRESULTCODE result) const {
        CErrCodeResp(request_.User, request_.header, Table_Refusal(result, *handle_->Det->table));
    }

    void answer(PageRead read) {
        if (read == PageRead::bad_value) send_error(TRESULTCODE::PAGE_ERROR);
        browser().shown = ShownPages(worker_.request().arrival);
        worker_.answer({Page_Message(*handle_, request_.header), request_.header.priority, request_.User});
    }

    void refuse(TRESULTCODE result) {
        worker_.needs_no_answer();
        send_error(result);
        Send_Page_Answer(*handle_, request_.header, request_.User);
    }

    Worker& worker_;
    TCONDETAIL& con_;
    const m::o::CDBPCTRL& request_;
    const Command& command_;
    TOPENHANDLE* const handle_; // null: no open browser has the id
};

} // namespace

void Exec_Page_Control(Worker& worker, const m::o::CDBPCTRL& request, TMSGQUEUEEL&) {
    if (enumeration::code(request.Control) >= commands.size())
        return worker.refuse({.result = TRESULTCODE::COMMAND_NOT_ACCEPT});
    PageControl(worker, request).run();
}

} // namespace utility
