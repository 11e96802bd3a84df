#include "messages/records/script_procedures.h"

#include "foundation/text/numbers/image.h"

namespace qrl::identifier::variable {

namespace md5 = security::crypt::md5;

bool TVARIDENT::operator==(const TVARIDENT& other) const {
    if (Kind != other.Kind) return false;
    if (has_value_kind()) return ValueKind == other.ValueKind;
    return !has_structure() || (Number == other.Number && Name == other.Name);
}

std::string_view Kind_Type_Text(global::TUNIVALKIND kind) {
    switch (kind) {
        using enum global::TUNIVALKIND;
    case BO: return "BOOL";
    case INT: return "INT";
    case RE: return "REAL";
    case TMA: return "TIME";
    case TXT: return "TEXT";
    default: return "ERROR";
    }
}

std::string Detail_Text(const TVARIDENT& identifier) {
    if (!identifier.has_structure()) throw errors::RANGE_ERROR("no structure definition");
    std::string name(identifier.Name);
    if (name.empty() && identifier.Number != 0) name = "$" + number::decimal(identifier.Number);
    return " (" + name + ")";
}

std::string Type_Text(const TVARIDENT& identifier) {
    switch (identifier.Kind) {
        using enum TVARCLASS;
    case VC_NT:
    case VC_NTC: return std::string(Kind_Type_Text(identifier.ValueKind));
    case VC_AN: return "ALIAS";
    case VC_AT: return "ALIAS" + Detail_Text(identifier);
    case VC_RN: return "RECORD NOALIAS" + Detail_Text(identifier);
    default: return "RECORD" + Detail_Text(identifier);
    }
}

void Digest_Update(md5::TMD5_CONTEXT& context, const TVARIDENT& identifier) {
    md5::Update(context, enumeration::image(identifier.Kind));
    if (identifier.has_value_kind()) md5::Update(context, enumeration::image(identifier.ValueKind));
    if (identifier.has_structure()) {
        md5::Update(context, number::image(identifier.Number));
        md5::Update(context, identifier.Name);
    }
}

} // namespace qrl::identifier::variable

namespace qrl::identifier::proc {

namespace md5 = security::crypt::md5;

std::string Id_Text(const TPROCID& id) {
    std::string text;
    if (!id.object_name.empty())
        text = std::string(id.object_name) + "^";
    else if (id.object_id != 0)
        text = "$" + number::image(id.object_id) + "^";
    return text += id.name;
}

std::string TC_Text(std::string_view tc_name, TTCCODE tc_code) {
    if (tc_code == TTCCODE::TC_NONE) return {};
    const std::string_view code = tc_code == TTCCODE::TC_ERROR ? "ERROR" : enumeration::image(tc_code);
    return " [" + std::string(tc_name) + ", " + std::string(code) + "]";
}

std::string Keyword_Text(TPROCKIND kind, bool x, TTCCODE tc_code, std::string_view tc_name) {
    const std::string x_mark = x ? "X" : "";
    switch (kind) {
        using enum TPROCKIND;
    case P_INTERNAL: return "PROCEDURE";
    case P_ENTRY: return "ENTRY" + x_mark;
    case P_RPC: return "RPC" + x_mark + " PROCEDURE " + TC_Text(tc_name, tc_code);
    case P_IMPLEMENTATION: return "IMPLEMENTATION RPC" + x_mark + " PROCEDURE" + TC_Text(tc_name, tc_code);
    case P_PUBLIC: return "PUBLIC PROCEDURE";
    }
    throw errors::RANGE_ERROR("procedure kind");
}

std::string Declaration_Text(const TPROC& procedure, bool identifier_first) {
    const std::string id = Id_Text(procedure.id);
    const std::string keyword = Keyword_Text(procedure.kind, procedure.X, procedure.tc_code, procedure.tc_name);
    std::string text = identifier_first ? id + " - " + keyword + " (" : keyword + " " + id + "(";
    std::string_view separator;
    for (const TPARAM& parameter : procedure.parameters) {
        text += separator;
        if (parameter.mode == TPARAMMODE::PARAM_IN) text += "IN ";
        text += variable::Type_Text(parameter.type) + " ";
        text += parameter.name;
        separator = ", ";
    }
    return text + ")";
}

md5::TDIGEST Digest(std::uint32_t set_id, std::string_view set_name, std::span<const TPROC> procedures,
                    std::span<const std::string> texts) {
    md5::TMD5_CONTEXT context = md5::Init();
    const auto add = [&](const auto&... parts) { (md5::Update(context, parts), ...); };
    add(number::image(set_id), set_name);
    for (const TPROC& procedure : procedures) {
        add(procedure.id.name, procedure.id.object_name, number::image(procedure.id.object_id),
            enumeration::image(procedure.kind), boolean::image(procedure.X), boolean::image(procedure.flag),
            number::image(procedure.numbers[0]), number::image(procedure.numbers[1]), enumeration::image(procedure.tc_code),
            procedure.tc_name);
        for (const TPARAM& parameter : procedure.parameters) {
            add(parameter.name, enumeration::image(parameter.mode));
            variable::Digest_Update(context, parameter.type);
            add(boolean::image(parameter.flags[0]), boolean::image(parameter.flags[1]));
        }
    }
    for (const std::string& text : texts) add(text);
    return md5::Final(context);
}

} // namespace qrl::identifier::proc
