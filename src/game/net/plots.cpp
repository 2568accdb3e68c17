// The data that the others need to draw this farm on the shared map. When the layout changes, all of it is sent;
// otherwise only the levels that have changed since the last revision. A member who has missed a revision asks for
// everything.

#include "src/game/net.h"

#include "src/game/farm_data.h"
#include "src/game/record.h"
#include "src/game/shared_map.h"
#include "src/game/trade_home.h"

static constexpr int LONGEST_LEVELS = 30000, TOP_LEVEL = 99;
static constexpr int MOST_NODES = 4000; // limit for one farm, so that a peer's endless changes can't fill the memory
static constexpr float WHOLE_WITHIN_S = .2f;
// The texts that describe the layout: areas, extras and moves.
static constexpr struct {
    const char *key;
    int longest;
} LAYOUT[] = {{"r", 600}, {"x", 4000}, {"m", 2000}};

static String levels_text(const Dictionary &levels) {
    PackedStringArray entries;
    for (const Variant &id : levels.keys()) entries.push_back(vformat("%s:%d", id, int(levels[id])));
    return String(",").join(entries);
}

static Dictionary parsed_levels(const String &text) {
    Dictionary levels;
    for (const String &entry : text.split(",", false))
        if (const PackedStringArray fields = entry.split(":"); fields.size() == 2)
            levels[fields[0]] = CLAMP(fields[1].to_int(), int64_t(0), int64_t(TOP_LEVEL));
    return levels;
}

// ---- Sending

static bool has_same_layout(const Dictionary &a, const Dictionary &b) {
    for (const auto &part : LAYOUT)
        if (record::text(a, part.key) != record::text(b, part.key)) return false;
    return true;
}

static Dictionary changed_levels(const Dictionary &before, const Dictionary &levels) {
    Dictionary changed;
    for (const Variant &id : levels.keys())
        if (record::count(levels, id) != record::count(before, id)) changed[id] = levels[id];
    for (const Variant &id : before.keys())
        if (!levels.has(id)) changed[id] = 0;
    return changed;
}

void Net::_plot_tick() {
    World *farm = TradeHome::live();
    if (!farm) return;
    const Dictionary summary = SharedMap::summary_of(farm), levels = record::dictionary(summary, "b");
    Dictionary message;
    if (plot_dirty || plot_sent.is_empty() || !has_same_layout(summary, plot_sent)) {
        message = D({{"full", true}, {"b", levels_text(levels)}});
        for (const auto &part : LAYOUT) message[part.key] = record::text(summary, part.key);
    } else {
        const Dictionary changed = changed_levels(record::dictionary(plot_sent, "b"), levels);
        if (changed.is_empty()) return;
        message = D({{"base", plot_rev}, {"b", levels_text(changed)}});
    }
    message["rev"] = ++plot_rev;
    plot_dirty = false;
    plot_sent = summary;
    _to_all("plot", message);
}

void Net::_got_plot_req() {
    plot_dirty = true;
    plot_t = MIN(plot_t, WHOLE_WITHIN_S);
}

// ---- Receiving

static void apply_changes(Dictionary levels, const Dictionary &changed) {
    for (const Variant &id : changed.keys()) {
        if (int(changed[id]) == 0)
            levels.erase(id);
        else if (levels.has(id) || levels.size() < MOST_NODES)
            levels[id] = changed[id];
    }
}

void Net::_got_plot(int peer, const Dictionary &message) {
    const String levels = record::text(message, "b");
    if (levels.length() > LONGEST_LEVELS) return;
    Dictionary plot = record::dictionary(plots, peer);
    if (record::flag(message, "full")) {
        plots[peer] = plot = D({{"b", Dictionary()}});
        for (const auto &part : LAYOUT) plot[part.key] = record::text(message, part.key).left(part.longest);
    } else if (plot.is_empty() || int(plot["rev"]) != record::count(message, "base", -1, -1)) {
        return _send(peer, "plot_req", Dictionary());
    }
    apply_changes(plot["b"], parsed_levels(levels));
    plot["rev"] = record::count(message, "rev");
    emit_signal("plot_changed", peer);
}

void Net::_reset_plots() {
    plots.clear();
    plot_sent = Dictionary();
    plot_rev = 0;
}
