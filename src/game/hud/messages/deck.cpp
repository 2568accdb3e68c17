#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"
#include "src/game/hud/messages/card_deck.h"
#include "src/game/hud/messages/lane_card.h"
#include "src/game/presses.h"

constexpr int MOST_EDGES = 2;

CardDeck *CardDeck::behind(Control *cards) {
    CardDeck *deck = put(cards->get_parent(), untouchable<CardDeck>());
    cards->get_parent()->move_child(deck, cards->get_index());
    deck->hide();
    return deck;
}

void CardDeck::follow(const Control *top, int waiting) {
    set_visible(top && waiting > 0 && top->is_visible_in_tree());
    if (!is_visible()) return;
    const Rect2 place = top->get_global_rect();
    set_global_position(place.position);
    set_size(place.size);
    set_modulate(Color(C_WHITE, top->get_modulate().a));

    const Ref<StyleBox> its_look = top->get_theme_stylebox("panel");
    if (edges == MIN(waiting, MOST_EDGES) && look == its_look) return;
    edges = MIN(waiting, MOST_EDGES);
    look = its_look;
    queue_redraw();
}

// Draws the rearmost edge first: each is narrower, lower and darker than the one in front of it.
void CardDeck::_draw() {
    const StyleBoxFlat *flat = Object::cast_to<StyleBoxFlat>(look.ptr());
    for (int i = edges; i > 0; i--) {
        const float depth = float(i);
        const Vector2 inset = Hud::DECK_STEP() * depth;
        const Rect2 edge(inset, get_size() - Vector2(2 * inset.x, 0));
        if (!flat) {
            draw_rect(edge, Color(C_WHITE, 0.8f - 0.2f * depth));
            continue;
        }
        const Ref<StyleBoxFlat> shaded = flat->duplicate();
        shaded->set_bg_color(flat->get_bg_color().darkened(0.1f * depth));
        shaded->set_border_color(flat->get_border_color().darkened(0.1f * depth));
        shaded->set_shadow_size(0);
        draw_style_box(shaded, edge);
    }
}

void Hud::_deck_tick() {
    if (!lane_deck) lane_deck = CardDeck::behind(lane);
    const LaneCard *shown = lane->get_modulate().a > 0 ? _timed_card() : nullptr; // no edges behind an invisible lane
    lane_deck->follow(shown ? shown->content() : nullptr, int(lane_queue.size()));
}

void Hud::_prompt_stack() {
    if (!prompt_deck) prompt_deck = CardDeck::behind(prompt_box);
    Control *top = nullptr;
    int hidden = 0;
    for (int i = 0; i < prompt_box->get_child_count(); i++) {
        Control *card = static_cast<Control *>(prompt_box->get_child(i));
        if (card->is_queued_for_deletion()) continue;
        if (!top && !card->is_visible()) Presses::came(card);
        card->set_visible(!top);
        if (top)
            hidden++;
        else
            top = card;
    }
    prompt_deck->follow(top, hidden);
    for (const Variant &card : prompts.values())
        _run_while_read(vcast<Control>(card), vcast<Tween>(vcast<Control>(card)->get_meta("tw")));
}
