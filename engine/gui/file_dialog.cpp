/*
 * Lets the user pick a file, through the system's own dialog if that is wanted and available,
 * otherwise through a list of folders and files built from controls. Becoming visible inside the
 * tree leads to _open, which creates `browser`, the state of one showing. In the built-in list,
 * _show_folder fills the rows, and a pressed row leads either back to it or to _choose. Each way
 * of finishing goes through _answer, which takes `browser` away, hides the dialog and emits
 * "file_selected", or "canceled" for an empty path.
 */
#include "engine/core/names.h"
#include "engine/core/startup.h"
#include "engine/core/system.h"
#include "engine/gui/system_file_dialog.h"

#include <godot_cpp/classes/button.hpp>
#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/file_dialog.hpp>
#include <godot_cpp/classes/h_box_container.hpp>
#include <godot_cpp/classes/label.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/panel_container.hpp>
#include <godot_cpp/classes/scroll_container.hpp>
#include <godot_cpp/classes/style_box_flat.hpp>
#include <godot_cpp/classes/theme.hpp>
#include <godot_cpp/classes/v_box_container.hpp>

namespace godot {

struct FileDialog::Browser {
    std::unique_ptr<engine::SystemFileDialog> system; // the system's own dialog, shown instead of the controls below
    // Stays null while the system dialog is in use. The controls below sit inside this panel and
    // are freed with it, so these pointers own nothing.
    PanelContainer *panel = nullptr;
    Label *place = nullptr;
    VBoxContainer *rows = nullptr;
    ScrollContainer *list = nullptr;
    Button *open = nullptr;
    Ref<StyleBoxFlat> plain, chosen; // style boxes of the rows
    // `file` is the full path of the chosen file, or empty while none is chosen.
    String folder, file;
};

namespace {

constexpr int ROW_HEIGHT = 64; // px, large enough for a finger

struct Filter {
    PackedStringArray patterns;
    String label;

    bool accepts(const String &file) const {
        // Without patterns every file is accepted. Otherwise one match is enough, and upper and
        // lower case count as equal, so "*.png" accepts "A.PNG".
        if (patterns.is_empty()) return true;
        for (const String &pattern : patterns)
            if (file.to_lower().match(pattern.to_lower())) return true;
        return false;
    }
};

// Joins filters like "*.png, *.jpg ; PICTURES" into one filter that accepts all these files.
Filter read_filters(const PackedStringArray &filters) {
    Filter all;
    for (const String &filter : filters) {
        // For "*.png, *.jpg ; PICTURES" the part before the semicolon gives the patterns "*.png"
        // and "*.jpg", stripped of spaces; blank ones are dropped, since they would make the list
        // non-empty yet match no file name.
        for (const String &pattern : filter.get_slice(";", 0).split(",", false))
            if (!pattern.strip_edges().is_empty()) all.patterns.push_back(pattern.strip_edges());
        // The joined filter has room for one label, so the first non-empty one is kept.
        if (all.label.is_empty()) all.label = filter.get_slice(";", 1).strip_edges();
    }
    return all;
}

Ref<StyleBoxFlat> make_box(const Color &color, float margin, int radius) {
    Ref<StyleBoxFlat> box;
    box.instantiate();
    box->set_bg_color(color);
    box->set_content_margin_all(margin);
    box->set_corner_radius_all(radius);
    return box;
}

// With no minimum width and the expand flag, buttons side by side, such as those in the footer,
// share the width. The caller has to add the button to a parent, which then owns it.
Button *make_button(const String &text) {
    Button *button = memnew(Button);
    button->set_text(text);
    button->set_custom_minimum_size(Vector2(0, ROW_HEIGHT));
    button->set_h_size_flags(Control::SIZE_EXPAND_FILL);
    return button;
}

} // namespace

FileDialog::FileDialog() {
    set_visible(false);
    connect(ENGINE_NAME("visibility_changed"), callable_mp(this, &FileDialog::_shown_or_hidden));
}
// Defined here, where Browser is a complete type, as the unique_ptr needs that to delete it.
FileDialog::~FileDialog() = default;

void FileDialog::_bind_methods() {
    BIND_PROPERTY(FileDialog, file_mode);
    BIND_PROPERTY(FileDialog, access);
    BIND_PROPERTY(FileDialog, filters);
    BIND_PROPERTY(FileDialog, current_dir);
    BIND_PROPERTY(FileDialog, use_native_dialog);
    ADD_SIGNAL(MethodInfo("file_selected", PropertyInfo(Variant::STRING, "path")));
    ADD_SIGNAL(MethodInfo("canceled"));
}

void FileDialog::set_current_dir(const String &folder) {
    current_dir = folder;
    // An open built-in list moves to the folder at once; a system dialog reads `current_dir` only
    // when it opens. Browsing does not write back to `current_dir`, so the next showing starts
    // there again.
    if (browser && browser->panel) _show_folder(folder);
}

void FileDialog::_notification(int what) {
    // Covers a dialog made visible before it entered the tree, a change that _shown_or_hidden
    // ignores.
    if (what == NOTIFICATION_ENTER_TREE && is_visible()) _open();
    if (what == NOTIFICATION_EXIT_TREE) browser.reset();
    if (what == NOTIFICATION_WM_GO_BACK_REQUEST && browser) _answer(String());
}

void FileDialog::_shown_or_hidden() {
    if (!is_inside_tree()) return;
    if (is_visible())
        _open();
    else if (browser)
        _answer(String());
}

// Reports one result each time the dialog is shown: hide() calls this again, but by then `browser` is null.
void FileDialog::_answer(const String &path) {
    // The local owner keeps the Browser alive until the signal's handlers have returned. As the
    // member is already empty by then, a handler may show the dialog again and get a new Browser.
    std::unique_ptr<Browser> done = std::move(browser);
    if (!done) return;
    // Deferred, because this call may come from the "pressed" signal of a button inside the panel.
    if (done->panel) done->panel->queue_free();
    hide();
    if (path.is_empty())
        emit_signal(ENGINE_NAME("canceled"));
    else
        emit_signal(ENGINE_NAME("file_selected"), path);
}

void FileDialog::_open() {
    if (browser) return;
    browser = std::make_unique<Browser>();
    String start = current_dir;
    // The pictures folder stands in only for an empty `current_dir`. One that is set but does not
    // exist leads to the home folder, and if that is missing too, to "/".
    if (start.is_empty()) start = OS::get_singleton()->get_system_dir(OS::SYSTEM_DIR_PICTURES);
    if (!DirAccess::dir_exists_absolute(start)) start = engine::home_folder().c_str();
    if (!DirAccess::dir_exists_absolute(start)) start = "/";
    start = String(engine::system_path(start).c_str());

    if (use_native_dialog && DisplayServer::get_singleton()->get_name() != "headless") {
        Filter filter = read_filters(filters);
        engine::SystemFileDialog::Request request;
        request.title = atr(get_title()).utf8().get_data();
        request.folder = start.utf8().get_data();
        request.filter_name = atr(filter.label).utf8().get_data();
        for (const String &pattern : filter.patterns) request.patterns.push_back(pattern.utf8().get_data());
        // The callback has to come after open() has returned, because _answer empties `browser`,
        // which this line still writes to. A null result means no system dialog, and the built-in
        // list takes over.
        browser->system = engine::SystemFileDialog::open(request, [this](const String &path) { _answer(path); });
        if (browser->system) return;
    }
    _build();
    _show_folder(start);
}

// Creates the controls but no rows, so _show_folder has to follow. It needs `browser` to exist
// already.
void FileDialog::_build() {
    browser->plain = make_box(Color(1, 1, 1, 0.06f), 12, 10);
    browser->chosen = make_box(Color(0.3f, 0.6f, 0.35f), 12, 10);
    Ref<Theme> theme;
    theme.instantiate();
    theme->set_default_font_size(26);
    browser->panel = memnew(PanelContainer);
    browser->panel->set_theme(theme);
    browser->panel->set_anchors_preset(Control::PRESET_FULL_RECT);
    browser->panel->add_theme_stylebox_override("panel", make_box(Color(0.16f, 0.17f, 0.2f), 24, 24));
    VBoxContainer *column = memnew(VBoxContainer);
    column->add_theme_constant_override("separation", 16);
    browser->panel->add_child(column);

    Label *title = memnew(Label);
    title->set_text(get_title());
    title->set_horizontal_alignment(HORIZONTAL_ALIGNMENT_CENTER);
    title->add_theme_font_size_override("font_size", 34);
    column->add_child(title);

    browser->place = memnew(Label);
    // Shows a path, which must not be looked up as a text to translate.
    browser->place->set_auto_translate(false);
    browser->place->set_text_overrun_behavior(TextServer::OVERRUN_TRIM_ELLIPSIS);
    browser->place->add_theme_font_size_override("font_size", 20);
    browser->place->add_theme_color_override("font_color", Color(1, 1, 1, 0.65f));
    column->add_child(browser->place);

    browser->list = memnew(ScrollContainer);
    browser->list->set_v_size_flags(Control::SIZE_EXPAND_FILL);
    browser->list->set_horizontal_scroll_mode(ScrollContainer::SCROLL_MODE_DISABLED);
    browser->rows = memnew(VBoxContainer);
    browser->rows->set_h_size_flags(Control::SIZE_EXPAND_FILL);
    browser->rows->add_theme_constant_override("separation", 6);
    browser->list->add_child(browser->rows);
    column->add_child(browser->list);

    HBoxContainer *footer = memnew(HBoxContainer);
    footer->add_theme_constant_override("separation", 16);
    Button *cancel = make_button("CANCEL");
    // The bound empty path makes _answer report "canceled".
    cancel->connect("pressed", callable_mp(this, &FileDialog::_answer).bind(String()));
    browser->open = make_button("OPEN");
    browser->open->connect("pressed", callable_mp(this, &FileDialog::_open_pressed));
    cancel->add_theme_stylebox_override("normal", make_box(Color(1, 1, 1, 0.16f), 12, 14));
    browser->open->add_theme_stylebox_override("normal", make_box(Color(0.3f, 0.6f, 0.35f), 12, 14));
    footer->add_child(cancel);
    footer->add_child(browser->open);
    column->add_child(footer);
    // As an internal child, the panel is left out when a game lists the dialog's children in the
    // usual way.
    add_child(browser->panel, false, INTERNAL_MODE_BACK);
}

// The path is not empty here, since _choose disables the button while no file is chosen.
void FileDialog::_open_pressed() { _answer(browser->file); }

void FileDialog::_show_folder(const String &folder) {
    browser->folder = folder;
    browser->place->set_text(folder);
    // Drops the choice made in the previous folder and disables the open button. `folder` must be
    // set before, as _choose displays it.
    _choose(String());
    // The old rows are freed later, not at once, because the press of one of them may be what led
    // here.
    for (int64_t i = browser->rows->get_child_count(); i--;) browser->rows->get_child(i)->queue_free();

    Ref<StyleBoxFlat> lit = make_box(Color(1, 1, 1, 0.14f), 12, 10);
    auto add_row = [&](const String &text, const Callable &pressed) {
        Button *row = make_button(text);
        row->set_auto_translate(false);
        row->set_text_alignment(HORIZONTAL_ALIGNMENT_LEFT);
        row->set_clip_text(true);
        row->set_mouse_filter(Control::MOUSE_FILTER_PASS); // a drag scrolls the list
        row->add_theme_stylebox_override("normal", browser->plain);
        row->add_theme_stylebox_override("hover", lit);
        row->add_theme_stylebox_override("pressed", lit);
        row->connect("pressed", pressed);
        browser->rows->add_child(row);
    };
    Callable enter = callable_mp(this, &FileDialog::_show_folder), choose = callable_mp(this, &FileDialog::_choose);
    String above = folder.get_base_dir();
    // From "/music/live" this row leads to "/music", and from there to "/", where it is left out.
    if (folder != "/" && !above.is_empty()) add_row("..", enter.bind(above));
    for (const String &name : DirAccess::get_directories_at(folder))
        if (!name.begins_with(".")) add_row(name + "/", enter.bind(folder.path_join(name)));
    // Read anew for each folder, so changed filters apply from the next folder shown.
    Filter filter = read_filters(filters);
    for (const String &name : DirAccess::get_files_at(folder))
        if (!name.begins_with(".") && filter.accepts(name)) add_row(name, choose.bind(folder.path_join(name)));
    browser->list->set_v_scroll(0);
}

void FileDialog::_choose(const String &path) {
    browser->file = path;
    browser->open->set_disabled(path.is_empty());
    browser->place->set_text(path.is_empty() ? browser->folder : path);
    String name = path.get_file();
    for (int64_t i = 0; i < browser->rows->get_child_count(); i++) {
        // The cast relies on `rows` holding nothing but the buttons made by add_row.
        Button *row = cast_to<Button>(browser->rows->get_child(i));
        // Rows are recognised by their text. Folder rows end in "/", which a file name cannot
        // contain, so they are never marked as chosen.
        row->add_theme_stylebox_override("normal", row->get_text() == name ? browser->chosen : browser->plain);
    }
}

} // namespace godot
