#include "Ui/Game/Map/MpPlace.h"

#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstMission.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Map/MpSigns.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
class Place : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_map = MapId{in.Number()};
        const ConstMission& mission = ConstMissionGet(m_map);
        const CodedText tip = {TEXT_MAP_SIGN, Str1(mission.name), Str2(mission.description)};
        const CodedText way = {TEXT_MISSIONS_BEGIN_IN_TOWNS, Str1(TEXT_PARTY_ENTER)};
        UiTipSetText(Frame(), mission.kind == MISSION_STORY ? TextJoin(tip, TEXT_LINE_BREAK, way) : tip);
    }
    void Build(const FrBuildMsg& in)
    {
        const MpSign sign = m_map == MsCliGetMapId()       ? MpSign::HERE
                            : !MpPlaceIsDestination(m_map) ? MpSign::COLORED
                            : FrIsHovered(Frame())         ? MpSign::PLACE_HOVERED
                                                           : MpSign::PLACE;
        if (in.Has(0))
            GmCellAdd(Frame(), ART_MAP_SIGNS, static_cast<uint32_t>(sign), in.rect, 0);
    }
    void Hover() { FrInvalidate(Frame()); }
    void Press(const FrPressMsg& in)
    {
        if (in.button == OsMouseButton::LEFT)
            FrNotifyParent(Frame(), MpPlaceChosen{m_map});
    }

private:
    MapId m_map{};
};
constexpr FrRow<Place> ROWS[] = {
    FrOn<FrCreateMsg, &Place::Create>,
    FrOn<FrBuildMsg, &Place::Build>,
    FrOn<FrHoverMsg, &Place::Hover>,
    FrOn<FrPressMsg, &Place::Press>,
};
}

constinit const FrClass MpPlaceProc = {.rows = ROWS};

bool MpPlaceIsReached(MapId map)
{
    constexpr uint32_t REACHED = 5;     // a set of bits
    return map != MISSION_NONE && CharCliFlagSetGet(REACHED).Test(IdNumber(map));
}

// Towns, and where a campaign begins, however wild it is there.
bool MpPlaceIsDestination(MapId map)
{
    constexpr uint32_t TOWNS = 1 << MISSION_OF_OUTPOST | 1 << MISSION_OUTPOST | 1 << MISSION_TOWN | 1 << MISSION_MARKET;
    const ConstMission& mission = ConstMissionGet(map);
    return TOWNS >> mission.kind & 1 || std::ranges::count(ConstMissionGetCampaign(mission.campaign).maps, map);
}
