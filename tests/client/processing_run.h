// Message processing without a connection: what it sends is recorded.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "client/channels.h"
#include "client/message_processing.h"
#include "client/message_queue.h"
#include "client/sender.h"
#include "messages/core/class_registry.h"
#include "messages/packages.h"
#include "process/arguments.h"
#include "process/assertutils.h"
#include "process/transstore_image.h"
#include "tests/written_lines.h"

struct Sent {
    std::unique_ptr<m::CMESSAGE> message;
    std::uint32_t destination_id; // 0: the kernel
    std::int32_t transaction_id;
    std::uint32_t sender_id;

    template <class T>
    const T& as() const {
        return dynamic_cast<const T&>(*message);
    }
    // "M.CTRANSABORT COB(7) to 0 from 5"
    std::string text() const {
        const mess32::THEADER& header = message->header;
        return std::string(messages::External_Name(*message)) + transstore::Image_State(header.transKind, header.transNr) +
               " to " + std::to_string(destination_id) + " from " + std::to_string(sender_id);
    }
};

class ProcessingRun : public testing::Test, client::Sender {
protected:
    static constexpr std::uint32_t connection_id = 42;

    ProcessingRun() {
        static const bool started = start();
        static_cast<void>(started);
        client::set_sender(*this);
    }

    // Handles what has been queued, on this thread.
    static void process() {
        client::Message_Queue().Put({}, 0);
        client::TProcesMessage_Task();
    }
    static void receive(std::unique_ptr<m::CMESSAGE> message, unicom::TCOMCHANNELHANDLE channel = client::CH_Server()) {
        client::Enqueue_Received({std::move(channel), std::move(message)});
    }
    // A message of client 5.
    template <class T>
    static std::unique_ptr<T> message(std::uint8_t kind = 0, std::uint32_t number = 7) {
        auto made = std::make_unique<T>();
        made->header.clientId = 5;
        made->header.transKind = kind;
        made->header.transNr = number;
        return made;
    }
    template <class T>
    static void process(std::uint8_t kind = 0, std::uint32_t number = 7) {
        receive(message<T>(kind, number));
        process();
    }

    std::vector<std::string> sent_texts() {
        std::vector<std::string> texts;
        for (const Sent& message : std::exchange(sent, {})) texts.push_back(message.text());
        return texts;
    }

    std::vector<Sent> sent;
    WrittenLines lines;

private:
    static bool start() {
        assertutils::Initialize();
        arguments::Start_Up(arguments::TLANGUAGE::EN);
        messages::register_packages();
        client::Initialize_Processing();
        return true;
    }

    void Send_Message(m::CMESSAGE& message, std::uint32_t sender_id) override {
        sent.push_back({messages::copy(message), 0, 0, sender_id});
    }
    void Send_Addressed(m::CMESSAGE& message, std::uint32_t destination_id, std::int32_t transaction_id,
                        std::uint32_t sender_id) override {
        sent.push_back({messages::copy(message), destination_id, transaction_id, sender_id});
    }
    std::uint32_t Connection_Id() override { return connection_id; }
};

using Texts = std::vector<std::string>;
