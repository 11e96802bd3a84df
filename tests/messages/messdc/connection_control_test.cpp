#include "messages/messdc/connection_control.h"

#include "messages/messdc/classes.h"
#include "messages/messdc/remote_console.h"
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

TEST_F(Messdc, ConsoleLines) {
    messages_test::expect_travels<evv::CCONOSTART2, evv::CDMCONOENTRY>();
    EXPECT_EQ(size_of(evv::CCONOSTART2{}), 27u + 8);

    const auto behind_header = [](const cono::Line_Record& line) {
        evv::CDMCONOENTRY entry;
        entry.Line = line;
        ByteStream stream;
        messages::output(stream, entry);
        return std::vector(stream.bytes.begin() + 27, stream.bytes.end());
    };
    using Bytes = std::vector<std::uint8_t>;
    EXPECT_EQ(behind_header({0x0807060504030201, 2.5, "ň", cono::Line_Kind::D, 0x332211, false}),
              (Bytes{1, 2, 3, 4, 5, 6, 7, 8, 0,    0,    0, 0,    0,    0,    4, 0x40,
                     1, 0, 0, 0, 2, 0, 0, 0, 0xC5, 0x88, 3, 0x11, 0x22, 0x33, 0, 0}));
    EXPECT_EQ(behind_header({}),
              (Bytes{0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1}));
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
