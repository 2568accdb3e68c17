#include <engine/render/text/text.h>

#include <engine/render/text/glyph_atlas.h>
#include <engine/render/text/text_shape.h>

namespace engine {

using namespace godot;

namespace {

constexpr float SLACK = 0.01f; // units; sums of the same widths may differ by rounding

struct LineBreaker {
    const ShapedText &shaped;
    const TextFormat &format;
    TextBlock &block;
    float size;

    float width_of(int from, int to) const {
        float width = 0;
        for (int i = from; i < to; i++) width += shaped.advances[size_t(i)];
        return width * size;
    }
    int without_blanks(int from, int to) const {
        while (to > from && shaped.flags[size_t(to) - 1] & ShapedText::BLANK) to--;
        return to;
    }

    // Finds the end of the line that begins at `start`.
    int find_end(int start, int paragraph_end) const {
        if (format.autowrap == TextServer::AUTOWRAP_OFF || format.width <= 0) return paragraph_end;
        bool inside_words = format.autowrap != TextServer::AUTOWRAP_WORD;
        float width = 0;
        int last_break = start;
        for (int i = start; i < paragraph_end; i++) {
            uint8_t flags = shaped.flags[size_t(i)];
            width += shaped.advances[size_t(i)] * size;
            if (width > format.width + SLACK) { // as in Godot, a word needs room for the blank behind it, too
                if (last_break > start) return last_break;
                const bool may_split = inside_words && !(flags & ShapedText::BLANK);
                if (may_split && i > start && flags & ShapedText::CLUSTER_START) return i;
            }
            if (flags & ShapedText::BREAK_AFTER) last_break = i + 1;
        }
        return paragraph_end;
    }

    // Sorts the runs into their visible order, from left to right.
    void order_runs(std::vector<const ShapedRun *> &runs) const {
        int highest = 0, lowest_odd = 255;
        for (const ShapedRun *run : runs) {
            highest = std::max<int>(highest, run->level);
            if (run->level & 1) lowest_odd = std::min<int>(lowest_odd, run->level);
        }
        for (int level = highest; level >= lowest_odd; level--)
            for (size_t i = 0; i < runs.size();) {
                size_t from = i;
                while (i < runs.size() && runs[i]->level >= level) i++;
                std::reverse(runs.begin() + int64_t(from), runs.begin() + int64_t(i));
                if (i == from) i++;
            }
    }

    void add_ellipsis(float &pen, int at, bool right_to_left) {
        for (const std::shared_ptr<FontFace> &face : shaped.faces)
            if (uint32_t glyph = face->find_glyph(0x2026)) {
                float advance = face->get_advance(glyph) * size;
                block.glyphs.push_back({face.get(), glyph, pen, 0, pen, advance, at, at, right_to_left});
                pen += advance;
                return;
            }
    }
    float ellipsis_width() const {
        for (const std::shared_ptr<FontFace> &face : shaped.faces)
            if (uint32_t glyph = face->find_glyph(0x2026)) return face->get_advance(glyph) * size;
        return 0;
    }

    void add_line(const ShapedParagraph &paragraph, int start, int end) {
        bool wrapped = end < paragraph.end;
        int shown_end = wrapped ? without_blanks(start, end) : end;
        bool dots = false;
        float limit = format.width + SLACK;
        if (format.overrun != TextServer::OVERRUN_NO_TRIMMING && format.width > 0 &&
            width_of(start, shown_end) > limit) {
            block.trimmed = true;
            if (format.overrun >= TextServer::OVERRUN_TRIM_ELLIPSIS) {
                dots = ellipsis_width() <= limit;
                limit -= ellipsis_width();
            }
            float width = 0;
            int fits = start, word = start;
            for (int i = start; i < shown_end; i++) {
                if (i > start && shaped.flags[size_t(i)] & ShapedText::CLUSTER_START) fits = i;
                if (i > start && shaped.flags[size_t(i) - 1] & ShapedText::BREAK_AFTER) word = i;
                width += shaped.advances[size_t(i)] * size;
                if (width > limit) break;
            }
            bool whole_words = format.overrun == TextServer::OVERRUN_TRIM_WORD ||
                               format.overrun == TextServer::OVERRUN_TRIM_WORD_ELLIPSIS;
            shown_end = without_blanks(start, whole_words && word > start ? word : fits);
        }

        TextLine line{int(block.glyphs.size()), 0, start, end, 0, 0, 0, paragraph.right_to_left};
        std::vector<const ShapedRun *> runs;
        for (int i = 0; i < paragraph.run_count; i++) {
            const ShapedRun &run = shaped.runs[size_t(paragraph.first_run + i)];
            if (run.start < shown_end && run.end > start) runs.push_back(&run);
        }
        order_runs(runs);
        float pen = 0;
        if (dots && line.right_to_left) add_ellipsis(pen, shown_end, true);
        for (const ShapedRun *run : runs)
            for (int i = 0; i < run->glyph_count; i++) {
                const ShapedGlyph &glyph = shaped.glyphs[size_t(run->first_glyph + i)];
                if (glyph.start < start || glyph.start >= shown_end) continue;
                block.glyphs.push_back({glyph.face, glyph.index, pen + glyph.x * size, glyph.y * size, pen,
                                        glyph.advance * size, glyph.start, glyph.end, bool(run->level & 1)});
                pen += glyph.advance * size;
            }
        if (dots && !line.right_to_left) add_ellipsis(pen, shown_end, false);
        line.glyph_count = int(block.glyphs.size()) - line.first_glyph;
        line.width = pen;
        line.baseline = block.ascent + float(block.lines.size()) * (block.ascent + block.descent + format.line_spacing);
        block.lines.push_back(line);
    }

    void run() {
        for (const ShapedParagraph &paragraph : shaped.paragraphs)
            for (int start = paragraph.start;;) {
                int end = find_end(start, paragraph.end);
                add_line(paragraph, start, end);
                if (end >= paragraph.end) break;
                start = end;
            }
        float widest = 0;
        for (const TextLine &line : block.lines) widest = std::max(widest, line.width);
        block.size.x = std::ceil(widest - SLACK);
        block.size.y = block.lines.back().baseline + block.descent;
        float box = format.width > 0 ? format.width : block.size.x;
        for (TextLine &line : block.lines) {
            float room = box - line.width;
            line.x = format.alignment == HORIZONTAL_ALIGNMENT_CENTER  ? room / 2
                     : format.alignment == HORIZONTAL_ALIGNMENT_RIGHT ? room
                                                                      : 0;
            for (int i = 0; i < line.glyph_count; i++) {
                TextGlyph &glyph = block.glyphs[size_t(line.first_glyph + i)];
                glyph.x += line.x;
                glyph.pen += line.x;
            }
        }
    }
};

// The horizontal extent of the cluster that contains a code point.
struct Span {
    float left, right;
    int start, end;
    bool right_to_left;

    float edge(int index) const { // leading edge of the code point
        float part = float(index - start) / float(std::max(end - start, 1));
        return right_to_left ? right + (left - right) * part : left + (right - left) * part;
    }
};

bool find_span(const TextBlock &block, const TextLine &line, int index, Span &span) {
    bool found = false;
    for (int i = 0; i < line.glyph_count; i++) {
        const TextGlyph &glyph = block.glyphs[size_t(line.first_glyph + i)];
        if (index < glyph.start || index >= glyph.end) continue;
        float right = glyph.pen + glyph.advance;
        if (!found) span = {glyph.pen, right, glyph.start, glyph.end, glyph.right_to_left};
        span.left = std::min(span.left, glyph.pen);
        span.right = std::max(span.right, right);
        found = true;
    }
    return found;
}

} // namespace

int TextBlock::line_of(int index) const {
    int line = 0;
    while (line + 1 < int(lines.size()) && lines[size_t(line) + 1].start <= index) line++;
    return line;
}

Vector2 TextBlock::caret(int index) const {
    const TextLine &line = lines[size_t(line_of(index))];
    float top = line.baseline - ascent;
    Span span;
    if (find_span(*this, line, index, span)) return {span.edge(index), top};
    if (index > line.start && find_span(*this, line, index - 1, span)) return {span.edge(span.end), top};
    return {line.right_to_left ? line.x + line.width : line.x, top};
}

int TextBlock::index_at(const Vector2 &point) const {
    size_t row = 0;
    while (row + 1 < lines.size() && point.y >= lines[row + 1].baseline - ascent) row++;
    const TextLine &line = lines[row];
    int nearest = line.start;
    float distance = INFINITY;
    for (int i = line.start; i <= line.end; i++) {
        if (i == line.end && row + 1 < lines.size() && lines[row + 1].start == i) break; // belongs to the next line
        float away = std::fabs(caret(i).x - point.x);
        if (away >= distance) continue;
        distance = away;
        nearest = i;
    }
    return nearest;
}

std::vector<Rect2> TextBlock::selection(int from, int to) const {
    std::vector<Rect2> rects;
    for (const TextLine &line : lines) {
        size_t first = rects.size();
        for (int i = 0; i < line.glyph_count; i++) {
            const TextGlyph &glyph = glyphs[size_t(line.first_glyph + i)];
            if (glyph.start >= to || glyph.end <= from || glyph.advance == 0) continue;
            Span span{glyph.pen, glyph.pen + glyph.advance, glyph.start, glyph.end, glyph.right_to_left};
            float a = span.edge(std::max(from, span.start)), b = span.edge(std::min(to, span.end));
            Rect2 piece(std::min(a, b), line.baseline - ascent, std::fabs(b - a), ascent + descent);
            if (rects.size() > first && std::fabs(rects.back().get_end().x - piece.position.x) < SLACK)
                rects.back().size.x += piece.size.x;
            else
                rects.push_back(piece);
        }
    }
    return rects;
}

std::shared_ptr<const TextBlock> lay_out_text(const String &text, const TextFormat &format) {
    auto block = std::make_shared<TextBlock>();
    const Font *font = format.font.is_valid() ? format.font.ptr() : get_default_font().ptr();
    block->source = shape_text(text, font, format.direction);
    block->font_size = format.size;
    block->ascent = font->get_ascent(format.size);
    block->descent = font->get_descent(format.size);
    block->glyphs.reserve(block->source->glyphs.size());
    LineBreaker{*block->source, format, *block, float(format.size)}.run();
    return block;
}

const std::shared_ptr<const TextBlock> &TextLayout::get(const String &new_text, const TextFormat &new_format) {
    if (block && font_revision == get_font_revision() && text == new_text && format == new_format) return block;
    block = lay_out_text(new_text, new_format);
    text = new_text;
    format = new_format;
    font_revision = get_font_revision();
    return block;
}

void append_world_quads(const TextBlock &block, float pixels, int outline_size, std::vector<GlyphQuad> &quads) {
    GlyphAtlas &atlas = world_glyphs();
    float unit = float(block.font_size) / pixels; // size of one pixel in the text's units
    for (const TextLine &line : block.lines)
        for (int i = 0; i < line.glyph_count; i++) {
            const TextGlyph &glyph = block.glyphs[size_t(line.first_glyph + i)];
            const GlyphSlot &slot = atlas.find(*glyph.face, glyph.index, pixels, float(outline_size) / 4 / unit, 0);
            if (!slot.width) continue;
            float side = 1 / float(atlas.get_side());
            // Half a pixel more all round, so that the soft edge is not cut.
            quads.push_back({Rect2(glyph.x + (float(slot.left) - 0.5f) * unit,
                                   line.baseline + glyph.y + (float(slot.top) - 0.5f) * unit,
                                   float(slot.width + 1) * unit, float(slot.height + 1) * unit),
                             Rect2((float(slot.x) - 0.5f) * side, (float(slot.y) - 0.5f) * side,
                                   float(slot.width + 1) * side, float(slot.height + 1) * side),
                             atlas.get_page(slot.page)});
        }
}

} // namespace engine
