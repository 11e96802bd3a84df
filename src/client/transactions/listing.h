// The run-time-information object "RTI::ClientTransactions". It lists the open transactions on the console.
#pragma once

#include "process/diagnostics/run_time_information.h"

namespace client {

class CRTIP_CLIENTTRANSACTIONS final : public rti::CDMRTIPROCESS {
public:
    // The commands are "help", "list", "list origin" and "list accepted". They write to the console and return an empty text.
    std::string Process_Command(std::string_view command) override;
    std::string Get_Name() const override { return "RTI::ClientTransactions"; }

private:
    void put(std::string_view text) const;
    void put_usage() const;
    void put_list(bool origin) const;
};

} // namespace client
