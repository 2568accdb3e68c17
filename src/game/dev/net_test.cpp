// The session's self-test. A copy of the game with --nettest=client goes through what friends do together and prints
// what it sees. Its host needs --nettest=host --autoaccept --autotrade. A host with --nettest=handover hands the game
// over after a minute. The client's steps run by the clock; with --netwait each one waits until the host has done its
// part.

#include "src/game/net.h"

#include "src/game/avatars.h"
#include "src/game/hud.h"
#include "src/game/pile.h"
#include "src/game/player.h"
#include "src/game/record.h"
#include "src/game/save.h"
#include "src/game/team_ui.h"
#include "src/game/trade_home.h"
#include "src/game/voice.h"
#include "src/game/world.h"

#include <godot_cpp/classes/v_box_container.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

// Seconds since another player joined.
static constexpr float HAND_OVER_AFTER_S = 60, TALK_FROM_S = 58, TALK_UNTIL_S = 65;
enum VoiceStep { BEFORE_TALKING, TALKING, AFTER_TALKING };

template <typename... Values> static void tell(const Values &...values) {
    UtilityFunctions::print("NETTEST ", values...);
}

void Net::_test_log(const String &text) const {
    if (!test_arg.is_empty()) tell(text);
}

static void start_talking(VoiceChat *voice) {
    voice->test_start();
    tell("voice talking capturing=", voice->capturing());
}

// ---- The client

struct Net::ClientScript {
    Net &net;
    World &world;
    Hud &hud;

    static int64_t money() { return TradeHome::money(); }
    static int eggs() { return TradeHome::have("egg"); }
    static double tenths(double value) { return std::round(value * 10) / 10; }
    int replies() const {
        int count = 0;
        for (const Dictionary line : net.chat_log) count += record::text(line, "t").begins_with("NETTEST REPLY");
        return count;
    }
    // Whether everything that the steps asked for so far has happened.
    bool is_settled() const {
        const bool has_host = net.live(HOST) && net.latency(HOST) >= 0;
        const bool has_arrived = !world.loading && (!world.visiting || world.has_ghost(World::visit_peer));
        return has_host && has_arrived && net.visit_asked.is_empty() && net.offers_out.is_empty();
    }

    void greet() {
        hud._room_tick(1);
        tell("strip members=", net.room().size(), " chips=", hud.room_bar->get_child_count(),
             " visible=", hud.room_bar->is_visible(), " host_live=", net.live(HOST), " ping=", net.latency(HOST));
        const String said = net.say("NETTEST HELLO", "", ""), preset = net.say("", "help", "");
        tell("chat button visible=", hud.team_ui->bar->is_visible(), " say -> '", said, "' preset -> '", preset,
             "' lines=", net.chat_log.size());
    }
    void open_card() {
        hud.show_room(HOST);
        tell("card open peer=1 trade_block='", net.trade_block(HOST), "'");
        tell("chat reply ok=", replies() > 0, " lines=", net.chat_log.size(), " unread=", net.unread);
    }
    void buy_at_home() {
        hud._clear_overlay();
        const String his = net.avatar_of(HOST);
        tell("avatar mine=", Avatars::mine(), " host=", his, " host_pic=", Avatars::texture(his).is_valid(),
             " host_photo_here=", !his.begins_with("u:") || Avatars::has(his.substr(2)));
        tell("home money=", money(), " egg=", eggs());
        const String result = net.offer(HOST, "buy", "egg", 4, 40);
        tell("buy egg at home -> '", result, "' money=", money());
    }
    void visit() {
        net.visit(HOST);
        tell("visit host");
    }
    void walk() {
        net.walk_from = world.player->get_position();
        World::debug_walk = Vector2(1, 0);
        tell("visiting=", World::visit_peer, " ghost=", world.has_ghost(World::visit_peer),
             " follow=", world.following);
    }
    void follow() {
        World::debug_walk = Vector2(INFINITY, INFINITY);
        world.set_follow(true);
        tell("free walk moved=", tenths(world.player->get_position().distance_to(net.walk_from)));
    }
    void stop_following() {
        tell("follow on cam_to_friend=", tenths(world.cam_to_ghost()));
        world.set_follow(false);
        tell("follow off follow=", world.following);
    }
    void buy_on_the_visit() {
        hud.open_trade(HOST);
        tell("trade while visiting block='", net.trade_block(HOST), "' money=", money());
        const String result = net.offer(HOST, "buy", "egg", 3, 30);
        tell("buy egg while visiting -> '", result, "' money=", money());
    }
    void go_home() {
        hud._clear_overlay();
        if (world.visiting) world.leave_visit();
        tell("after visit trade money=", money(), " egg=", eggs(),
             " trade_in=", record::dictionary(Save::inst->own_farm(), "trade_in"));
    }
    void count_at_home() {
        tell("back home visiting=", World::visit_peer, " money=", money(), " egg=", eggs(),
             " box=", world.trade_pile ? world.trade_pile->count() : 0);
    }
    void drop_link() {
        net._lost_host();
        tell("drop link");
    }
    void look_after_the_drop() {
        tell("after drop state=", int(net.state), " (4=JOINED) members=", net.roster.size(), " me=", net.my_id(),
             " ping=", net.latency(HOST));
        tell("chat after reconnect lines=", net.chat_log.size(), " history_from_host=", net.chat_hist_lines);
    }
    void chat_again() {
        tell("say after reconnect -> '", net.say("NETTEST AFTER RECONNECT", "", ""), "'");
        hud.team_ui->show_chat("");
        tell("chat panel lines=", hud.team_ui->shown_lines(), " unread=", net.unread);
    }
    void talk() {
        hud._clear_overlay();
        tell("chat replies=", replies(), " lines=", net.chat_log.size());
        if (net.voice_test) start_talking(net.voice);
    }
    void stop_talking() {
        if (net.voice_test) tell("voice ", net.voice->test_stop());
    }
    void end() { tell("done"); }
};

void Net::_test_client(float dt) {
    // clang-format off
    static constexpr struct { float at_s; void (ClientScript::*run)(); } TEST_STEPS[] = {
        {2,  &ClientScript::greet},
        {4,  &ClientScript::open_card},
        {6,  &ClientScript::buy_at_home},
        {10, &ClientScript::visit},
        {18, &ClientScript::walk},
        {21, &ClientScript::follow},
        {25, &ClientScript::stop_following},
        {26, &ClientScript::buy_on_the_visit},
        {32, &ClientScript::go_home},
        {40, &ClientScript::count_at_home},
        {42, &ClientScript::drop_link},
        {52, &ClientScript::look_after_the_drop},
        {56, &ClientScript::chat_again},
        {58, &ClientScript::talk},
        {65, &ClientScript::stop_talking},
        {67, &ClientScript::end},
    };
    // clang-format on
    if (!world || (test_step == 0 && state != JOINED) || test_step == int(std::size(TEST_STEPS))) return;
    if (test_t < TEST_STEPS[test_step].at_s) test_t += dt;
    ClientScript script{*this, *world, *world->hud};
    if (test_t < TEST_STEPS[test_step].at_s || (test_waits && !script.is_settled())) return;
    const auto run = TEST_STEPS[test_step++].run;
    (script.*run)();
}

// ---- The other copies

// The first other player who is connected and has a farm; 0 if there is none.
static int first_companion(const Net &net) {
    for (const int peer : net.room())
        if (net.live(peer)) return peer;
    return 0;
}

void Net::_test_tick(float dt) {
    if (test_arg == "client") return _test_client(dt);
    if (voice_test) _voice_test_tick(dt);
    if (test_arg == "handover") _test_handover(dt);
}

void Net::_test_handover(float dt) {
    const int peer = first_companion(*this);
    if (!is_host() || !peer || test_step > 0 || (test_t += dt) < HAND_OVER_AFTER_S) return;
    test_step = 1;
    tell("handover -> ", name_of(peer), " '", hand_over(peer, true), "'");
}

void Net::_voice_test_tick(float dt) {
    if (voice_step == AFTER_TALKING || !first_companion(*this)) return;
    voice_t += dt;
    if (voice_step == BEFORE_TALKING && voice_t >= TALK_FROM_S) {
        voice_step = TALKING;
        start_talking(voice);
    } else if (voice_step == TALKING && voice_t >= TALK_UNTIL_S) {
        voice_step = AFTER_TALKING;
        tell("voice ", voice->test_stop());
    }
}
