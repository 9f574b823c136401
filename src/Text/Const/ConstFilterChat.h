// Hides offensive words of the chat, as strictly as the player wants.
#pragma once

#include <cstdint>

// Puts '-' over each such word of the line, in place. Levels 1 to 3 filter; any other leaves the line as it is.
void ConstFilterChatApply(char16_t* line, uint32_t level);

// What words are compared with: a copy with as many characters, all in lower case, of ordinary width and in hiragana,
// with a space for each sign. The destination needs room for the line with its end.
void ConstFilterChatNormalize(char16_t* destination, const char16_t* line);
