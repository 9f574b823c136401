// Banners: two large lines in the middle of the screen, such as the name of the map. A new one sends the others away.
#pragma once

#include "Ui/Frame/Frame.h"

struct GmLabelParam
{
    CodedText title;
    CodedText text = nullptr;     // below it; may be none
    bool isSmall = false;         // the text
    float hold = 0;               // seconds; 0 and below: the usual time
    uint32_t color = 0;           // transparent: the usual one
};
FrameId GmLabelCreate(FrameId parent, uint32_t id, const GmLabelParam& label);
FrameId GmLabelShowMapName(FrameId view);     // of the map that is played, if it has a banner
void GmLabelFinishAll();
