// What a card is made of: a slab with rounded, bevelled edges, the picture on its face, and the light that runs around the
// one that is chosen.
#pragma once

#include "Graphics/Core/GrHandle.h"
#include "Ui/Frame/FrMsg.h"

#include <vector>

class UiCardParts
{
public:
    UiCardParts();

    Owned<HGrModel> MakeBody() const;     // all cards share one shape
    HGrLightZone Light() const { return m_zone.get(); }

private:
    Owned<HGrModel> m_body;
    Owned<HGrLightZone> m_zone;
    std::vector<Owned<HGrLight>> m_lights;
};

// At the model stack's current matrix. Its size moves the four corners apart; nothing of them is stretched.
void UiCardPlaceBody(HGrModel body, FrArea size);

Owned<HGrMaterial> UiCardMakeMaterial(HGrTexture texture);     // of a picture
Owned<HGrModel> UiCardMakePicture(const Rect& face, const Rect& texture, HGrMaterial material);

// Its texture transform 0 moves the light along.
constexpr float UI_CARD_RING_WIDTH = 0.0234375f;
Owned<HGrModel> UiCardMakeRing(const Rect& face);
