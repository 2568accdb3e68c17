#pragma once

#include <godot_cpp/variant/callable.hpp>

#include <algorithm>
#include <cstdint>
#include <utility>
#include <vector>

namespace engine {

// The handlers of one signal, in the order of connection. A short list is searched one by one. A long one (such as all
// controls that use one style box) is hashed by the callable's object, because the hash of the whole callable could
// change while it is connected, for example when a bound array is modified.
class SignalLinks {
public:
    struct Link {
        godot::Callable callable; // invalid: dead or disconnected, removed by the next remove_dead()
        uint32_t flags;
        uint32_t next = 0; // index + 1 of the next link in the same chain; 0: none
    };
    using List = std::vector<Link>;

private:
    static constexpr size_t FEW = 16;
    List list;
    std::vector<uint32_t> chains; // by the object's hash: index + 1 of the newest link; empty for up to FEW links
    size_t tidy_at = 8;

    uint32_t &chain_of(const godot::Callable &callable) {
        return chains[(uint64_t(callable.get_object_id()) * 0x9E3779B97F4A7C15ull >> 32) & (chains.size() - 1)];
    }
    void enchain(size_t place) {
        uint32_t &newest = chain_of(list[place].callable);
        list[place].next = newest;
        newest = uint32_t(place + 1);
    }
    void index_all() {
        chains.clear();
        if (list.size() <= FEW) return;
        size_t size = FEW * 4;
        while (size < list.size() * 2) size *= 2;
        chains.resize(size);
        for (size_t i = 0; i < list.size(); i++) enchain(i);
    }

public:
    const List &all() const { return list; }

    const Link *find(const godot::Callable &callable) const {
        if (chains.empty()) {
            for (const Link &link : list)
                if (link.callable == callable) return &link;
            return nullptr;
        }
        uint32_t at = const_cast<SignalLinks *>(this)->chain_of(callable);
        while (at && list[at - 1].callable != callable) at = list[at - 1].next;
        return at ? &list[at - 1] : nullptr;
    }

    // Returns the removed links instead of destroying them here: that could change this list again or even free the
    // emitter.

    template <typename T> [[nodiscard]] List remove_if(T &&leaves) {
        List old = std::move(list);
        list = List();
        list.reserve(old.size());
        for (Link &link : old)
            if (!leaves(link)) list.push_back(std::move(link));
        index_all();
        return old;
    }
    [[nodiscard]] List remove_dead() {
        List old = remove_if([](const Link &link) { return !link.callable.is_valid(); });
        tidy_at = std::max<size_t>(8, list.size() * 2);
        return old;
    }
    // Also removes dead links from time to time: they would pile up on a signal that is never emitted.
    [[nodiscard]] List add(const godot::Callable &callable, uint32_t flags) {
        List old;
        if (list.size() >= tidy_at) old = remove_dead();
        list.push_back({callable, flags});
        if (!chains.empty() && list.size() <= chains.size())
            enchain(list.size() - 1);
        else
            index_all();
        return old;
    }
    [[nodiscard]] godot::Callable cut(const Link *found) {
        const size_t place = size_t(found - list.data());
        godot::Callable old = std::move(list[place].callable);
        if (chains.empty()) {
            list.erase(list.begin() + int64_t(place));
            return old;
        }
        uint32_t *at = &chain_of(old); // the emptied link stays in the list, so that all others keep their places
        while (*at != place + 1) at = &list[*at - 1].next;
        *at = list[place].next;
        return old;
    }
};

// Copy on write: an emission keeps the links it started with, even if handlers connect or disconnect meanwhile.
class SharedLinks {
    struct Body {
        uint32_t holders = 1;
        SignalLinks links;
    };
    Body *body = nullptr;

public:
    SharedLinks() = default;
    SharedLinks(const SharedLinks &other) : body(other.body) {
        if (body) body->holders++;
    }
    SharedLinks(SharedLinks &&other) noexcept : body(other.body) { other.body = nullptr; }
    ~SharedLinks() {
        if (body && --body->holders == 0) delete body;
    }
    SharedLinks &operator=(SharedLinks other) noexcept {
        std::swap(body, other.body);
        return *this;
    }
    const SignalLinks &get() const {
        static const SignalLinks &none = *new SignalLinks;
        return body ? body->links : none;
    }
    SignalLinks &own() {
        if (!body) {
            body = new Body;
        } else if (body->holders > 1) {
            body->holders--;
            body = new Body{1, body->links};
        }
        return body->links;
    }
};

} // namespace engine
