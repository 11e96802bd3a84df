#include "messages/m-o/values.h"

#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"

namespace m::o {

std::string NV::Image() const {
    return CMESSAGE::Image() + " idClient=" + number::image(idClient) + " id=" + number::image(id);
}

std::string RINV::Image() const {
    return NV::Image() + "[" + number::image(first_index) + "," + number::image(second_index) + "]";
}

void register_values() {
    using namespace messages;
    register_class(entry<NV>("M.O.NV"));
    register_class(entry<SNV>("M.O.SNV"));
    register_class(entry<SNVADMIN>("M.O.SNVADMIN"));
    register_class(entry<RISNV>("M.O.RISNV"));
    register_class(entry<RISNVADMIN>("M.O.RISNVADMIN"));
    register_class(entry<DBSNV>("M.O.DBSNV"));
    register_class(entry<RINV>("M.O.RINV"));
    register_class(entry<DBNV>("M.O.DBNV"));
    register_class(entry<OV>("M.O.OV"));
    register_class(entry<ANV>("M.O.ANV"));
    register_class(entry<TNV>("M.O.TNV"));
    register_class(entry<PMD>("M.O.PMD"));
    register_class(entry<CASSIGNNRREC>("M.O.CASSIGNNRREC"));
    register_class(entry<CASSIGNNRRECADMIN>("M.O.CASSIGNNRRECADMIN"));
}

} // namespace m::o
