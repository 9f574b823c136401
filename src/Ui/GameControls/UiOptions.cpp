#include "Ui/GameControls/UiOptions.h"

#include "Base/rtl/Path.h"
#include "Events/ControlEvents.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/GameControls/UiCtlList.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    VERSION,
    PAGES
};

struct Page
{
    TextId label;
    bool isScrolled;
};
constexpr Page PAGE_TABLE[UI_OPTIONS_PAGES] = {
    {TEXT_OPTIONS_GENERAL, true}, {TEXT_OPTIONS_GRAPHICS, true},   {TEXT_OPTIONS_SOUND, true},
    {TEXT_OPTIONS_KEYS, false},   {TEXT_OPTIONS_INTERFACE, false},
};

uint32_t s_lastPage = UI_OPTIONS_GENERAL;     // that the player chose

class Options : public CtlInstance
{
public:
    void Create();
    void ChoosePage(const CtlChanged& in)
    {
        const auto page = static_cast<uint32_t>(in.value);
        if (!FrTestStyle(Frame(), UI_OPTIONS_CUSTOMISES))
            s_lastPage = page;
        Tell(page);
    }
    void Arrange(FrLayoutMsg& in)
    {
        if (in.width == 0 || in.height == 0)
            return;
        Margins room(in);
        room.Place(Child(VERSION), MARGINS_LEFT | MARGINS_BOTTOM | MARGINS_CUT_HEIGHT);
        room.Place(Child(PAGES), MARGINS_LEFT | MARGINS_BOTTOM | MARGINS_CUT_HEIGHT,
                   {MARGINS_HEIGHT, 0, room.Free().y1 - room.Free().y0});
    }
    void StorePlace() const
    {
        PrWindowPlacement placement;
        PrWindowPlacementFromFrame(Row(), FrGetPlacementRecord(Frame()), &placement);
        PrSetWindowPlacement(Row(), placement);
    }

private:
    void AddPage(uint32_t page);
    void ShowPage(uint32_t page)
    {
        CtlPageShow(Child(PAGES), static_cast<int32_t>(page));
        Tell(page);
    }
    static void Tell(uint32_t page) { GamePost(OptionsPageShown{page == UI_OPTIONS_INTERFACE}); }

    bool IsReduced() const { return FrTestStyle(Frame(), UI_OPTIONS_REDUCED); }
    PrWindow Row() const { return IsReduced() ? PR_WINDOW_OPTIONS_BEFORE_PLAY : PR_WINDOW_OPTIONS; }
    void RestorePlace() const;
};

void Options::Create()
{
    FrSetMinSize(Frame(), {470, 500});     // in which the pages that don't scroll are whole
    const FrameId version = FrCreate(
        Frame(), {VERSION, &CtlTextProc, 0, CodedText(TEXT_VOLUME_OF, Lit1(AppGetShortName()), Num1(AppGetBuild()))});
    FrSendMessage(version, CtlTextEffectsMsg{FNT_EFFECT_SHADOW});
    FrCreate(Frame(), {PAGES, &UiCtlPageProc, CTL_PAGE_ROWS});
    for (uint32_t page = 0; page < UI_OPTIONS_PAGES; ++page)
        AddPage(page);

    if (FrTestStyle(Frame(), UI_OPTIONS_CUSTOMISES))
        ShowPage(UI_OPTIONS_INTERFACE);
    else if (FrSendMessage(Child(PAGES), CtlPageIsEnabledMsg{static_cast<int32_t>(s_lastPage), false}).isEnabled)
        ShowPage(s_lastPage);
    RestorePlace();
}

void Options::AddPage(uint32_t page)
{
    const Page& row = PAGE_TABLE[page];
    const bool isLeftOut = IsReduced() && page >= UI_OPTIONS_KEYS;
    const FrClass* proc = isLeftOut ? nullptr : g_uiServices.optionsPages[page];
    if (row.isScrolled)
    {
        const FrameId view =
            CtlPageAdd(Child(PAGES), row.label, {.id = page, .proc = &UiCtlViewProc, .style = CTL_VIEW_BAR_RIGHT});
        CtlViewSetContent(view, {&CtlFrameListProc});
        CtlFrameListAddItem(view, {.proc = proc});
    }
    else
        CtlPageAdd(Child(PAGES), row.label, {.id = page, .proc = proc});
    if (!proc)
        FrSendMessage(Child(PAGES), CtlPageDisableMsg{static_cast<int32_t>(page)});
}

// Only what the player has moved has a place of its own.
void Options::RestorePlace() const
{
    constexpr uint32_t UPPER_LEFT = PR_PLACEMENT_LEFT | PR_PLACEMENT_TOP;
    PrWindowPlacement placement;
    PrGetWindowPlacement(Row(), &placement);
    if ((placement.flags & ~uint32_t{PR_PLACEMENT_VISIBLE}) != UPPER_LEFT)
        return;
    FrPlacementRecord record;
    PrWindowPlacementToFrame(placement, &record);
    const FrArea least = FrGetMinSize(Frame());
    record.right = std::max(record.right, record.left + least.width);
    record.bottom = std::max(record.bottom, record.top + least.height);
    FrSetPlacementRecord(Frame(), record);
}

constexpr FrRow<Options> ROWS[] = {
    FrOn<FrCreateMsg, &Options::Create>,        FrFrom<PAGES, CtlChanged, &Options::ChoosePage>,
    FrOn<FrLayoutMsg, &Options::Arrange>,       FrOn<FrMoveEndMsg, &Options::StorePlace>,
    FrOn<FrResizeEndMsg, &Options::StorePlace>,
};
}

constinit const FrClass UiOptionsProc = {.rows = ROWS};
