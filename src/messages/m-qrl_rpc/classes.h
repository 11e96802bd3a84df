// The class table of the package M.QRL_RPC.
#pragma once

namespace m::qrl_rpc {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::qrl_rpc
