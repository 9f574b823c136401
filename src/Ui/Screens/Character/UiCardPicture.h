// Cards with a picture of the archive on them.
#pragma once

#include "Ui/GameControls/UiArt.h"

// What can't be chosen is pale. The texture is the part of the picture that is used.
void UiCardAddPicture(FrameId cards, uint32_t card, const UiArt& picture, CodedText text, bool isEnabled,
                      const Rect& texture = FR_WHOLE_TEXTURE);
