#include "Ui/Game/Chat/GmChatEdit.h"

#include "Client/Chat/CtChat.h"
#include "Client/Mission/MsCli.h"
#include "Events/PrefEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
// --- Text boxes ---

constexpr uint32_t WARNING = 0x1000000;     // beyond the children that text boxes have

class Hook : public CtlInstance
{
public:
    FrFlow KeyDown(const FrKeyDownMsg& in)
    {
        return FrNotifyParent(Frame(), GmChatEditKey{in}).isTaken ? FrFlow::STOP : FrFlow::GO_ON;
    }
    FrFlow Type(const FrCharMsg& in)
    {
        return FrNotifyParent(Frame(), GmChatEditCharacter{in.character}).isTaken ? FrFlow::STOP : FrFlow::GO_ON;
    }
    FrFlow Draw(CtlDrawTextMsg& in)
    {
        const uint32_t color = in.state & CTL_HINT ? 0 : FrNotifyParent(Frame(), GmChatEditAsksColor{}).color;
        if (!color)
            return FrFlow::GO_ON;
        in.color = color;
        in.drawn = FrContentAddText(Frame(), in, in.layer);
        return FrFlow::STOP;
    }

    void Warn(const GmChatEditWarningMsg& in)
    {
        FrDestroy(Child(WARNING));
        if (in.text != TEXT_NONE)
            FrIgnoreMouse(FrCreate(Frame(), {.id = WARNING,
                                             .proc = &UiTipTextProc,
                                             .style = FR_STYLE_LAYS_OUT | FR_STYLE_WINDOW,
                                             .parameter = in.text}));
    }
    // Towards the middle of the screen.
    void PlaceWarning(const FrLayoutMsg& in)
    {
        if (Child(WARNING) == FrameId{})
            return;
        const Rect& box = in.outer;
        const FrArea screen = FrGetScreenSize(), size = FrMeasure(Child(WARNING));
        const Vec2 centre = FrMapPoint(Frame(), {in.width / 2, in.height / 2});
        const float x = centre.x < screen.width / 2 ? box.x1 : box.x0 - size.width;
        const float y = centre.y < screen.height / 2 ? box.y1 : box.y0 - size.height;
        FrSetPlacement(Child(WARNING), {x, y, x + size.width, y + size.height});
    }
};
constexpr FrRow<Hook> HOOK_ROWS[] = {
    FrOn<FrKeyDownMsg, &Hook::KeyDown>,      FrOn<FrCharMsg, &Hook::Type>,           FrOn<CtlDrawTextMsg, &Hook::Draw>,
    FrOn<GmChatEditWarningMsg, &Hook::Warn>, FrOn<FrLayoutMsg, &Hook::PlaceWarning>,
};

// --- Channels that are shown ---

struct Filter
{
    uint32_t channel;
    TextId text, observerText;
};
constexpr Filter FILTERS[] = {
    // by the ids of their buttons
    {CHAT_ALL, TEXT_CHANNEL_ALL, TEXT_CHANNEL_ALL},        {CHAT_GUILD, TEXT_CHANNEL_GUILD, TEXT_CHANNEL_GUILD},
    {CHAT_PARTY, TEXT_CHANNEL_PARTY, TEXT_CHANNEL_TEAM},   {CHAT_TRADE, TEXT_CHANNEL_TRADE, TEXT_CHANNEL_TRADE},
    {CHAT_ALLIANCE, TEXT_TAB_ALLIANCE, TEXT_TAB_ALLIANCE}, {CHAT_NOTICE, TEXT_CHANNEL_NOTICES, TEXT_CHANNEL_NOTICES},
};

class Filters : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        for (uint32_t id = 0; id < std::size(FILTERS); ++id)
            FrCreate(Frame(), {.id = id,
                               .proc = &UiCtlBtnProc,
                               .style = CTL_BTN_CHECK,
                               .parameter = MsCliIsObserving() ? FILTERS[id].observerText : FILTERS[id].text});
        Update();
    }
    void Update()
    {
        for (uint32_t id = 0; id < std::size(FILTERS); ++id)
            CtlBtnSetChecked(Child(id), !CtChannelHidden(FILTERS[id].channel));
    }
    void Place(const FrLayoutMsg& in)
    {
        constexpr float EDGES[] = {0, 0.42f, 0.71f, 1};     // of columns: the first one has the longest name
        constexpr size_t COLUMNS = std::size(EDGES) - 1;
        const float height = in.height / (std::size(FILTERS) / COLUMNS);
        for (uint32_t id = 0; id < std::size(FILTERS); ++id)
        {
            const float* edge = &EDGES[id % COLUMNS];
            const float top = in.height - height * static_cast<float>(id / COLUMNS);
            FrSetPlacement(Child(id), {in.width * edge[0], top - height, in.width * edge[1], top});
        }
    }
    void Toggle(const FrNotifyMsg& in)
    {
        if (const auto* checked = in.As<CtlChecked>())
            PrSetFlag(PrFlag(CtChannelPreference(FILTERS[in.child].channel)), !checked->isChecked);
    }
};
constexpr FrRow<Filters> FILTERS_ROWS[] = {
    FrOn<FrCreateMsg, &Filters::Create>,
    FrOn<FrLayoutMsg, &Filters::Place>,
    FrOn<FrNotifyMsg, &Filters::Toggle>,
    FrHear<FlagChanged, &Filters::Update>,
};
}

constinit const FrClass GmChatEditHook = {.rows = HOOK_ROWS};
constinit const FrClass GmChatFiltersProc = {.rows = FILTERS_ROWS};
