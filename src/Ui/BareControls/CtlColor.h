// The colours of texts, as the tags of markup and all windows have them.
#pragma once

#include <cstdint>

constexpr uint32_t CTL_COLOR_TEXT = 0xFFF0F0F0;
constexpr uint32_t CTL_COLOR_LABEL = 0xFFFFEAB8;     // names, headings, and what is chosen
constexpr uint32_t CTL_COLOR_HOVER = 0xFFFFF5DF;
constexpr uint32_t CTL_COLOR_DISABLED = 0xFFA0A0A0;
