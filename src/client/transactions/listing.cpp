#include "client/transactions/listing.h"

#include "client/transactions/transaction_store.h"
#include "foundation/text/numbers/image.h"
#include "values/lines.h"

namespace client {

std::string CRTIP_CLIENTTRANSACTIONS::Process_Command(std::string_view command) {
    const bool all = command == "list";
    const bool origin = all || command == "list origin";
    const bool accepted = all || command == "list accepted";
    if (origin) put_list(true);
    if (accepted) put_list(false);
    if (origin || accepted) return {};
    if (command != "help") put(" Unknown command.");
    put_usage();
    return {};
}

void CRTIP_CLIENTTRANSACTIONS::put(std::string_view text) const { cono::Put_Line(Get_Name().append(text), cono::Line_Kind::D); }

void CRTIP_CLIENTTRANSACTIONS::put_usage() const {
    put(" Usage:");
    put("   \"list\" - lists all open transactions");
    put("   \"list origin\" - lists all open transactions originating in this process");
    put("   \"list accepted\" - lists all open transactions accepted in this process");
}

void CRTIP_CLIENTTRANSACTIONS::put_list(bool origin) const {
    if (const auto store = transstore::data::pgTransStoreData()) {
        for (const auto& entry : store->Entries(origin)) {
            put("  TransId: " + transstore::Image_Number(entry.Number));
            put("    Origin     : " + std::string(boolean::image(origin)));
            put("    Description: " + entry.Context->Image());
            put("    Traceback  : " + entry.Traceback);
        }
    }
    put(" ------------------------");
}

} // namespace client
