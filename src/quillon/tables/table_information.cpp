#include "quillon/tables/table_information.h"

#include <memory>
#include <optional>

#include "messages/m-db/answers.h"
#include "quillon/nrstruct_sql/catalogue.h"
#include "quillon/tables/independent_test.h"

namespace utility {

namespace {

using m::db::CDB_ANSGETTABLEDEFMSG;
using mess32::TRESULTCODE;

constexpr TINDEPENDENTKIND information{"infotask", "Independent Info exception: "};

std::unique_ptr<CDB_ANSGETTABLEDEFMSG> describe_table(const m::db::CDB_GETTABLEDEFMSG& request) {
    std::optional<nrstruct_sql::TableCatalogue> catalogue;
    bool was_asked = false;
    const TRESULTCODE result = Independent_Test(information, request.DatabaseId, [&](OwnConnection& own) {
        const krvu::sbutf8::BOUNDED_64 name(request.tableName, krvu::sbutf8::Truncation::Right);
        catalogue = GetColumnDescript(own.con, own.definition->connection.user_name, name, {}, true, own.caller());
        was_asked = true;
        return catalogue ? TRESULTCODE::OK : TRESULTCODE::OTHER_ERROR;
    });

    auto answer = Independent_Answer<CDB_ANSGETTABLEDEFMSG>(request.TransactId, result);
    if (catalogue) {
        for (const auto& column : catalogue->listing) answer->columns.push_back({column.name, enumeration::code(column.kind)});
    } else if (was_asked) {
        answer->answer = "BAD_TABLE";
    }
    return answer;
}

} // namespace

void Handle_Table_Def_Request(const m::db::CDB_GETTABLEDEFMSG& request) {
    Answer_Independently(
        information, request.header.priority, [request] { return describe_table(request); },
        [id = request.TransactId] { return Independent_Answer<CDB_ANSGETTABLEDEFMSG>(id, TRESULTCODE::OTHER_ERROR); });
}

} // namespace utility
