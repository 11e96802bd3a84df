#include "streams/core/stream_chain.h"

#include <gtest/gtest.h>

#include <thread>

using Calls = std::vector<std::string>;

namespace {

struct In final : t3inputstream::CT3INPUTSTREAM {
    Calls& calls;
    std::string name;
    In(Calls& its_calls, std::string its_name) : calls(its_calls), name(std::move(its_name)) {}
    ~In() override { calls.push_back("~" + name); }
    void Close() override { calls.push_back("close " + name); }
    t3inputstream::TDATABLOCK fetch() override { return {}; }
};

struct Transport final : t3inputstream::CT3ABORTABLEINPUTSTREAM {
    void Abort() override {}
    t3inputstream::TDATABLOCK fetch() override { return {}; }
};

struct Out final : t3outputstream::CT3OUTPUTSTREAM {
    Calls& calls;
    std::string name;
    Out(Calls& its_calls, std::string its_name) : calls(its_calls), name(std::move(its_name)) {}
    ~Out() override { calls.push_back("~" + name); }
    void Write(std::span<const std::uint8_t>) override {}
    void Flush() override { calls.push_back("flush " + name); }
    void Close() override { calls.push_back("close " + name); }
    void Release() override { calls.push_back("release " + name); }
};

} // namespace

TEST(StreamChain, GivesUpItsStreamsWithoutFlushing) {
    Calls calls;
    t3streamchain::Stream_Chain chain(std::make_unique<In>(calls, "a"), std::make_unique<Out>(calls, "b"), "TCP/IP");
    auto& transport = chain.Top().input;
    chain.Push(std::make_unique<In>(calls, "c"), std::make_unique<Out>(calls, "d"));
    EXPECT_EQ(dynamic_cast<In&>(chain.Top().input).name, "c");
    EXPECT_EQ(dynamic_cast<Out&>(chain.Top().output).name, "d");
    EXPECT_EQ(&chain.Transport_Input(), &transport);
    EXPECT_EQ(chain.TLS_Level(), tls_params::TTLSLEVEL::TLSL_NONE);

    chain.Close();
    chain.Close();
    EXPECT_EQ(calls, (Calls{"close a", "close c", "~c", "~a", "release b", "release d", "~d", "~b"}));
    EXPECT_THROW(chain.Top(), errors::RANGE_ERROR);
    EXPECT_EQ(chain.Description(), "TCP/IP");
}

TEST(StreamChain, CanBeAbortedWhileItIsBuilt) {
    Calls calls;
    for (int round = 0; round < 20; ++round) {
        t3streamchain::Stream_Chain chain(std::make_unique<Transport>(), std::make_unique<Out>(calls, ""), "");
        const std::jthread aborting([&](const std::stop_token& stop) {
            while (!stop.stop_requested()) chain.Abort();
        });
        // The more streams there are, the longer it takes when the list of streams moves in memory.
        for (int i = 0; i < 10'000; ++i) chain.Push_Input(std::make_unique<Transport>());
    }
}
