#include "process/dico_serviceid.h"

#include "process/strutils.h"

namespace dico_serviceid {

std::string Image(const TSERVICEID& id) { return strutils::Buffer_To_Hex(id); }

} // namespace dico_serviceid
