#pragma once

#include <cstdint>
#include <span>

namespace engine {

std::span<const uint8_t> letters_font_data();
std::span<const uint8_t> symbols_font_data();

} // namespace engine
