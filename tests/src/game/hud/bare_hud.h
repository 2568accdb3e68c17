#pragma once

#include "src/game/callable_helpers.h"
#include "src/game/hud.h"
#include "src/game/lang.h"
#include "tests/src/game/farm_fixture.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

// A HUD without a farm on an upright screen, so that nobody else has anything to say.
class BareHudTest : public FarmTest {
protected:
    using Texts = std::vector<std::string>;
    Hud *hud = nullptr;

    void SetUp() override {
        FarmTest::SetUp();
        root->set_size(Vector2i(720, 1560));
        hud = add<Hud>("Hud");
        step();
    }

    template <typename T> static std::vector<T *> shown_in(Node *node) {
        std::vector<T *> shown;
        for (const Variant &child : node->get_children()) {
            Control *control = vcast<Control>(child);
            if (!control || !control->is_visible() || control->is_queued_for_deletion()) continue;
            if (T *wanted = Object::cast_to<T>(control)) shown.push_back(wanted);
            for (T *below : shown_in<T>(control)) shown.push_back(below);
        }
        return shown;
    }

    // Of the visible labels, in the order of the tree.
    static Texts texts_in(Node *node) {
        Texts texts;
        for (const Label *label : shown_in<Label>(node)) texts.push_back(text_of(label->get_text()));
        return texts;
    }

    static Label *label_in(Node *node, const String &text) {
        for (Label *label : shown_in<Label>(node))
            if (label->get_text() == text) return label;
        return nullptr;
    }

    static Button *button_in(Node *node, const String &text) {
        for (Button *button : shown_in<Button>(node))
            if (button->get_text() == text) return button;
        return nullptr;
    }

    Callable noting(const std::string &event) {
        return fn(hud, [this, event] { happened.push_back(event); });
    }
    Texts happened;
};
