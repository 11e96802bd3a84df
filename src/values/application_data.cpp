#include "values/application_data.h"

#include <libxml/parser.h>

#include <algorithm>
#include <memory>
#include <new>
#include <utility>

#include "base/checked.h"
#include "base/errors.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/numbers/number_texts.h"
#include "values/lines.h"

namespace appdata {

namespace {

TAPPDATA& settings() {
    static TAPPDATA record;
    return record;
}

const xmlChar* to_xml(const char* text) { return reinterpret_cast<const xmlChar*>(text); }

struct Release {
    void operator()(xmlParserCtxt* parser) const { xmlFreeParserCtxt(parser); }
    void operator()(xmlDoc* document) const { xmlFreeDoc(document); }
    void operator()(xmlChar* text) const { xmlFree(text); }
};
using Document = std::unique_ptr<xmlDoc, Release>;

// Entities are not expanded, and the parser opens no files and no network connections.
Document parse(const std::string& text) {
    const std::unique_ptr<xmlParserCtxt, Release> parser(xmlNewParserCtxt());
    if (!parser) throw std::bad_alloc();
    constexpr int options = XML_PARSE_NONET | XML_PARSE_IGNORE_ENC | XML_PARSE_NOERROR | XML_PARSE_NOWARNING;
    Document document(xmlCtxtReadMemory(parser.get(), text.data(), checked::to<int>(text.size()), nullptr, "UTF-8", options));
    if (!document) {
        const xmlError& error = parser->lastError;
        const std::string reason = error.message ? error.message : "no document";
        throw errors::RANGE_ERROR("line " + std::to_string(error.line) + ": " + reason);
    }
    return document;
}

// The first element with this name inside a node, in document order.
const xmlNode* first_element(const xmlNode* parent, const char* name) {
    if (!parent) return nullptr;
    for (const xmlNode* node = parent->children; node; node = node->next) {
        if (node->type != XML_ELEMENT_NODE) continue;
        const bool has_prefix = node->ns && node->ns->prefix;
        if (!has_prefix && xmlStrEqual(node->name, to_xml(name))) return node;
        if (const xmlNode* found = first_element(node, name)) return found;
    }
    return nullptr;
}

// --- attributes; a missing attribute gives an empty text

// Expanded entities could turn a few declarations into a text of any size. The parser has already replaced the entities that
// XML itself defines, and numeric character references.
bool refers_to_entity(const xmlNode* element, const char* name) {
    const xmlAttr* const attribute = xmlHasNsProp(element, to_xml(name), nullptr);
    if (!attribute || attribute->type != XML_ATTRIBUTE_NODE)
        return false; // missing, or a declared default, which is never expanded
    for (const xmlNode* piece = attribute->children; piece; piece = piece->next) {
        if (piece->type == XML_ENTITY_REF_NODE) return true;
    }
    return false;
}

std::string text(const xmlNode* element, const char* name) {
    if (refers_to_entity(element, name)) throw errors::RANGE_ERROR("attribute " + std::string(name) + " refers to an entity");
    const std::unique_ptr<xmlChar, Release> value(xmlGetNoNsProp(element, to_xml(name)));
    return value ? reinterpret_cast<const char*>(value.get()) : "";
}

[[noreturn]] void refuse(const char* name, const std::string& value, const char* expected) {
    throw errors::RANGE_ERROR("attribute " + std::string(name) + " is \"" + value + "\", not " + expected);
}

std::int32_t integer(const xmlNode* element, const char* name) {
    const std::string value = krvu::sfutf8::Trim(text(element, name));
    const auto number = value.find(' ') == std::string::npos ? com_lib::Integer_Value(value) : std::nullopt;
    if (!number) refuse(name, value, "a whole number");
    return *number;
}

bool boolean(const xmlNode* element, const char* name) {
    const std::string value = krvu::sfutf8::Trim(text(element, name));
    if (krvu::sfutf8::utils::Equal_Ignore_Case(value, "TRUE")) return true;
    if (!krvu::sfutf8::utils::Equal_Ignore_Case(value, "FALSE")) refuse(name, value, "TRUE or FALSE");
    return false;
}

// Each setting is stored as soon as it is read, so the settings before a faulty one remain in effect.
void take_over(const xmlNode* root, TAPPDATA& data) {
    const xmlNode* days = first_element(root, "Days");
    if (const xmlNode* start = first_element(days, "Start")) {
        data.start_hour = integer(start, "Hour");
        data.start_minute = integer(start, "Min");
    }
    if (const xmlNode* end = first_element(days, "End")) {
        data.StrongInequality = boolean(end, "StrongInequality");
        data.dynamGraph = boolean(end, "dynamGraph");
        data.end_hour = integer(end, "Hour");
        data.end_minute = integer(end, "Min");
    }
    if (const xmlNode* zone = first_element(root, "TimeZone")) {
        data.useServerTimeZone = boolean(zone, "useServerTimeZone");
        data.timeZoneOffset = integer(zone, "timeZoneOffset");
        data.summerTimeOffset = text(zone, "summerTimeOffset").empty() ? 0 : integer(zone, "summerTimeOffset");
    }
    if (const xmlNode* colors = first_element(root, "Colors")) {
        data.MandatoryColor = integer(colors, "MandatoryColor");
        data.ConditionalColor = integer(colors, "ConditionalColor");
    }
    if (const xmlNode* support = first_element(root, "Support")) data.Address = text(support, "Address");
}

// Messages of the parser, and values that they quote, can contain line ends.
std::string one_line(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    text.erase(text.find_last_not_of(' ') + 1);
    return text;
}

void report(errors::Description failure) {
    failure.message = one_line(std::move(failure.message));
    const std::string rule(49, '-');
    for (const std::string& line :
         {rule, std::string("AppData: error reading XML data."), "          Exception name = " + failure.name,
          "       Exception message = " + failure.message,
          "   Exception Information = " + failure.name + ": " + failure.message, rule}) {
        cono::Put_Line(line, cono::Line_Kind::E);
    }
}

} // namespace

void Read_Application_Data(std::string_view document) {
    try {
        const Document parsed = parse(krvu::sfutf8::From_UTF8_Or_Default(document));
        take_over(reinterpret_cast<const xmlNode*>(parsed.get()), settings());
    } catch (...) {
        report(errors::describe_current());
    }
}

TAPPDATA Get_Application_Data() { return settings(); }

} // namespace appdata
