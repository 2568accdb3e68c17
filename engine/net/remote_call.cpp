#include "engine/net/remote_call.h"

#include "engine/core/variant_bytes.h"

#include <cstring>

namespace engine {

using godot::Variant;

namespace {

struct Head {
    uint16_t path_bytes;
    uint8_t method_bytes;
    uint8_t argument_count;
};
static_assert(sizeof(Head) == 4); // arguments begin at a multiple of four bytes

constexpr size_t padded(size_t size) { return (size + 3) & ~size_t(3); }

} // namespace

bool write_call(std::string &bytes, std::string_view path, std::string_view method, const Variant *const *arguments,
                int count) {
    if (path.size() > UINT16_MAX || method.size() > UINT8_MAX || count > UINT8_MAX) return false;
    const Head head{uint16_t(path.size()), uint8_t(method.size()), uint8_t(count)};
    bytes.assign(reinterpret_cast<const char *>(&head), sizeof head);
    bytes.append(path).append(method);
    bytes.resize(padded(bytes.size()));
    for (int i = 0; i < count; i++)
        if (!append_bytes_of(bytes, *arguments[i], DEEPEST_ARGUMENT, LARGEST_MESSAGE)) return false;
    return true;
}

bool RemoteCall::read(const uint8_t *data, size_t size) {
    Head head;
    if (size < sizeof head || size % 4 || size > LARGEST_MESSAGE) return false;
    std::memcpy(&head, data, sizeof head);
    const size_t texts = size_t(head.path_bytes) + head.method_bytes;
    if (size < padded(sizeof head + texts)) return false;
    const char *text = reinterpret_cast<const char *>(data + sizeof head);
    if (!is_utf8(text, head.path_bytes) || !is_utf8(text + head.path_bytes, head.method_bytes)) return false;
    path = {text, head.path_bytes};
    method = {text + head.path_bytes, head.method_bytes};
    argument_count = head.argument_count;
    at = data + padded(sizeof head + texts);
    end = data + size;
    return true;
}

bool RemoteCall::read_arguments(std::vector<Variant> &arguments) {
    arguments.resize(size_t(argument_count));
    for (Variant &argument : arguments)
        if (!take_value(at, end, argument, DEEPEST_ARGUMENT)) return false;
    return at == end;
}

} // namespace engine
