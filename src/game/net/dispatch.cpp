#include "src/game/net.h"

#include "src/game/coop.h"
#include "src/game/farm_data.h"
#include "src/game/record.h"

#include <godot_cpp/classes/multiplayer_api.hpp>

namespace {

constexpr int NEWS_LENGTH = 80, REASON_LENGTH = 80, WORD_LENGTH = 16, TOP_NEWS_LEVEL = 2;

// Who may send a message, and to whom.
enum Way {
    KNOCK,     // a player who wants to join, to the host
    VERDICT,   // the host, to a player who wants to join
    TO_HOST,   // a member, to the host
    FROM_HOST, // the host, to a member
    ON_LINK,   // TO_HOST or FROM_HOST
    RELAYED,   // any member to any other; between clients the host passes it on
};

constexpr bool URGENT = true; // a player is waiting for the message, so it is sent at once

// A received message, after the check that its sender may send it.
struct Letter {
    Net &net;
    int peer; // the sender
    const String &type;
    const Dictionary &fields;

    String text(const char *key) const { return record::text(fields, key); }
    String id() const { return text("id"); }
    String why() const { return text("why").left(REASON_LENGTH); }
    float truck_s() const { return float(record::number(fields, "sh", -1, -1)); }
};

} // namespace

struct Net::Message {
    const char *type;
    Way way;
    void (*handle)(const Letter &);
    bool urgent = false;
};

const Net::Message *Net::_message(const String &type) {
    using L = const Letter &;
    static constexpr auto act = [](L l) {
        const int level = record::count(l.fields, "l", 0, 0, TOP_NEWS_LEVEL);
        l.net._got_event(l.peer, l.text("t").left(NEWS_LENGTH), level, l.text("w"));
    };
    static constexpr auto chat = [](L l) {
        if (l.net.is_host())
            l.net._host_chat(l.peer, l.fields);
        else
            l.net._got_chat(l.fields, true);
    };
    static constexpr auto refusal = [](L l) { l.net._got_refusal(l.peer, l.id(), l.type, l.why()); };
    static constexpr auto closed = [](L l) { l.net._got_closed(l.peer, l.id(), l.type); };
    static constexpr auto follow_answer = [](L l) {
        l.net._got_follow_answer(l.peer, l.type == "fol_ok", l.why().left(WORD_LENGTH));
    };

    // clang-format off
    static constexpr Message MESSAGES[] = {
        // the room
        {"st",        ON_LINK,   [](L l) { l.net._got_status(l.peer, l.fields); }},
        {"fwd",       TO_HOST,   [](L l) { l.net._relay(l.peer, l.fields); }, URGENT},
        {"via",       FROM_HOST, [](L l) { l.net._got_relayed(l.fields); }, URGENT},
        {"join_req",  KNOCK,     [](L l) { l.net._got_join_request(l.peer, l.fields); }},
        {"who",       VERDICT,   [](L l) { l.net._got_challenge(l.fields); }},
        {"join_ok",   VERDICT,   [](L l) { l.net._joined(l.fields); }},
        {"join_no",   VERDICT,   [](L l) { l.net._refused(l.fields); }},
        {"twin",      ON_LINK,   [](L l) { l.net._got_twin(l.peer, l.fields); }},
        {"roster",    FROM_HOST, [](L l) { l.net._apply_roster(l.fields); }},
        {"migrate",   FROM_HOST, [](L l) { l.net._got_migrate(l.fields); }},
        {"kicked",    FROM_HOST, [](L l) { l.net._got_kicked(); }},
        {"bye",       ON_LINK,   [](L l) { l.net._got_bye(l.peer); }},
        {"hold",      RELAYED,   [](L l) { l.net._got_hold(l.peer, l.fields); }},
        // talk and pictures
        {"act",       RELAYED,   act},
        {"chat",      ON_LINK,   chat, URGENT},
        {"chat_hist", FROM_HOST, [](L l) { l.net._got_chat_hist(l.fields); }},
        {"av_req",    ON_LINK,   [](L l) { l.net._got_av_req(l.peer, l.text("h")); }},
        {"av_data",   ON_LINK,   [](L l) { l.net._got_av_data(l.fields); }},
        // trades
        {"offer",     RELAYED,   [](L l) { l.net._got_offer(l.peer, l.fields); }, URGENT},
        {"accept",    RELAYED,   [](L l) { l.net._got_accept(l.peer, l.id()); }, URGENT},
        {"go",        RELAYED,   [](L l) { l.net._got_go(l.peer, l.id(), l.truck_s()); }, URGENT},
        {"decline",   RELAYED,   refusal, URGENT},
        {"fail",      RELAYED,   refusal, URGENT},
        {"busy",      RELAYED,   refusal, URGENT},
        {"cancel",    RELAYED,   closed, URGENT},
        {"gone",      RELAYED,   closed},
        // gifts and trucks
        {"gift",      RELAYED,   [](L l) { l.net._got_gift(l.peer, l.fields); }, URGENT},
        {"gift_ok",   RELAYED,   [](L l) { l.net._got_gift_ok(l.peer, l.id(), l.truck_s()); }, URGENT},
        {"gift_no",   RELAYED,   [](L l) { l.net._got_gift_no(l.peer, l.id(), l.why()); }, URGENT},
        {"ship_seen", RELAYED,   [](L l) { l.net._got_ship_seen(l.fields); }},
        // each other's farms
        {"plot",      RELAYED,   [](L l) { l.net._got_plot(l.peer, l.fields); }},
        {"plot_req",  RELAYED,   [](L l) { l.net._got_plot_req(); }},
        {"farm_req",  RELAYED,   [](L l) { l.net._got_farm_req(l.peer); }},
        {"farm",      RELAYED,   [](L l) { l.net._got_farm(l.peer, l.fields); }},
        {"fol_ask",   RELAYED,   [](L l) { l.net._got_follow_request(l.peer); }, URGENT},
        {"fol_ok",    RELAYED,   follow_answer, URGENT},
        {"fol_no",    RELAYED,   follow_answer, URGENT},
        // the team's weekly goal, and the web service
        {"co",        TO_HOST,   [](L l) { l.net.coop->got_contrib(l.peer, l.fields); }},
        {"cw",        FROM_HOST, [](L l) { l.net.coop->got_week(l.fields); }},
        {"pres",      TO_HOST,   [](L l) { l.net._got_presence(l.peer, l.fields); }},
    };
    // clang-format on
    for (const Message &message : MESSAGES)
        if (type == message.type) return &message;
    return nullptr;
}

bool Net::_is_urgent(const String &type) {
    const Message *message = _message(type);
    return message && message->urgent;
}

bool Net::_may_send(int from, const Message &message) const {
    const bool is_known = _is_trusted(from) || (online() && from == self_id);
    switch (message.way) {
    case KNOCK: return is_host() && !is_known;
    case VERDICT: return from == HOST && (state == AWAITING_ADMISSION || state == RECONNECTING);
    case TO_HOST: return is_known && is_host();
    case FROM_HOST: return is_known && !is_host() && from == HOST;
    case ON_LINK: return is_known;
    case RELAYED: return is_known && roster.has(from) && from != self_id;
    }
    return false;
}

void Net::_handle(int from, const String &type, const Dictionary &fields) {
    const Message *message = _message(type);
    if (message && _may_send(from, *message)) message->handle({*this, from, type, fields});
}

// ---- Between two clients

// Returns the row of MESSAGES for the message in an envelope, or null if that message may not be relayed.
const Net::Message *Net::_enclosed(const Dictionary &envelope) {
    const Message *message = _message(record::text(envelope, "t"));
    const bool has_fields = envelope.get("d", Variant()).get_type() == Variant::DICTIONARY;
    return message && message->way == RELAYED && has_fields ? message : nullptr;
}

void Net::_relay(int from, const Dictionary &envelope) {
    if (!_enclosed(envelope)) return;
    const int to = record::count(envelope, "to", 0, 0, INT32_MAX);
    if (to == HOST)
        _handle(from, envelope["t"], envelope["d"]);
    else if (to != from)
        _send(to, "via", D({{"f", from}, {"t", envelope["t"]}, {"d", envelope["d"]}}));
}

void Net::_got_relayed(const Dictionary &envelope) {
    const Message *message = _enclosed(envelope);
    const int writer = record::count(envelope, "f", 0, 0, INT32_MAX);
    if (message && writer != self_id && roster.has(writer))
        message->handle({*this, writer, envelope["t"], envelope["d"]});
}
