// The game's view of a crowd, as the game thread shows it in each frame.
#pragma once

#include "AgentView/Square.h"
#include "Platform/Pref/PrApi.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Game/View/GmTags.h"

class CrowdView
{
public:
    explicit CrowdView(uint32_t people) : m_square(people)
    {
        PropFillSlots();
        PrInitialize();
        FrCreateRoot();
        FrSetScreenSize({1920, 1080});
        m_view = FrCreate(FR_ROOT, {.proc = &GmTagsProc, .style = FR_STYLE_FILL});
        FrLayoutPending();
    }
    ~CrowdView() { FrDestroyRoot(); }

    void ShowFrame() const
    {
        TimeAdvance(static_cast<uint32_t>(FRAME * 1000));
        FrBroadcast(FrTickMsg{FRAME, FRAME});
        FrBroadcast(FrUpdateMsg{FRAME, FRAME, nullptr});
        FrBroadcast(FrRenderMsg{FRAME});
        FrSendMessage(m_view, FrDrawMsg{});
        GrDeviceEndFrame(nullptr);
    }

private:
    const Square m_square;
    FrameId m_view{};
};
