#include "recording/commands.h"

#include "tests/recording/recording_room.h"

using RecordingCommands = RecordingRoom;

TEST_F(RecordingCommands, AnswerWhatIsWrong) {
    set_clock("12:00:00");
    const std::string count = "Invalid number of parameters!";
    const std::string syntax = "Datetime error (syntax: \"dd-mm-rrrr hh:mi:ss\")!";
    const std::string access = "Access to dir '" + settings.directory().path() + "/Plant/";
    const std::pair<std::string, std::string> cases[] = {
        {"", "USAGE:\n  start_recording"},
        {"Stop_replay", "USAGE:\n"},
        {"stop_recording", "Recording is not in progress."},
        {"stop_replay", "Replaying is not in progress."},
        {"start_recording d", count},
        {"start_recording d 05-03-2024 13:00:00 x", count},
        {"start_recording d 05-03-2024_13:00:00", syntax},
        {"start_recording d \"2024-03-05 13:00:00\"", syntax},
        {"start_recording d \"05-03-2024 11:59:00\" \"05-03-2024 11:00:00\"",
         "Begin time (05-03-2024 11:59:00.000) < actual time (05-03-2024 12:0"},
        {"start_recording d \"05-03-2024 13:00:00\" \"05-03-2024 11:00:00\"",
         "End time (05-03-2024 11:00:00.000) < actual time (05-03-2024 12:0"},
        {"start_recording d \"05-03-2024 14:00:00\" \"05-03-2024 13:00:00\"",
         "Begin time (05-03-2024 14:00:00.000) > end time (05-03-2024 13:00:00.000)!"},
        {"start_recording a/b \"05-03-2024 13:00:00\"", access + "a/b/' failed."},
        {"start_recording ..\\out \"05-03-2024 13:00:00\"", access + "../out/' failed."},
        {"start_replay", count},
        {"start_replay d 1 2 3 4", count},
        {"start_replay d /loop", syntax},
        {"start_replay d /LOOP \"05-03-2024 13:00:00\"", "After /LOOP not allowed any parameters !"},
        {"start_replay d \"05-03-2024 13:00:00\" /LOOP", "Only flag '/NOW' is allowed as third parameter!"},
        {"start_replay d \"05-03-2024 13:00:00\" /NOW more", access + "d/' failed."},
        {"start_replay ..", access + "../' failed."},
    };
    datarec::CRTIP_DATAREC object;
    for (const auto& [command, answer] : cases)
        EXPECT_EQ(object.Process_Command(command).substr(0, answer.size()), answer) << command;
    EXPECT_TRUE(std::filesystem::is_empty(settings.directory() / "Plant"));
    EXPECT_FALSE(std::filesystem::exists(settings.directory() / "out"));
}
