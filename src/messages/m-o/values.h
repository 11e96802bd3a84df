// Values that are sent to and from objects.
//
// All these messages are derived from NV and add their fields after those of NV. If a class has no fields of its own, only its
// name distinguishes it from its parent.
#pragma once

#include "messages/m/roots.h"
#include "messages/records/shared_records.h"

namespace m::o {

using namespace krvu::sbutf8;

// The new value of an object.
struct NV : CMESSAGE, mess32::TVALUEDATA {
    bool flag = false;

    std::string Image() const override;
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(flag);
        TVALUEDATA::fields(f);
    }
    bool operator==(const NV&) const = default;
};

// Asks to set an object's value.
struct SNV : NV {
    std::uint8_t set_mode = 3;
    std::int32_t TransactId = 0;

    void fields(auto&& f) {
        NV::fields(f);
        f(set_mode, TransactId);
    }
    bool operator==(const SNV&) const = default;
};
struct SNVADMIN : SNV {
    bool operator==(const SNVADMIN&) const = default;
};

// Asks to set one element of a structured value.
struct RISNV : SNV {
    std::int32_t Row = 0;
    std::int32_t Col = 0;

    void fields(auto&& f) {
        SNV::fields(f);
        f(Row, Col);
    }
    bool operator==(const RISNV&) const = default;
};
struct RISNVADMIN : RISNV {
    bool operator==(const RISNVADMIN&) const = default;
};

ENUMERATION(TBROWSEREDIT, std::uint8_t, UPDATE, DELETE, INSERT)

// An edit in a browser of a table: the new value of a cell, or a row to delete or insert.
struct DBSNV : RISNV {
    std::int32_t ConnectId = 0;
    TBROWSEREDIT Action = TBROWSEREDIT::UPDATE;

    void fields(auto&& f) {
        RISNV::fields(f);
        f(ConnectId, Action);
    }
    bool operator==(const DBSNV&) const = default;
};

// The new value of one element of a structured value.
struct RINV : NV {
    std::int32_t first_index = 0;
    std::int32_t second_index = 0;

    std::string Image() const override;
    void fields(auto&& f) {
        NV::fields(f);
        f(first_index, second_index);
    }
    bool operator==(const RINV&) const = default;
};

// A page of a table's rows, as a record value.
struct DBNV : RINV {
    std::int32_t TotalRows = 0;
    std::int32_t rows_before = 0;
    std::int32_t rows_on_page = 0;
    std::int32_t rows_after = 0;
    bool page_read = false;
    std::int32_t ConnectId = 0; // identifies the browser in its next requests
    BOUNDED_32 key_columns;

    void fields(auto&& f) {
        RINV::fields(f);
        f(TotalRows, rows_before, rows_on_page, rows_after, page_read, ConnectId, key_columns);
    }
    bool operator==(const DBNV&) const = default;
};

// An old value.
struct OV : NV {
    std::array<std::int32_t, 3> numbers{};

    void fields(auto&& f) {
        NV::fields(f);
        f(numbers);
    }
    bool operator==(const OV&) const = default;
};

struct ANV : NV {
    BOUNDED_200 text;

    void fields(auto&& f) {
        NV::fields(f);
        f(text);
    }
    bool operator==(const ANV&) const = default;
};

struct TNV : NV {
    bool operator==(const TNV&) const = default;
};
struct PMD : NV {
    bool operator==(const PMD&) const = default;
};

// Assigns a structured value.
struct CASSIGNNRREC : NV {
    std::array<std::int32_t, 3> numbers{};

    void fields(auto&& f) {
        NV::fields(f);
        f(numbers);
    }
    bool operator==(const CASSIGNNRREC&) const = default;
};
struct CASSIGNNRRECADMIN : CASSIGNNRREC {
    bool operator==(const CASSIGNNRRECADMIN&) const = default;
};

void register_values();

} // namespace m::o
