// Matches with their parties and scores, lines that the server shows, and what it says to the map, the music and windows.
#include "Client/Mission/MsCliInt.h"

#include "AgentView/AvApi.h"
#include "Client/Item/ItCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Map/Map.h"
#include "Events/ChatEvents.h"
#include "Events/MissionEvents.h"
#include "Events/PartyEvents.h"
#include "Messages/AccountRegion.h"
#include "Messages/EnvironmentMode.h"
#include "Messages/MatchNews.h"
#include "Model/CpsApi.h"
#include "Net/Client/GcApi.h"
#include "Text/Const/ConstColor.h"
#include "Text/TextNames.h"

namespace
{
constexpr uint32_t GREEN = 0xFF00FF00;
constexpr uint32_t RED = 0xFFFF0000;
constexpr uint32_t WHITE = 0xFFFFFFFF;
constexpr float USUAL_TIME = -1;     // that a line stays

// --- How a match goes ---

struct StatusLine
{
    constexpr StatusLine() = default;     // nothing is shown
    template <uint32_t PLACEHOLDERS>
    constexpr StatusLine(TextName<PLACEHOLDERS> line, uint32_t ownColor = 0)
        : text(line), hasName(PLACEHOLDERS != 0), color(ownColor)
    {
    }

    TextId text{};
    bool hasName = false;     // of the party
    uint32_t color = 0;       // 0: that of the party
};

enum class SecondLine
{
    NONE,
    NOBODY_HAS_WON,
    POINTS     // for those who play themselves
};

struct MatchStatus
{
    // Who reads it: a player of the party or another one; an observer who belongs to the party or doesn't.
    StatusLine own, other, ownWatched, watched;
    SecondLine second = SecondLine::NONE;
};

constexpr MatchStatus Always(StatusLine line, SecondLine second = SecondLine::NONE)
{
    return {line, line, line, line, second};
}
constexpr MatchStatus Each(StatusLine own, StatusLine other, StatusLine watched, SecondLine second = SecondLine::NONE)
{
    return {own, other, watched, watched, second};
}

constexpr MatchStatus STATUSES[] = {
    // by MatchNews
    Each({TEXT_WAITING_FOR_PLAYERS, RED}, {}, {}),
    Each({TEXT_WAITING_FOR_OPPONENT, RED}, {}, {}),
    Each(TEXT_YOU_HAVE_WON, TEXT_YOU_HAVE_LOST, TEXT_HAS_WON),
    Each(TEXT_YOU_HAVE_BETTER_PLACE, TEXT_HAS_BETTER_PLACE, TEXT_HAS_BETTER_PLACE_2),
    {TEXT_YOU_CAPTURED_FLAG, TEXT_CAPTURED_FLAG, TEXT_YOU_CAPTURED_FLAG, TEXT_CAPTURED_FLAG},
    Each(TEXT_YOU_HAVE_WON_BY_POINTS, TEXT_YOU_HAVE_LOST_BY_POINTS, TEXT_HAS_WON_BY_POINTS),
    Each({TEXT_YOU_LOST_FLAG, RED}, {}, TEXT_LOST_FLAG),
    Always({TEXT_MATCH_BEGINS, WHITE}),
    Always({TEXT_MATCH_ENDS_SOON, WHITE}),
    Each(TEXT_YOUR_LEADER_HAS_FALLEN, TEXT_ENEMY_LEADER_HAS_FALLEN, TEXT_LEADER_HAS_FALLEN),
    Always(TEXT_PARTY_IS_LEAVING),
    {{TEXT_YOU_GIVE_UP, RED}, {TEXT_GIVES_UP, GREEN}, {TEXT_GIVES_UP_2, RED}, {TEXT_GIVES_UP_2, WHITE}},
    {{TEXT_MATCH_WAS_STOPPED, RED},
     {TEXT_MATCH_WAS_STOPPED, GREEN},
     {TEXT_MATCH_WAS_STOPPED, RED},
     {TEXT_MATCH_WAS_STOPPED, WHITE}},
    {},
    Always({TEXT_MATCH_IS_DRAW, WHITE}, SecondLine::NOBODY_HAS_WON),
    Always({TEXT_MATCH_IS_OVER, WHITE}),
    Each(TEXT_YOU_HAVE_SCORED, {}, TEXT_HAS_SCORED, SecondLine::POINTS),
    Each(TEXT_YOU_LEAD, {}, TEXT_LEADS, SecondLine::POINTS),
};
static_assert(std::size(STATUSES) == MATCH_LEADS + 1);

CodedText GetSecondLine(SecondLine second, bool isObserving)
{
    constexpr uint32_t KINDS_WITHOUT_POINTS = 1 << MISSION_ARENA | 1 << MISSION_TEAM_ARENA | 1 << MISSION_GUILD_ARENA;
    if (second == SecondLine::NOBODY_HAS_WON)
        return TEXT_NOBODY_HAS_WON;
    if (second == SecondLine::NONE || isObserving || KINDS_WITHOUT_POINTS >> MsCliGetMapKind() & 1)
        return {};
    return {TEXT_POINTS, Num1(s_mission->serverValue)};
}

// The party may be null.
void ShowStatus(const MatchStatus& status, const MsnTeamEntry* party)
{
    // A team may have several parties, since players leave and join some.
    const MsnTeamEntry* own = MsnTeamGet(s_mission->parties, IdNumber(PyCliGetOwnPartyId()));
    const bool isOwn = party && own && own->key == party->key;
    const bool isObserving = s_mission->isObserving;
    const StatusLine& line = isObserving ? isOwn ? status.ownWatched : status.watched
                             : isOwn     ? status.own
                                         : status.other;
    if (line.text == TextId{})
        return;

    const uint32_t team = party ? party->values[0] : 0;
    uint32_t color = line.color;
    if (!color)
        color = isObserving && team ? ConstColorGetTeamColor(team) : isObserving || isOwn ? GREEN : RED;
    const CodedText name = team ? ConstColorGetTeamName(team) : TextId{TEXT_UNNAMED};
    const CodedText text = line.hasName ? TextEncodeString(line.text, {Str1(name)}) : CodedText(line.text);
    GamePost(ScreenLine{text, GetSecondLine(status.second, isObserving), 0, USUAL_TIME, color});
}

// --- Lines that come in pieces ---

template <typename Message, typename Show>
void EndLine(const Message& in, Show show)
{
    const Array<char16_t> line = s_mission->line.Take();
    if (line.IsEmpty())
        show(CodedText(TEXT_EMPTY));
    else if (TextIsCoded(line.Data()))
        show(CodedText(line.Data()));
    else
        ClientRefuse(in);
}

// --- Fireworks ---

class FireworksFiles
{
public:
    FireworksFiles()
    {
        constexpr uint32_t FILES[] = {158346, 277110, 33265, 277110, 277110, 158358};
        for (size_t i = 0; i < std::size(FILES); ++i)
            FileIdToNameNoStream(FileId{FILES[i]}, m_names[i]);
    }
    EnvFireworksLook Look(bool hasGreenColors) const
    {
        return {{m_names[0], m_names[1], m_names[2], m_names[3]}, m_names[4], m_names[5], hasGreenColors};
    }

private:
    char16_t m_names[6][FILE_ID_NAME_SIZE];
};

struct Receiver
{
    static void On(const In::MatchStatus& in)
    {
        const MsnTeamEntry* party = in.partyKey ? MsnTeamFind(s_mission->parties, in.partyKey, 0) : nullptr;
        if (in.status < std::size(STATUSES) && (party || !in.partyKey))
            ShowStatus(STATUSES[in.status], party);
    }
    static void On(const In::MatchPartyAdd& in)
    {
        MsnTeamAdd(s_mission->parties, IdNumber(in.party), in.partyKey, in.flags, in.color, in.state, in.name);
    }
    static void On(const In::MatchPartyShortName& in)
    {
        MsnTeamSetShortInfo(s_mission->parties, IdNumber(in.party), in.a, in.b, in.name);
    }
    static void On(const In::MatchPartyGuild& in)
    {
        MsnTeamSetGuildInfo(s_mission->parties, IdNumber(in.party), in.a, in.b,
                            std::bit_cast<std::array<uint32_t, 7>>(in.emblem), in.name, in.tag);
    }

    static void On(const In::ScoreSet& in)
    {
        MsnScoreSet(s_mission->scores, in.index,
                    {in.a, in.b, ClientKeepText(in.text1), ClientKeepText(in.text2), {in.c, in.d, in.e, in.f}, 0});
        if (const MsnScoreEntry* score = MsCliScoreFind(in.index))
            GamePost(ScoreStored{in.index, score});
    }
    static void On(const In::ScoreRemove& in)
    {
        MsnScoreRemove(s_mission->scores, in.index);
        GamePost(ScoreRemoved{in.index});
    }
    static void On(const In::ScoreResume& in) { MsnScoreResume(s_mission->scores, in.index); }
    static void On(const In::ScoreStop& in) { MsnScoreStop(s_mission->scores, in.index, in.value); }

    static void On(const In::TextPiece& in) { s_mission->line.Add(in.text); }
    static void On(const In::TextLineEnd& in)
    {
        EndLine(in,
                [&](CodedText line) {
                    GamePost(ScreenLine{line, nullptr, 0, USUAL_TIME, in.isGood ? GREEN : RED});
                });
    }
    static void On(const In::TextNoticeEnd& in)
    {
        EndLine(in, [](CodedText line) { GamePost(NoticeLine{line}); });
    }
    static void On(const In::MissionText& in)
    {
        if (const CodedText text = ClientCheckText(in.text))
            GamePost(PartyText{text});
        else
            ClientRefuse(in);
    }

    static void On(const In::ChapterMasks& in)
    {
        s_mission->chapters = std::bit_cast<ChapterMasks>(in.masks);
        GamePost(ChapterMasksChanged{});
    }
    static void On(const In::ServerValue2& in)
    {
        ItCliEnableFileNotify();
        s_mission->serverValue2 = in.value;
    }

    static void On(const In::CreationOpen&)
    {
        GameSend(Out::CreationReady{});
        GamePost(CreationOpened{});
    }
    static void On(const In::CharacterCreated& in)
    {
        GamePost(CharacterCreated{in.block, in.name, in.value, in.bytes});
    }
    static void On(const In::CreationRefused& in) { GamePost(CreationRefused{in.result}); }

    static void On(const In::CreditsShow& in) { GamePost(CreditsWanted{in.mode}); }
    static void On(const In::Mission403& in) { GamePost(MissionNotice{0, in.a == 2}); }
    static void On(const In::Mission431& in)
    {
        if (IdNumber(in.map) >= MISSION_COUNT)
            return ClientRefuse(in);
        GamePost(SummaryWanted{in.map, in.a, in.missionWord});
    }

    static void On(const In::EnvironmentFade& in)
    {
        MapEnvFade(in.a, in.b, static_cast<float>(in.milliseconds) / 1000);
    }
    static void On(const In::EnvironmentMode& in)
    {
        if (in.mode == ENVIRONMENT_USUAL)
            MapEnvRestore();
        else if (in.mode < ENVIRONMENT_USUAL)
            MapEnvOverride(FireworksFiles().Look(in.mode == ENVIRONMENT_GREEN_FIREWORKS));
    }
    static void On(const In::MusicSet& in) { AvMusicSetMood(in.music); }
};
const GameReceiver<Receiver> s_receiver;

const MsnTeamEntry* FindParty(PartyId party)
{
    return MsnTeamGet(s_mission->parties, IdNumber(party));
}

// The nth value of the party's short name, or else of its guild.
uint32_t GetValue(PartyId id, size_t index)
{
    const MsnTeamEntry* party = FindParty(id);
    if (!party)
        return 0;
    if (party->flags & PARTY_HAS_SHORT_NAME)
        return party->infoA ? party->infoA->values[index] : 0;
    return party->flags & PARTY_HAS_GUILD && party->infoB ? party->infoB->values[index] : 0;
}

const ChapterMasks& GetChapters()
{
    constexpr bool FIXED = true;
    std::optional<ChapterMasks>& chapters = s_mission->chapters;
    if (!chapters)
        chapters = MissionChapterMasks(GcGetAccountAccessFlags(FIXED), GcGetAccountContentFlags(FIXED));
    return *chapters;
}
}

void MsCliChapterMasksReset()
{
    s_mission->chapters.reset();
}

uint32_t MsCliChapterMaskGet0()
{
    return GetChapters().masks[0];
}

uint32_t MsCliChapterMaskGet1()
{
    return GetChapters().masks[1];
}

uint32_t MsCliChapterMaskGetAny()
{
    return GetChapters().masks[0] | GetChapters().masks[2];
}

PartyId MsCliMatchFind(uint32_t partyKey, uint32_t index)
{
    const MsnTeamEntry* party = MsnTeamFind(s_mission->parties, partyKey, index);
    return party ? PartyId{party->index} : PartyId{};
}

bool MsCliMatchContains(uint32_t partyKey)
{
    return MsnTeamFind(s_mission->parties, partyKey, 0);
}

uint32_t MsCliMatchGetCount()
{
    return static_cast<uint32_t>(s_mission->parties.byKey.Count());
}

std::vector<uint32_t> MsCliMatchEnum()
{
    std::vector<uint32_t> keys;
    for (const MsnTeamEntry* party = nullptr; (party = MsnTeamNext(s_mission->parties, party));)
        keys.push_back(party->key);
    return keys;
}

CodedText MsCliMatchGetName(PartyId id)
{
    const MsnTeamEntry* party = FindParty(id);
    if (!party)
        return TEXT_UNNAMED;
    if (party->flags & PARTY_HAS_SHORT_NAME && party->infoA)
        return {TEXT_STRING, Lit1(party->infoA->text)};
    if (party->flags & PARTY_HAS_GUILD && party->infoB)
        return {TEXT_PARTY_WITH_TAG, Lit1(party->infoB->name), Lit2(party->infoB->tag)};
    return {TEXT_PARTY_NAMED, Lit1(party->name)};
}

uint32_t MsCliMatchGetColour(PartyId id)
{
    const MsnTeamEntry* party = FindParty(id);
    return party ? party->values[0] : 0;
}

uint32_t MsCliMatchGetValue1(PartyId party)
{
    return GetValue(party, 0);
}

uint32_t MsCliMatchGetValue2(PartyId party)
{
    return GetValue(party, 1);
}

uint32_t MsCliMatchGetState(PartyId id)
{
    const MsnTeamEntry* party = FindParty(id);
    return party ? party->values[1] : REGION_UNKNOWN;
}

const EmblemDesign* MsCliMatchGetEmblem(PartyId id)
{
    const MsnTeamEntry* party = FindParty(id);
    if (!party || !(party->flags & PARTY_HAS_EMBLEM) || !party->infoB)
        return nullptr;
    static_assert(sizeof(EmblemDesign) == sizeof party->infoB->emblem);
    return reinterpret_cast<const EmblemDesign*>(party->infoB->emblem.data());
}

const MsnScoreEntry* MsCliScoreFind(uint32_t index)
{
    return MsnScoreGet(s_mission->scores, index);
}

TimeMs MsCliScoreGetTime(uint32_t index)
{
    return MsnScoreGetTime(s_mission->scores, index);
}

std::vector<uint32_t> MsCliScoreEnum()
{
    std::vector<uint32_t> indexes;
    for (uint32_t index = 0; index < s_mission->scores.Count(); ++index)
        if (s_mission->scores[index])
            indexes.push_back(index);
    return indexes;
}
