#include "engine/core/clocks.h"
#include "src/game/callable_helpers.h"
#include "src/game/gifts.h"
#include "src/game/hud.h"
#include "src/game/inbox.h"
#include "src/game/record.h"
#include "src/game/reports.h"
#include "src/game/web/service_request.h"
#include "tests/src/game/farm_fixture.h"
#include "tests/src/game/web_stub.h"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/time.hpp>

namespace {

class Service : public FarmTest {
protected:
    WebStub service;
    Reports *reports = nullptr;

    // The game sends no request until the test lets its waiting time run out.
    void open(const Dictionary &farm = farm_with({{"coop_a", 1}})) {
        const std::string at = service.address();
        build(farm, {"--inboxurl=" + at + "/api/inbox", "--pingurl=" + at + "/api/ping",
                     "--reporturl=" + at + "/api/report"});
        ProjectSettings::get_singleton()->set_setting("debug/file_logging/log_path", "user://old/game.log");
        start_reports();
        calm_inbox();
    }
    void start_reports() {
        if (reports) memdelete(reports);
        reports = add<Reports>("Reports");
        reports->ping_wait = reports->scan_wait = reports->upload_wait = INFINITY;
    }
    void calm_inbox() { world->inbox->poll_wait = world->inbox->board_wait = INFINITY; }
    // The farm stands still meanwhile, however long the machine takes.
    void exchange(double &wait_s) {
        wait_s = 0;
        const auto all_idle = [&] {
            for (const Variant &request : root->find_children("*", "HTTPRequest", true, false))
                if (!is_idle(vcast<HTTPRequest>(request))) return false;
            return true;
        };
        step(1e-6);
        ASSERT_TRUE(until(all_idle, [&] { step(1e-6); }));
    }
    void poll(const std::string &items) {
        service.answer("/api/inbox", R"({"items":[)" + items + "]}");
        exchange(world->inbox->poll_wait);
    }
    void close_card() {
        world->hud->_clear_overlay();
        step(1e-6);
    }
    Dictionary last_posted(const char *path) {
        const std::vector<std::string> bodies = service.posted(path);
        return bodies.empty() ? Variant() : record::object(String::utf8(bodies.back().c_str()));
    }
    std::string acknowledged() {
        const std::string body = service.posted("/api/inbox/ack").at(service.posted("/api/inbox/ack").size() - 1);
        return body.substr(body.find('['), body.size() - body.find('[') - 1);
    }
    void log(const std::string &text, const char *name = "user/old/game.log") {
        std::filesystem::create_directories(folder / "user/old");
        std::ofstream(folder / name, std::ios::app) << text;
    }
    static Array spooled() {
        const String today = Time::get_singleton()->get_date_string_from_system();
        return record::dictionary(record::object(FileAccess::get_file_as_string("user://reports/" + today + ".json")),
                                  "entries")
            .values();
    }
};

TEST_F(Service, a_gift_is_given_once_over_kills_and_repeated_answers) {
    open();
    const std::string items = R"({"id":7,"type":"gift","group":"goods","kind":"egg","n":2000000},
        {"id":8,"type":"gift","group":"gold","n":3,"text":"WELL DONE"}, {"id":"x","type":"message","text":"HELLO"})";
    world->hud->_show_boosts();
    poll(items);
    EXPECT_EQ(world->gold_eggs, 0) << "waits for the screen";
    EXPECT_NEAR(world->inbox->poll_wait, 15, 0.1);
    close_card();

    poll(items);
    EXPECT_EQ(world->gold_eggs, 3);
    EXPECT_TRUE(shows("3 GOLD EGGS") && shows("WELL DONE"));
    EXPECT_EQ(acknowledged(), "[8]") << "the eggs find no room, the message waits";
    EXPECT_TRUE(press("COLLECT"));

    reload_unsaved();
    calm_inbox();
    close_card();
    poll(items);
    EXPECT_EQ(world->gold_eggs, 3);
    EXPECT_TRUE(shows("HELLO"));
    EXPECT_EQ(acknowledged(), R"([8,"x"])");
}

TEST_F(Service, what_each_kind_of_item_gives) {
    open(farm_with({{"coop_a", 1}, {"egg_hauler", 1}}));
    const struct {
        const char *item;
        std::function<int64_t()> count;
        int64_t more;
    } cases[] = {
        {R"("group":"money","n":5000000000)", [&] { return world->money; }, 5'000'000'000},
        {R"("group":"money","n":0)", [&] { return world->money; }, 0},
        {R"("group":"box","kind":"9","n":500)", [&] { return world->gifts->waiting.size(); }, 100},
        {R"("group":"reward","kind":0,"meta":{"g":2,"m":135})", [&] { return world->gold_eggs; }, 2},
        {R"("group":"gold","n":1e300)", [&] { return world->gold_eggs; }, record::MOST_COUNT - 2},
        {R"("group":"reward","meta":{"g":1e300})", [&] { return world->gold_eggs; }, 0},
        {R"("group":"goods","kind":"egg","n":5)", [&] { return goods_on_farm("egg"); }, 5},
        {R"("group":"helper","kind":"egg_hauler","n":30)", [&] { return world->extras.size(); }, 20},
        {R"("group":"helper","kind":"coop_a")", [&] { return world->extras.size(); }, 0},
        {R"("group":"build","kind":"coop_a")", [&] { return world->level_of("coop_a"); }, 1},
        {R"("group":"build","kind":"final")", [&] { return world->level_of("final"); }, 0},
    };
    int id = 0;
    for (const auto &c : cases) {
        const int64_t before = c.count();
        poll(R"({"type":"gift","id":)" + std::to_string(id++) + "," + c.item + "}");
        EXPECT_EQ(c.count() - before, c.more) << c.item;
        close_card();
    }
    poll(R"({"id":"all","group":"money","n":1e300})");
    EXPECT_EQ(world->money, record::MOST);
}

TEST_F(Service, rubbish_is_not_noticed_and_three_days_offline_are) {
    open();
    const std::string huge = R"({"items":[{"type":"message","text":")" + std::string(300'000, 'x') + "\"}]}";
    for (const std::string &rubbish :
         {std::string("<html>"), std::string("[1]"), std::string(R"({"items":5,"inbox":[]})"),
          std::string(R"({"items":[1,null,{"n":"x","group":{}}]})"), huge}) {
        for (const char *page : {"/api/inbox", "/api/ping"}) service.answer(page, rubbish);
        exchange(world->inbox->poll_wait);
        exchange(reports->ping_wait);
        EXPECT_TRUE(world->hud->overlay_free()) << rubbish.substr(0, 40);
    }
    service.answer("/api/inbox", "", 500);
    exchange(world->inbox->poll_wait);
    EXPECT_TRUE(world->hud->overlay_free());
    engine::skip_time(3 * 86400 + 1);
    exchange(world->inbox->poll_wait);
    EXPECT_TRUE(shows("CONNECTED PLAYERS GET MORE PRIZES"));
    close_card();
    exchange(world->inbox->poll_wait);
    EXPECT_TRUE(world->hud->overlay_free()) << "not again for three days";

    poll("");
    engine::skip_time(3 * 86400 + 1);
    service.answer("/api/inbox", "", 500);
    exchange(world->inbox->poll_wait);
    EXPECT_TRUE(world->hud->overlay_free()) << "one failure is not being offline";
}

TEST_F(Service, a_reward_card_says_what_it_is_for) {
    open();
    const std::pair<const char *, const char *> cases[] = {{R"("m":45)", "PLAYED 45 MIN YESTERDAY"},
                                                           {R"("m":120)", "PLAYED 2 H YESTERDAY"},
                                                           {R"("m":135)", "PLAYED 2 H 15 MIN YESTERDAY"},
                                                           {R"("s":3)", "3 DAYS IN A ROW!"},
                                                           {R"("kind":"back7","days":9)", "AWAY FOR 9 DAYS"}};
    int id = 0;
    for (const auto &[meta, line] : cases) {
        poll(R"({"group":"reward","id":)" + std::to_string(id++) + R"(,"meta":{)" + meta + "}}");
        EXPECT_TRUE(shows(line)) << meta;
        close_card();
    }
}

TEST_F(Service, the_board_opens_once_and_tells_the_own_rank) {
    open();
    service.answer("/api/top",
                   R"({"today":[],"rich":[{"name":"ANN","money":12000,"farm":"HILL"},{"money":5}],"rank_rich":57})");
    world->inbox->board_wait = 1e-9;
    double unused;
    exchange(unused);
    step();
    EXPECT_TRUE(shows("NO ONE HAS EARNED TODAY"));
    close_card();
    EXPECT_TRUE(press("TOP 10"));
    EXPECT_TRUE(shows("1. ANN") && shows("2. FARMER") && shows("YOUR RANK 57"));
    close_card();
    exchange(unused);
    step();
    EXPECT_TRUE(world->hud->overlay_free());

    service.answer("/api/top", "", 500);
    EXPECT_TRUE(press("TOP 10"));
    exchange(unused);
    EXPECT_TRUE(shows("NEEDS AN INTERNET CONNECTION"));

    save->begin_visit(farm_with());
    World::visit_peer = 2;
    build(save->data);
    EXPECT_FALSE(shows("TOP 10")) << "a guest's farm has no inbox to ask";
}

TEST_F(Service, without_a_host_no_leaderboard_is_offered) {
    build();
    EXPECT_TRUE(shows("TASKS"));
    EXPECT_FALSE(shows("TOP 10"));
}

TEST_F(Service, a_ping_tells_of_the_farm_and_of_sound_guests) {
    write("user/reports/device.txt", "only15character");
    open(farm_with({{"coop_a", 1}}, 700));
    EXPECT_EQ(reports->device.length(), 24);
    const String device = reports->device;
    start_reports();
    EXPECT_EQ(reports->device, device);

    const auto guest = [&](int peer, const String &id) {
        reports->guest_ping(peer, D({{"device", id}, {"name", String("n").repeat(9999)}, {"load", "x"}, {"game", 5}}));
    };
    guest(2, "gone-a-while-ago");
    engine::skip_time(46);
    for (int i = 0; i < 100; i++) guest(3, vformat("%016d", i));
    for (const String &refused : {device, String("x").repeat(15), String("x").repeat(65)}) guest(4, refused);
    service.answer("/api/ping", R"({"inbox":1})");
    service.answer("/api/inbox", "{}");
    exchange(reports->ping_wait);

    const Dictionary ping = last_posted("/api/ping");
    EXPECT_EQ(ping["state"], Variant("farm"));
    EXPECT_EQ(int(Dictionary(ping["game"])["money"]), 700);
    ASSERT_EQ(Array(ping["guests"]).size(), 1);
    const Dictionary kept = Array(ping["guests"])[0];
    EXPECT_EQ(String(kept["name"]).length(), 64);
    EXPECT_FALSE(kept.has("load"));
    EXPECT_TRUE(until([&] { return !service.posted("/api/inbox").empty(); }, [&] { step(1e-6); }));

    for (int peer = 10; peer < 20; peer++) guest(peer, vformat("guest%016d", peer));
    exchange(reports->ping_wait);
    EXPECT_EQ(Array(last_posted("/api/ping")["guests"]).size(), 8);
}

TEST_F(Service, a_developers_run_uploads_no_errors) {
    build(farm_with(), {"--nodaily"});
    EXPECT_TRUE(std::isinf(add<Reports>("Reports")->upload_wait));
}

TEST_F(Service, the_log_is_read_once_and_by_whole_lines) {
    open();
    for (int i = 0; i < 40; i++)
        log("WARNING: no matter\n\xff\xfe بيت\nERROR: the well is dry\n   at: draw (well.cpp:3)\n");
    log("SCRIPT ERROR: half a li");
    exchange(reports->scan_wait);
    exchange(reports->scan_wait);
    ASSERT_EQ(spooled().size(), 1);
    EXPECT_EQ(int(Dictionary(spooled()[0])["count"]), 40);
    EXPECT_EQ(Dictionary(spooled()[0])["at"], Variant("draw (well.cpp:3)"));

    // The game crashes, and the next start finds its log under another name.
    log("ne\nhandle_crash: signal 11\n[1] here\n-- END OF BACKTRACE --\nERROR: afterwards\n");
    std::filesystem::rename(folder / "user/old/game.log", folder / "user/old/game2026-12-28T20.47.54.log");
    log("ERROR: long ago\n", "user/old/game2026-12-27T20.47.54.log");
    start_reports();
    start_reports();
    std::map<std::string, std::string> found;
    for (const Dictionary entry : spooled())
        found[text_of(entry["msg"])] = text_of(vformat("%s %d %s", entry["kind"], int(entry["count"]), entry["trace"]));
    EXPECT_EQ(found, (std::map<std::string, std::string>{
                         {"the well is dry", "error 40 "},
                         {"half a line", "script 1 "},
                         {"handle_crash: signal 11", "crash 1 [1] here\n-- END OF BACKTRACE --"},
                         {"afterwards", "error 1 "}}));
    for (int i = 0; i < 200; i++) log("ERROR: number " + std::to_string(i) + "\n");
    exchange(reports->scan_wait);
    EXPECT_EQ(spooled().size(), 150);
}

TEST_F(Service, a_report_stays_until_it_is_confirmed) {
    open();
    write("user/reports/2020-01-01.json", R"({"made":5,"entries":{"1":{"msg":"old"}}})");
    log("ERROR: new\n");
    for (const auto &[body, status] : {std::pair("\"ok\"", 500), {"okay", 200}, {R"({"status":"ok"})", 200}}) {
        service.answer("/api/report", body, status);
        exchange(reports->upload_wait);
        EXPECT_EQ(last_posted("/api/report")["id"], Variant(reports->device + "-2020-01-01-5"));
    }
    EXPECT_NEAR(reports->upload_wait, 2, 0.1);
    exchange(reports->upload_wait);
    EXPECT_EQ(service.posted("/api/report").size(), 4u);
    EXPECT_EQ(DirAccess::get_files_at(Reports::DIR()), PackedStringArray({"device.txt", "state.cfg.json"}));
}

} // namespace
