#include "Client/Character/ChCliInt.h"
#include "Messages/ObjectiveFlags.h"
#include "Messages/QuestFlags.h"

namespace
{
constexpr uint32_t QUEST_IDS_END = 65536;
constexpr PathPos NOWHERE{INFINITY, INFINITY};

CharQuests& Quests()
{
    return s_client->quests;
}

bool IsMarker(const PathPos& place, MapId map)
{
    return CharIsPlace(place) && IdNumber(map) <= MISSION_COUNT;
}

// Null when the log is full.
CharQuest* GetQuest(QuestId id)
{
    SortedArray<CharQuest, &CharQuest::quest>& log = Quests().log;
    return log.Has(id) || log.Count() < QUESTS_MOST ? &log.Put(id) : nullptr;
}

template <typename Message>
void SetTexts(CharQuest& quest, const Message& in)
{
    quest.name = ClientKeepText(in.name);
    quest.text2 = ClientKeepText(in.text2);
    quest.text3 = ClientKeepText(in.text3);
    quest.value = in.value;
}

// News of details name no map.
QuestNews News(const CharQuest& quest, bool hasMap = true)
{
    return {quest.quest, quest.place, hasMap ? quest.map : MapId{}, quest.flags};
}

template <typename Message>
CharQuest* MoveMarker(const Message& in)
{
    CharQuest* quest = Quests().log.Find(in.quest);
    if (!quest || !IsMarker(in.place, in.map))
    {
        ClientRefuse(in);
        return nullptr;
    }
    quest->place = in.place;
    quest->map = in.map;
    return quest;
}

void Remove(QuestId quest)
{
    if (Quests().log.Remove(quest) && Quests().active == quest)
        Quests().active = {};
    GamePost(QuestRemoved{quest});
}

template <typename Event>
void PostReward(const std::array<uint32_t, 3>& values)
{
    const Reward reward{REWARD_QUEST, {values[0], values[1], values[2]}};
    const size_t count = values != std::array<uint32_t, 3>();
    GamePost(Event{{nullptr, {&reward, count}}});
}

struct Receiver
{
    // --- The log ---

    static void On(const In::QuestAdd& in)
    {
        const bool isNew = !Quests().log.Has(in.quest);
        CharQuest* quest = IsMarker(in.place, in.map) ? GetQuest(in.quest) : nullptr;
        if (!quest)
            return ClientRefuse(in);
        if (isNew)
            quest->flags = in.flags;
        SetTexts(*quest, in);
        quest->place = in.place;
        quest->map = in.map;
        Quests().active = in.quest;
        GamePost(QuestAdded{{in.quest, quest->place, in.map, in.flags}});
    }
    static void On(const In::QuestDefine& in)
    {
        CharQuest* quest = in.flags & QUEST_HAS_DETAILS ? nullptr : GetQuest(in.quest);
        if (!quest)
            return ClientRefuse(in);
        quest->flags = in.flags;
        SetTexts(*quest, in);
        quest->place = NOWHERE;
        quest->map = MISSION_NONE;
        GamePost(QuestAdded{News(*quest)});
    }
    static void On(const In::QuestDetails& in)
    {
        CharQuest* quest = Quests().log.Find(in.quest);
        if (!quest)
            return ClientRefuse(in);
        quest->flags |= QUEST_HAS_DETAILS;
        quest->details1 = ClientKeepText(in.text1);
        quest->details2 = ClientKeepText(in.text2);
        GamePost(QuestDetailed{News(*quest, false)});
    }
    static void On(const In::QuestDetailsReplace& in)
    {
        CharQuest* quest = Quests().log.Find(in.quest);
        if (!quest)
            return ClientRefuse(in);
        if (quest->flags & QUEST_HAS_DETAILS)
            quest->details2 = ClientKeepText(in.text2);
        GamePost(QuestDetailed{News(*quest, false)});
    }
    static void On(const In::QuestMarkerKnown& in)
    {
        if (CharQuest* quest = MoveMarker(in))
        {
            quest->flags |= QUEST_MARKER_KNOWN;
            GamePost(QuestMarkerFound{News(*quest)});
        }
    }
    static void On(const In::QuestMarkerMove& in)
    {
        if (const CharQuest* quest = MoveMarker(in); quest && in.quest == Quests().active)
            GamePost(ActiveQuestMoved{News(*quest)});
    }
    static void On(const In::QuestActivate& in)
    {
        if (const CharQuest* quest = MoveMarker(in))
        {
            Quests().active = in.quest;
            GamePost(QuestActivated{News(*quest)});
        }
    }
    static void On(const In::QuestRemove& in) { Remove(in.quest); }

    static void On(const In::QuestComplete& in)
    {
        if (IdNumber(in.quest) >= QUEST_IDS_END)
            return ClientRefuse(in);
        Quests().completed.SetBits(IdNumber(in.quest), 1, 1);
        Remove(in.quest);
    }
    static void On(const In::QuestsCompleted& in)
    {
        Quests().completed.FromBytes(in.bits.items, in.bits.count * sizeof(uint32_t));
    }

    // --- What something brought ---

    static void On(const In::QuestReward& in) { PostReward<QuestRewarded>({in.a, in.c, in.b}); }
    static void On(const In::RewardOffer108& in) { PostReward<Rewarded108>({in.a, in.c, in.b}); }
    static void On(const In::RewardOffer151& in)
    {
        constexpr uint32_t OUTCOMES = 3;
        const Reward reward{REWARD_QUEST, {in.c, in.e, in.d}};
        const size_t count = in.c || in.e;
        GamePost(MissionRewarded{{nullptr, {&reward, count}, in.b & OUTCOMES, in.a & OUTCOMES}});
    }

    // --- Objectives of the map ---

    static void On(const In::ObjectiveAdd& in)
    {
        SortedArray<CharCliObjective, &CharCliObjective::objective>& objectives = Quests().objectives;
        if (objectives.Has(in.objective))
            return;
        if (objectives.Count() >= QUESTS_MOST)
            return ClientRefuse(in);
        objectives.Put(in.objective) = {in.objective, ClientKeepText(in.text), in.flags};
        GamePost(ObjectiveAdded{in.objective, ClientCheckText(in.text), in.flags});
    }
    static void On(const In::ObjectiveComplete& in)
    {
        CharCliObjective* objective = Quests().objectives.Find(in.objective);
        if (!objective)
            return;
        objective->flags |= OBJECTIVE_COMPLETED;
        GamePost(ObjectiveCompleted{in.objective});
    }
    static void On(const In::ObjectiveReplace& in)
    {
        CharCliObjective* objective = Quests().objectives.Find(in.objective);
        if (!objective)
            return;
        objective->text = ClientKeepText(in.text);
        GamePost(ObjectiveReplaced{in.objective});
    }
    static void On(const In::ObjectiveTextAdd& in)
    {
        if (Quests().objectiveTexts.Count() >= QUESTS_MOST)
            return ClientRefuse(in);
        Quests().objectiveTexts.Append({ClientKeepText(in.text), in.value});
        GamePost(ObjectiveTextAdded{ClientCheckText(in.text), in.value});
    }
    static void On(const In::ObjectiveTextsClear&)
    {
        Quests().objectiveTexts.Free();
        GamePost(ObjectiveTextsCleared{});
    }

    // The server begins to tell of another map.
    static void On(const In::MapReporting&)
    {
        Quests().objectiveTexts.Free();
        Quests().objectives.Clear();
        s_client->lastSent = NOWHERE;
        GamePost(WorldReported{});
    }
};
const GameReceiver<Receiver> s_receiver;
}

std::vector<QuestId> CharCliQuestLogEnum()
{
    std::vector<QuestId> quests;
    for (const CharQuest& quest : Quests().log)
        quests.push_back(quest.quest);
    return quests;
}

CharCliQuestText CharCliQuestGetText(QuestId quest)
{
    const CharQuest* found = Quests().log.Find(quest);
    return found ? CharCliQuestText{ClientText(found->name), ClientText(found->text2), found->flags}
                 : CharCliQuestText();
}

std::optional<CharCliQuestDetails> CharCliQuestGetDetails(QuestId quest)
{
    const CharQuest* found = Quests().log.Find(quest);
    if (!found || !(found->flags & QUEST_HAS_DETAILS))
        return {};
    return CharCliQuestDetails{ClientText(found->details1), ClientText(found->details2), ClientText(found->text3),
                               found->value};
}

CharCliActiveQuest CharCliQuestGetActive()
{
    const CharQuest* quest = Quests().log.Find(Quests().active);
    return quest ? CharCliActiveQuest{quest->quest, quest->place, quest->map}
                 : CharCliActiveQuest{{}, NOWHERE, MISSION_NONE};
}

const BitSet& CharCliQuestGetCompletedBits()
{
    return Quests().completed;
}

std::span<const CharCliObjective> CharCliMissionObjectiveEnum()
{
    return Quests().objectives;
}

const CharCliObjective* CharCliMissionObjectiveGet(uint32_t objective)
{
    return Quests().objectives.Find(objective);
}

std::span<const CharCliObjectiveText> CharCliObjectiveTextEnum()
{
    return Quests().objectiveTexts;
}

void CharCliQuestSetActive(QuestId quest)
{
    const CharQuest* found = Quests().log.Find(quest);
    if (!found)
        return;
    Quests().active = quest;
    const bool hasMarker = found->place.x != INFINITY || found->place.y != INFINITY;
    if (hasMarker)
        GamePost(ActiveQuestMoved{News(*found)});
    GameSend(Out::QuestSetActive{.quest = quest, .noMarker = !hasMarker});
}

void CharCliQuestClearActive()
{
    Quests().active = {};
    GamePost(ActiveQuestCleared{});
    GameSend(Out::QuestClearActive{});
}

void CharCliQuestConfirm(QuestId quest)
{
    if (Quests().log.Has(quest))
        GameSend(Out::QuestAbandon{.quest = quest});
}

void CharCliQuestRequestInfo(QuestId quest)
{
    if (Quests().log.Has(quest))
        GameSend(Out::QuestAskDetails{.quest = quest});
}
