// The chapters of the game, by number from 0.
#pragma once

#include "Text/TextApi.h"

constexpr uint32_t CHAPTER_COUNT = 6;

TextId ConstChapterGetShortText(uint32_t chapter);     // for the choice of a chapter at character creation
TextId ConstChapterGetText(uint32_t chapter);
TextId ConstChapterGetName(uint32_t chapter);
