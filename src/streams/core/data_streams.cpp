#include "streams/core/data_streams.h"

#include <algorithm>

namespace t3datainputstream {

bool TDATAINPUTSTREAM::fill_from_stream(std::span<std::uint8_t> buffer) {
    while (buffer.size() > rest_.Data.size()) {
        const std::size_t count = rest_.Data.size();
        take(buffer.first(count));
        buffer = buffer.subspan(count);
        if (!next_block()) return false;
    }
    take(buffer);
    return true;
}

std::span<const std::uint8_t> TDATAINPUTSTREAM::Read_View(std::size_t count) {
    if (rest_.Data.empty() && !next_block()) raise_end();
    const auto view = rest_.Data.first(std::min(count, rest_.Data.size()));
    rest_.Data = rest_.Data.subspan(view.size());
    return view;
}

void TDATAINPUTSTREAM::raise_end() {
    if (!rest_.Error) {
        rest_.Error = std::make_unique<t3inputstream::CT3ISE_CONNECTIONCLOSEDUNEXPECTEDLY>("Connection closed.");
    }
    throw errors::END_ERROR(rest_.Error->Message());
}

} // namespace t3datainputstream
