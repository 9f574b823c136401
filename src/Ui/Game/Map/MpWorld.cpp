#include "Ui/Game/Map/MpWorld.h"

#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/CharEvents.h"
#include "Events/ControlEvents.h"
#include "Events/PartyEvents.h"
#include "Text/Const/ConstChapter.h"
#include "Text/Const/ConstMission.h"
#include "Text/TextNames.h"
#include "Ui/Game/Map/MpChart.h"
#include "Ui/Game/Map/MpPlace.h"
#include "Ui/Game/Shared/Window/GmChild.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiWait.h"

#include <bitset>

namespace
{
enum : uint32_t
{
    ASK,
    WORLDS,
    CLOSE,
    CHART
};
constexpr FrChild CHILDREN[] = {
    {WORLDS, u"Worlds", &UiCtlDropListProc},
    {CLOSE, u"Close", &UiCtlBtnProc, CTL_BTN_ART, TEXT_BACK},
};
constexpr float FADE_SECONDS = 0.3f;

FR_MESSAGE(64, WorldStateMsg, bool isEnding; bool covers;);
FR_MESSAGE(65, WorldEndMsg);

class World : public GmPlain
{
public:
    void Create(const FrCreateMsg& in);
    void Refresh() override;     // the worlds to choose from

    // --- Between fading in and out ---
    void Cover();
    void GetState(WorldStateMsg& in) const
    {
        in.isEnding = m_isEnding;
        in.covers = m_covers && FrGetAlpha(Frame()) == 1;
    }
    void End();
    void Uncover()
    {
        if (std::exchange(m_covers, false))
            ShowOthers(true);
    }

    // --- The user ---
    void GiveUp()
    {
        if (!m_isEnding)     // or it would open again
            FrNotifyParent(Frame(), MpWorldGivenUp{});
    }
    void KeyDown(const FrKeyDownMsg& in)
    {
        if (in.key == KEY_ESCAPE)
            GiveUp();
    }
    // The party is about to enter a mission: the map hides how one can stay.
    void HearMode(const PartyModeChanged& in)
    {
        if (in.isActive)
            GiveUp();
    }
    void ChooseWorld();
    void ChoosePlace(const MpPlaceChosen& in);
    void Travel(const UiAnswered& in);

private:
    static void ShowOthers(bool isShown) { GmViewShowFrom(GmChild::BUNDLE, isShown, GmHiddenBy::WORLD_MAP); }

    uint32_t m_world = 0;
    MapId m_goal{};
    bool m_covers = false, m_isEnding = false;
};

void World::Create(const FrCreateMsg& in)
{
    m_world = std::min(in.Number(), MISSION_WORLD_COUNT - 1);
    FrSetDrawOrder(FrCreate(Frame(), {.id = CHART, .proc = &MpChartProc, .style = FR_STYLE_FILL, .parameter = m_world}),
                   -1);
    FrCreateChildren(Frame(), CHILDREN, u"WorldMap");
    FrKeyBind(Frame(), KEY_ESCAPE, FR_KEY_PRIORITY);
    constexpr uint32_t COVERS = 0;
    FrTimerSet(Frame(), COVERS, FADE_SECONDS);
}

// Several campaigns may begin in one world, which has the name of the first.
void World::Refresh()
{
    FrSendMessage(Child(WORLDS), CtlDropListClearMsg{});
    std::bitset<MISSION_WORLD_COUNT> listed;
    for (uint32_t i = 0; i < CAMPAIGN_COUNT; ++i)
    {
        const ConstCampaign& campaign = ConstMissionGetCampaign(i);
        if (campaign.worldMaps.empty() || listed[campaign.worldMaps[0]] ||
            !(MpPlaceIsReached(campaign.maps[0]) || campaign.worldMaps[0] == m_world))
            continue;
        listed[campaign.worldMaps[0]] = true;
        CtlDropListAddItem(Child(WORLDS), ConstChapterGetName(i), campaign.worldMaps[0]);
    }
    CtlDropListChooseValue(Child(WORLDS), m_world);
}

// --- The user ---

void World::ChooseWorld()
{
    m_world = CtlDropListGetChosenValue(Child(WORLDS), m_world);
    FrSendMessage(Child(CHART), MpChartShowMsg{m_world});
}

void World::ChoosePlace(const MpPlaceChosen& in)
{
    if (in.map == MsCliGetMapId() || !MpPlaceIsDestination(in.map))
        return;
    m_goal = in.map;
    const CodedText question = {TEXT_TRAVEL_QUESTION, Str1(ConstMissionGet(in.map).name)};
    UiAsk(Frame(), ASK,
          PyCliTravelLeavesParty() ? TextJoin(question, TEXT_LINE_BREAK, TEXT_TRAVEL_LEAVES_PARTY) : question,
          {.yes = TEXT_TRAVEL, .no = TEXT_CANCEL});
}

void World::Travel(const UiAnswered& in)
{
    constexpr int32_t USUAL_REGION = -3, USUAL_LANGUAGE = -1;
    if (!in.yes)
        return;
    GiveUp();
    GamePost(TravelWanted{m_goal, static_cast<uint32_t>(USUAL_REGION), static_cast<uint32_t>(USUAL_LANGUAGE), 0});
}

// --- Between fading in and out ---

void World::Cover()
{
    if (m_isEnding)
        return;
    m_covers = true;
    ShowOthers(false);
}

void World::End()
{
    if (std::exchange(m_isEnding, true))
        return;
    Uncover();
    FrFade(Frame(), FR_FADE_DESTROY, 1, 0, FADE_SECONDS);
}

constexpr FrRow<World> ROWS[] = {
    FrOn<FrCreateMsg, &World::Create>,
    FrOn<FrTimerMsg, &World::Cover>,
    FrOn<FrDestroyMsg, &World::Uncover>,
    // the view
    FrOn<WorldStateMsg, &World::GetState>,
    FrOn<WorldEndMsg, &World::End>,
    // the game
    FrHear<MapProgressChanged, &World::Later>,
    FrHear<PartyModeChanged, &World::HearMode>,
    // the user
    FrOn<FrKeyDownMsg, &World::KeyDown>,
    FrFrom<WORLDS, CtlChanged, &World::ChooseWorld>,
    FrFrom<CLOSE, CtlClicked, &World::GiveUp>,
    FrFrom<CHART, MpPlaceChosen, &World::ChoosePlace>,
    FrFrom<ASK, UiAnswered, &World::Travel>,
};
}

constinit const FrClass MpWorldProc = {.rows = ROWS};

void MpWorldToggle()
{
    const FrameId open = GmViewFind(GmChild::WORLD_MAP);
    const bool closes = MpWorldIsOpen();
    UiPlaySound(closes ? UI_SOUND_CLOSED : UI_SOUND_OPENED, true);
    if (closes)
        return (void)FrSendMessage(open, WorldEndMsg{});
    FrDestroy(open);
    const MapId map = MsCliGetMapId();
    const FrameId world =
        FrCreate(GmViewGetFrame(), {.id = uint32_t(GmChild::WORLD_MAP),
                                    .proc = &MpWorldProc,
                                    .style = FR_STYLE_WINDOW | FR_STYLE_FILL,
                                    .parameter = map != MISSION_NONE ? ConstMissionGet(map).worldMap : 0});
    FrFade(world, FR_FADE_JUMP, 0, 1, FADE_SECONDS);
}

bool MpWorldIsOpen()
{
    const FrameId world = GmViewFind(GmChild::WORLD_MAP);
    return FrIsValid(world) && !FrSendMessage(world, WorldStateMsg{}).isEnding;
}

bool MpWorldCovers()
{
    const FrameId world = GmViewFind(GmChild::WORLD_MAP);
    return FrIsVisible(world) && FrSendMessage(world, WorldStateMsg{}).covers;
}
