#include "process/identity/service_ids.h"

#include "process/texts/text_fields.h"

namespace dico_serviceid {

std::string Image(const TSERVICEID& id) { return strutils::Buffer_To_Hex(id); }

} // namespace dico_serviceid
