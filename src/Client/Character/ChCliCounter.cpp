// What the own character has reached, in points and bits, and what the server wants shown at once.
#include "Client/Character/ChCliInt.h"

#include "Client/Chat/CommCli.h"
#include "Events/AgentEvents.h"
#include "Events/ChatEvents.h"
#include "Messages/ServiceKind.h"
#include "Messages/StorageFlags.h"
#include "Platform/Pref/PrApi.h"
#include "Text/TextNames.h"

#include <algorithm>

namespace
{
constexpr uint32_t VISIBILITY_BITS = 8;

CharCounters& Counters()
{
    return s_client->counters;
}

// --- Points: they are shown when nothing more happens, since the last blow may have brought some ---

// All levels up to this one bring 5 attribute points each, 5 more above the tenth, and again above the fifteenth.
uint32_t CountAttributePoints(uint32_t level)
{
    return 5 * (level + (level > 10 ? level - 10 : 0) + (level > 15 ? level - 15 : 0));
}

void ShowPoints()
{
    if (!s_client || !std::exchange(Counters().isFlushPending, false))
        return;
    const uint32_t formerLevel = Counters().points[COUNTER_LEVEL].shown;
    std::array<bool, POINT_COUNTERS> isChanged;
    for (uint32_t i = 0; i < POINT_COUNTERS; ++i)
    {
        CharCounter& counter = Counters().points[i];
        isChanged[i] = counter.shown != counter.reported;
        counter.shown = counter.reported;
    }
    for (uint32_t i = 0; i < POINT_COUNTERS; ++i)
    {
        if (!isChanged[i])
            continue;
        GamePost(PointCounterChanged{i});
        if (const uint32_t level = Counters().points[i].shown; i == COUNTER_LEVEL)
        {
            const uint32_t points =
                CountAttributePoints(std::max(level, formerLevel)) - CountAttributePoints(formerLevel);
            CommCliShowText(CHAT_GAME, {TEXT_LEVEL_REACHED, Num1(level), Num2(points)});
        }
    }
}

// A number rises from the own character.
void FloatGain(AgentId own, uint32_t counter, int32_t amount)
{
    constexpr struct
    {
        uint32_t counter, colorType;
    } COLORED[] = {{1, 0}, {3, 1}, {5, 3}, {11, 2}};
    if (counter == COUNTER_EXPERIENCE)
        return AvCharFloatGain(own, amount);
    for (const auto& row : COLORED)
        if (row.counter == counter)
            AvCharFloatNumber(own, amount, row.colorType);
}

template <typename Event>
void SetMost(uint32_t stat, uint32_t value)
{
    Counters().most[stat] = value;
    GamePost(Event{});
}

template <uint32_t SIZE>
void Load(BitSet& set, const MsgArray<uint32_t, SIZE>& bits)
{
    set.FromBytes(bits.items, bits.count * sizeof(uint32_t));
}

struct Receiver
{
    // --- Points ---

    static void On(const In::PointCounters& in)
    {
        for (uint32_t i = 0; i < POINT_COUNTERS; ++i)
        {
            const uint32_t value = in.counters[i];
            const CharCounter former = std::exchange(Counters().points[i], {value, value});
            if (former.shown && former.shown != value)
                GamePost(PointCounterChanged{i});
        }
    }
    static void On(const In::PointCounterAdd& in)
    {
        if (in.counter >= POINT_COUNTERS)
            return ClientRefuse(in);
        Counters().points[in.counter].reported += in.amount;
        if (const auto amount = static_cast<int32_t>(in.amount); s_client->own && amount >= 0)
            FloatGain(s_client->own->agent, in.counter, amount);
        if (!std::exchange(Counters().isFlushPending, true))
            AvCharRunWhenIdle(ShowPoints);
    }
    static void On(const In::PointCounter1Most& in) { SetMost<PointCounter1MostChanged>(0, in.value); }
    static void On(const In::PointCounter3Most& in) { SetMost<PointCounter3MostChanged>(1, in.value); }
    static void On(const In::PointCounter11Most& in) { SetMost<PointCounter11MostChanged>(2, in.value); }
    static void On(const In::PointCounter5Most& in) { SetMost<PointCounter5MostChanged>(3, in.value); }

    // --- Maps that were reached, and other sets ---

    static void On(const In::MapProgress& in)
    {
        std::array<BitSet, 6>& sets = Counters().sets;
        Load(sets[0], in.set1);
        Load(sets[1], in.set2);
        Load(sets[2], in.set3);
        Load(sets[3], in.set4);
        Load(sets[4], in.reached);
        GamePost(MapProgressChanged{});
    }
    static void On(const In::MapProgressChange& in)
    {
        constexpr uint32_t FIRST = 1, SECOND = 2, OTHER_PAIR = 4;
        if (IdNumber(in.map) >= MISSION_COUNT)
            return ClientRefuse(in);
        BitSet* pair = &Counters().sets[in.flags & OTHER_PAIR ? 2 : 0];
        pair[0].SetBits(IdNumber(in.map), 1, (in.flags & FIRST) != 0);
        pair[1].SetBits(IdNumber(in.map), 1, (in.flags & SECOND) != 0);
        GamePost(MapProgressChanged{});
    }
    static void On(const In::MapReached& in)
    {
        if (IdNumber(in.map) >= MISSION_COUNT)
            return ClientRefuse(in);
        Counters().sets[4].SetBits(IdNumber(in.map), 1, 1);
        constexpr size_t MOST_KEPT = 16;
        std::vector<MapId>& kept = Counters().missions;
        if (!GamePost(MapReached{in.map, in.flag}).isTaken && in.flag && kept.size() < MOST_KEPT)
            kept.push_back(in.map);
    }
    static void On(const In::BitSet6Load& in) { Load(Counters().sets[5], in.bits); }
    static void On(const In::BitSet6Add& in)
    {
        Counters().sets[5].SetBits(in.bit, 1, 1);
        const Reward reward{REWARD_QUEST, {in.a, 0, in.b}};
        GamePost(MapRewarded{{nullptr, {&reward, 1}}});
    }

    // --- Other facts ---

    static void On(const In::VisibilityFlags& in)
    {
        uint32_t& flags = Counters().visibility;
        flags = in.bits | (flags & ~in.mask);
        GamePost(VisibilityChanged{in.mask, flags});
    }
    static void On(const In::EffectCounters& in)
    {
        Counters().effects[0] = in.first;
        Counters().effects[1] = in.second;
        GamePost(EffectCountersChanged{in.first, in.second});
    }
    static void On(const In::Formation& in)
    {
        Counters().formation = in.value;
        GamePost(FormationChanged{in.value});
    }
    static void On(const In::MapWord& in) { Counters().mapWord = in.value; }
    static void On(const In::PreferencesLoad& in)
    {
        PrLoadCharacterRecord(in.bytes.count, in.bytes.count ? in.bytes.items : nullptr);
    }

    // --- Skill points that a mission brought, player by player ---

    static void On(const In::RecordsAdd& in)
    {
        constexpr size_t REWARDS_MOST = 64;     // one for each player: the window tells all in one text
        Array<Reward>& rewards = Counters().rewards;
        if (rewards.Count() >= REWARDS_MOST)
            return ClientRefuse(in);
        rewards.Append({in.a, {in.b, in.c, in.d}});
    }
    static void On(const In::RecordsShow& in)
    {
        constexpr uint32_t OUTCOMES = 4;
        const Array<Reward> rewards = std::exchange(Counters().rewards, {});
        if (in.a >= OUTCOMES)
            return ClientRefuse(in);
        GamePost(SkillPointsRewarded{{ClientCheckText(in.text), rewards, in.a}});
    }

    // --- What is only shown ---

    static void On(const In::CameraShake& in)
    {
        if (IsShake(in))
            GamePost(CameraShake{in.amplitude, in.seconds});
    }
    static void On(const In::CameraShakeFromAgent& in)
    {
        if (IsShake(in))
            GamePost(ShakeFrom{in.amplitude, in.seconds, in.agent});
    }
    static void On(const In::CameraShakeFromPlace& in)
    {
        if (IsShake(in) && CharIsPlace(in.place))
            GamePost(ShakeFromPlace{in.amplitude, in.seconds, in.place});
    }
    template <typename Message>
    static bool IsShake(const Message& in)
    {
        const bool isShake = std::isfinite(in.amplitude) && std::isfinite(in.seconds);
        if (!isShake)
            ClientRefuse(in);
        return isShake;
    }
    static void On(const In::ScreenEffect& in)
    {
        GamePost(ScreenEffectWanted{in.preset, static_cast<float>(in.strength) * 0.2f, in.strength});
    }

    // Whoever enters a map is told something before there is a view of it.
    static void On(const In::Hint& in)
    {
        constexpr uint32_t LONGEST = 24 * 60 * 60, FADES = 500;
        constexpr size_t MOST_KEPT = 16;
        if (in.hint & HINT_OF_CLIENT || !TextIsCoded(in.text))
            return ClientRefuse(in);
        const uint32_t milliseconds = std::min(in.seconds, LONGEST) * 1000 + FADES;
        std::vector<CharCliHint>& kept = Counters().hints;
        if (!GamePost(HintWanted{in.hint, in.text, in.picture, milliseconds, in.kind}).isTaken &&
            kept.size() < MOST_KEPT)
            kept.push_back({in.hint, std::u16string(in.text), in.picture, milliseconds, in.kind});
    }
    static void On(const In::HintRemove& in)
    {
        std::erase_if(Counters().hints, [&](const CharCliHint& hint) { return hint.id == in.hint; });
        GamePost(HintRemoved{in.hint});
    }

    static void On(const In::NpcSpeech& in)
    {
        if (!TextIsCoded(in.text))
            return ClientRefuse(in);
        GamePost(NpcSpeech{in.agent, ClientCheckText(in.name), in.text, 0, in.placement});
    }
    static void On(const In::Character248& in) { GamePost(CharacterNotice{in.a, in.b}); }
    static void On(const In::VoteAsked& in) { GamePost(VoteAsked{in.player, in.allChoices != 0}); }

    static void On(const In::ServiceOpen& in)
    {
        using enum ServiceKind;
        switch (ServiceKind{in.kind})
        {
        case STORAGE:
            return (void)GamePost(StorageOpened{in.agent, (in.value & STORAGE_HAS_MATERIALS) != 0,
                                                (in.value & STORAGE_HAS_EXTRA_PANE) != 0});
        case TOURNAMENTS:
            return (void)GamePost(TournamentsOpened{in.agent});
        case FEATS:
            return (void)GamePost(FeatBoardOpened{in.agent, in.value});
        case STYLIST:
            return (void)GamePost(HairStyleOpened{});
        case MERCENARIES:
            return (void)GamePost(MercenariesOpened{});
        case LEAVING:
            return (void)GamePost(LeaveAllowed{});
        default:
            return ClientRefuse(in);
        }
    }
};
const GameReceiver<Receiver> s_receiver;
}

uint32_t CharCliGetPointCounter(uint32_t counter)
{
    return ED_CHECK(counter < POINT_COUNTERS) ? Counters().points[counter].shown : 0;
}

uint32_t CharCliGetFactionBalance()
{
    const uint32_t first = CharCliGetPointCounter(COUNTER_FERRYMEN);
    const uint32_t second = CharCliGetPointCounter(COUNTER_WEAVERS);
    return first == second ? 4 : second > first;
}

std::vector<MapId> CharCliNewMissionsTake()
{
    return std::exchange(Counters().missions, {});
}

std::vector<CharCliHint> CharCliHintsTake()
{
    return std::exchange(Counters().hints, {});
}

uint32_t CharCliGetStat(uint32_t stat)
{
    return ED_CHECK(stat < Counters().most.size()) ? Counters().most[stat] : 0;
}

uint32_t CharCliGetVisibilityFlags()
{
    return Counters().visibility;
}

bool CharCliIsVisibilityFlagSet(uint32_t bit)
{
    return ED_CHECK(bit < VISIBILITY_BITS) && Counters().visibility >> bit & 1;
}

void CharCliSetVisibilityFlags(uint32_t bits, uint32_t mask)
{
    GameSend(Out::VisibilitySet{.bits = bits, .mask = mask});
}

const BitSet& CharCliFlagSetGet(uint32_t set)
{
    return Counters().sets[ED_CHECK(set >= 1 && set <= Counters().sets.size()) ? set - 1 : 0];
}

uint32_t CharCliFlagSetTest12(uint32_t bit)
{
    return Counters().sets[0].Test(bit) * 2u + Counters().sets[1].Test(bit);
}

uint32_t CharCliFlagSetTest34(uint32_t bit)
{
    return Counters().sets[2].Test(bit) * 2u + Counters().sets[3].Test(bit);
}

uint32_t CharCliGetMapWord()
{
    return Counters().mapWord;
}

uint32_t CharCliGetFormationWord()
{
    return Counters().formation;
}

uint32_t CharCliGetEffectWordA()
{
    return Counters().effects[0];
}

uint32_t CharCliGetEffectWordB()
{
    return Counters().effects[1];
}
