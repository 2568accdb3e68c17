#include "tests/engine/answers/ask.h"

#include <godot_cpp/classes/e_net_connection.hpp>
#include <godot_cpp/classes/e_net_multiplayer_peer.hpp>
#include <godot_cpp/classes/e_net_packet_peer.hpp>
#include <godot_cpp/classes/http_request.hpp>
#include <godot_cpp/classes/multiplayer_api.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/packet_peer_udp.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>

#include <unistd.h>

static const int PORT = 20000 + getpid() % 10000;
static constexpr int ARRIVES_MS = 20;
static constexpr const char *ONLY_WHILE_PLAYING = "the game asks only while it has a peer";

static PackedByteArray bytes(int count) {
    PackedByteArray result;
    result.resize(count);
    result.fill(7);
    return result;
}

static void ask_datagrams() {
    about("Datagrams");
    Ref<PacketPeerUDP> host, guest;
    host.instantiate();
    guest.instantiate();
    ASK_RESULT(host->is_bound());
    ASK_RESULT(host->get_packet().size());
    ASK_RESULT(host->get_packet_ip());
    ASK_RESULT(guest->put_packet(bytes(1)));
    ASK_RESULT(host->bind(PORT));
    ASK_RESULT(guest->bind(PORT));
    ASK_RESULT(host->bind(PORT + 1));
    ASK_RESULT(guest->is_bound());
    ASK_RESULT(guest->set_dest_address("", PORT));
    ASK_RESULT(guest->set_dest_address("127.0.0.1", PORT));
    ASK_RESULT(guest->put_packet(bytes(1400)));
    ASK_RESULT(guest->put_packet(bytes(70000)) == OK);
    OS::get_singleton()->delay_msec(ARRIVES_MS);
    ASK_RESULT(host->get_available_packet_count());
    ASK_RESULT(host->get_packet().size());
    ASK_RESULT(host->get_packet().size());
    ASK_RESULT(host->get_packet_ip());
    ASK_RESULT((host->close(), host->is_bound()));
    ASK_RESULT(guest->put_packet(bytes(1)));
    OS::get_singleton()->delay_msec(ARRIVES_MS);
    ASK_RESULT(guest->put_packet(bytes(1)));
    ASK_RESULT(guest->get_available_packet_count());
}

// A second game in a branch of the tree, as if on another machine.
static Ref<MultiplayerAPI> make_game(Node *root) {
#ifdef GDEXTENSION
    Ref<MultiplayerAPI> game = MultiplayerAPI::create_default_interface();
    root->get_tree()->set_multiplayer(game, root->get_path());
#else
    Ref<MultiplayerAPI> game(memnew(MultiplayerAPI));
    game->_set_root(root);
#endif
    return game;
}

static Error call_host(const Ref<MultiplayerAPI> &game, Node *node, const char *method, const Array &arguments) {
#ifdef GDEXTENSION
    return game->rpc(1, node, method, arguments);
#else
    std::vector<const Variant *> pointers;
    for (const Variant &argument : arguments) pointers.push_back(&argument);
    return game->_call(1, node, method, pointers.data(), int(pointers.size()));
#endif
}

static Witness *make_speaker(Node *root) { // who obeys the other game
    Node *street = memnew(Node);
    street->set_name("Street");
    root->add_child(street);
    Witness *speaker = Witness::make("Speaker", street);
    Dictionary rule;
    rule["rpc_mode"] = MultiplayerAPI::RPC_MODE_ANY_PEER;
    rule["transfer_mode"] = MultiplayerPeer::TRANSFER_MODE_RELIABLE;
    rule["call_local"] = false;
    rule["channel"] = 0;
    speaker->rpc_config("hear", rule);
    rule = rule.duplicate();
    rule["rpc_mode"] = MultiplayerAPI::RPC_MODE_AUTHORITY;
    speaker->rpc_config("set_name", rule);
    return speaker;
}

Questions ask_network(Node *here) {
    ask_datagrams();

    about("A game alone");
    const Ref<MultiplayerAPI> session = here->get_multiplayer();
    ASK(session->get_unique_id());
    ASK_RESULT(session->get_peers().size());
    ASK(session->get_remote_sender_id());
    session->set_multiplayer_peer(Ref<MultiplayerPeer>());
    ASK(session->has_multiplayer_peer());
    ASK_DIFFERS("1", ONLY_WHILE_PLAYING, session->get_unique_id());
    Ref<ENetMultiplayerPeer> host, late, guest;
    host.instantiate();
    late.instantiate();
    guest.instantiate();
    ASK_RESULT(host->get_host().is_null());
    ASK(host->create_server(PORT, 7, 4));
    ASK_RESULT(late->create_server(PORT, 7, 4));
    ASK_RESULT(host->create_server(PORT + 1, 7, 4));
    session->set_multiplayer_peer(host);
    ASK(session->get_unique_id());
    ASK_RESULT(host->get_peer(5).is_null());

    about("A guest comes");
    Node *elsewhere = add<Node>(here), *root = here->get_tree()->get_root();
    Ref<MultiplayerAPI> game = make_game(elsewhere);
    Witness *called = make_speaker(root), *caller = make_speaker(elsewhere);
    ASK_RESULT(guest->create_client("", PORT, 4) == OK);
    ASK_RESULT(guest->create_client("999.1.1.1", PORT, 4) == OK);
    ASK(guest->create_client("127.0.0.1", PORT, 4));
    ASK(guest->get_unique_id() > 1);
    game->set_multiplayer_peer(guest);
    session->connect("peer_connected", fn(here, [] { happened("connected"); }));
    session->connect("peer_disconnected", fn(here, [] { happened("disconnected"); }));
    game->connect("connected_to_server", fn(here, [] { happened("arrived"); }));
    const auto poll = [=] { // until nothing more is under way
        for (int i = 0; i < 10; i++) {
            OS::get_singleton()->delay_msec(1);
            session->poll();
            game->poll();
        }
    };
    ASK_EVENTS(poll());
    ASK(session->get_peers().size());

    about("Remote calls");
    const auto calls = [=](const char *method, const Array &arguments) { // what it does to the host
        const Error error = call_host(game, caller, method, arguments);
        poll();
        return (error == OK ? "sent, " : "refused, ") + events().substr(0, 40);
    };
    ASK_RESULT(calls("hear", Array::make("hello")));
    ASK_RESULT(calls("hear", Array()));
    ASK_RESULT(calls("hear", Array::make("hello", "Bob")));
    ASK_RESULT(calls("hear", Array::make(5)));
    ASK_RESULT(calls("hear", Array::make(StringName("name"))));
    ASK_RESULT(calls("hear", Array::make(Variant())));
    ASK_RESULT(calls("hear", Array::make(Array::make("hello"))));
    ASK_RESULT(calls("hear", Array::make(String("x").repeat(1000000))));
    ASK_RESULT(calls("set_name", Array::make("Bob"))); // only the host may
    ASK_RESULT(calls("queue_free", Array()));          // nobody may
    ASK_RESULT(calls("none", Array()));
    ASK(called->get_name());
    ASK_RESULT(here->rpc_id(5, "queue_free") == OK);
    ASK_RESULT(here->rpc_id(1, "none") == OK);

    about("The guest goes");
    host->disconnect_peer(guest->get_unique_id());
    ASK_EVENTS(poll());
    ASK((host->close(), session->has_multiplayer_peer()));
    ASK_DIFFERS("1", ONLY_WHILE_PLAYING, session->get_unique_id());
    session->set_multiplayer_peer(Ref<MultiplayerPeer>());
    game->set_multiplayer_peer(Ref<MultiplayerPeer>());
    memdelete(called->get_parent());
    memdelete(elsewhere);

    about("The web");
    HTTPRequest *request = memnew(HTTPRequest);
    ASK_RESULT(request->request("http://127.0.0.1:1/"));
    here->add_child(request);
    ASK_RESULT(request->request(""));
    ASK_RESULT(request->request("nonsense"));
    ASK_RESULT(request->request("ftp://127.0.0.1/"));
    ASK_RESULT(request->request("http://127.0.0.1:1/"));
    ASK_RESULT(request->request("http://127.0.0.1:1/"));
    memdelete(request);
    events();
    co_return;
}
