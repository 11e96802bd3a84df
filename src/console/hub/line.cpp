#include "console/hub/line.h"

#include "values/nrcalendar/pictures.h"

namespace cono {

Categories categories{};

std::string Time_Stamp_Image(nrcalendar::TTIME time, bool with_milliseconds) {
    return nrcalendar::Image(time, with_milliseconds ? "[rrrr-mm-dd hh:mi:ss.mss]" : "[rrrr-mm-dd hh:mi:ss]",
                             nrcalendar::Local_Offset());
}

} // namespace cono
