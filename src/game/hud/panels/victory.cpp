#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/hud/kit/boxes.h"

void Hud::show_victory() {
    VBoxContainer *card = _dim();
    put(card, UI::label("FARM TYCOON!", 76, Color("ffb300"), 16));
    HBoxContainer *stars = put(card, hbox(10, BoxContainer::ALIGNMENT_CENTER));
    for (const float size : {96.f, 132.f, 96.f}) put(stars, StarBadge::make(true, size));
    put(card, UI::label("YOU BUILT THE\nWHOLE FARM!", 44, NOTE_INK()));
    put(card, UI::button("KEEP PLAYING", Color("43a047"), 44, Vector2(360, 110)))
        ->connect("pressed", callable_mp(this, &Hud::_clear_overlay));
    put(card, UI::button("MENU", Color("1e88e5"), 38, Vector2(360, 90)))->connect("pressed", fn(this, [this] {
                                                                                      emit_signal("home_pressed");
                                                                                  }));
}
