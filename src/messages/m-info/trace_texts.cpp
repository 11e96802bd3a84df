// The texts that the lines of info.h contain for each class of message.
#include <optional>
#include <typeinfo>

#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "messages/m-ar/archives.h"
#include "messages/m-auth/auth.h"
#include "messages/m-bcast/broadcasts.h"
#include "messages/m-info/info.h"
#include "messages/m-l/lists.h"
#include "messages/m-o/dictionary.h"
#include "messages/m-o/information.h"
#include "messages/m-o/lists.h"
#include "messages/m-opi/operator_client.h"
#include "messages/m-p/pictures.h"
#include "messages/m-ps/palettes.h"
#include "messages/m-x/clients.h"
#include "messages/m-x/debug.h"
#include "messages/m-x/events.h"
#include "messages/m/connection.h"
#include "messages/m/logon.h"
#include "messages/m/notices.h"
#include "messages/m_j/java_scripts.h"
#include "process/texts/text_fields.h"
#include "values/global/value_texts.h"
#include "values/nrcalendar/pictures.h"

namespace m::info {

namespace {

using enumeration::image_or_number;
using global::Id_Image;
using number::image;
using strutils::Object_Ref_Image;

// --- pieces of texts

template <class... Parts>
std::string join(const Parts&... parts) {
    std::string text;
    (text.append(parts), ...);
    return text;
}

// Returns an empty text for no object.
std::string id(std::uint32_t object) { return Object_Ref_Image({object, 0, 0}); }

std::string local_time(double time) { return nrcalendar::Image(time, nrcalendar::Mask_Sec, nrcalendar::Local_Offset()); }

bool is_import(const CMESSAGE& message) { return message.header.headerByte7 == 3; }

// --- marks: one or a few characters for messages that are very frequent

struct Subject {
    std::string name; // of the message's class
    TMSGDIRECTION direction;

    bool incoming() const { return direction == TMSGDIRECTION::INMESSKNL || direction == TMSGDIRECTION::INMESSDISP; }

    // Returns the mark for the message's direction, or the name if there is none.
    std::string mark(std::string_view in, std::string_view out = {}) const {
        if (incoming()) return std::string(in);
        return direction == TMSGDIRECTION::OUTMESSKNL && !out.empty() ? std::string(out) : name;
    }
};

std::string local(std::string_view mark) { return join(mark, Mark_Local ? Local_Mark : ""); }

std::string value_mark(const Subject& subject) {
    if (subject.direction == TMSGDIRECTION::INMESSLOC) return local("-");
    if (subject.direction == TMSGDIRECTION::OUTMESSLOC) return local(".");
    return subject.mark("-", ".");
}

std::string local_watchdog_mark(const Subject& subject) {
    switch (subject.direction) {
        using enum TMSGDIRECTION;
    case INMESSLOC:
    case INMESSDISP: return local("/wi");
    case OUTMESSLOC: return local("/wo");
    default: return subject.name;
    }
}

// --- longer texts

std::string ping_text(const CINTERNALPING& ping) {
    return enumeration::is_listed(ping.nr) ? join(" ", enumeration::image(ping.nr)) : image(enumeration::code(ping.nr));
}

std::string logon_text(const CANSLOGON& answer, const Subject& subject) {
    if (subject.direction == TMSGDIRECTION::INMESSKNL) Logon_Seen_Kernel = true;
    if (subject.direction == TMSGDIRECTION::INMESSDISP) Logon_Seen_Dispatch = true;
    return join(subject.name, answer.flags[CANSLOGON::console_flag] ? " - Console" : " - User",
                " (errorCode: ", image_or_number(answer.result), " )");
}

std::string dictionary_text(const o::CINSERTUPDATEDICT& message, const Subject& subject) {
    if (!subject.incoming()) return subject.name;
    const bool from_kernel = subject.direction == TMSGDIRECTION::INMESSKNL;
    const bool logon_seen = from_kernel ? Logon_Seen_Kernel : Logon_Seen_Dispatch;
    const bool first = (from_kernel ? First_Dict_Kernel : First_Dict_Dispatch).exchange(false);
    if (!logon_seen && !first && message.rows.size() > 99) return ",";
    return join(subject.name, " - num.:", image(message.rows.wire_count()));
}

std::string action_text(const x::CDOACTION& message, const Subject& subject) {
    const std::string start = join(subject.name, " (", id(message.ObjID), " - ", image_or_number(message.action));
    const std::string end = image_or_number(message.kind) + ")";
    if (message.action == x::TACTIONCODE::A_SETCONNECTEDOBJ) {
        const auto object = checked::to<std::uint32_t>(message.values.at(1).value.integer());
        return join(start, "(", id(object), " ) - ", end);
    }
    if (!x::debug::Trace_All_Actions && !x::debug::Action_Traced(message.action)) return {};

    std::string reference = "NONE", parameter;
    if (!message.values.empty()) {
        const global::TUNIVAL& first = message.values.front().value;
        if (first.kind() == global::TUNIVALKIND::INT && first.status.has(global::TSTATUSBIT::VALID))
            reference = image(first.integer());
    }
    if (message.values.size() > 1) {
        parameter = join(" Par(1/", number::decimal(message.values.size()),
                         ")=", global::textutils::Value_Image(message.values[1].value), " - ");
    }
    return join(start, " - RefId=", reference, " - ", parameter, end);
}

// Returns the text for an object's place: a line of a graph, or an index.
std::string place_text(const mess32::TOPENPARAMS& place) {
    return place.integer_17 == -1 ? join("[", image(place.integer_16), "]") : join("[L", image(place.integer_17), "]");
}

// --- the texts by class

// Returns the text for a message to which the row applies, and nothing for all other messages.
using Row = std::optional<std::string> (*)(const CMESSAGE& message, const Subject& subject);

// A row for a class and all classes that are derived from it.
template <class T, class Text>
constexpr Row family(Text) {
    static_assert(std::is_empty_v<Text>, "a lambda, which is made again for each message");
    return [](const CMESSAGE& message, const Subject& subject) -> std::optional<std::string> {
        const T* const member = dynamic_cast<const T*>(&message);
        if (!member) return std::nullopt;
        return Text()(*member, subject);
    };
}

// A row for exactly these classes.
template <class... T, class Text>
constexpr Row only(Text) {
    static_assert(std::is_empty_v<Text>);
    return [](const CMESSAGE& message, const Subject& subject) -> std::optional<std::string> {
        std::optional<std::string> text;
        ((typeid(message) == typeid(T) && (text = Text()(static_cast<const T&>(message), subject), true)) || ...);
        return text;
    };
}

// The first row that returns a text is used, so derived classes come before their parents.
constexpr Row rows[] = {
    family<p::COBJOPENPICTHEADER>([](const auto& m, const Subject& s) {
        const sqlrec32::TOBJITEMDATA& item = m.object.item;
        if (is_import(m)) return join(s.name, " - Import - ObjName: ", item.object_name, "(", id(item.object_id), ")");
        return join(s.name, "  ObjName: ", item.object_name, "(", id(item.object_id), " orgID:", id(m.orgID), ")");
    }),
    family<COBJDESCRIPT>([](const auto& m, const Subject& s) {
        return join(s.name, "  ObjName: ", m.object.item.object_name, "(", id(m.object.item.object_id), ")");
    }),
    family<l::CLISTCONTROLMSG>([](const auto& m, const Subject& s) {
        return join(s.name, " - ListCommand: ", image_or_number(m.ListCommand), " - ListId: ", id(m.ListId));
    }),
    only<l::CGETLISTMSG>([](const auto& m, const Subject& s) {
        return join(s.name, " - ObjType: ", image_or_number(m.ObjType), " - ListType: ", image_or_number(m.ListType),
                    " - AccessType: ", image_or_number(m.AccessType));
    }),
    family<CANSLOGON>([](const auto& m, const Subject& s) { return logon_text(m, s); }),
    family<ps::CPICBITMAPDATA>([](const auto& m, const Subject& s) { return join(s.name, "  ObjName: ", m.ObjName); }),

    family<o::DBNV>([](const auto& m, const Subject& s) {
        return join(s.name, " ", Object_Ref_Image({m.id, m.first_index, m.second_index}), " (", id(m.idClient), ") TotalRows",
                    image(m.TotalRows));
    }),
    family<o::NV>([](const auto&, const Subject& s) { return Compact_Values ? std::optional(value_mark(s)) : std::nullopt; }),
    family<o::RINV>([](const auto& m, const Subject& s) {
        return join(s.name, " ", Object_Ref_Image({m.id, m.first_index, m.second_index}), " (", id(m.idClient), ")");
    }),
    family<o::RISNV>([](const auto& m, const Subject& s) {
        return join(s.name, " ", Object_Ref_Image({m.id, m.Row, m.Col}), " (", id(m.idClient), ")");
    }),
    family<o::NV>([](const auto& m, const Subject& s) { return join(s.name, " ", id(m.id), " (", id(m.idClient), ")"); }),

    family<CMESSAGE>([](const auto& m, const Subject& s) -> std::optional<std::string> {
        if (!Compact_Watchdogs) return std::nullopt;
        if (dynamic_cast<const WD*>(&m)) return s.mark("/wi", "/wo");
        if (s.name.find(".CWDNR") != s.name.npos) return local_watchdog_mark(s);
        return std::nullopt;
    }),
    family<bcast::CBCMESSAGE>([](const auto&, const Subject& s) { return s.mark("/bi", "/bo"); }),
    family<COBJGROUPMEMBERSHIP>([](const auto&, const Subject& s) { return s.mark("/gri"); }),
    family<l::CALARMLIST>([](const auto&, const Subject& s) { return s.mark("/ai"); }),

    family<l::CLISTHEADER>([](const auto& m, const Subject& s) {
        return s.incoming() ? join(s.name, " - ListId: ", id(m.ListId), " - numItems: ", image(m.numItems)) : s.name;
    }),
    family<l::CLISTDATA>([](const auto& m, const Subject& s) {
        return s.incoming() ? join(s.name, " - ListId: ", id(m.ListId), " - num.: ", image(m.rows.wire_count())) : s.name;
    }),
    family<ar::CBROWSERQ>([](const auto& m, const Subject& s) {
        return join(s.name, " - DiagramId: ", id(m.DiagramId), " - rqDataId: ", Object_Ref_Image(m.rqDataId),
                    " transID:", image(m.transID), " (", local_time(m.begin), " - ", local_time(m.end), ")");
    }),
    family<ar::CBROWSEDATA>([](const auto& m, const Subject& s) {
        return join(s.name, " - DiagramId: ", id(m.DiagramId), " - rqDataId: ", Object_Ref_Image(m.rqDataId),
                    " lineNr:", image(m.lineNr), " counter:", image(m.counter), " transID:", image(m.transID),
                    " infoType: ", image_or_number(m.infoType));
    }),
    family<ar::CABORTTRANSACTION>(
        [](const auto& m, const Subject& s) { return join(s.name, " - transID:", image(m.transID)); }),
    family<CINTERNALPING>([](const auto& m, const Subject& s) { return join("--- ", s.name, " - nr:", ping_text(m)); }),
    family<ps::CBITMAPSYNCHRO>(
        [](const auto& m, const Subject& s) { return m.dir.empty() ? s.name : join(s.name, " - dir: ", m.dir); }),
    family<o::COBJECTCLOSE>([](const auto& m, const Subject& s) {
        return join(s.name, " - ObjID: ", id(m.ObjID), " for access: ", enumeration::image(m.access));
    }),
    family<x::CDOACTION>([](const auto& m, const Subject& s) { return action_text(m, s); }),

    only<o::COBJECTINFO>([](const auto& m, const Subject& s) {
        const mess32::TOBJBASEINFO& object = m.object;
        if (object.object_id == 0) return join(s.name, " - Object Not Found or Timeout! - Id: ", Id_Image(0));
        return join(s.name, " - ObjName: ", object.object_name, " - Id: ", Id_Image(object.object_id));
    }),
    only<CKV_ARR_MSG, m_j::CJAVASTRUCTDEFBYTECODENAMED, m_j::CJAVASTRUCTDEFBYTECODECACHE>(
        [](const auto&, const Subject&) { return std::string(); }),
    only<o::CCONNECTLIST>([](const auto& m, const Subject& s) {
        return join(s.name, " - ActNr: ", image(m.active.wire_count()), " - PasNr: ", image(m.passive.wire_count()));
    }),
    only<o::CSINGLEDICTCOMMAND>([](const auto& m, const Subject& s) {
        return join(s.name, " - cmd: ", enumeration::image(m.cmd), " key: ", m.entry.key, " lngIdx: ", image(m.entry.lngIdx),
                    " text: ", m.text);
    }),
    only<o::COBJOPENSPEC>([](const auto& m, const Subject& s) {
        const std::string object = Id_Image(m.spec.object_id);
        if (is_import(m)) return join(s.name, " - Import - Id: ", object);
        return join(s.name, " - Id: ", object, place_text(m.spec.place));
    }),
    only<o::COBJOPENSTD>([](const auto& m, const Subject& s) { return join(s.name, " - Id: ", Id_Image(m.Id)); }),
    only<o::COBJOPENRESP>([](const auto& m, const Subject& s) {
        return join(s.name, " - Id: ", Id_Image(m.object.object_id), "-", m.object.object_name);
    }),
    only<opi::CSETFOCUS>([](const auto& m, const Subject& s) {
        const mess32::TOPENPARAMS& place = m.object.place;
        return join(s.name, " - Id: ", Id_Image(m.object.object_id), "-", Id_Image(place.word_15), place_text(place));
    }),
    only<log::CLOGDATA>([](const auto& m, const Subject& s) {
        return join(s.name, " - Ident: ", image(m.header.headerInt2), " - num.:", image(m.entries.wire_count()), " - ",
                    image_or_number(m.state));
    }),
    only<o::CLANGUAGEDEFCOMMAND>([](const auto& m, const Subject& s) {
        return join(s.name, " - cmd: ", image_or_number(m.cmd), " - lng:", image(m.lng), " - ", m.name, " ico: ", m.ico);
    }),
    only<o::CINSERTUPDATEDICT>([](const auto& m, const Subject& s) { return dictionary_text(m, s); }),
    only<o::CDICTUSEDKEYS>([](const auto& m, const Subject& s) { return join(s.name, " - Num:", image(m.keys.wire_count())); }),
    only<p::CLISTOFDISPLAYDATA, p::CLISTOFCONTROLDATA, p::CLISTOFPALDATA, p::CLISTOFBMPPALDATA, p::CLISTOFEXTPALDATA,
         p::CLISTOFSTYLEDATA, p::CLISTOFDYNAMICDATA, p::CLISTOFBMPDATA>(
        [](const auto& m, const Subject& s) { return join(s.name, "(", image(m.entries.wire_count()), " )"); }),
    only<x::CCLOSEEVENT>([](const auto& m, const Subject& s) { return join(s.name, " - ObjID: ", id(m.ObjID)); }),
    only<auth::CAUTHMSG>(
        [](const auto& m, const Subject& s) { return join(s.name, " - AuthMethod: ", image_or_number(m.AuthMethod)); }),
    only<o::CERRCODERESP>([](const auto& m, const Subject& s) { return join(s.name, " - Error: ", image_or_number(m.Error)); }),
    only<x::COPI_SETNEWOBJTOLINE>([](const auto& m, const Subject& s) {
        return join(s.name, " - graphRefId:", image(m.graphRefId), " lineNr:", image(m.lineNr),
                    " objId: ", Object_Ref_Image(m.objId), " bSilent: ", boolean::image(m.bSilent));
    }),
};

} // namespace

std::string MsgInfo(const CMESSAGE& message, TMSGDIRECTION direction) {
    try {
        const Subject subject{std::string(messages::External_Name(message)), direction};
        if (Names_Only) return subject.name;
        for (const Row row : rows)
            if (std::optional<std::string> text = row(message, subject)) return *std::move(text);
        return subject.name;
    } catch (const std::exception&) {
        return "MsgInfo exception";
    }
}

} // namespace m::info
