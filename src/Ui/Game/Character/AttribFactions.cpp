#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstChar.h"
#include "Text/Const/ConstMission.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlImg.h"
#include "Ui/Game/Character/AttribEntry.h"
#include "Ui/Game/Character/Attributes.h"
#include "Ui/GameControls/UiTip.h"

namespace
{
struct Faction
{
    const UiArt* sign;
    uint32_t points, total;     // PointCounter
    TextName<1> tip;
};
constexpr Faction FACTIONS[] = {
    {&ART_FACTION_FIRST, COUNTER_FERRYMEN, COUNTER_FERRYMEN_TOTAL, TEXT_POINTS_OF_FERRYMEN},
    {&ART_FACTION_SECOND, COUNTER_WEAVERS, COUNTER_WEAVERS_TOTAL, TEXT_POINTS_OF_WEAVERS},
    {&ART_FACTION_THIRD, COUNTER_MILLERS, COUNTER_MILLERS_TOTAL, TEXT_POINTS_OF_MILLERS},
    {&ART_FACTION_FOURTH, COUNTER_FREE_CITIES, COUNTER_FREE_CITIES_TOTAL, TEXT_POINTS_OF_FREE_CITIES},
};
constexpr uint32_t ALWAYS_SHOWN = 2;

CodedText GetTip(const uint32_t& faction)
{
    return {FACTIONS[faction].tip, Num1(CharCliGetPointCounter(FACTIONS[faction].total))};
}

class FactionEntry : public AttribBarEntry
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr FrArea SIGN = {32, 32};
        constexpr uint32_t KIND = 6;
        m_faction = in.Number();
        if (!ED_CHECK(m_faction < std::size(FACTIONS)))
            return;
        const Owned<HGrMaterial> sign = FrModelTextureMaterial(*FACTIONS[m_faction].sign);
        FrCreate(Frame(), {.id = ATTRIB_SIGN,
                           .proc = &CtlImgProc,
                           .style = FR_STYLE_LAYS_OUT,
                           .parameter = CtlImage{sign.get(), SIGN}});
        CreateParts(SIGN, ConstCharGetFactionText(m_faction), KIND);
        UiTipSetLive<&GetTip, PointCounterChanged>(Frame(), m_faction);
        FrTipSetPlacement(Frame(), FR_TIP_TOP | FR_TIP_LEFT, FR_TIP_BOTTOM | FR_TIP_LEFT);
        Refresh();
    }
    void Refresh() override
    {
        const uint32_t points = CharCliGetPointCounter(FACTIONS[m_faction].points),
                       most = CharCliGetMostPoints(m_faction);
        SetBar(points, most, {TEXT_PROGRESS, Num1(points), Num2(most)});
    }

private:
    uint32_t m_faction = 0;
};

constexpr FrRow<FactionEntry> ENTRY_ROWS[] = {
    FrOn<FrCreateMsg, &FactionEntry::Create>,
    FrHear<PointCounterChanged, &FactionEntry::Later>,
    FrHear<PointCounter1MostChanged, &FactionEntry::Later>,
    FrHear<PointCounter3MostChanged, &FactionEntry::Later>,
    FrHear<PointCounter11MostChanged, &FactionEntry::Later>,
    FrHear<PointCounter5MostChanged, &FactionEntry::Later>,
};
constinit const FrClass FACTION_ENTRY = {.rows = ENTRY_ROWS};

class FactionsPage : public CtlInstance
{
public:
    void Create()
    {
        m_list = AttribCreateList(Frame(), 0);
        for (const uint32_t faction : {ALWAYS_SHOWN, 0u, 1u, 3u})
            CtlFrameListAddItem(m_list, {.id = faction, .proc = &FACTION_ENTRY, .parameter = faction});
        Update();
    }
    void HearCounter(const PointCounterChanged& in)
    {
        if (in.counter == FACTIONS[0].total || in.counter == FACTIONS[1].total)
            Update();
    }

private:
    // Those of a world are shown there, and to whoever has met them.
    void Update() const
    {
        constexpr uint32_t THEIR_WORLD = 2;
        const MapId map = MsCliGetMapId();
        bool areShown = map < MISSION_NONE && ConstMissionGet(map).worldMap == THEIR_WORLD;
        for (uint32_t faction = 0; faction < std::size(FACTIONS); ++faction)
            areShown |= faction != ALWAYS_SHOWN && CharCliGetPointCounter(FACTIONS[faction].total) != 0;
        for (uint32_t faction = 0; faction < std::size(FACTIONS); ++faction)
            FrSendMessage(m_list, CtlFrameListShowMsg{faction, areShown || faction == ALWAYS_SHOWN});
        AttribPlaceEntries(m_list);
    }

    FrameId m_list{};
};

constexpr FrRow<FactionsPage> ROWS[] = {
    FrOn<FrCreateMsg, &FactionsPage::Create>,
    FrHear<PointCounterChanged, &FactionsPage::HearCounter>,
};
}

constinit const FrClass AttribFactionsPageProc = {.rows = ROWS};
