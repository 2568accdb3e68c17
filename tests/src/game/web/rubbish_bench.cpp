#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/inbox.h"
#include "src/game/menu.h"
#include "src/game/reports.h"
#include "src/game/web/service_request.h"
#include "tests/src/game/bench_start.h"
#include "tests/src/game/farm_fixture.h"
#include "tests/src/game/web_stub.h"

#include <benchmark/benchmark.h>

// What the worst answers that the game still reads cost the processor: the longest frame from the question until all
// that came of the answer is shown, on the full farm, which stands still, or on the title. It should stay under 8 ms.

namespace {

constexpr int FRAMES_AFTER = 3; // a card is laid out after the frame that made it

enum Asker { INBOX, BOARD, PING, UPDATE };

struct Rubbish {
    const char *name;
    Asker asker;
    const char *head, *repeated, *tail;
    int times = INT32_MAX; // fewer: as many values as the game still reads; blanks fill the rest

    std::string text() const {
        std::string body = head;
        const size_t room = LONGEST_REPLY_BYTES - 1 - body.size() - std::strlen(tail);
        for (int i = MIN(times, int(room / std::strlen(repeated))); i > 0; i--) body += repeated;
        body += tail;
        body.resize(LONGEST_REPLY_BYTES - 1, ' ');
        return body;
    }
};

// clang-format off
const Rubbish RUBBISH[] = {
    {"a_sound_message", INBOX,  R"({"items":[{"type":"message","text":"HELLO"}]})", " ", ""},
    {"no_json",         INBOX,  "",                "<p>é\xff",  ""},
    {"brackets",        INBOX,  "",                "[",         ""},
    {"numbers",         PING,   R"({"inbox":[)",   "1,",        "1]}"},
    {"lists",           PING,   R"({"inbox":[)",   "[],",       "1]}"},
    {"fewer_lists",     PING,   R"({"inbox":[)",   "[],",       "1]}", 2000},
    {"empty_items",     INBOX,  R"({"items":[)",   "{},",       "{}]}"},
    {"too_many_eggs",   INBOX,  R"({"items":[)",   R"({"group":"goods","kind":"egg","n":2e9},)", "{}]}"},
    {"fewer_eggs",      INBOX,  R"({"items":[)",   R"({"group":"goods","kind":"egg","n":2e9},)", "{}]}", 1000},
    {"a_list_as_id",    INBOX,  R"({"items":[{"type":"message","id":[)", "1.5,", "1]}]}"},
    {"a_long_message",  INBOX,  R"({"items":[{"type":"message","text":")", "WORD ", R"("}]})"},
    {"a_long_board",    BOARD,  R"({"today":[)",   "{},",       "{}]}"},
    {"a_shorter_board", BOARD,  R"({"today":[)",   "{},",       "{}]}", 2000},
    {"a_sound_version", UPDATE, R"({"version":"9"})", " ",      ""}, // the title's first frame counts in these
    {"a_long_version",  UPDATE, R"({"version":")", "9.",        R"("})"},
    {"long_news",       UPDATE, R"({"version":"9","notes":{"en":[")", "WORD ", R"("]}})"},
    {"much_news",       UPDATE, R"({"version":"9","notes":{"en":[)", R"("A",)", R"("A"]}})", 4000},
};
// clang-format on

class Rig : public FarmTest {
    WebStub service;
    Reports *reports = nullptr;

    void TestBody() override {}
    bool is_waiting() const {
        for (const Variant &request : root->find_children("*", "HTTPRequest", true, false))
            if (!is_idle(vcast<HTTPRequest>(request))) return true;
        return false;
    }
    double timed_frame_ms() {
        const double start_s = busy_s();
        step(1e-6);
        return (busy_s() - start_s) * 1000;
    }

public:
    Rig() {
        SetUp();
        const std::string at = service.address();
        build(farm_with(), {"--maxfarm", "--inboxurl=" + at + "/api/inbox", "--pingurl=" + at + "/api/ping",
                            "--updurl=" + at + "/latest"});
        reports = add<Reports>("Reports");
        reports->ping_wait = reports->scan_wait = reports->upload_wait = INFINITY;
        world->inbox->poll_wait = world->inbox->board_wait = INFINITY;
        play(20);
        world->set_process_mode(Node::PROCESS_MODE_DISABLED);
        world->inbox->set_process_mode(Node::PROCESS_MODE_ALWAYS);
    }
    ~Rig() override { TearDown(); }

    double longest_frame_ms(const Rubbish &rubbish) {
        for (const char *page : {"/api/inbox", "/api/top", "/api/ping", "/latest"})
            service.answer(page, rubbish.text());
        world->hud->_clear_overlay();
        save->net_done.clear();
        step(1e-6);
        Menu *title = rubbish.asker == UPDATE ? add<Menu>("Menu") : nullptr;
        if (rubbish.asker == INBOX) world->inbox->poll_wait = 0;
        if (rubbish.asker == PING) reports->ping_wait = 0;
        if (rubbish.asker == BOARD) {
            world->hud->show_board("TODAY");
            world->inbox->ask_board();
        }

        double longest_ms = timed_frame_ms();
        while (is_waiting()) longest_ms = std::max(longest_ms, timed_frame_ms());
        for (int i = 0; i < FRAMES_AFTER; i++) longest_ms = std::max(longest_ms, timed_frame_ms());
        if (title) memdelete(title);
        return longest_ms;
    }
};

void the_longest_frame(benchmark::State &state) {
    static Rig &rig = *new Rig;
    const Rubbish &rubbish = RUBBISH[state.range()];
    state.SetLabel(rubbish.name);
    for (auto _ : state) state.SetIterationTime(rig.longest_frame_ms(rubbish) / 1000);
}
BENCHMARK(the_longest_frame)
    ->DenseRange(0, std::size(RUBBISH) - 1)
    ->UseManualTime()
    ->Iterations(10)
    ->Unit(benchmark::kMillisecond);

} // namespace
