#include "Ui/Game/Match/AutoTourn.h"

#include "Base/rtl/Time.h"
#include "Client/Mission/MsCli.h"
#include "Events/MissionEvents.h"
#include "Events/WindowEvents.h"
#include "Text/Const/ConstTime.h"
#include "Text/Const/ConstTournament.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmPlain.h"
#include "Ui/Game/Shared/Window/GmRows.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    TOURNAMENTS,
    STANDINGS,
    NOTHING
};

class AutoTourn : public GmPlain
{
public:
    void Create();
    void Refresh() override;

    void Choose()
    {
        if (const std::optional<uint32_t> chosen = GmRowsGetChosen(Child(TOURNAMENTS)))
            m_chosen = *chosen;
        ShowStandings();
    }
    void ChooseFor(const AutoTournChooseMsg& in)
    {
        m_chosen = in.tournament;
        Later();
    }
    void HearRound(const TournamentRoundChanged& in)
    {
        if (in.tournament == m_chosen)
            Later();
    }

    // As long as it is open, nobody else needs to offer to show it.
    void TellBusy(IsTournamentBusy& in) { in.answer = true; }
    void End() { GamePost(TournamentBusyChanged{false}); }

private:
    static constexpr uint32_t ROUND = 0;     // the standings that a tournament begins with
    void ShowStandings();

    uint32_t m_chosen = UINT32_MAX;
    uint32_t m_asked = UINT32_MAX;     // for whose standings
};

void AutoTourn::Create()
{
    constexpr float COLUMNS[] = {0.24f, 0.36f, 0.22f}, PLACES[] = {0.12f, 0.48f, 0.2f};
    const auto head = [](uint32_t column, TextId text)
    { return CtlListCellDesc{.fields = CTL_LIST_TEXT, .column = column, .text = text}; };
    const CtlListCellDesc header[] = {head(0, TEXT_TOURNAMENT), head(1, TEXT_EMPTY), head(2, TEXT_NEXT_STEP),
                                      head(3, TEXT_OWN_TEAM)};
    FrCreate(Frame(), {.id = TOURNAMENTS,
                       .proc = &UiCtlListProc,
                       .style = CTL_LIST_HEADER,
                       .parameter = CtlListColumns{COLUMNS, header},
                       .name = u"Tournaments"});
    FrCreate(Frame(),
             {.id = STANDINGS, .proc = &UiCtlListProc, .parameter = CtlListColumns{PLACES}, .name = u"Standings"});
    FrCreate(Frame(), {.id = NOTHING, .proc = &CtlTextProc, .parameter = TEXT_NO_TOURNAMENTS, .name = u"Nothing"});
    FrFormApply(Frame(), u"AutoTourn");
    GamePost(TournamentBusyChanged{true});
}

void AutoTourn::Refresh()
{
    constexpr float SECOND = 1;
    const uint32_t now = TimeGetSeconds();
    {
        GmRows rows(Child(TOURNAMENTS));
        uint32_t cursor = 0;
        while (const MsCliTournament* tournament = MsCliTournNext(cursor))
        {
            const int32_t left = std::max(static_cast<int32_t>(tournament->start - now), 0);
            rows.Add(tournament->tournament,
                     {tournament->name,
                      ConstTournamentFormatState({tournament->format, tournament->number1, tournament->number2}),
                      ConstTimeFormatSpan(static_cast<uint32_t>(left)),
                      MsCliTournTakesPart(tournament->tournament) ? TextId(TEXT_TAKES_PART) : TextId(TEXT_EMPTY)});
        }
    }
    FrShow(Child(NOTHING), MsCliTournGetCount() == 0);
    CtlListSelect(Child(TOURNAMENTS),
                  FrSendMessage(Child(TOURNAMENTS), CtlListFindMsg{{.fields = CTL_LIST_VALUE, .value = m_chosen}}).row);
    ShowStandings();
    FrTimerKill(Frame(), 0);
    if (MsCliTournGetCount())
        FrTimerSet(Frame(), 0, SECOND);     // time goes by
}

void AutoTourn::ShowStandings()
{
    const bool isKnown = MsCliTournGet(m_chosen);
    if (isKnown && std::exchange(m_asked, m_chosen) != m_chosen)
        MsCliTournRequestRound(m_chosen, ROUND);
    GmRows rows(Child(STANDINGS));
    const uint32_t count = isKnown ? MsCliTournGetRoundEntryCount(m_chosen, ROUND) : 0;
    for (uint32_t position = 1; position <= count; ++position)
        if (const MsCliRoundEntry* team = MsCliTournGetRoundEntry(m_chosen, ROUND, position))
            rows.Add(position, {{TEXT_NUMBER, Num1(position)},
                                {TEXT_STRING, Lit1(team->name.c_str())},
                                {TEXT_STRING, Lit1(team->tag.c_str())},
                                {TEXT_POINTS, Num1(team->values[0])}});
}

constexpr FrRow<AutoTourn> ROWS[] = {
    FrOn<FrCreateMsg, &AutoTourn::Create>,
    FrOn<FrTimerMsg, &AutoTourn::Refresh>,
    FrOn<AutoTournChooseMsg, &AutoTourn::ChooseFor>,
    FrFrom<TOURNAMENTS, CtlListSelected, &AutoTourn::Choose>,
    FrHear<TournamentsChanged, &AutoTourn::Later>,
    FrHear<BattlesChanged, &AutoTourn::Later>,
    FrHear<TournamentRoundChanged, &AutoTourn::HearRound>,
    FrHear<IsTournamentBusy, &AutoTourn::TellBusy>,
    FrOn<FrDestroyMsg, &AutoTourn::End>,
};
}

constinit const FrClass AutoTournProc = {.rows = ROWS};
