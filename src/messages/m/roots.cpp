#include "messages/m/roots.h"

#include "foundation/text/numbers/image.h"

namespace m {

namespace {

std::string tid_text(std::int32_t tid) { return " [TID=" + number::image(tid) + "]"; }

} // namespace

std::string CUSERMESS::Image() const { return CMESSAGE::Image() + tid_text(TID); }

std::string CTRANSSTATUS::Image() const {
    return CMESSAGE::Image() + tid_text(status.TID) + " status=" + enumeration::image_or_number(status.status) +
           " Error=" + enumeration::image_or_number(status.result) + " ExtErrorCode=" + number::image(status.ExtErrorCode);
}

} // namespace m
