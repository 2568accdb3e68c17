#include <engine/render/text/font_data.h>

// Two fonts are built in, so that text is visible even if the project has no font of its own.

#define FONT_DATA(m_name, m_file)                                                                                      \
    __asm__(".section .rodata\n"                                                                                       \
            ".balign 16\n" #m_name "_begin:\n"                                                                         \
            ".incbin \"/usr/share/fonts/truetype/noto/" m_file "\"\n" #m_name "_end:\n"                                \
            ".previous\n");                                                                                            \
    extern "C" __attribute__((visibility("hidden"))) const uint8_t m_name##_begin[], m_name##_end[]

FONT_DATA(sowbrook_letters, "NotoSans-Bold.ttf");
FONT_DATA(sowbrook_symbols, "NotoSansSymbols2-Regular.ttf");

namespace engine {

std::span<const uint8_t> letters_font_data() { return {sowbrook_letters_begin, sowbrook_letters_end}; }
std::span<const uint8_t> symbols_font_data() { return {sowbrook_symbols_begin, sowbrook_symbols_end}; }

} // namespace engine
