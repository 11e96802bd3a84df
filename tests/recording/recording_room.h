// Test fixture for recordings: an application directory, a clock that the test sets, and the time zone of central Europe.
#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "messages/core/class_registry.h"
#include "messages/packages.h"
#include "process/arguments/arguments.h"
#include "process/identity/process_kind.h"
#include "process/settings/settings.h"
#include "recording/recorder.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"
#include "values/nrcalendar/parsing.h"
#include "values/nrcalendar/pictures.h"

struct RecordingRoom : testing::Test {
    RecordingRoom() {
        if (!messages::find_class("M.CMESSAGE")) messages::register_packages();
        prockind::Own_Kind = prockind::TPROCESSKIND::QUILLON;
        arguments::Application_Name = krvu::sbutf8::BOUNDED_32("Plant");
        nrcalendar::Set_Local_Offsets(3600, 3600);
        registrykey::Write_String(registrykey::Base_Key() + "ApplDir", settings.directory().path());
        std::filesystem::create_directory(settings.directory() / "Plant");
    }
    ~RecordingRoom() override { datarec::Stop_Recording(); }

    static nrcalendar::TTIME at(const std::string& time, const std::string& day = "05-03-2024") {
        return nrcalendar::Value(day + " " + time, nrcalendar::Mask_Ms, 3600);
    }
    static void set_clock(const std::string& time, const std::string& day = "05-03-2024") {
        nrcalendar::Set_Clock(at(time, day));
    }

    const TestSettings settings;
    const WrittenLines written;
};
