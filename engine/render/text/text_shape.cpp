#include "engine/core/inside.h"

#include <engine/render/text/text_shape.h>

#include <fribidi.h>
#include <hb.h>

#include <unordered_map>

namespace engine {

using namespace godot;

namespace {

bool is_blank(char32_t c) {
    return c == ' ' || c == '\t' || (c >= 0x2000 && c <= 0x200A && c != 0x2007) || c == 0x205F || c == 0x3000;
}

// Invisible control characters; they take the font of their neighbours.
bool is_invisible(char32_t c) {
    return (c >= 0x200B && c <= 0x200F) || (c >= 0x202A && c <= 0x202E) || (c >= 0x2060 && c <= 0x206F) || c == 0xAD ||
           (c >= 0xFE00 && c <= 0xFE0F) || c == 0xFEFF;
}

bool is_ideograph(char32_t c) { // written without spaces between words: a line may end after any ideograph
    return (c >= 0x2E80 && c <= 0x9FFF && !(c >= 0x3000 && c <= 0x3003) && !(c >= 0x3008 && c <= 0x3011)) ||
           (c >= 0xAC00 && c <= 0xD7A3) || (c >= 0xF900 && c <= 0xFAFF) || (c >= 0x20000 && c <= 0x3FFFF);
}

bool may_not_begin_line(char32_t c) {
    constexpr std::u32string_view closing = U"!%),.:;?]}·•…”’»،؛؟、。」』】〉》！），．：；？";
    return closing.find(c) != closing.npos;
}

bool may_break_between(char32_t c, char32_t next) {
    if (is_blank(c) || c == 0x200B) return !is_blank(next);
    if (is_blank(next)) return false;
    bool next_is_digit = next >= '0' && next <= '9';
    if ((c == '-' || c == 0x2010 || c == 0xAD) && !next_is_digit) return true;
    if (c == 0x2013 || c == 0x2014) return true;
    return (is_ideograph(c) || is_ideograph(next)) && !may_not_begin_line(next) && !is_invisible(next);
}

struct Shaper {
    ShapedText &result;
    std::u32string_view text;
    std::vector<FriBidiLevel> levels;
    std::vector<uint8_t> face_of;     // for each code point, the index of its face in `result.faces`
    std::vector<hb_script_t> scripts; // for each code point
    hb_buffer_t *buffer = hb_buffer_create();

    explicit Shaper(ShapedText &result) : result(result), text(engine::view(result.text)) {
        levels.resize(text.size());
        face_of.resize(text.size());
        scripts.resize(text.size());
        result.advances.resize(text.size());
        result.flags.resize(text.size());
    }
    ~Shaper() { hb_buffer_destroy(buffer); }

    // Finds the direction of each code point. Returns whether the paragraph runs from right to left.
    bool find_levels(int start, int end, TextServer::Direction direction) {
        size_t from = size_t(start), count = size_t(end - start);
        bool plain = direction != TextServer::DIRECTION_RTL;
        for (size_t i = from; plain && i < from + count; i++) plain = text[i] < 0x590;
        if (plain) {
            std::fill_n(levels.begin() + start, count, 0);
            return false;
        }
        std::vector<FriBidiCharType> types(count);
        std::vector<FriBidiBracketType> brackets(count);
        auto *letters = reinterpret_cast<const FriBidiChar *>(text.data() + from);
        auto length = FriBidiStrIndex(count);
        fribidi_get_bidi_types(letters, length, types.data());
        fribidi_get_bracket_types(letters, length, types.data(), brackets.data());
        FriBidiParType base = direction == TextServer::DIRECTION_LTR   ? FRIBIDI_PAR_LTR
                              : direction == TextServer::DIRECTION_RTL ? FRIBIDI_PAR_RTL
                                                                       : FRIBIDI_PAR_ON;
        if (count &&
            !fribidi_get_par_embedding_levels_ex(types.data(), brackets.data(), length, &base, levels.data() + from))
            std::fill_n(levels.begin() + start, count, FRIBIDI_IS_RTL(base) ? 1 : 0);
        bool right_to_left = FRIBIDI_IS_RTL(base);
        for (int i = end; i-- > start && (is_blank(text[size_t(i)]) || is_invisible(text[size_t(i)]));)
            levels[size_t(i)] = right_to_left; // spaces at the end take the paragraph's direction
        return right_to_left;
    }

    void find_scripts(int start, int end) {
        hb_unicode_funcs_t *unicode = hb_unicode_funcs_get_default();
        hb_script_t last = HB_SCRIPT_COMMON;
        for (int i = start; i < end; i++) {
            hb_script_t script = hb_unicode_script(unicode, text[size_t(i)]);
            bool shared = script == HB_SCRIPT_COMMON || script == HB_SCRIPT_INHERITED || script == HB_SCRIPT_UNKNOWN;
            if (!shared && last == HB_SCRIPT_COMMON) std::fill(scripts.begin() + start, scripts.begin() + i, script);
            last = shared ? last : script;
            scripts[size_t(i)] = last;
        }
    }

    // Picks the first face that has the character. Blanks, marks and invisible characters use their neighbour's if
    // possible.
    void find_faces(int start, int end) {
        hb_unicode_funcs_t *unicode = hb_unicode_funcs_get_default();
        uint8_t last = 0;
        for (int i = start; i < end; i++) {
            char32_t c = text[size_t(i)];
            uint8_t face = 0;
            if (is_invisible(c) || c < ' ') {
                face = last;
            } else {
                bool sticks = i > start && (is_blank(c) || (c >= 0x300 && hb_unicode_combining_class(unicode, c)));
                if (sticks && result.faces[last]->find_glyph(c)) {
                    face = last;
                } else {
                    while (face < result.faces.size() && !result.faces[face]->find_glyph(c)) face++;
                    if (face == result.faces.size()) face = 0; // the first face shows a box for it
                }
            }
            face_of[size_t(i)] = last = face;
        }
    }

    void shape_run(int start, int end) {
        FontFace *face = result.faces[face_of[size_t(start)]].get();
        bool right_to_left = levels[size_t(start)] & 1;
        hb_buffer_clear_contents(buffer);
        hb_buffer_add_codepoints(buffer, reinterpret_cast<const hb_codepoint_t *>(text.data()), int(text.size()),
                                 unsigned(start), end - start);
        hb_buffer_set_direction(buffer, right_to_left ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
        hb_buffer_set_script(buffer, scripts[size_t(start)]);
        hb_buffer_set_language(buffer, HB_LANGUAGE_INVALID);
        hb_shape(face->get_shaper(), buffer, nullptr, 0);

        unsigned count = 0;
        hb_glyph_info_t *infos = hb_buffer_get_glyph_infos(buffer, &count);
        hb_glyph_position_t *places = hb_buffer_get_glyph_positions(buffer, &count);
        int first = int(result.glyphs.size());
        float em = 1 / face->units_per_em;
        for (unsigned i = 0; i < count; i++) {
            int cluster = int(infos[i].cluster);
            result.glyphs.push_back({face, infos[i].codepoint, float(places[i].x_offset) * em,
                                     float(-places[i].y_offset) * em, float(places[i].x_advance) * em, cluster, end});
            result.advances[size_t(cluster)] += float(places[i].x_advance) * em;
            result.flags[size_t(cluster)] |= ShapedText::CLUSTER_START;
        }
        // A cluster ends where the next one in reading order begins.
        int next = end, current = -1;
        auto close = [&](ShapedGlyph &glyph) {
            if (glyph.start != current) {
                if (current >= 0) next = current;
                current = glyph.start;
            }
            glyph.end = next;
        };
        if (right_to_left)
            for (int i = first; i < int(result.glyphs.size()); i++) close(result.glyphs[size_t(i)]);
        else
            for (int i = int(result.glyphs.size()); i-- > first;) close(result.glyphs[size_t(i)]);
        result.runs.push_back({start, end, first, int(count), uint8_t(levels[size_t(start)])});
    }

    void shape_paragraph(int start, int end, TextServer::Direction direction) {
        ShapedParagraph paragraph{start, end, int(result.runs.size()), 0, find_levels(start, end, direction)};
        find_scripts(start, end);
        find_faces(start, end);
        for (int i = start; i < end;) {
            int run = i++;
            auto same = [&](size_t a, size_t b) {
                return levels[a] == levels[b] && face_of[a] == face_of[b] && scripts[a] == scripts[b];
            };
            while (i < end && same(size_t(i), size_t(run))) i++;
            shape_run(run, i);
        }
        for (int i = start; i < end; i++) {
            if (is_blank(text[size_t(i)])) result.flags[size_t(i)] |= ShapedText::BLANK;
            if (i + 1 < end && may_break_between(text[size_t(i)], text[size_t(i) + 1]))
                result.flags[size_t(i)] |= ShapedText::BREAK_AFTER;
        }
        paragraph.run_count = int(result.runs.size()) - paragraph.first_run;
        result.paragraphs.push_back(paragraph);
    }
};

// Replaces control characters, which fonts would show as a box.
String without_controls(const String &text) {
    auto bad = [](char32_t c) { return (c < ' ' && c != '\n') || c == 0x7F || c == 0x2028 || c == 0x2029; };
    std::u32string_view view = engine::view(text);
    if (std::none_of(view.begin(), view.end(), bad)) return text;
    std::u32string clean(view);
    for (char32_t &c : clean)
        if (bad(c)) c = c == '\t' || c >= 0x2028 ? U' ' : U'\u200B';
    return engine::Inside::text({clean});
}

struct Key {
    String text;
    std::vector<FontFace *> faces; // kept alive by the text stored under this key
    TextServer::Direction direction;
    bool operator==(const Key &) const = default;
};
struct KeyHash {
    size_t operator()(const Key &key) const {
        size_t hash = size_t(key.text.hash()) * 31 + key.direction;
        for (FontFace *face : key.faces) hash = hash * 31 + face->id;
        return hash;
    }
};

// A cache in two generations: texts in use move to the young table. When that is full, it replaces the old one.
struct Memory {
    static constexpr size_t MOST = 1024;
    using Table = std::unordered_map<Key, std::shared_ptr<const ShapedText>, KeyHash>;
    Table young, old;
};

} // namespace

std::shared_ptr<const ShapedText> shape_text(const String &text, const Font *font, TextServer::Direction direction) {
    static Memory memory;
    static FontChain faces;
    collect_faces(font, faces);
    Key key{text, {}, direction};
    for (const std::shared_ptr<FontFace> &face : faces) key.faces.push_back(face.get());
    if (auto found = memory.young.find(key); found != memory.young.end()) return found->second;

    std::shared_ptr<const ShapedText> result;
    if (auto found = memory.old.find(key); found != memory.old.end()) {
        result = found->second;
    } else {
        auto shaped = std::make_shared<ShapedText>();
        shaped->text = without_controls(text);
        shaped->faces = faces;
        Shaper shaper(*shaped);
        int length = int(text.length());
        for (int start = 0; start <= length;) {
            int end = start;
            while (end < length && shaper.text[size_t(end)] != '\n') end++;
            shaper.shape_paragraph(start, end, direction);
            start = end + 1;
        }
        result = std::move(shaped);
    }
    if (memory.young.size() >= Memory::MOST) {
        memory.old = std::move(memory.young);
        memory.young.clear();
    }
    memory.young.emplace(std::move(key), result);
    return result;
}

} // namespace engine
