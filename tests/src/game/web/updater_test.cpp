#include "src/game/updater.h"
#include "src/game/web_service.h"
#include "tests/src/game/game_fixture.h"
#include "tests/src/game/web_stub.h"

namespace {

using UpdaterTest = GameTest;

TEST_F(UpdaterTest, order_of_versions) {
    const struct {
        const char *a, *b;
        bool newer;
    } cases[] = {
        {"1.10", "1.9", true},   {"1.4.10", "1.4.9", true}, {"2", "1.9.9", true},   {"1.2.0.1", "1.2", true},
        {"1.2", "1.2.0", false}, {"1.4", "1.4.0", false},   {"1.9", "1.10", false}, {"", "0.1", false},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(Updater::newer(c.a, c.b), c.newer) << c.a << " " << c.b;
        EXPECT_FALSE(c.newer && Updater::newer(c.b, c.a)) << c.a << " " << c.b;
    }
}

TEST_F(UpdaterTest, only_secure_links_are_opened) {
    const std::pair<const char *, String> cases[] = {
        {R"({"files":{"linux":"file:///bin/sh"},"page":"https://p"})", "https://p"},
        {R"({"files":{"linux":"http://l"},"page":"/etc/passwd"})", web_address("/")},
        {R"({"files":{"linux":["https://l"]},"page":"ftp://https://"})", web_address("/")},
    };
    for (const auto &[info, link] : cases) EXPECT_EQ(Updater::link(JSON::parse_string(info)), link) << info;
}

TEST_F(UpdaterTest, asks_the_service) {
    WebStub service({
        {"/new", R"({"version":"1.2","min":"1.0","files":{"windows":"w","linux":"https://l"},"page":"p"})"},
        {"/page", R"({"version":"2","files":{"windows":"w"},"page":"https://p"})"},
        {"/same", R"({"version":"1.0"})"},
        {"/other", R"({"latest":"9"})"},
        {"/list", "[1]"},
        {"/broken", "<html>"},
        {"/endless", R"({"version":")" + std::string(1000, '9') + R"("})"},
        {"/dense", R"({"version":"9","page":")" + std::string(5000, ',') + R"("})"},
        {"/huge", R"({"version":"9"})" + std::string(300'000, ' ')},
    });
    const std::string nowhere = "http://127.0.0.1:" + std::to_string(free_port()) + "/new";
    const struct {
        std::string url;
        const char *said, *link; // "": nothing found
        const char *fake = "";
    } cases[] = {
        {service.address() + "/new", "UPDATE server 1.2, mine 1.0", "https://l"},
        {service.address() + "/page", "UPDATE server 2, mine 1.0", "https://p"},
        {service.address() + "/same", "UPDATE server 1.0, mine 1.0", ""},
        {service.address() + "/same", "UPDATE server 1.0, mine 0.1", "", "--fakever=0.1"},
        {service.address() + "/other", "UPDATE bad answer: carry on", ""},
        {service.address() + "/list", "UPDATE bad answer: carry on", ""},
        {service.address() + "/broken", "UPDATE bad answer: carry on", ""},
        {service.address() + "/endless", "UPDATE bad answer: carry on", ""},
        {service.address() + "/dense", "UPDATE bad answer: carry on", ""},
        {service.address() + "/huge", "UPDATE no answer (result 7, http 200): carry on", ""},
        {service.address() + "/missing", "UPDATE no answer (result 0, http 404): carry on", ""},
        {nowhere, "UPDATE no answer (result 2, http 0): carry on", ""},
        {"", "UPDATE check skipped (no request)", ""},
    };
    for (const auto &c : cases) {
        set_switches({"--updurl=http://127.0.0.1:1/", "--updurl=" + c.url, c.fake});
        Dictionary found;
        testing::internal::CaptureStdout();
        Updater *updater = memnew(Updater);
        updater->connect(
            "found", Callable(memnew(FunctionCallable(updater, [&](const Variant **info, int) { found = *info[0]; }))));
        root->add_child(updater);
        const bool asks = *c.said && c.url != "";
        if (asks) until([&] { return updater->get_child_count() == 0; }, [&] { frame(); });
        const std::string said = testing::internal::GetCapturedStdout();
        EXPECT_EQ(said, std::string(c.said) + "\n") << c.url;
        EXPECT_EQ(found.is_empty(), !*c.link && !*c.fake) << c.url;
        EXPECT_EQ(text_of(Updater::link(found)), c.link) << c.url;
        memdelete(updater);
    }
}

} // namespace
