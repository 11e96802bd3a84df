#include "messages/m-db/answers.h"

#include "foundation/text/numbers/image.h"

namespace m::db {

std::string CDB_ANSREADMSG::Image() const { return CTRANSSTATUS::Image() + " counter=" + number::image(counter); }

} // namespace m::db
