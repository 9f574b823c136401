#include "Ui/Game/Match/ObserveSelect.h"

#include "Client/Mission/MsCli.h"
#include "Events/MissionEvents.h"
#include "Text/Const/ConstTournament.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/Game/Shared/Window/GmRows.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
enum : uint32_t
{
    MATCHES,
    WATCH,
    NOTHING
};
constexpr FrChild CHILDREN[] = {
    {WATCH, u"Watch", &UiCtlBtnProc, CTL_BTN_ART, TEXT_WATCH_MATCH},
    {NOTHING, u"Nothing", &CtlTextProc, 0, TEXT_NO_MATCHES},
};

CodedText DescribeTeams(const MsCliObserveEntry& match)
{
    const auto name = [&](size_t team) -> CodedText {
        return {TEXT_STRING, Lit1(team < match.teams.size() ? match.teams[team].name.c_str() : u"")};
    };
    return match.teams.size() < 2 ? name(0) : CodedText(TEXT_TEAM_AGAINST_TEAM, Str1(name(0)), Str2(name(1)));
}

class ObserveSelect : public GmPlain
{
public:
    void Create()
    {
        constexpr float WIDTHS[] = {0.35f};
        FrCreate(Frame(),
                 {.id = MATCHES, .proc = &UiCtlListProc, .parameter = CtlListColumns{WIDTHS}, .name = u"Matches"});
        FrCreateChildren(Frame(), CHILDREN, u"ObserveSelect");
        AskAgain();
    }
    // The server is asked anew while the window is open.
    void AskAgain()
    {
        constexpr float EVERY = 20;
        MsCliObserveRequestList();
        FrTimerSet(Frame(), 0, EVERY);
    }
    void Refresh() override
    {
        {
            GmRows rows(Child(MATCHES));
            for (uint32_t i = 0; const MsCliObserveEntry* match = MsCliObserveGetByIndex(i); ++i)
            {
                const TextId kind = ConstObserveGetMatchText(match->values[0]);
                rows.Add(match->match, {kind == TEXT_NONE ? TextId(TEXT_EMPTY) : kind, DescribeTeams(*match)});
            }
        }
        FrShow(Child(NOTHING), m_isListed && MsCliObserveGetCount() == 0);
        Limit();
    }
    void HearMatches()
    {
        m_isListed = true;
        Later();
    }
    void Limit() { FrEnable(Child(WATCH), GmRowsGetChosen(Child(MATCHES)).has_value()); }
    void Watch()
    {
        const std::optional<uint32_t> chosen = GmRowsGetChosen(Child(MATCHES));
        if (!chosen || !MsCliObserveFind(*chosen))
            return;
        FrEnable(Child(WATCH), false);
        MsCliObserveMatch(*chosen);
    }

private:
    bool m_isListed = false;     // before that, nobody knows whether there is one
};
constexpr FrRow<ObserveSelect> ROWS[] = {
    FrOn<FrCreateMsg, &ObserveSelect::Create>,
    FrOn<FrTimerMsg, &ObserveSelect::AskAgain>,
    FrFrom<MATCHES, CtlListSelected, &ObserveSelect::Limit>,
    FrFrom<MATCHES, CtlListDoubleClicked, &ObserveSelect::Watch>,
    FrFrom<WATCH, CtlClicked, &ObserveSelect::Watch>,
    FrHear<MatchesListed, &ObserveSelect::HearMatches>,
};
}

constinit const FrClass ObserveSelectProc = {.rows = ROWS};
