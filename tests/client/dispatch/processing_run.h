// Test fixture for message processing on the test's own thread, without a connection.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "client/dispatch/channels.h"
#include "client/dispatch/message_processing.h"
#include "client/dispatch/message_queue.h"
#include "client/start.h"
#include "messages/core/class_registry.h"
#include "messages/packages.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/assertions.h"
#include "tests/support/written_lines.h"

using Texts = std::vector<std::string>;

class ProcessingRun : public testing::Test {
protected:
    ProcessingRun() {
        static const bool started = start();
        static_cast<void>(started);
    }

    // Handles all queued messages on this thread.
    static void process() {
        client::Message_Queue().Put({}, 0);
        client::TProcesMessage_Task();
    }
    static void receive(std::unique_ptr<m::CMESSAGE> message, unicom::TCOMCHANNELHANDLE channel = client::CH_Server()) {
        client::Enqueue_Received({std::move(channel), std::move(message)});
    }
    // Makes a message from the client 5.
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

    WrittenLines lines;

private:
    static bool start() {
        assertutils::Initialize();
        arguments::Start_Up(arguments::TLANGUAGE::EN);
        messages::register_packages();
        client::Start_Up();
        return true;
    }
};
