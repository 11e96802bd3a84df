#include "messages/m-bcast/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-bcast/broadcasts.h"

namespace m::bcast {

void register_classes() {
    using namespace messages;
    register_class(entry_for_name_only<CBCMESSAGE>("M.BCAST.CBCMESSAGE"));
    register_class(entry_for_name_only<CBCREQINFO>("M.BCAST.CBCREQINFO"));
    register_class(entry_for_name_only<CBCINFO>("M.BCAST.CBCINFO"));
    register_class(entry_for_name_only<CBCINFO_1_KRNL>("M.BCAST.CBCINFO_1_KRNL"));
    register_class(entry_for_name_only<CBCINFO_1_1_REDUNDKRNL>("M.BCAST.CBCINFO_1_1_REDUNDKRNL"));
    register_class(entry_for_name_only<CBCINFO_1_1_1_REDUNDKRNL>("M.BCAST.CBCINFO_1_1_1_REDUNDKRNL"));
    register_class(entry_for_name_only<CBCINFO_1_2_KRNL>("M.BCAST.CBCINFO_1_2_KRNL"));
    register_class(entry_for_name_only<CBCRDTABLE>("M.BCAST.CBCRDTABLE"));
    register_class(entry_for_name_only<rd::CIGOTOHOT>("M.BCAST.RD.CIGOTOHOT"));
    register_class(entry_for_name_only<rd::CIAMHOT>("M.BCAST.RD.CIAMHOT"));
}

} // namespace m::bcast
