#pragma once

#include "tests/printing.h"

#include <godot_cpp/variant/variant.hpp>

#include <gtest/gtest.h>

#include <deque>
#include <filesystem>
#include <functional>

using namespace godot;

// Real copies of the program, each on a machine of its own on a network of the test's own (tools/room). They run in
// real time on a busy computer: wait for conditions, never for a time.
//
//   TEST_F(RoomRun, the_host_removes_a_player) {
//       ASSERT_TRUE(open_room({"ANN", "BOB"}));
//       Copy &ann = copies[0], &bob = copies[1];
//       ann.order("kick BOB");                 // the orders are in src/game/dev/orders.cpp
//       EXPECT_TRUE(bob.says("NOTE THE HOST REMOVED YOU"));
//   }
//
// A test fails when a copy logs an error or ends unasked, and then shows the end of every log.

// False: it did not come to hold in time.
bool wait_until(const std::function<bool()> &holds, double limit_s = 60);

class Copy {
public:
    const std::string name, address;
    const std::filesystem::path folder; // its data; the save file is Sowbrook/save.json

    Copy(std::string name, std::filesystem::path network, int machine);

    // On its farm, with the data of its last run. Switches are the game's, options the engine's.
    void start(const std::string &switches = "", const std::string &options = "--headless");
    void kill(); // as a crash would
    void freeze();
    void thaw();
    void cut();  // off the network
    void part(); // from all but those who are parted, too
    void mend();
    bool runs();

    Variant order(const std::string &line); // waits for the answer; numbers in it are floats
    Dictionary state() { return order("state"); }
    Dictionary member(const std::string &who);        // of its roster, with "id", "live", "speaks", "ping" and "sample"
    double longest_frame() { return order("stall"); } // seconds, since the last question
    bool has_farm();                                  // waits for that

    std::string log() const; // since its start
    int count(const std::string &text) const;
    bool says(const std::string &text, double limit_s = 60) const; // waits until its log has that

private:
    friend class RoomRun;
    const std::filesystem::path network;
    const int machine;
    pid_t group = 0;    // of its processes; 0: it has been killed, or never started
    size_t read_to = 0; // bytes of the log whose answers have been read
    std::string earlier_logs;
};

class RoomRun : public ::testing::Test {
protected:
    static constexpr int MACHINES = 9;
    enum State { OFF, HOSTING, CONNECTING, AWAITING_ADMISSION, JOINED, RECONNECTING }; // as the session's

    std::deque<Copy> copies;

    void SetUp() override;
    void TearDown() override;

    Copy &add(const std::string &name); // on the next machine, not started
    Copy &add_beside(const Copy &other, const std::string &name);
    Copy &start(const std::string &name, const std::string &switches = "");
    // The first hosts and lets everybody in, the others join in their order; true once each sees all the others live.
    // `room` is "", "map" or "map THEME".
    bool open_room(const std::vector<std::string> &names, const std::string &switches = "",
                   const std::string &room = "");
    // True once these are in one room, whose host is the first, and see each other live.
    static bool come_together(const std::vector<Copy *> &players, double limit_s = 90);
    void lose(int percent); // of all packets, from now on
    // Runs in a process of its own on that copy's machine; it ends with the test at the latest.
    void run_on(const Copy &machine, const std::function<void()> &function);

private:
    std::filesystem::path folder;
    FILE *network = nullptr; // the input of the process that holds it
    std::vector<pid_t> helpers;
};
