// A random walk over everything that moves money, goods and levels, with the sum of them before and after each deed.

#include "src/game/bank.h"
#include "src/game/callable_helpers.h"
#include "src/game/coop.h"
#include "src/game/market.h"
#include "src/game/player.h"
#include "src/game/schedule.h"
#include "src/game/security.h"
#include "src/game/services.h"
#include "src/game/staff.h"
#include "src/game/trade_home.h"
#include "src/game/wolves.h"
#include "tests/src/game/holdings.h"
#include "tests/src/game/room_fixture.h"

#include <random>

namespace {

// A deed takes no time, or only lets the carriers walk. Between two deeds the farm lives on, and nothing is compared.
class RandomWalk : public RoomTest, public testing::WithParamInterface<int> {
protected:
    struct Deed {
        const char *name;
        bool (RandomWalk::*act)(); // false: there was nothing to do
    };
    static const std::vector<Deed> DEEDS;

    // The changes that the running deed should make. It adds them here while it acts; all else must stay the same.
    struct Change {
        // The sum of a thing may change by at least least and at most most. Adding shifts both
        // ends, so a deed that books -200 and then +50 ends at exactly -150.
        int64_t least = 0, most = 0;
        void operator+=(int64_t n) { least += n, most += n; }
    };
    static constexpr Change MAY_GROW{0, INT64_MAX}; // a new yard brings feed, a new farmer level free land
    // Looking up a thing that is not there yet creates it with 0 to 0. An entry with no change
    // still counts: it makes the map non-empty, and that alone has the step compared.
    std::map<std::string, Change> expected;
    // The range for things without an entry in expected. For a named thing other than money it can
    // raise the upper end but does not lower what must arrive.
    Change others;

    static constexpr int TOP = 99; // level: what the catalogue has
    std::mt19937 random;
    // bob is the peer id of the friend in the room, ids the last number that new_id() gave out.
    int bob = 0, ids = 0;
    std::map<String, String> home_of; // what is under way with a friend -> the farm that it left or is bound for
    std::map<String, Holdings> left;  // farm -> as it was left

    // Both generators get the seed, the test's own and Godot's, because the walk draws from one
    // and UtilityFunctions from the other. The static World settings must be in place before
    // build(), and a room needs a farm, so meet_bob() comes last.
    void SetUp() override {
        RoomTest::SetUp();
        const int seed = GetParam();
        random.seed(unsigned(seed));
        UtilityFunctions::seed(seed);
        const Dictionary farms[] = {
            farm_with(),
            farm_with({{"land_food", 1}, {"coop_b", 5}, {"barn_a", 3}}),
            farm_with({{"bread_factory_belt", 2}, {"mayo_factory_belt", 2}, {"security", 1}}),
            farm_with({{"diner_waiter", 2}, {"diner_pantry", 2}, {"worker_homes", TOP}, {"canteen", TOP}}),
        };
        World::stage = 10 * below(12);  // levels more
        World::max_all = seed % 9 == 0; // beyond the usual run: it takes half a minute
        build(farms[seed % std::size(farms)]);
        // max_all is static and would also apply to the builds that later deeds make.
        World::max_all = false;
        net->coop->set_process(false); // no reward for the time together
        // Gives waiters something to carry from the start. Not each of these farms has a kitchen,
        // hence the null check.
        if (const auto *kitchen = world->station<Machine>("diner_kitchen")) stock(kitchen->output, "breakfast", 40);
        meet_bob();
    }
    void live_on(double seconds) { play(seconds, .1); }

    // Gives 0 to n - 1, so n must be at least 1. below(2) serves as a coin, and below(8) is zero
    // one time in eight.
    int below(int64_t n) { return int(std::uniform_int_distribution<int64_t>(0, n - 1)(random)); }
    template <typename List> auto any(const List &list) { return list[below(int64_t(std::size(list)))]; }
    Variant any(const Array &list) { return list[below(list.size())]; }
    String new_id() { return vformat("%d", ++ids); }

    void expect(const String &thing, int64_t change) { expected[text_of(thing)] += change; }
    // The gift is booked too, so it cancels out: 300 given and a price of 200 paid must leave
    // money at +100.
    void give_money(int64_t amount) { // so that it can be spent
        world->money += amount;
        expect("money", amount);
    }
    // The world is a new object afterwards, so no pointer to a station, pad or tile may be kept
    // across this call.
    void rebuild() {
        reload_unsaved();
        world->check_annex(); // as the schedule soon does
    }

    // With what is under way with friends.
    Holdings count() {
        Holdings all(*world);
        const auto add = [&](const Dictionary &table, auto stake) {
            // The first count that meets an id ties it to the current farm, and later counts take
            // it in only there. A gift first counted on farm A is thus skipped while B is played,
            // and found again back on A.
            for (const String id : table.keys())
                if (home_of.try_emplace(id, save->farm_id(-1)).first->second == save->farm_id(-1)) stake(table[id]);
        };
        add(save->net_await, [&](const Dictionary &open) { all.add_stake(open, open["side"] == Variant("sell")); });
        // Money travels under the kind "$" but is held as "money", so it has to be renamed to
        // cancel against the player's purse.
        add(save->net_gift, [&](const Dictionary &open) {
            const String kind = open["kind"];
            all.add(kind == "$" ? String("money") : kind, "gift", record::whole(open, "n"));
        });
        // One load can bring both goods and money, and each is added under its own name.
        add(save->net_ship, [&](const Dictionary &load) {
            all.add(record::text(load, "kind"), "truck", record::count(load, "n"));
            all.add("money", "truck", record::whole(load, "money"));
        });
        return all;
    }
    int64_t rewards() const { return world->flow_other + world->flow_missions; } // since the build

    // "" when all is explained, otherwise one line per thing.
    std::string unexplained(const Holdings &before, const Holdings &after) const {
        auto changes = after.things;
        for (const auto &[thing, holders] : before.things)
            for (const auto &[holder, n] : holders) changes[thing][holder] -= n;
        // Creates a zero entry for a thing that was expected but is found in neither count, so
        // that a change that failed to happen is reported as well.
        for (const auto &[thing, change] : expected) changes[thing];

        std::string lines;
        for (const auto &[thing, holders] : changes) {
            int64_t sum = 0;
            std::string who;
            for (const auto &[holder, n] : holders) {
                sum += n;
                if (n != 0) who += " " + holder + (n > 0 ? " +" : " ") + std::to_string(n) + ",";
            }
            const auto named = expected.find(thing);
            const Change should = named == expected.end() ? others : named->second;
            // After a deed with MAY_GROW a named thing may grow beyond its own amount, as a new
            // yard may bring more of it. Money is kept exact even then.
            const int64_t most = thing == "money" ? should.most : std::max(should.most, others.most);
            if (sum < should.least || sum > most)
                lines += thing + " " + std::to_string(sum) + ", not " + std::to_string(should.least) + ":" + who + "\n";
        }
        return lines;
    }

    // ---- Spending

    Array open_pads() const {
        Array open;
        for (const String id : world->pads.keys())
            if (const UnlockTile *pad = world->pad_of(id); pad && !pad->done) open.push_back(id);
        return open;
    }
    // The check for an empty list must come first, since any() cannot draw from nothing.
    bool pay_into_a_pad() {
        const Array pads = open_pads();
        return !pads.is_empty() && pay_into(world->pad_of(any(pads)));
    }
    bool pay_for_an_annex() {
        FarmSchedule *schedule = world->schedule;
        // With peaks this high check_annex() puts up a pad if there is still an annex to build.
        // The canteen is tried first, and the deed reports false if neither kind is waiting.
        schedule->lunch_peak = schedule->sleep_peak = 999; // so many had no bed and no seat
        world->check_annex();
        for (const char *type : {"canteen", "homes"})
            if (UnlockTile *pad = world->pad_of(world->annex_waiting(type))) return pay_into(pad);
        return false;
    }
    // The player may step off before the pad is paid.
    bool pay_into(UnlockTile *pad) {
        // Node and cost are read before the player steps on, so the deed is booked at what the pad
        // offered then.
        const Dictionary node = pad->node;
        const int cost = pad->cost;
        // For a cost of 100 the gift is 0 to 199, so it covers the price by itself about half the
        // time. The stay below is .3 to 1.6.
        give_money(below(2 * cost));
        pad->on_stand(world, .3f + .1f * float(below(14)));
        pad->on_leave();
        // Nothing but the gift is booked here: a part payment that lies in the pad is still the
        // farm's money and has to be counted there.
        if (!pad->done) return true;
        expect("money", -cost);
        expect(Holdings::thing_of(node), 1);
        others = MAY_GROW;
        return true;
    }
    bool buy_from_the_trader() {
        const int choice = below(4);
        if (choice == 0) {
            const Array goods = world->market->available();
            if (goods.is_empty()) return false;
            const String kind = any(goods);
            const int price = TraderMarket::pack_price(kind);
            give_money(price);
            // A text in return is a refusal. The deed then reports false but is compared all the
            // same, because give_money() has already made an entry: the whole gift must still be
            // there.
            if (!world->market->buy_pack(kind).is_empty()) return false;
            expect("money", -price);
            expect(kind, TraderMarket::pack_qty(kind));
        } else if (choice == 1) {
            const String type = any(world->market->build_types());
            const int price = world->market->extra_price(type);
            give_money(price);
            // On a refusal just the gift is booked, so a price that was taken anyway would show
            // up.
            if (!world->market->buy_extra(type).is_empty()) return true;
            expect("money", -price);
            others = MAY_GROW;
        } else if (choice == 2) {
            const Array jobs = world->market->helper_options();
            if (jobs.is_empty()) return false;
            const Array job = any(jobs);
            give_money(job[OPTION_PRICE]);
            world->market->hire(job[OPTION_ID], job[OPTION_PRICE]);
            expect("money", -int64_t(job[OPTION_PRICE]));
            others = MAY_GROW;
        } else {
            const Array goods = world->market->sellable();
            if (goods.is_empty()) return false;
            const String kind = any(goods);
            // Capped by the stock, so the booked loss is what there is to sell: a draw of 25 with
            // 8 in stock sells 8.
            const int n = MIN(1 + below(30), world->market->stock(kind));
            world->market->sell(kind, n);
            // The proceeds are not booked here. Money may change by no more than the test adds
            // from rewards(), so they have to appear in the world's flow counters.
            expect(kind, -n);
        }
        return true;
    }

    // ---- Goods on their way

    // Nothing is made or sold: what helpers, belts and the player carry only changes hands.
    bool carry_on() {
        std::vector<Node *> carriers;
        for (Node *node : all_below(world))
            if (Object::cast_to<Hauler>(node) || Object::cast_to<Conveyor>(node) || Object::cast_to<DinerWaiter>(node))
                carriers.push_back(node);
        // From 50 to 299 rounds of a tenth of a second, which is 5 to 30 seconds of walking.
        for (int i = 50 + below(250); i > 0; i--)
            for (Node *carrier : carriers) {
                // A direct call to _process() ignores the process mode, so carriers in a frozen
                // area must be left out here.
                if (!carrier->can_process()) continue;
                auto *walker = Object::cast_to<WalkerCore>(carrier);
                if (walker) walker->in_far_step = true; // even for walkers in view
                carrier->_process(.1);
                if (walker) walker->in_far_step = false;
            }
        for (int i = 0; i < 3; i++) {
            // At three zones drawn at random the player's transfers run up to 19 times each,
            // without his having to walk there.
            const Ref<Zone> zone = any(world->zones);
            for (int goods = below(20); goods > 0; goods--) world->_transfers(zone->pos);
        }
        return true;
    }
    // Cash that lies on a tile already counts as the farm's money, so the sum grows here and not
    // when it is collected.
    bool customers_pay() {
        for (const Variant &tile : world->cash_tiles) {
            const int amount = below(500);
            vcast<CashTile>(tile)->add_quiet(amount, 50);
            expect("money", amount);
        }
        return true;
    }
    bool collect_cash() {
        return world->cash_mult == 1 && world->collect_all() > 0; // else a perk adds to it
    }

    // ---- The farm is built anew

    bool restart() {
        if (below(2))
            world->save_now();
        else
            memdelete(std::exchange(world, nullptr)); // saves as it leaves the tree
        rebuild();
        return true;
    }
    bool move_a_building() {
        Array movable;
        for (const String id : world->stations.keys())
            if (!world->move_home(id).is_empty()) movable.push_back(id);
        if (movable.is_empty()) return false;
        const String id = any(movable);
        const Dictionary lots = world->move_lots(id);
        // Going home is a choice just for a building that has been moved, and is asked for with no
        // area and lot -1.
        const bool home = world->moves.has(id) && below(2);
        if (!home && lots.is_empty()) return false;
        const String area = home ? String() : String(any(lots.keys()));
        EXPECT_FALSE(world->is_frozen(area)) << "the bank would take " << text_of(id) << " too";
        world->move_building(id, area, home ? -1 : int(lots[area]));
        // An accepted move sets loading and waits for the rebuild. A refused one leaves the world
        // as it is, and the comparison then proves that it cost nothing.
        if (!world->loading) return true; // there is no place for it now
        rebuild();
        return true;
    }
    bool play_another_farm() {
        if (save->farms.size() < 3 && below(2) == 0) {
            // The count has to come before the switch: it ties what is under way to the farm being
            // left, and the test compares with it when the walk returns there.
            left.insert_or_assign(save->farm_id(-1), count());
            world->save_now();
            world->loading = true;
            World::stage = 20;
            save->new_farm();
            save->data = farm_with({}, 500);
            build(save->data);
            return false; // there is nothing yet to compare it with
        }
        const int next = below(save->farms.size());
        if (next == save->active) return false;
        left.insert_or_assign(save->farm_id(-1), count());
        // From here on farm_id(-1) names the other farm, so the test takes its "before" from left
        // instead of from the count made ahead of the deed.
        net->play_farm(next, Callable());
        rebuild();
        return true;
    }
    // The friend's farm lives for a second, but nothing that is made there may reach ours. A gift
    // received during the visit is the one thing that must come home.
    bool visit_a_friend() {
        world->save_now();
        world->loading = true;
        save->begin_visit(farm_with({{"coop_a", 4}}, 5));
        // Says whose farm is on show, so it is set before the visit is built and cleared before
        // our own farm is built again.
        World::visit_peer = bob;
        build(save->data);
        live_on(1);
        if (below(2)) get_a_gift();
        save->end_visit();
        World::visit_peer = 0;
        build(save->data);
        return true;
    }

    // ---- Losses

    Producer *any_yard() {
        Array yards;
        for (const Variant &yard : world->producers)
            if (vcast<Producer>(yard)) yards.push_back(yard);
        return yards.is_empty() ? nullptr : vcast<Producer>(any(yards));
    }
    static String herd_of(const Producer *yard) { return "a:" + yard->kind; }

    bool wolves_come() {
        FarmWolves *wolves = world->wolves;
        // Out on the service land, away from the yards, so that the player does not get in the
        // way.
        world->player->set_position(Vector3(-72, 0, 3));
        std::map<String, int> herds;
        // Called with -1 before the attack and 1 after it, which leaves the change per herd: coops
        // of level 4 and 2 start at -6, and if one falls to 3 the end is -1.
        const auto count_herds = [&](int sign) {
            for (const Variant &yard : world->producers)
                herds[herd_of(vcast<Producer>(yard))] += sign * vcast<Producer>(yard)->level;
        };
        count_herds(-1);
        wolves->t_next = 0;
        wolves->_process(.1);
        if (!wolves->active()) return false;
        // Ends when the wolves are gone, or after 200 seconds of game time at the latest.
        for (int i = 0; i < 2000 && wolves->active(); i++) wolves->_process(.1);
        count_herds(1);
        int lost = 0;
        for (const auto &[herd, change] : herds) {
            expect(herd, change);
            lost -= change;
        }
        // The levels that the yards really lost must agree with the number that the wolves keep
        // themselves.
        EXPECT_EQ(lost, wolves->lost);
        return true;
    }
    bool a_thief_comes() {
        FarmSecurity *security = world->security;
        world->player->set_position(Vector3(-72, 0, 3));
        if (!security->_thieves_on() || security->thief) return false;
        security->t_next = 0;
        security->_process(.1);
        if (!security->thief) return false;
        // Read as soon as he appears, before he has taken anything.
        const int64_t cash = security->loss();
        String kind;
        // He looks at what he is after. If that is the tray of a yard, its kind tells which goods
        // will be missing; otherwise kind stays empty and no goods are booked.
        for (const Variant &yard : world->producers)
            if (vcast<Producer>(yard)->tray->get_global_position() == security->thief->looks_at)
                kind = vcast<Producer>(yard)->kind;
        // The thief and the security node take turns, as they would in the game, until he runs
        // with his loot or 100 seconds have passed.
        for (int i = 0; i < 1000 && !security->thief->running_off; i++) {
            security->thief->_process(.1);
            security->_process(.1);
        }
        expect("money", -cash);
        if (!kind.is_empty()) expect(kind, -security->stolen);
        return true;
    }
    bool a_yard_falls_sick() {
        FarmServices *services = world->services;
        Producer *yard = any_yard();
        if (!yard || services->jobs.has(yard) || !FarmServices::VET_PRODUCTS().has(yard->kind)) return false;
        // A yard of level 1 keeps its last animal, so the loss is booked from level 2 on.
        if (yard->level > 1) expect(herd_of(yard), -1);
        // Puts the next breakdown far beyond the 300 seconds below. They pass in one step, with
        // nobody treating the yard, and just this one sickness may run its course.
        services->t_next = 1e9f;
        services->_break(yard, "vet");
        services->open_med();
        services->_process(300);
        return true;
    }

    // ---- The bank

    bool borrow() {
        if (world->bank->active()) {
            const int64_t debt = world->bank->remaining();
            // The debt is given and paid at once, so repaying must leave the money as it was.
            give_money(debt);
            expect("money", -debt);
            return world->bank->pay_all();
        }
        // Half the draws take the last offer directly, which makes the newest land more likely
        // than the rest.
        const Array offers = world->bank->options(); // the newest land is the last
        return !offers.is_empty() && world->bank->take(Dictionary(below(2) ? offers.back() : any(offers))["region"]);
    }
    bool miss_a_payment() {
        if (!world->bank->active()) borrow();
        if (!world->bank->active() || world->is_frozen(world->bank->loan.region)) return false;
        world->bank->set_process(false); // it would take what is due, now that there is money
        FarmBank::Loan &loan = world->bank->loan;
        // The state after a missed payment is written by hand. The loan's own flag and the stop in
        // the world belong together, so both are set.
        loan.missed_n = 1;
        loan.missed_at = FarmBank::now();
        loan.frozen = true;
        world->freeze_region(world->bank->loan.region, true);
        return true;
    }
    // As the bank does after the last chance. Goods under way may count for the lost area or for the rest.
    bool lose_an_area() {
        if (!world->bank->active()) return false;
        const String area = world->bank->loan.region;
        for (const Dictionary node : FarmData::nodes())
            if (FarmData::on_region(node, area)) expect(Holdings::thing_of(node), -world->level_of(node["id"]));

        constexpr float HALF_AREA_M = 12;
        const float middle = FarmData::region(area)["x"];
        // A set, because zones can share a pile, and a pile counted twice would demand more goods
        // than there are.
        std::set<const PileCore *> safe;
        for (const Ref<Zone> zone : world->zones)
            if (zone->pile && std::abs(zone->pos.x - middle) > HALF_AREA_M && zone->holder != Zone::TRUCK)
                safe.insert(zone->pile);
        // First all of a kind may be lost, then the safe piles are taken back. Of 30 eggs with 12
        // in safe piles, least becomes -30 + 12 = -18 while most stays 0.
        for (const auto &[thing, holders] : count().things)
            if (FarmData::PRICE().has(thing.c_str()))
                for (const auto &[holder, n] : holders) expected[thing].least -= n;
        for (const PileCore *pile : safe)
            for (const PileCore::KindCount &goods : pile->counts) expected[text_of(goods.kind)].least += goods.n;

        // The loan goes first and the area is thawed before it is taken, so the rebuilt farm has
        // neither debt nor freeze left over.
        world->bank->loan = {};
        world->freeze_region(area, false);
        world->foreclose(area);
        rebuild();
        return true;
    }

    // ---- Friends

    void meet_bob() {
        host_room(below(2) ? "map" : "sep");
        bob = admit("BOB");
        net->coop->can_gift();     // starts the day,
        save->coop["trades"] = 99; // whose bonuses are all paid
    }
    // Whatever is still under way comes back by itself.
    bool be_alone_for_days() {
        constexpr double FOUR_DAYS_S = 4 * 86400;
        net->leave();
        // The farm itself stands still, or four days of production would hide whether everything
        // came back. The net runs on meanwhile.
        world->set_process_mode(Node::PROCESS_MODE_DISABLED);
        pass(FOUR_DAYS_S);
        live_on(5);
        world->set_process_mode(Node::PROCESS_MODE_PAUSABLE);
        const Holdings all = count();
        for (const auto &[thing, holders] : all.things)
            for (const char *away : {"stake", "gift", "truck"})
                EXPECT_FALSE(holders.contains(away)) << "still out: " << thing << " in a " << away;
        // Later deeds need a friend in the room again.
        meet_bob();
        return true;
    }

    // Money must stay first: trade() draws from index 1 on, because money cannot be traded for
    // money.
    static constexpr const char *TRADED[] = {"$", "egg", "corn", "milk", "a:egg", "a:milk", "a:calf"};

    bool get_a_gift() {
        const String kind = any(TRADED);
        const int n = 1 + below(5);
        // Forgets earlier answers, so that a gift_ok found below belongs to this gift. Without one
        // the gift was refused and must change nothing.
        forget_sent();
        receive(bob, "gift", D({{"id", new_id()}, {"kind", kind}, {"n", n}}));
        if (!sent(bob, "gift_ok").is_empty()) expect(kind == "$" ? String("money") : kind, n);
        return true;
    }
    bool give_a_gift() {
        const String kind = any(TRADED);
        const int n = 1 + below(5);
        forget_sent();
        if (!net->gift(bob, kind, n).is_empty()) return false;
        const Dictionary gift = sent(bob, "gift")[0];
        // 0 sends the gift back, 1 completes it, and 2 leaves it unanswered. An unanswered gift
        // stays in net_gift, where count() still finds it as ours.
        const int answer = below(3);
        if (answer == 0) receive(bob, "gift_no", gift);
        if (answer == 1) {
            receive(bob, "gift_ok", gift);
            expect(kind == "$" ? String("money") : kind, -n);
        }
        return true;
    }
    // "side" is the offerer's.
    bool trade() {
        // we_buy is seen from our side whoever makes the offer, so for an offer of Bob's the side
        // is turned round: if we buy, he sells.
        const bool is_ours = below(2), we_buy = below(2);
        const String kind = TRADED[1 + below(std::size(TRADED) - 1)];
        const int n = 1 + below(5), price = below(500);
        give_money(price);
        forget_sent();
        Dictionary offer;
        if (is_ours) {
            if (!net->offer(bob, we_buy ? "buy" : "sell", kind, n, price).is_empty()) return true;
            offer = sent(bob, "offer")[0];
        } else {
            offer =
                D({{"id", new_id()}, {"side", we_buy ? "sell" : "buy"}, {"kind", kind}, {"n", n}, {"price", price}});
            receive(bob, "offer", offer);
            if (!net->answer(offer["id"], true).is_empty()) return true;
        }
        const int answer = below(3);
        if (answer == 0) receive(bob, is_ours ? "decline" : "gone", offer);
        if (answer != 1) return true; // or none
        receive(bob, is_ours ? "accept" : "go", offer);
        // Buying 3 eggs for 120 gives money -120 and eggs +3, and selling them the reverse. A
        // declined or open trade books nothing, since the stake is returned or still counted.
        expect("money", we_buy ? -price : price);
        expect(kind, we_buy ? n : -n);
        return true;
    }
};

// Deeds are drawn evenly, so one that is listed twice comes up twice as often: 2 in 21 for the
// pads.
const std::vector<RandomWalk::Deed> RandomWalk::DEEDS = {
    {"pay into a pad", &RandomWalk::pay_into_a_pad},
    {"pay into a pad", &RandomWalk::pay_into_a_pad},
    {"pay for an annex", &RandomWalk::pay_for_an_annex},
    {"market", &RandomWalk::buy_from_the_trader},
    {"carry", &RandomWalk::carry_on},
    {"customers pay", &RandomWalk::customers_pay},
    {"collect", &RandomWalk::collect_cash},
    {"restart", &RandomWalk::restart},
    {"move", &RandomWalk::move_a_building},
    {"another farm", &RandomWalk::play_another_farm},
    {"visit", &RandomWalk::visit_a_friend},
    {"wolves", &RandomWalk::wolves_come},
    {"thief", &RandomWalk::a_thief_comes},
    {"sickness", &RandomWalk::a_yard_falls_sick},
    {"loan", &RandomWalk::borrow},
    {"freeze", &RandomWalk::miss_a_payment},
    {"foreclosure", &RandomWalk::lose_an_area},
    {"gift to us", &RandomWalk::get_a_gift},
    {"gift", &RandomWalk::give_a_gift},
    {"trade", &RandomWalk::trade},
    {"days alone", &RandomWalk::be_alone_for_days},
};

// Text that is not a number counts as 0, as atoi() has it.
int setting(const char *name, int usual) {
    const char *asked = std::getenv(name);
    return asked ? std::atoi(asked) : usual;
}

using FullFarm = FarmTest;

TEST_F(FullFarm, loses_nothing_at_a_restart) {
    build(farm_with({}, 1000), {"--maxfarm", "--calm"});
    play(60, .1);
    // Without this the reload would start with the switches of the first build and set up a full
    // farm again instead of the saved one.
    set_switches({});
    // Weighs goods by their price, money by 1 and things without a price by 0. Goods may thus
    // change hands at the restart, as long as the value stays the same.
    const auto worth = [this] {
        double sum = 0;
        for (const auto &[thing, holders] : Holdings(*world).things)
            for (const auto &[holder, n] : holders)
                sum += double(n) * (thing == "money" ? 1 : double(FarmData::PRICE().get(thing.c_str(), 0)));
        return int64_t(sum);
    };
    const int64_t before = worth();
    reload();
    EXPECT_EQ(worth(), before);
}

TEST_P(RandomWalk, loses_and_finds_nothing) {
    constexpr int STEPS = 40;
    for (int step = 1; step <= STEPS; step++) {
        // Mostly 0 to 2 seconds, and one time in eight 20, so that deeds also meet a farm where
        // much has changed.
        live_on(below(8) ? below(3) : 20);
        const Deed deed = any(DEEDS);
        expected.clear();
        others = Change();
        world->_refresh_tiles(); // what comes for free with the last deed
        Holdings before = count();
        // The id and not the pointer tells whether the deed rebuilt the world, because a new world
        // could lie at the old address.
        const uint64_t world_before = world->get_instance_id();
        const int64_t rewards_before = rewards();
        const String farm = save->farm_id(-1);
        const bool done = (this->*deed.act)();
        if (save->farm_id(-1) != farm) {
            const auto found = left.find(save->farm_id(-1));
            // A farm seen for the first time has no earlier count, so this step is not judged.
            if (found == left.end()) continue;
            before = found->second;
        }
        if (!done && expected.empty()) continue;
        // The flow counters start at zero with each build. In the same world 500 before and 530
        // after mean +30; in a rebuilt one 20 on the counters are taken as +20.
        expect("money", rewards() - (world->get_instance_id() == world_before ? rewards_before : 0));
        const std::string lines = unexplained(before, count());
        EXPECT_TRUE(lines.empty()) << "walk " << GetParam() << ", step " << step << ": " << deed.name << "\n" << lines;
    }
}

// SOWBROOK_WALKS=2000 makes about an hour of it. A number always gives the same walk: SOWBROOK_WALKS=36 and
// --gtest_filter='*RandomWalk*/36' repeat that one.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomWalk, testing::Range(1, setting("SOWBROOK_WALKS", 8) + 1),
                         testing::PrintToStringParamName());

} // namespace
