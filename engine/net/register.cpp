#include "engine/core/registration.h"
#include "engine/scene/frame_hooks.h"

#include <godot_cpp/classes/e_net_multiplayer_peer.hpp>
#include <godot_cpp/classes/http_request.hpp>
#include <godot_cpp/classes/ip.hpp>
#include <godot_cpp/classes/multiplayer_api.hpp>
#include <godot_cpp/classes/packet_peer_udp.hpp>

namespace engine {

using namespace godot;

void register_net_classes() {
    GDREGISTER_VIRTUAL_CLASS(MultiplayerPeer);
    GDREGISTER_CLASS(ENetMultiplayerPeer);
    GDREGISTER_CLASS(ENetConnection);
    GDREGISTER_CLASS(ENetPacketPeer);
    GDREGISTER_CLASS(MultiplayerAPI);
    GDREGISTER_CLASS(PacketPeerUDP);
    GDREGISTER_VIRTUAL_CLASS(IP);
    GDREGISTER_CLASS(HTTPClient);
    GDREGISTER_CLASS(HTTPRequest);
    frame_hooks.poll_network = &MultiplayerAPI::_poll_default;
}

} // namespace engine
