#pragma once

#include "src/game/farm_data.h"
#include "tests/src/game/game_fixture.h"

class Main;
class PileCore;

// A real farm without a window, with the real singletons (bodies: tests/src/farm_fixture.cpp).
//
//   using Coops = FarmTest;
//   TEST_F(Coops, lay_eggs) {
//       build(farm_with({{"coop_a", 2}}, 500)); // or build(), or build({}, {"--stage=40", "--hour=22"})
//       put_player(Vector3(3, 0, -2));
//       play(10);
//       EXPECT_GT(goods_on_farm("egg"), 0);
//   }
//
// A new farm has its corn field and stall, and after 2 s the money of its first star. There is no flight and no
// tutorial unless the record is empty. A test fails when the game writes an error line, unless it has taken that with
// take_errors().
class FarmTest : public GameTest {
protected:
    static constexpr double FRAME_S = 1.0 / 30;

    Save *save = nullptr;
    Main *main = nullptr; // only reads the switches; the farm hangs below the root
    World *world = nullptr;
    bool is_attended = true; // as if somebody pressed something in each step

    void SetUp() override;
    void TearDown() override;

    // A record with these levels (node id, level), the levels that they require, and this money.
    static Dictionary farm_with(std::initializer_list<KV> levels = {}, int64_t money = 0);
    // Replaces the farm, if there is one, without saving it. The switches of the first call hold for the whole test.
    World *build(const Dictionary &farm = farm_with(), const std::vector<std::string> &switches = {});
    World *reload();         // saves, reads the file as a new start would, and builds that
    World *reload_unsaved(); // from the file as it is: what a kill leaves

    // The clocks of Time run with these. They follow the farm when it is built anew, as after a move.
    void step(double seconds = FRAME_S);
    void play(double seconds, double frame_s = FRAME_S);
    bool play_until(const std::function<bool()> &holds, double limit_s = 10); // false: it never did
    void pass(double seconds); // on the clocks alone; the farm takes it for play, not for an absence

    void put_player(const Vector3 &at); // with the camera and the view
    void put_player_at(const String &node_id);
    void walk_player_to(const Vector3 &at); // on foot, from just before it: on a pad the player pays
    void carry(const String &kind, int n);
    static void stock(PileCore *pile, const String &kind, int n);
    void buy(const String &node_id, int levels = 1);               // on its pad, with money that is given for it
    Ref<Zone> zone(const String &group, const String &mode) const; // the first; null: none
    int goods_on_farm(const String &kind = "") const;              // in the zones' piles and carried by the player

    bool shows(const String &text) const;       // some visible label or button of the HUD has it in its text
    bool press(const String &button_text);      // the first such visible button; false: none, or it is disabled
    bool logged(const std::string &text) const; // since the test began
    std::string take_errors();                  // the error lines since the last call

private:
    bool wants_reload = false;
    size_t log_taken = 0; // bytes

    void start_shell(const std::vector<std::string> &switches);
    World *build_current();
    void tear_down_farm();
};
