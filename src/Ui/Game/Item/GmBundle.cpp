#include "Ui/Game/Item/GmBundle.h"

#include "Client/Character/ChCli.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiCtlBtn.h"

#include <utility>

namespace
{
enum : uint32_t
{
    DROP
};

class Bundle : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        const FrameId button =
            FrCreate(Frame(), {.id = DROP,
                               .proc = &UiCtlBtnProc,
                               .style = CTL_BTN_ART | FR_STYLE_FILL | FR_STYLE_ARRANGED | FR_STYLE_DISABLED,
                               .parameter = TEXT_PART_DROP});
        FrSetAlpha(button, 0);
        Set(CharCliAgentGetBundle(CharCliPlayerGetAgent()));
    }
    void HearTaken(const BundleTaken& in)
    {
        if (in.agent == CharCliPlayerGetAgent())
            Set(in.item);
    }
    void HearDropped(const BundleDropped& in)
    {
        if (in.agent == CharCliPlayerGetAgent())
            Set({});
    }
    void Drop() { CharCliPlayerDropBundle(); }

    void Measure(FrMeasureMsg& in)
    {
        const FrArea button = FrMeasure(Child(DROP));
        in.needed = {std::max(in.width, button.width), button.height};
    }

private:
    void Set(ItemId bundle)
    {
        constexpr float SECONDS = 0.15f;
        const bool isCarrying = bundle != ItemId{};
        if (std::exchange(m_isCarrying, isCarrying) == isCarrying)
            return;
        FrEnable(Child(DROP), isCarrying);
        FrFade(Child(DROP), FR_FADE_JUMP, isCarrying ? 0 : 1, isCarrying ? 1 : 0, SECONDS);
    }

    bool m_isCarrying = false;
};

constexpr FrRow<Bundle> ROWS[] = {
    FrOn<FrCreateMsg, &Bundle::Create>,      FrOn<FrMeasureMsg, &Bundle::Measure>,
    FrHear<BundleTaken, &Bundle::HearTaken>, FrHear<BundleDropped, &Bundle::HearDropped>,
    FrFrom<DROP, CtlClicked, &Bundle::Drop>,
};
}

constinit const FrClass GmBundleProc = {.rows = ROWS};
