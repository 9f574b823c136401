#include "Ui/Game/Match/GmMatch.h"

#include "Client/Mission/MsCli.h"
#include "Text/Const/ConstColor.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Doll/GmDoll.h"
#include "Ui/Game/Shared/Window/GmChild.h"
#include "Ui/Game/Shared/Window/GmNotice.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Shell/UiApi.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace
{
// --- A team ---

struct CardParam
{
    PartyId party{};
    float delay = 0;
};

class Card : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in);
    void Tick(const FrTimerMsg& in)
    {
        constexpr float STAYS = 10, LEAVES = 0.5f;
        if (in.timer == LEAVE)
            return FrFade(Frame(), FR_FADE_DESTROY, 1, 0, LEAVES);
        FrFade(Frame(), 0, 0, 1, 1);
        FrTimerSet(Frame(), LEAVE, STAYS);
    }
    void Measure(FrMeasureMsg& in) { in.needed = {300, SIDE}; }
    void Arrange(const FrLayoutMsg& in)
    {
        constexpr float LEFT = 100, GAP = 4;
        FrSetPlacement(Child(EMBLEM), {0, 0, SIDE, SIDE});
        const float mostLines = 2 * FrGetFontHeight(Child(NAME));
        for (float top = SIDE; const uint32_t text : {NAME, REGION, RANK})
        {
            const float height = std::min(FrMeasure(Child(text), {in.width - LEFT, 0}).height, mostLines);
            FrSetPlacement(Child(text), {LEFT, top - height, in.width, top});
            top -= height + GAP;
        }
    }

private:
    enum : uint32_t
    {
        NAME,
        REGION,
        RANK,
        EMBLEM
    };
    enum Timer : uint32_t
    {
        COME,
        LEAVE
    };
    static constexpr float SIDE = 96;

    void AddText(uint32_t id, CodedText text, TxtStyle style)
    {
        CtlTextSetLook(
            FrCreate(Frame(), {.id = id, .proc = &CtlTextProc, .style = FR_STYLE_LAYS_OUT, .parameter = text}),
            {style});
    }
    void AddEmblem(PartyId party);
};

void Card::Create(const FrCreateMsg& in)
{
    constexpr uint32_t UNRATED = 1000;
    const auto& [party, delay] = in.Get<CardParam>();
    FrHandlerPush(Frame(), &UiCtlTipProc);
    FrIgnoreMouse(Frame());
    GmNoticeSpare(Frame());
    FrSetAlpha(Frame(), 0);
    FrTimerSet(Frame(), COME, delay);

    const uint32_t rank = MsCliMatchGetRank(party), rating = MsCliMatchGetRating(party);
    const CodedText place = rank ? CodedText(TEXT_NUMBER, Num1(rank)) : CodedText(TEXT_NO_RANK);
    const uint32_t shown = rating ? rating : UNRATED;
    const CodedText name = MsCliMatchGetName(party);
    AddText(NAME, name && *name ? name : CodedText(TEXT_UNNAMED), TXT_HEADER_2);
    AddText(REGION, UiRegionNameText(static_cast<int32_t>(MsCliMatchGetRegion(party))), TXT_HEADER_1);
    AddText(RANK,
            MsCliGetMapKind() == MISSION_GUILD_ARENA ? CodedText(TEXT_PLAYER_WITH_RANK_2, Str1(place), Num1(shown))
                                                     : CodedText(TEXT_PLAYER_WITH_RANK, Str1(place), Num1(shown)),
            TXT_BODY);
    AddEmblem(party);
}

void Card::AddEmblem(PartyId party)
{
    constexpr uint32_t ALL_BUT_CAPE = ~uint32_t{128};
    const uint32_t color = MsCliMatchGetColour(party);
    const FrameId doll = FrCreate(Frame(), {.id = EMBLEM, .proc = &GmDollProc, .style = GM_DOLL_BACKDROP});
    FrHandlerPush(doll, &UiCtlFrameArtProc, UI_CTL_FRAME_ART_BORDER);
    FrIgnoreMouse(doll);
    FrSendMessage(doll, GmDollHiddenPartsMsg{ALL_BUT_CAPE});
    if (color)     // the match has none for some
        FrSendMessage(doll, GmDollColorMsg{ConstColorGetTeamLightColor(color), true});
    if (const EmblemDesign* design = MsCliMatchGetEmblem(party))
        FrSendMessage(doll, GmDollEmblemMsg{*design});
    FrSendMessage(doll, GmDollEmblemColorMsg{color});
    FrSendMessage(doll, GmDollFocusMsg{GmDollPreset::CHEST_FRONT, true, -GM_DOLL_FRONT});     // as on a back
}

constexpr FrRow<Card> CARD_ROWS[] = {
    FrOn<FrCreateMsg, &Card::Create>,
    FrOn<FrTimerMsg, &Card::Tick>,
    FrOn<FrMeasureMsg, &Card::Measure>,
    FrOn<FrLayoutMsg, &Card::Arrange>,
};
constinit const FrClass CARD = {.rows = CARD_ROWS};

std::vector<PartyId> FindTeams()
{
    std::vector<PartyId> teams;
    for (const uint32_t key : MsCliMatchEnum())
        if (const PartyId party = MsCliMatchFind(key, 0); party != PartyId{} && !std::ranges::count(teams, party))
            teams.push_back(party);
    return teams;
}

// --- All of them in a circle: the best one above, those without a rank last ---

class Match : public CtlInstance
{
public:
    void Create()
    {
        constexpr float FIRST = 2, AFTER = 0.2f;
        std::vector<PartyId> teams = FindTeams();
        FrIgnoreMouse(Frame());
        std::ranges::stable_sort(teams, {}, [](PartyId team) { return MsCliMatchGetRank(team) - 1; });
        for (uint32_t i = 0; i < teams.size(); ++i)
            FrCreate(Frame(), {.id = i,
                               .proc = &CARD,
                               .style = FR_STYLE_LAYS_OUT,
                               .parameter = CardParam{teams[i],
                                                      FIRST + (teams.size() > 2 ? AFTER * static_cast<float>(i) : 0)}});
        m_teams = teams.size();
    }
    void Arrange(const FrLayoutMsg& in)
    {
        const float radius = m_teams <= 2 ? 100 : m_teams <= 4 ? 200 : 240;
        const float step = 2 * std::numbers::pi_v<float> / static_cast<float>(std::max(m_teams, size_t{1}));
        for (const FrameId card : FrGetChildren(Frame()))
        {
            const FrArea size = FrMeasure(card);
            const float angle = step * static_cast<float>(FrGetChildId(card));
            const float x = (in.width - size.width) / 2 + radius * std::sin(angle);
            const float y = (in.height - size.height) / 2 + radius * std::cos(angle);
            FrSetPlacement(card, {x, y, x + size.width, y + size.height});
        }
    }
    void Hear(const FrNotifyMsg& in)
    {
        if (in.As<FrDestroyedNote>() && --m_left == 0)
            FrDestroy(Frame());
    }
    void Count() { m_left = m_teams; }

private:
    size_t m_teams = 0, m_left = 0;
};

constexpr FrRow<Match> ROWS[] = {
    FrOn<FrCreateMsg, &Match::Create>,
    FrOn<FrReadyMsg, &Match::Count>,
    FrOn<FrLayoutMsg, &Match::Arrange>,
    FrOn<FrNotifyMsg, &Match::Hear>,
};
}

constinit const FrClass GmMatchProc = {.rows = ROWS, .style = FR_STYLE_FILL};

FrameId GmMatchShow(FrameId view)
{
    constexpr uint32_t MATCHES = 1 << MISSION_TEAM_ARENA | 1 << MISSION_BATTLE | 1 << MISSION_GUILD_ARENA;
    const uint32_t kind = MsCliGetMapKind();
    const bool isMatch = MsCliGetInstanceKind() == InstanceKind::FIELD && kind < 32 && MATCHES >> kind & 1;
    return isMatch && FindTeams().size() > 1 ? FrCreate(view, {.id = uint32_t(GmChild::LINE_UP), .proc = &GmMatchProc})
                                             : FrameId{};
}
