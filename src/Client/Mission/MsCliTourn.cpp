// Tournaments, the teams that the player's side has entered, and the standings of each round.
//
// The server may build the table anew: until it is whole, windows see the last one.
#include "Client/Mission/MsCliInt.h"

#include "Base/rtl/Time.h"
#include "Client/Party/PyCli.h"
#include "Events/MissionEvents.h"
#include "Messages/TournamentKind.h"
#include "Messages/TournamentPhase.h"
#include "Messages/TournamentTeamState.h"
#include "Text/Const/ConstTournament.h"
#include "Text/TextNames.h"

namespace
{
constexpr size_t TOURNAMENTS_MOST = 1024;
constexpr size_t TEAMS_MOST = 4096;
constexpr size_t ROUNDS_MOST = 64;
constexpr size_t ENTRIES_MOST = 1024;     // of a round
constexpr size_t ALL_ENTRIES_MOST = 65536;
constexpr uint32_t ROUND_PAUSE_MS = 2000;     // between two requests
constexpr uint32_t ROUND_LASTS_MS = 60000;
constexpr size_t TEAM_NAME_SIZE = 32;
constexpr size_t TAG_SIZE = 5;

MsTourn& State()
{
    return s_mission->tournaments;
}

// The one that messages change.
MsTournaments& Written()
{
    return State().next ? *State().next : State().shown;
}

void PostTable()
{
    if (!State().next)
        GamePost(TournamentsChanged{});
}

void PostTeams()
{
    GamePost(BattlesChanged{});
    MsCliTournUpdateNotice();
}

std::u16string Cut(const char16_t* text, size_t size)
{
    return std::u16string(text).substr(0, size - 1);
}

// --- Teams ---

MsTournTeam* FindTeam(uint32_t tournament, uint32_t value = 0)
{
    for (MsTournTeam& team : State().teams)
        if (team.tournament == tournament && (!value || team.value == value))
            return &team;
    return nullptr;
}

void RemoveTeam(uint32_t tournament, uint32_t value)
{
    if (const MsTournTeam* team = FindTeam(tournament, value))
        State().teams.RemoveUnordered(static_cast<size_t>(team - State().teams.begin()));
    PostTeams();
}

MsTournTeam ReadTeam(const MsgTournamentTeam& in)
{
    return {in.tournament, in.value, in.state, Cut(in.name, TEAM_NAME_SIZE)};
}

// --- Tournaments ---

void Set(const MsgTournament& in)
{
    MsTournament& record = Written().Put(in.tournament);
    record.rounds.Clear();
    record.data = {.tournament = in.tournament,
                   .kind = in.kind,
                   .name = TextId{std::min(in.name, IdNumber(TEXT_NONE))},
                   .start = TimeGetSeconds() - in.age + in.start,
                   .phase = in.phase,
                   .number1 = in.number1,
                   .format = in.format,
                   .number2 = in.number2,
                   .values = {in.a, in.age, in.b, in.c, in.d, in.e, in.f[0], in.f[1], in.f[2], in.f[3], in.f[4], in.g,
                              in.h, in.i, in.j}};
    PostTable();
    MsCliTournUpdateNotice();
}

size_t CountEntries()
{
    size_t count = 0;
    for (const MsTournament& tournament : Written())
        for (const MsRound& round : tournament.rounds)
            count += round.entries.Count();
    return count;
}

struct Receiver
{
    static void On(const In::TournamentsBegin&)
    {
        State().next.emplace();
        State().teams.Clear();
    }
    static void On(const In::TournamentsCommit& in)
    {
        if (!State().next)
            return ClientRefuse(in);
        State().shown = std::move(*State().next);
        State().next.reset();
        GamePost(BattlesChanged{});
        PostTable();
        MsCliTournUpdateNotice();
    }

    static void On(const In::TournamentAdd& in)
    {
        if (!Written().Has(in.data.tournament) && Written().Count() >= TOURNAMENTS_MOST)
            return ClientRefuse(in);
        Set(in.data);
    }
    static void On(const In::TournamentReplace& in)
    {
        if (!Written().Has(in.data.tournament))
            return ClientRefuse(in);
        Set(in.data);
    }
    static void On(const In::TournamentRemove& in)
    {
        RemoveTeam(in.tournament, 0);
        if (!Written().Remove(in.tournament))
            return ClientRefuse(in);
        PostTable();
    }
    static void On(const In::TournamentClearRounds& in)
    {
        MsTournament* record = Written().Find(in.tournament);
        if (!record)
            return ClientRefuse(in);
        record->rounds.Clear();
        RemoveTeam(in.tournament, 0);
        PostTable();
        MsCliTournUpdateNotice();
    }

    static void On(const In::TournamentTeamAdd& in)
    {
        if (State().teams.Count() >= TEAMS_MOST)
            return ClientRefuse(in);
        State().teams.Add(ReadTeam(in.team));
        PostTeams();
    }
    static void On(const In::TournamentTeamRemove& in) { RemoveTeam(in.tournament, in.value); }
    static void On(const In::TournamentTeamChange& in)
    {
        if (MsTournTeam* team = FindTeam(in.team.tournament))
            *team = ReadTeam(in.team);
        PostTeams();
    }

    static void On(const In::TournamentRoundEntry& in)
    {
        Array<MsCliRoundEntry>& pending = State().pending;
        if (pending.Count() >= ENTRIES_MOST)
            return ClientRefuse(in);
        constexpr uint32_t NO_VALUE = 0xFFFF;
        pending.Add(MsCliRoundEntry{.name = Cut(in.name, TEAM_NAME_SIZE),
                                    .tag = Cut(in.tag, TAG_SIZE),
                                    .values = {in.points, in.b == NO_VALUE ? ~0u : in.b, in.c[0], in.c[1], in.c[2],
                                               in.c[3], in.d[0], in.d[1], in.e[0], in.e[1], in.e[2], in.e[3], in.f[0],
                                               in.f[1], in.g[0], in.g[1], in.g[2], in.h}});
    }
    static void On(const In::TournamentRound& in)
    {
        Array<MsCliRoundEntry> entries = std::exchange(State().pending, {});
        MsTournament* record = Written().Find(in.tournament);
        if (!record || (!record->rounds.Has(in.round) && record->rounds.Count() >= ROUNDS_MOST) ||
            CountEntries() + entries.Count() > ALL_ENTRIES_MOST)
            return ClientRefuse(in);
        MsRound& round = record->rounds.Put(in.round);
        round.updated = TimeGetMs();
        round.state = in.state;
        round.entries = std::move(entries);
        for (uint32_t i = 0; i < round.entries.Count(); ++i)
            round.entries[i].position = i + 1;
        GamePost(TournamentRoundChanged{in.tournament, in.round});
    }
};
const GameReceiver<Receiver> s_receiver;

const MsRound* FindRound(uint32_t tournament, uint32_t round)
{
    const MsTournament* record = State().shown.Find(tournament);
    return record ? record->rounds.Find(round) : nullptr;
}

// --- The notice about what comes next for the player's teams ---

enum NoticeKind : uint32_t
{
    NOTICE_ONLY_TELLS = 4,
    NOTICE_INVITES = 5,
    NOTICE_LEADER_MAY_LEAVE = 6
};

bool IsTold(const MsCliTournament& tournament, const MsTournTeam* team)
{
    constexpr uint32_t STATES = 1 << 1 | 1 << 4 | 0b1111111 << 6;
    const uint32_t mapKind = MsCliGetMapKind();
    if (!team || team->state >= 32 || !(STATES >> team->state & 1))
        return false;
    switch (tournament.kind)
    {
    case TOURNAMENT_TOLD_ON_ITS_MAP:
        return mapKind == MISSION_TOURNAMENT;
    case TOURNAMENT_TOLD_IN_GUILD_HALLS:
        return mapKind == MISSION_GUILD_HALL;
    default:
        return true;
    }
}

uint32_t SecondsUntil(const MsCliTournament& tournament)
{
    const auto seconds = static_cast<int32_t>(tournament.start - TimeGetSeconds());
    return static_cast<uint32_t>(std::max(seconds, 0));
}

struct Notice
{
    CodedText text;
    uint32_t kind = NOTICE_ONLY_TELLS;
};
Notice MakeNotice(const MsCliTournament& tournament, const MsTournTeam& team)
{
    const CodedText name = tournament.name;
    switch (tournament.phase)
    {
    case PHASE_OPENS:
        return {{TEXT_TOURNAMENT_OPENS_SOON, Str1(name)}};
    case PHASE_PLAYS:
        return {{TEXT_TOURNAMENT_AND_STATE, Str1(name),
                 Str2(ConstTournamentFormatState({tournament.format, tournament.number1, tournament.number2}))}};
    default:
        if (team.state == TEAM_TAKES_PART)
            return {{TEXT_TAKING_PART_IN, Str1(name)}};
        if (!PyCliIsInTournament())
            return {{TEXT_TOURNAMENT_IS_OPEN, Str1(name)}, NOTICE_INVITES};
        return {{TEXT_TOURNAMENT_HAS_YOUR_PARTY, Str1(name)},
                PyCliIsEntering() && PyCliIsLeader() ? NOTICE_LEADER_MAY_LEAVE : NOTICE_ONLY_TELLS};
    }
}
}

const MsCliTournament* MsCliTournGet(uint32_t tournament)
{
    const MsTournament* record = State().shown.Find(tournament);
    return record ? &record->data : nullptr;
}

const MsCliTournament* MsCliTournNext(uint32_t& cursor)
{
    return cursor < State().shown.Count() ? &State().shown.begin()[cursor++].data : nullptr;
}

uint32_t MsCliTournGetCount()
{
    return static_cast<uint32_t>(State().shown.Count());
}

const MsCliRoundEntry* MsCliTournGetRoundEntry(uint32_t tournament, uint32_t round, uint32_t position)
{
    const MsRound* found = FindRound(tournament, round);
    return found && position - 1 < found->entries.Count() ? &found->entries[position - 1] : nullptr;
}

uint32_t MsCliTournGetRoundEntryCount(uint32_t tournament, uint32_t round)
{
    const MsRound* found = FindRound(tournament, round);
    return found ? static_cast<uint32_t>(found->entries.Count()) : 0;
}

uint32_t MsCliTournGetTeamValue(uint32_t tournament)
{
    const MsTournTeam* team = FindTeam(tournament);
    return team ? team->value : 0;
}

void MsCliTournRequestRound(uint32_t tournament, uint32_t number)
{
    MsTournament* record = State().shown.Find(tournament);
    if (!record || (!record->rounds.Has(number) && record->rounds.Count() >= ROUNDS_MOST))
        return;
    MsRound& round = record->rounds.Put(number);
    const TimeMs now = TimeGetMs();
    if (round.updated && now - *round.updated < ROUND_PAUSE_MS)
        return;
    const bool isOld = round.updated && now - *round.updated > ROUND_LASTS_MS;
    round.updated = now;
    GameSend(Out::TournamentAskRound{.tournament = tournament, .round = number, .state = isOld ? 0 : round.state});
}

void MsCliTournUpdateNotice()
{
    MsTourn& state = State();
    if (state.next || state.shown.IsEmpty())
        return;
    const MsCliTournament* nearest = nullptr;
    const uint32_t mapKind = MsCliGetMapKind();
    if (MsCliGetMapId() != MISSION_NONE && (mapKind == MISSION_TOURNAMENT || mapKind == MISSION_GUILD_HALL))
        for (const MsTournament& record : state.shown)
            if (IsTold(record.data, FindTeam(record.tournament)) &&
                (!nearest || SecondsUntil(record.data) < SecondsUntil(*nearest)))
                nearest = &record.data;

    if (!nearest || nearest->phase < PHASE_OPENS || nearest->phase > PHASE_PLAYS)
    {
        if (std::exchange(state.hasNotice, false))
            GamePost(TournamentNotice{});
        return;
    }
    state.hasNotice = true;
    const Notice notice = MakeNotice(*nearest, *FindTeam(nearest->tournament));
    GamePost(TournamentNotice{notice.text, notice.kind, nearest->tournament, SecondsUntil(*nearest)});
}
