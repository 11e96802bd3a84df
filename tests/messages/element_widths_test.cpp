// Checks by how many bytes one more element makes a frame longer, for the lists of all messages. The tests of default forms
// cannot find a wrong width, because their lists are empty, but it would end the connection with a real peer. The numbers come
// from the descriptions of the formats, not from the code.
#include <gtest/gtest.h>

#include "messages/core/class_registry.h"
#include "messages/m-ar/archives.h"
#include "messages/m-d/events.h"
#include "messages/m-d/modules.h"
#include "messages/m-d/procedures.h"
#include "messages/m-d/structures.h"
#include "messages/m-d/system.h"
#include "messages/m-db/answers.h"
#include "messages/m-db/requests.h"
#include "messages/m-l/lists.h"
#include "messages/m-log/log.h"
#include "messages/m-o/browser.h"
#include "messages/m-o/control.h"
#include "messages/m-o/dictionary.h"
#include "messages/m-o/information.h"
#include "messages/m-o/lists.h"
#include "messages/m-o/tables.h"
#include "messages/m-opi/operator_client.h"
#include "messages/m-p/pictures.h"
#include "messages/m-ping/ping.h"
#include "messages/m-ps/palettes.h"
#include "messages/m-qrl_rpc/remote_calls.h"
#include "messages/m-vct/management_console.h"
#include "messages/m-x/actions.h"
#include "messages/m-x/clients.h"
#include "messages/m-x/events.h"
#include "messages/m/logon.h"
#include "messages/m/notices.h"
#include "tests/support/byte_stream.h"

namespace {

constexpr int B(int capacity) { return 4 + capacity; } // a bounded text
constexpr int text = 8;                                // an empty unbounded text
constexpr int value = 36;                              // a value without a payload
constexpr int value_id = 12;
constexpr int object_info = 319 + value;
constexpr int list_row = object_info + 4 + 3 + 1 + 8;
constexpr int local_variable = B(64) + 4 + 3 + 2 * 4 + B(128) + value + 1 + 3 * 4 + text;

template <class Message>
int growth(void (*add)(Message&)) {
    Message message;
    ByteStream before, after;
    messages::output(before, message);
    add(message);
    messages::output(after, message);
    return static_cast<int>(after.bytes.size() - before.bytes.size());
}

} // namespace

#define ELEMENT(Message, list, width)                                                                                          \
    EXPECT_EQ(growth<m::Message>([](m::Message& message) { message.list.emplace_back(); }), width) << #Message " " #list

TEST(ElementWidths, AreThoseOfTheFormats) {
    ELEMENT(ar::CBROWSEDATA, values, 24);
    ELEMENT(ar::CINSERTVALUES, values, 24);
    ELEMENT(ar::CGETARCHOBJID, ids, value_id);
    ELEMENT(ar::CCALCARCHEXPRRQ, objects, object_info);
    ELEMENT(d::CGETEVENTSCRIPT_FINDTODO, ids, 4);
    ELEMENT(d::CAPPMODULEDATAMSG, modules, B(32) + B(200) + 1 + B(200) + 4 + 1 + 2 * 4 + 4 * 8 + 59);
    ELEMENT(d::CAPPMODULEDATAMSG, entries, B(64) + 4 + B(128));
    ELEMENT(d::CQRLRPCPROCEDURES, procedures, 4 + 2 * B(64) + 4 + 3 + 2 * 4 + 1 + B(64) + text);
    ELEMENT(d::CQRLINTERFACEIMPLEMENTATION, ids, 4);
    ELEMENT(d::CGETQRLRPCPROC, first_ids, 4);
    ELEMENT(d::CGETQRLRPCPROC, second_ids, 4);
    ELEMENT(d::CGETQRLRPCPROC_CACHE, first, 4 + 16);
    ELEMENT(d::CGETQRLRPCPROC_CACHE, second, 4 + 16);
    ELEMENT(d::CSTRUCTMSG, columns, 106);
    ELEMENT(d::CSTRUCTMSG, texts, 212);
    ELEMENT(d::CSTRUCTMSG, flag_blocks, 273);
    ELEMENT(d::CSTRUCTMSG, value_blocks, 116);
    ELEMENT(d::CGETSTRUCTSDEFJAVADATA, structure_ids, 4);
    ELEMENT(d::CRECORDMSG, entries, 14);
    ELEMENT(d::CRECORDMSG, texts, 212);
    ELEMENT(d::CRECORDMSG, flag_blocks, 273);
    ELEMENT(d::CRECORDMSG, value_blocks, 116);
    ELEMENT(d::CRECORDMSG, named_entries, 58);
    ELEMENT(d::CTOPOLOGYMSG, nodes, 1 + 3 * 4 + B(64) + B(128) + 4 + B(64) + 8);
    ELEMENT(d::CTOPOLOGYMSG, links, 2 * 4 + B(64) + B(128) + 4 + B(64) + 8 + 2 * B(64));
    ELEMENT(d::COPIMENUMSG, items, 101);
    ELEMENT(d::CTCJOBSMSG, jobs, 16);
    ELEMENT(d::CTPLERRLIST, errors, 73);
    ELEMENT(db::CDB_ANSTESTMSG, tables, text + B(64) + 1);
    ELEMENT(db::CDB_ANSGETTABLEDEFMSG, columns, B(32) + 1);
    ELEMENT(db::CSQL_PREPARE, colKinds, 1);
    ELEMENT(db::CSQL_SELECTMSG, colKinds, 1);
    ELEMENT(db::CDBCTX_SETPARAMS, params, text);
    ELEMENT(l::CLISTDATA, rows, list_row);
    ELEMENT(l::CICQ_LIST, items, 4 + B(128) + B(64) + B(80) + B(64));
    ELEMENT(log::CLOGDATA, entries, 4 + B(64) + 8 + 1 + 2 * B(128) + 2 * B(80) + B(200) + 1 + 5 * 4);
    ELEMENT(log::CGETLOG, words_10, 4);
    ELEMENT(o::CGETDBP, values, value);
    ELEMENT(o::CDBPCTRL, values, value);
    ELEMENT(o::CGETGROUPSMEMEBERSHIP, groups, 4);
    ELEMENT(o::CINSERTUPDATEDICT, rows, 124 + text);
    ELEMENT(o::CDICTUSEDKEYS, keys, B(32) + 4);
    ELEMENT(o::CGETROWDESCRIPT_ANS, columns, 4 + B(50));
    ELEMENT(o::CCONNECTLISTREQ, names, B(64));
    ELEMENT(o::CCONNECTLIST, active, object_info);
    ELEMENT(o::CCONNECTLIST, passive, object_info);
    ELEMENT(o::CINDIRECTLISTREQ, references, value_id);
    ELEMENT(o::CINDIRECTLIST, items, 2 * value_id + B(64) + B(128) + B(12) + 1 + 3 * 4);
    ELEMENT(o::CREFERENCELIST, first, 4);
    ELEMENT(o::CREFERENCELIST, second, 4);
    ELEMENT(o::CSTATUSTEXTDATA, texts, B(80) + 2 * 4);
    ELEMENT(opi::CDIALOGMSG, items, 186);
    ELEMENT(p::COBJOPENPICTHEADER, words, 4);
    ELEMENT(p::CLISTOFDISPLAYDATA, entries, 38);
    ELEMENT(p::CLISTOFCONTROLDATA, entries, 61);
    ELEMENT(p::CLISTOFPALDATA, entries, 12);
    ELEMENT(p::CLISTOFBMPPALDATA, entries, 12);
    ELEMENT(p::CLISTOFEXTPALDATA, entries, 12);
    ELEMENT(p::CLISTOFSTYLEDATA, entries, 12);
    ELEMENT(p::CLISTOFBMPDATA, entries, 12);
    ELEMENT(p::CLISTOFDYNAMICDATA, entries, 22);
    ELEMENT(p::COBJOPENPICTUREDATABIN, entries, 2 * 4 + text);
    ELEMENT(p::COBJOPENPRISTROJEDATABIN, list1, 4 + text);
    ELEMENT(p::COBJOPENPRISTROJEDATABIN, list2, 4 + text);
    ELEMENT(p::CEVENTDATA, locVars, local_variable);
    ELEMENT(p::CEVENTDATA, words, 4);
    ELEMENT(ping::CPINGUNI, values, value);
    ELEMENT(ps::CBITMAPSYNCHRO, entries, 4 + B(64) + 8 + 8);
    ELEMENT(ps::CPALETTE, entries, 150);
    ELEMENT(ps::CBMPPAL, entries, 142);
    ELEMENT(ps::CEXTPAL, entries, 102);
    ELEMENT(qrl_rpc::CDOREMOTEPROC, parameters, value + 4 + 1);
    ELEMENT(qrl_rpc::CDOREMOTEPROC, chain.links, 9);
    ELEMENT(qrl_rpc::CDOREMOTEPROC, counters.items, 4 + 2 + 2 + 4 + 2 * text + 4);
    ELEMENT(qrl_rpc::CENDREMOTEPROC, parameters, value + 3 + 4 + 1);
    ELEMENT(qrl_rpc::CCHECKRPCPRESENCE_RQ, entries, 1 + 4 + 1);
    ELEMENT(qrl_rpc::CQRLRPCINFO, entries, B(64) + 4 + 1);
    ELEMENT(qrl_rpc::CGETPROFILERDATA_ANS, entries, 4 + B(64) + 2 * text);
    ELEMENT(vct::CSUPPORTEDCOMMANDS, entries, B(32) + 2 * text);
    ELEMENT(vct::CRESPREGISTEREDDEBUGINFO, entries, 2 * text + 2);
    ELEMENT(vct::CDM_RTI_REGISTEREDRTIPS, entries, 2 * 4 + text);
    ELEMENT(x::CDOACTION, values, value + 1 + 4);
    ELEMENT(x::CPICTTREEINFO, entries, 2 * 4 + text + 3 + text);
    ELEMENT(x::CQUERYINDIRECTS, entries, 2 * value_id);
    ELEMENT(x::CDND_DATA, dndData.Texts, text);
    ELEMENT(x::CDND_DATA, dndData.Pairs, 2 * value);
    ELEMENT(x::COPENEVENT, locVars, local_variable);
    ELEMENT(x::COPENEVENT, objects, object_info);
    ELEMENT(x::CSTARTEVENT, items, B(64) + 4 + 1);
    ELEMENT(x::CSTARTEVENT, objects, object_info);
    ELEMENT(x::CSTARTEVENT, locVars, local_variable);
    ELEMENT(x::CSTARTEVENT, params, 3 * 4 + text);
    ELEMENT(x::CGETEVENTDEF, ids, 4);
    ELEMENT(x::CLOCVARNEWDEF, locVars, local_variable);
    ELEMENT(x::CENTRYINFO, entries, 4 + 2);
    ELEMENT(x::CUNSUPPORTEDINTC, entries, 4 + 1 + text);
    ELEMENT(CANSLOGON, entries, B(80) + 1 + 4 * 4);
    ELEMENT(CKV_ARR_MSG, entries, B(200) + B(32));
    ELEMENT(COBJGROUPMEMBERSHIP, words, 4);

    const auto add_row = [](m::l::CLISTDATAPLUS& message) {
        message.rows.emplace_back();
        message.additions.emplace_back();
    };
    EXPECT_EQ(growth<m::l::CLISTDATAPLUS>(add_row), list_row + 15 + 8 + 4 + 1);
}
