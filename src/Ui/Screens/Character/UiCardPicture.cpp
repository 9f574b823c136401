#include "Ui/Screens/Character/UiCardPicture.h"

#include "Graphics/Core/GrTex.h"
#include "Ui/Screens/Character/UiCardModel.h"
#include "Ui/Screens/Character/UiCardSelect.h"

void UiCardAddPicture(FrameId cards, uint32_t card, const UiArt& picture, CodedText text, bool isEnabled,
                      const Rect& texture)
{
    constexpr GrColorChange PALE = {.contrast = 1, .saturation = 0.3f, .value = 0.8f};
    const Owned<HGrTexture> pixels(
        GrTextureLoad(picture.name, GR_TEX_FULL_DETAIL | (isEnabled ? 0u : uint32_t{GR_TEX_MODIFIABLE})));
    if (!isEnabled)
        GrTextureAdjustColors(pixels.get(), PALE);
    FrSendMessage(cards, CardSelectAddCard{isEnabled, UiCardMakeMaterial(pixels.get()).get(), texture});
    FrSendMessage(cards, CardSelectSetCardText{card, text, false});
}
