#include "messages/messdc/messdc.h"

#include "messages/messdc/classes.h"
#include "tests/messages/filled.h"

using namespace messdc;

namespace {

struct Messdc : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("MESSDC.CDM")) register_classes();
    }
};

template <class T>
std::size_t size_of(const T& message) {
    ByteStream stream;
    messages::output(stream, message);
    return stream.bytes.size();
}

} // namespace

TEST_F(Messdc, Forms) {
    messages_test::expect_travels<CDM, CDCDISCONNECT, CMSGDC_CONNECT_RESP>();
    for (const int kind : {0, 1, 2}) {
        CMSGDC_STARTLISTEN_REQUEST listen;
        listen.Port_Kind = static_cast<TPORTKIND>(kind);
        messages_test::expect_travels(listen);
        for (const auto status : enumeration::values<TLISTENSTATUS>()) {
            CMSGDC_STARTLISTEN_RESPONSE answer;
            answer.Port_Kind = listen.Port_Kind;
            answer.Status = status;
            messages_test::expect_travels(answer);
        }
        CMSGDC_CONNECT_REQUEST connect;
        connect.Transport = static_cast<ipc::TTRANSPORT_KIND>(kind);
        messages_test::expect_travels(connect);
    }
    messages_test::expect_default_forms("MESSDC", {6, 236, 61});
}

TEST_F(Messdc, VariantsHaveTheirOwnFields) {
    CMSGDC_STARTLISTEN_REQUEST listen;
    listen.Port_Kind = TPORTKIND::CTAUTOPORT;
    EXPECT_EQ(size_of(listen), 1u + 27 + 8);

    CMSGDC_STARTLISTEN_RESPONSE answer;
    EXPECT_EQ(size_of(answer), 2u + 27 + 4 + 4 + 8);
    answer.Port_Kind = TPORTKIND::CTAUTOPORT;
    EXPECT_EQ(size_of(answer), 2u + 27 + 4 + 4 + 8 + 4);
    answer.Status = TLISTENSTATUS::CSERROR;
    EXPECT_EQ(size_of(answer), 2u + 27 + 4 + 4 + 8);

    CMSGDC_CONNECT_REQUEST connect;
    connect.Transport = ipc::TTRANSPORT_KIND::IPC_TCPIP;
    EXPECT_EQ(size_of(connect), 1u + 27 + 41 + 12);
    connect.Transport = ipc::TTRANSPORT_KIND::IPC_DUALTCPIP;
    EXPECT_EQ(size_of(connect), 1u + 27 + 41 + 24);

    ByteStream bad_status{0, 2}, bad_transport{3};
    EXPECT_THROW(messages::input(bad_status, answer), errors::RANGE_ERROR);
    EXPECT_THROW(messages::input(bad_transport, connect), errors::RANGE_ERROR);
}
