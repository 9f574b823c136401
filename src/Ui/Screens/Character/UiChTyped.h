// What the dialogs share that ask for a character's name.
#pragma once

#include "Ui/Frame/Margins.h"

#include <string_view>

// Whether it is the character's name, whatever spaces and letter cases somebody typed.
bool UiChIsTyped(std::u16string_view typed, const char16_t* name);

// Both at the lower right, the second one in the corner. Answers what lies above them.
Margins UiChPlaceButtons(FrRoom& in, FrameId first, FrameId second, float width);
