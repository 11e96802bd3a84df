#include "messages/records/shared_records.h"

namespace mess32 {

int Value_Dimensions(const TOBJBASEINFO& object) {
    if (object.object_id == 0) return 0;
    switch (object.object_type) {
        using enum global::TOBJECTTYPE;
    case NRRECORD: return 2;
    case ARR_VAL: return 1;
    case ARCH_VAL:
        if (object.structure_reference != 0) return 2;
        if (object.element_kind == 1) return 1;
        return object.element_kind == 0 && object.element_count > 0 ? 1 : 0;
    default: return 0;
    }
}

} // namespace mess32
