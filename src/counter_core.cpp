#include "src/farm_shop.h"

#include <godot_cpp/variant/utility_functions.hpp>

bool CounterCore::rush = false;
float CounterCore::spawn_mult = 1.0f;

static constexpr int MOST_WAITING = 5;

void CounterCore::_bind_methods() {
    ClassDB::bind_method(D_METHOD("slow_join"), &CounterCore::slow_join);
    ClassDB::bind_method(D_METHOD("slot", "i"), &CounterCore::slot);
    ClassDB::bind_method(D_METHOD("stocked"), &CounterCore::stocked);
    ClassDB::bind_method(D_METHOD("waiting"), &CounterCore::waiting);
    ClassDB::bind_method(D_METHOD("ghost_count"), &CounterCore::ghost_count);
    ClassDB::bind_method(D_METHOD("peek_ghost"), &CounterCore::peek_ghost);
    ClassDB::bind_method(D_METHOD("pop_ghost"), &CounterCore::pop_ghost);
    ClassDB::bind_static_method("CounterCore", D_METHOD("set_rush", "v"), &CounterCore::set_rush);
    ClassDB::bind_static_method("CounterCore", D_METHOD("set_spawn_mult", "v"), &CounterCore::set_spawn_mult);
    ClassDB::bind_static_method("CounterCore", D_METHOD("get_spawn_mult"), &CounterCore::get_spawn_mult);
    BIND_FIELD(CounterCore, Variant::STRING, product);
    BIND_FIELD(CounterCore, Variant::ARRAY, products);
    BIND_FIELD(CounterCore, Variant::ARRAY, queue);
    BIND_FIELD(CounterCore, Variant::FLOAT, spawn_z);
    BIND_FIELD(CounterCore, Variant::BOOL, settle_pending);
    BIND_FIELD(CounterCore, Variant::FLOAT, clock);
    BIND_FIELD(CounterCore, Variant::OBJECT, stock);
    ClassDB::bind_method(D_METHOD("set_level_raw", "v"), &CounterCore::set_level_raw);
    ClassDB::bind_method(D_METHOD("get_level"), &CounterCore::get_level);
    ADD_PROPERTY(PropertyInfo(Variant::INT, "level"), "set_level_raw", "get_level");
}

void CounterCore::slow_join() {
    Mowstead::slow_add_native(
        this, [](Node *node, double elapsed) { static_cast<CounterCore *>(node)->tick(float(elapsed)); });
}

Vector3 CounterCore::slot(int i) const { return get_global_position() + Vector3(0, 0, 1.6f + 1.15f * float(i)); }

int CounterCore::stocked() const {
    int n = 0;
    for (const Variant &kind : products) n += stock->count_kind(kind);
    return n;
}

float CounterCore::take_time() const { return 0.16f * std::pow(0.85f, float(level - 1)); }

// 0 with up to 24 goods on sale, 1 with 96: a full stall draws more people, who buy more.
float CounterCore::boom() const { return Math::clamp((float(stocked()) / 96 - 0.25f) / 0.75f, 0.0f, 1.0f); }

bool CounterCore::is_seen(const Vector3 &pos) const {
    return Mowstead::seen(pos, 12) || Mowstead::seen(Vector3(pos.x, 0, spawn_z), 4);
}

static CustomerBrain *brain_of(WalkerCore *walker) {
    return walker ? Object::cast_to<CustomerBrain>(walker->brain.ptr()) : nullptr;
}

void CounterCore::tick(float dt) {
    static const StringName give("give"), serve("serve"), change_order("change_order");
    Vector3 pos = get_global_position();
    float t = dt + idle_t;
    if (!Mowstead::seen(pos, 8) && t < 0.3f) { // away from the view: one turn for all of it
        idle_t = t;
        return;
    }
    idle_t = 0;
    clock += t;
    bool seen = is_seen(pos);

    for (const Variant &entry : queue) { // nobody grows impatient while his product is there
        CustomerBrain *brain = brain_of(Object::cast_to<WalkerCore>(entry));
        if (brain && stock->count_kind(brain->kind) > 0) brain->wait = std::max(0.0f, brain->wait - t);
    }

    spawn_t -= t;
    if (waiting() < MOST_WAITING && spawn_t <= 0) {
        float interval = (rush ? 0.45f : 1.4f) * spawn_mult * (1 - 0.6f * boom());
        if (stocked() == 0) interval *= 3;
        if (!seen) interval += std::max(spawn_t, -0.3f); // coarse turns come late
        spawn_t = interval;
        spawn_ghost(seen);
    }

    if (seen) {
        sale_t = 0;
        if (!ghosts.empty()) show_ghosts();
        if (settle_pending) settle_cash();
    } else if (queue.is_empty()) {
        sell_ghost(t);
    }

    if (queue.is_empty()) return;
    WalkerCore *walker = Object::cast_to<WalkerCore>(queue[0]);
    CustomerBrain *brain = brain_of(walker);
    if (!brain) return;
    brain->show_bubble(walker->arrived());
    if (!walker->arrived()) return;
    walker->face(Vector3(0, 0, -1), t);

    if (brain->wait > 90 * CustomerBrain::patience) {
        give_up(walker, walker, brain);
        return;
    }

    int there = stock->count_kind(brain->kind);
    if (products.size() >= 2 && brain->got == 0 && there == 0 && stocked() >= 1) {
        switch_t += t;
        if (switch_t > 3) {
            switch_t = 0;
            for (const Variant &kind : products) {
                if (stock->count_kind(kind) == 0) continue;
                walker->call(change_order, kind);
                break;
            }
        }
    } else {
        switch_t = 0;
    }

    if (brain->got < brain->want) {
        give_t += t;
        if (give_t < take_time() || stock->count_kind(brain->kind) == 0) return;
        give_t = 0;
        call(give, walker);
    } else {
        give_t = 0;
        call(serve, walker);
    }
}

void CounterCore::give_up(Object *customer, WalkerCore *walker, CustomerBrain *brain) {
    static const StringName serve("serve"), pay("_pay");
    brain->want = brain->got;
    if (brain->got >= 1) { // pays for what is in hand
        call(serve, customer);
        return;
    }
    call(pay, brain->kind, 0, brain->vip, CustomerBrain::mood_of(brain->wait), false);
    brain->leaving = true;
    brain->show_bubble(false);
    float x = get_global_position().x + 2.3f;
    walker->walk_to({Vector3(x, 0, walker->get_position().z + 0.6f), Vector3(x, 0, spawn_z + 2)});
    queue.remove_at(0);
    for (int i = 0; i < int(queue.size()); i++)
        if (WalkerCore *next = Object::cast_to<WalkerCore>(queue[i])) next->walk_to({slot(i)});
}

// ---- customers without nodes

void CounterCore::spawn_ghost(bool walk) {
    Ghost ghost;
    float r = float(UtilityFunctions::randf());
    ghost.kind = product;
    if (products.size() >= 2) ghost.kind = products[UtilityFunctions::randi() % products.size()];
    ghost.vip = r < 0.07f;
    ghost.n = int(UtilityFunctions::randi_range(2, 4));
    ghost.n += int(std::floor(4 * boom() + 0.5f));
    ghost.wait = 0;
    ghost.walk = walk;
    ghosts.push_back(ghost);
}

Dictionary CounterCore::peek_ghost() const {
    ERR_FAIL_INDEX_V(0, int64_t(ghosts.size()), Dictionary());
    const Ghost &ghost = ghosts.front();
    Dictionary record;
    record["kind"] = ghost.kind;
    record["n"] = ghost.n;
    record["vip"] = ghost.vip;
    record["wait"] = ghost.wait;
    record["walk"] = ghost.walk;
    return record;
}

void CounterCore::pop_ghost() {
    ERR_FAIL_INDEX(0, int64_t(ghosts.size()));
    ghosts.erase(ghosts.begin());
}

void CounterCore::sell_ghost(float t) {
    static const StringName pay("_pay");
    if (ghosts.empty()) return;
    for (Ghost &ghost : ghosts)
        if (stock->count_kind(ghost.kind) < ghost.n) ghost.wait += t;
    Ghost &front = ghosts.front();
    int need = front.need();

    if (products.size() >= 2 && stock->count_kind(front.kind) == 0 && stocked() >= 1) {
        switch_t += t;
        if (switch_t > 3) {
            switch_t = 0;
            front.wait += 6;
            for (const Variant &kind : products) {
                if (stock->count_kind(kind) == 0) continue;
                front.kind = kind;
                break;
            }
        }
        return;
    }
    switch_t = 0;
    sale_t += t;
    float sale_time = 0.45f + take_time() * float(need);
    if (sale_t < sale_time) return;

    int have = stock->count_kind(front.kind);
    int quantity = need;
    if (have < need) {
        if (front.wait <= 90 * CustomerBrain::patience) return;
        quantity = have; // takes what there is and leaves
    }
    sale_t -= sale_time;
    Ghost sold = front; // the booking may look at the queue
    if (quantity > 0) stock->drop(sold.kind, quantity);
    call(pay, sold.kind, quantity, sold.vip, CustomerBrain::mood_of(sold.wait), true);
    if (!ghosts.empty()) ghosts.erase(ghosts.begin());
}
