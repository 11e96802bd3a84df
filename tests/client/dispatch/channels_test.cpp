#include "client/dispatch/channels.h"

#include "messages/m/commands.h"
#include "tests/client/connection/sending_run.h"
#include "tests/support/byte_stream.h"

namespace {

m::CPACKEDMESS envelope(std::vector<std::uint8_t> bytes) {
    m::CPACKEDMESS packed;
    packed.header.clientId = 7;
    packed.header.transKind = 1;
    packed.header.transNr = 99;
    packed.packed.Data = std::move(bytes);
    return packed;
}

std::vector<std::uint8_t> packed_command() {
    m::CCOMMANDMESS command;
    command.header.clientId = 77; // the sender
    command.header.transKind = 3;
    command.TID = 5;
    command.command = "help";
    ByteStream stream;
    messages::write_with_class(stream, command);
    return stream.bytes;
}

} // namespace

using Channels = SendingRun;

TEST_F(Channels, AnswersGoBackToTheProcessThatSentTheEnvelope) {
    for (const std::int32_t tid : {0, 6}) {
        m::CPACKEDMESS packed = envelope(packed_command());
        packed.TID = tid;
        const auto [channel, message, connection, arrival] = client::Unpack_Packed(packed);
        EXPECT_EQ(unicom::Image(channel), "CH_RemoteClient(from PM:M.CCOMMANDMESS)");
        const auto& command = dynamic_cast<const m::CCOMMANDMESS&>(*message);
        EXPECT_EQ(command.command, "help");
        EXPECT_EQ(command.TID, tid);
        EXPECT_EQ(command.header.clientId, 7u);
        EXPECT_EQ(command.header.transKind, 1);
        EXPECT_EQ(command.header.transNr, 99u);

        m::CTRANSANSWER status;
        m::CUSERMESS other;
        other.TID = 8;
        unicom::Send(channel, status);
        unicom::Send(channel, other);
        // The kernel manages the transactions that have an id, so their answers go to the kernel.
        const auto sent = take_sent();
        EXPECT_EQ(sent[1].transaction_id, 8);
        EXPECT_EQ(texts_of(sent),
                  (Texts{tid == 0 ? "M.CTRANSANSWER to 77 from 7" : "M.CTRANSANSWER to 0 from 7", "M.CUSERMESS to 77 from 7"}));
    }
}

TEST_F(Channels, AnEnvelopeThatDoesNotDecodeRaises) {
    auto cut = packed_command();
    cut.pop_back();
    EXPECT_THROW(client::Unpack_Packed(envelope(cut)), errors::END_ERROR);
    EXPECT_THROW(client::Unpack_Packed({}), errors::END_ERROR);
    EXPECT_EQ(lines.take(), Texts{});

    // A message of this class would execute code at an address that it has received.
    ByteStream stream;
    put(stream, std::string("CLIENT.CEXECRUNNABLEACTION"));
    stream.bytes.resize(300, 'x');
    m::CPACKEDMESS packed = envelope(stream.bytes);
    packed.destination_id = 4;
    packed.destination_name = krvu::sbutf8::BOUNDED_64("peer");
    packed.word = -1;
    EXPECT_THROW(client::Unpack_Packed(packed), messages::UNKNOWN_CLASS);
    const auto written = lines.take();
    ASSERT_EQ(written.size(), 6u);
    EXPECT_EQ(written[0], "E Extended information for M.UNKNOWN_CLASS");
    EXPECT_EQ(written[1], "E ADDRESS_ID =  4");
    EXPECT_EQ(written[2], "E ADDRESS_NAME = peer");
    EXPECT_EQ(written[3], "E ADDRESS_ID_INSTANCE = -1");
    EXPECT_EQ(written[4].size(), std::string("E Raw data begin <<").size() + 268);
    EXPECT_EQ(written[5], "E >> Raw data end");
}

TEST_F(Channels, AMessageToTheProcessItselfIsQueuedAsACopy) {
    const auto request = message<m::CCOMMANDMESS>();
    request->command = "again";
    unicom::Send(client::CH_Internal(), *request);
    const auto element = client::Message_Queue().Get();
    EXPECT_EQ(element.channel, client::CH_Internal());
    EXPECT_TRUE(messages::equal(*element.message, *request));

    m::CMESSAGE answer;
    unicom::Send(client::CH_Server(), answer);
    unicom::Send(client::CreateRemoteProcessChannel(1, 3), answer);
    EXPECT_EQ(sent_texts(), (Texts{"M.CMESSAGE to 0 from 42", "M.CMESSAGE to 3 from 1"}));
    EXPECT_THROW(unicom::Send(unicom::CH_NULL, answer), errors::PROGRAM_ERROR);
}
