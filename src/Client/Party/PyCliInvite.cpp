#include "Client/Party/PyCliInt.h"

#include "Client/Chat/CommCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/MissionEvents.h"
#include "Messages/BattleKind.h"
#include "Messages/PartyResult.h"
#include "Text/Const/ConstMission.h"
#include "Text/Const/ConstParty.h"
#include "Text/TextNames.h"

#include <algorithm>

namespace
{
constexpr uint32_t ENTER_SAYS_CODE = PARTY_ENTER_RESULTS;     // in place of one of the results about entering

// With a line in the chat. Nobody has to read that it is done: one sees that.
template <typename Event>
void Report(uint32_t code)
{
    const CodedText text = code == PARTY_RESULT_DONE ? CodedText() : PyCliGetResultText(code);
    if (text)
        CommCliShowText(CHAT_GAME, text);
    GamePost(Event{code, text});
}

void EndEntering(uint32_t code, uint32_t value, CodedText text)
{
    PySet(PY_ENTER_ASKED, false);
    GamePost(PartyEnterAnswered{code, value, text});
}

// --- What the server tells ---

void Hold()
{
    if (!s_party->holds++)
        GamePost(PartyHeld{true});
}

void Release()
{
    if (s_party->holds && !--s_party->holds)
        GamePost(PartyHeld{false});
}

PyCliBattle ReadBattle(const MsgBattleEntry& in)
{
    return {in.index, in.kind, std::u16string(in.name), in.a, in.b, in.tournament};
}

template <typename Invited, typename Message>
void AddInvitation(const Message& in, std::vector<PartyId> PyCliContext::*list)
{
    const PyParty* party = PyFind(in.party);
    if (!party || std::ranges::count(s_party->received, party->id) || std::ranges::count(s_party->sent, party->id))
        return ClientRefuse(in);
    ((*s_party).*list).push_back(party->id);
    GamePost(Invited{PyShown(party->id)});
}

template <typename Message>
void EndInvitation(const Message& in, PartyInvitationEnd end)
{
    const PyParty* party = PyFind(in.party);
    if (!party || !(std::erase(s_party->received, party->id) + std::erase(s_party->sent, party->id)))
        return ClientRefuse(in);
    GamePost(PartyInvitationEnded{PyShown(party->id), end});
}

struct Receiver
{
    static void On(const In::BattleAdd& in)
    {
        s_party->battles[in.entry.index] = ReadBattle(in.entry);
        if (in.entry.kind != BATTLE_OPEN_TO_OTHERS)
            GamePost(BattlesChanged{});
    }
    static void On(const In::BattleAddQuietly& in) { s_party->battles[in.entry.index] = ReadBattle(in.entry); }
    static void On(const In::BattleRemove& in)
    {
        s_party->battles.erase(in.index);
        GamePost(BattlesChanged{});
    }
    static void On(const In::BattlesClear&)
    {
        s_party->battles.clear();
        GamePost(BattlesChanged{});
    }
    static void On(const In::BattlesChange&) { GamePost(BattlesChanged{}); }
    static void On(const In::BattlesResult& in)
    {
        PySet(PY_BATTLES_ASKED, false);
        Report<BattlesAnswered>(in.code);
    }
    static void On(const In::BattlesOpened&)
    {
        Hold();
        PySet(PY_BATTLES_ASKED, false);
        PySet(PY_BATTLES_OPEN, true);
        GamePost(BattlesOpened{true});
    }
    static void On(const In::BattlesClosed&)
    {
        s_party->battles.clear();
        GamePost(BattlesChanged{});
        PySet(PY_BATTLES_ASKED | PY_BATTLES_OPEN, false);
        GamePost(BattlesOpened{false});
        Release();
    }

    static void On(const In::PartyInvitationSent& in) { AddInvitation<PartyInvitationSent>(in, &PyCliContext::sent); }
    static void On(const In::PartyInvitationReceived& in) { AddInvitation<PartyInvited>(in, &PyCliContext::received); }
    static void On(const In::PartyInvitationSentEnd& in) { EndInvitation(in, PartyInvitationEnd::SENT); }
    static void On(const In::PartyInvitationReceivedEnd& in) { EndInvitation(in, PartyInvitationEnd::RECEIVED); }
    static void On(const In::PartyInvitationAccepted& in) { EndInvitation(in, PartyInvitationEnd::RECEIVED_ACCEPTED); }
    static void On(const In::PartyInvitationSentAccepted& in) { EndInvitation(in, PartyInvitationEnd::SENT_ACCEPTED); }

    static void On(const In::PartyLeader& in)
    {
        PySet(PY_LEADS, in.isLeader);
        GamePost(PartyLeaderChanged{});
    }
    static void On(const In::PartyFlag10& in)
    {
        PySet(PY_COMPETES, in.isOn);
        GamePost(PartyFlag10Changed{in.isOn != 0});
    }
    static void On(const In::PartyOptionWord& in)
    {
        s_party->optionWord = in.value;
        MsCliTournUpdateNotice();
    }
    static void On(const In::PartyObserving&)
    {
        if (PyHas(PY_OBSERVES))
            return;     // windows are made anew for it
        PySet(PY_OBSERVES, true);
        GamePost(PartyObserves{});
    }
    static void On(const In::ObservedPartiesOffer&)
    {
        PySet(PY_MAY_OBSERVE, true);
        GamePost(ObservedPartiesOffered{});
    }
    static void On(const In::PartyMaps& in)
    {
        s_party->maps.emplace();
        for (const uint16_t map : in.maps)
            if (map < MISSION_COUNT)
                s_party->maps->push_back(MapId{map});
        s_party->mapOptions.clear();
        for (const auto& option : in.options)
            s_party->mapOptions.push_back({option.value, TextId{option.name}, TextId{option.description}});
        GamePost(PartyMapsListed{*s_party->maps});
    }

    static void On(const In::PartyStatusLine& in)
    {
        PySet(PY_CAN_CANCEL, in.canCancel);
        GamePost(PartyStatusLine{ClientCheckText(in.text), in.canCancel != 0, in.seconds});
    }
    static void On(const In::PartyMode& in)
    {
        PySet(PY_CANCEL_ASKED | PY_ENTER_ASKED, false);
        PySet(PY_CAN_CANCEL, in.mode && in.canCancel);
        const uint32_t old = s_party->mode;
        if (in.mode == old)
            return;
        if (!old)
        {
            Hold();
            GamePost(PartyModeChanged{true});
            if (const CodedText text = ClientCheckText(in.text))
                GamePost(PartyStatusLine{text, in.canCancel != 0, 0});
        }
        if (!in.mode)
        {
            GamePost(PartyModeChanged{false});
            Release();
        }
        s_party->mode = in.mode;
        MsCliTournUpdateNotice();
    }
    static void On(const In::PartyText& in)
    {
        if (const CodedText text = ClientCheckText(in.text))
            GamePost(PartyText{text});
        else
            ClientRefuse(in);
    }
    static void On(const In::PartyResult& in) { Report<PartyAnswered>(in.code); }
    static void On(const In::PartyCancelResult& in)
    {
        PySet(PY_CANCEL_ASKED, false);
        Report<PartyCancelAnswered>(in.code);
    }

    static void On(const In::PartyEnterRefused& in)
    {
        EndEntering(in.code, ENTER_SAYS_CODE, PyCliGetResultText(in.code));
    }
    static void On(const In::PartyEnterText& in)
    {
        EndEntering(PARTY_RESULT_DONE, ENTER_SAYS_CODE, ClientCheckText(in.text));
    }
    static void On(const In::PartyEnterResult& in)
    {
        if (in.value >= PARTY_ENTER_RESULTS)
            return ClientRefuse(in);
        EndEntering(PARTY_RESULT_DONE, in.value, ConstPartyGetEnterText(in.value));
    }
    static void On(const In::PartyNotice& in)
    {
        if (in.value >= PARTY_ENTER_RESULTS)
            return ClientRefuse(in);
        GamePost(PartyNotice{in.value, CodedText(ConstPartyGetEnterText(in.value))});
    }
};
const GameReceiver<Receiver> s_receiver;

// --- Requests ---

template <typename Message>
bool LeaderSends(const Message& message)
{
    if (!PyOwn() || !PyHas(PY_LEADS))
        return false;
    GameSend(message);
    return true;
}

// An invitation may have ended while the player was answering it.
template <typename Message>
void LeaderAnswers(const std::vector<PartyId>& invitations, PartyId party)
{
    if (std::ranges::count(invitations, party))
        LeaderSends(Message{.party = party});
}

// Whether a request can be made: only what is done is sent.
PartyResult Judge(bool isPossible)
{
    if (PyHas(PY_BUSY))
        return PARTY_RESULT_PENDING;
    if (!isPossible)
        return PARTY_RESULT_CANNOT_NOW;
    return PyHas(PY_LEADS) ? PARTY_RESULT_DONE : PARTY_RESULT_NOT_LEADER;
}

template <typename Message>
void AskForBattles(bool isPossible)
{
    if (!PyOwn())
        return;
    if (const PartyResult result = Judge(isPossible); result != PARTY_RESULT_DONE)
        return Report<PartyAnswered>(result);
    GameSend(Message{});
    PySet(PY_BATTLES_ASKED, true);
}

template <typename Message>
void AskToEnter(PartyResult result, const Message& message)
{
    if (!PyOwn())
        return;
    if (result != PARTY_RESULT_DONE)
        return EndEntering(result, ENTER_SAYS_CODE, PyCliGetResultText(result));
    GameSend(message);
    PySet(PY_ENTER_ASKED, true);
}

// Some are there only for who takes part in their tournament, and some only for others.
bool IsAvailable(const PyCliBattle& battle)
{
    const bool isKnown = MsCliTournGet(battle.tournament);
    const bool takesPart = isKnown && MsCliTournTakesPart(battle.tournament);
    switch (battle.kind)
    {
    case BATTLE_OPEN_TO_OTHERS:
        return isKnown && !takesPart;
    case BATTLE_FOR_TEAMS:
    case BATTLE_FOR_TEAMS_2:
        return takesPart;
    default:
        return isKnown || !battle.tournament;
    }
}
}

// --- Invitations ---

bool PyCliInvitePlayer(AgentId agent)
{
    return LeaderSends(Out::PartyInvitePlayer{.agent = agent});
}

bool PyCliInviteByName(const char16_t* name)
{
    return ED_CHECK(name) && LeaderSends(Out::PartyInviteByName{.name = name});
}

bool PyCliAddHenchman(AgentId agent)
{
    return LeaderSends(Out::PartyAddHenchman{.agent = agent});
}

bool PyCliRemoveHenchman(AgentId agent)
{
    return LeaderSends(Out::PartyRemoveHenchman{.agent = agent});
}

bool PyCliRemovePlayer(PlayerId player)
{
    return LeaderSends(Out::PartyRemovePlayer{.player = player});
}

void PyCliInviteAccept(PartyId party)
{
    LeaderAnswers<Out::PartyInvitationAccept>(s_party->received, party);
}

void PyCliInviteDecline(PartyId party)
{
    LeaderAnswers<Out::PartyInvitationDecline>(s_party->received, party);
}

void PyCliInviteCancel(PartyId party)
{
    LeaderAnswers<Out::PartyInvitationTakeBack>(s_party->sent, party);
}

void PyCliLeaveParty()
{
    const PyParty* party = PyOwn();
    if (party && party->players.size() + party->henchmen.size() + party->heroes.size() > 1)
        GameSend(Out::PartyLeave{});
}

std::vector<PartyId> PyCliGetListAParties()
{
    return s_party->received;
}

std::vector<PartyId> PyCliGetListBParties()
{
    return s_party->sent;
}

bool PyCliPartyInListB(PlayerId player)
{
    return std::ranges::any_of(s_party->sent,
                               [&](PartyId party) { return PyCliPartyFindPlayer(party, player).has_value(); });
}

// --- What the party does ---

bool PyCliGetFlag80()
{
    return PyHas(PY_LEADS);
}

bool PyCliGetFlag10()
{
    return PyHas(PY_COMPETES);
}

bool PyCliGetFlag40()
{
    return PyHas(PY_BATTLES_OPEN);
}

bool PyCliGetFlag100()
{
    return PyHas(PY_OBSERVES);
}

bool PyCliIsPartyHeld()
{
    return s_party->holds;
}

bool PyCliIsModeActive()
{
    return s_party->mode;
}

bool PyCliCanCancelStart()
{
    return PyHas(PY_CAN_CANCEL);
}

bool PyCliOptionOrMode3()
{
    return s_party->mode == 3 || s_party->optionWord & 1;
}

void PyCliSetFlag10(bool on)
{
    if (!PyOwn())
        return;
    PySet(PY_COMPETES, on);
    GameSend(Out::PartySetFlag10{.isOn = on});
}

void PyCliPlayerRequest(bool isReady)
{
    if (PyOwn())
        GameSend(Out::PartySetReady{.isReady = isReady});
}

void PyCliStatusRequest()
{
    if (PyHas(PY_CANCEL_ASKED | PY_ENTER_ASKED))
        return Report<PartyAnswered>(PARTY_RESULT_CANNOT_NOW);
    if (!PyOwn())
        return;
    GameSend(Out::PartyCancelStart{});
    PySet(PY_CANCEL_ASKED, true);
}

const PyCliBattle* PyCliBattleGet(uint32_t index)
{
    const auto found = s_party->battles.find(index);
    return found == s_party->battles.end() ? nullptr : &found->second;
}

const PyCliBattle* PyCliBattleNext(uint32_t& cursor)
{
    for (auto next = s_party->battles.lower_bound(cursor); next != s_party->battles.end(); ++next)
    {
        cursor = next->first + 1;
        if (IsAvailable(next->second))
            return &next->second;
    }
    return nullptr;
}

void PyCliSelectionOpen()
{
    AskForBattles<Out::BattlesOpen>(!PyHas(PY_BATTLES_OPEN));
}

void PyCliSelectionClose()
{
    AskForBattles<Out::BattlesClose>(PyHas(PY_BATTLES_OPEN));
}

void PyCliSelectEntry(uint32_t index, const char16_t* text)
{
    if (!ED_CHECK(text))
        return;
    PartyResult result = Judge(PyHas(PY_BATTLES_OPEN) && !s_party->mode);
    if (result == PARTY_RESULT_DONE && (!index || !PyCliBattleGet(index)))
        result = PARTY_RESULT_CANNOT_NOW;
    AskToEnter(result, Out::BattleChoose{.index = index, .text = text});
}

void PyCliSelectEntryByKey(uint32_t tournament)
{
    uint32_t cursor = 0;
    const PyCliBattle* battle = PyCliBattleNext(cursor);
    while (battle && battle->tournament != tournament)
        battle = PyCliBattleNext(cursor);
    PyCliSelectEntry(battle ? battle->index : 0, u"");
}

void PyCliGetOptions()
{
    if (s_party->maps)
        GamePost(PartyMapsListed{*s_party->maps});
    else
        GameSend(Out::PartyAskMaps{});
}

std::span<const PyCliMapOption> PyCliGetMapOptions()
{
    return s_party->mapOptions;
}

void PyCliEnter(uint32_t value)
{
    PyCliEnterMap(MISSION_NONE, 0, value);
}

void PyCliEnterMap(MapId map, uint32_t option, uint32_t value)
{
    const PartyResult result = Judge(!s_party->mode);
    if (map == MISSION_NONE)
        AskToEnter(result, Out::PartyEnter{.value = value});
    else
        AskToEnter(result, Out::PartyEnterMap{.map = map, .option = option, .value = value});
}

void PyCliObservedPartiesRequest()
{
    if (!PyHas(PY_MAY_OBSERVE) || PyHas(PY_BUSY) || s_party->mode || !LeaderSends(Out::ObservedPartiesAsk{}))
        return;
    PySet(PY_ENTER_ASKED, true);
}

bool PyCliTravelLeavesParty()
{
    return PyCliPartyGetPlayers(PyCliGetOwnPartyId()).size() > 1 && !PyCliIsLeader();
}

void PyCliTravelByGuid(const std::array<uint8_t, 16>& guild, bool isFromEvent)
{
    GameSend(Out::TravelToGuild{.guid = guild, .fromEvent = isFromEvent});
}

void PyCliTravelToMap(MapId map, uint32_t region, uint32_t district, uint32_t language, bool isFromEvent)
{
    GameSend(Out::TravelToMap{
        .map = map, .region = region, .district = district, .language = language, .fromEvent = isFromEvent});
}

void PyCliTravelOther(bool isFromEvent)
{
    GameSend(Out::TravelToDefault{.fromEvent = isFromEvent});
}

CodedText PyCliGetResultText(uint32_t code)
{
    enum Code : uint32_t
    {
        LEVEL_TOO_LOW = 46,
        LEVEL_TOO_HIGH = 47,
        PARTY_TOO_LARGE = 68,
        HERO_CANNOT = 70
    };
    const TextId text = ConstPartyGetResultText(code);
    const MapId mapId = MsCliGetMapId();
    const bool needsMap = code == LEVEL_TOO_LOW || code == LEVEL_TOO_HIGH || code == PARTY_TOO_LARGE;
    if (text == TEXT_NONE || (needsMap && mapId == MISSION_NONE))
        return TEXT_PARTY_CANNOT_NOW;
    if (code == HERO_CANNOT)
        return TextEncodeString(text, {Str1(TEXT_THIS_HERO)});
    if (!needsMap)
        return text;
    const ConstMission& map = ConstMissionGet(mapId);
    return code == PARTY_TOO_LARGE ? TextEncodeString(text, {Num1(map.partyMaximum - map.partyOthers)})
                                   : TextEncodeString(text, {Num1(map.levelMinimum), Num2(map.levelMaximum)});
}
