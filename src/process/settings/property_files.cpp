#include "process/settings/property_files.h"

#include <exception>

#include "process/os/paths.h"
#include "process/os/text_files.h"

namespace propio2 {

using propdata2::TPROPDATA;

TPROPDATA Read_File(std::string_view name) {
    try {
        txtfiles::TFILE file = txtfiles::Open_Read(name, charencoding::ENCODING::UTF_8);
        TPROPDATA set;
        propdata2::Load_Text(set, txtfiles::Read_All(file));
        return set;
    } catch (const std::exception&) {
        throw E_IO_ERROR("propio2.adb:51");
    }
}

TPROPDATA Read_File_Or_Empty(std::string_view name) {
    try {
        return Read_File(name);
    } catch (const E_IO_ERROR&) {
        return {};
    }
}

void Write_File(const TPROPDATA& set, std::string_view name) {
    if (!filenameutils::Create_Path(filenameutils::Directory_Of(name))) throw E_IO_ERROR("propio2.adb:88");
    try {
        txtfiles::TFILE file = txtfiles::Create(name, charencoding::OUTPUT_ENCODING::OCEISO_8859_1);
        for (const auto& [normalized, property] : set) {
            txtfiles::Put_Line(file, property.value.empty() ? property.key : property.key + " = " + property.value);
        }
        txtfiles::Close(file);
    } catch (const std::exception&) {
        throw E_IO_ERROR("propio2.adb:85");
    }
}

} // namespace propio2
