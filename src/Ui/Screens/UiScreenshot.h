// Pictures of the screen as numbered files in the player's folder "Screens". One frame is drawn as well as the device can,
// and then kept.
#pragma once

#include "Base/rtl/Types.h"

void UiScreenshotBegin(bool keepsInterface);     // nothing while another one is taken
void UiScreenshotEnd();                          // once that frame has been drawn

// The number that the next file gets, from the names that there are; 0 when all are taken.
class UiScreenshotNumbers
{
public:
    void Note(const char16_t* fileName);
    uint32_t Next() const;

private:
    static constexpr uint32_t MOST = 999;
    bool m_taken[MOST + 1] = {};
    uint32_t m_highest = 0;
};
