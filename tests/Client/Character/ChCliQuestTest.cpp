// What the server tells the player: quests, the map, points, texts and what vendors offer.
#include "Client/Character/ChCliInt.h"
#include "Client/ClientRun.h"
#include "Events/ChatEvents.h"
#include "Text/TextNames.h"

#include <random>

namespace
{
constexpr QuestId QUEST{40}, OTHER{41};

class ChCliQuest : public ClientRun
{
protected:
    template <typename Message>
    static Message WithTexts(Message in)
    {
        in.name = in.text2 = in.text3 = Coded(TEXT_GUILD).c_str();
        return in;
    }
    void Add(QuestId quest, uint32_t flags = 0)
    {
        Receive(WithTexts(In::QuestAdd{.quest = quest, .place = PathPos{1, 2}, .map = MapId{3}, .flags = flags}));
    }
};

class ChCliMap : public ClientRun
{
protected:
    void Send(const std::vector<uint8_t>& bytes, uint32_t columns, uint32_t rows)
    {
        Receive(In::ExploredMapStart{.columns = columns, .rows = rows, .bytes = static_cast<uint32_t>(bytes.size())});
        for (size_t at = 0; at < bytes.size(); at += sizeof(In::ExploredMapPiece{}.words.items))
        {
            In::ExploredMapPiece piece{};
            const size_t size = std::min(bytes.size() - at, sizeof piece.words.items);
            std::memcpy(piece.words.items, &bytes[at], size);
            piece.words.count = static_cast<uint32_t>((size + 3) / 4);
            Receive(piece);
        }
    }
    static bool IsSeen(uint32_t x, uint32_t y)
    {
        const CharCliExploreMap& map = CharCliExploreMapGet();
        const size_t cell = size_t(y) * map.columns + x;
        return map.words[cell / 32] >> cell % 32 & 1;
    }
};

class ChCliText : public ClientRun
{
protected:
    // In pieces of a few letters.
    template <typename Piece>
    void Send(const std::u16string& text)
    {
        for (size_t at = 0; at < text.size(); at += 3)
            Receive(Piece{.text = text.substr(at, 3).c_str()});
    }
};
using ChCliCounter = ClientRun;
using ChCliVendor = ClientRun;
}

// The window shows all of them, and joins the objectives to one text.
TEST_F(ChCliQuest, TheLogHasAnEnd)
{
    for (uint32_t i = 1; i <= 5000; ++i)
    {
        Add(QuestId{i});
        Receive(In::ObjectiveAdd{.objective = i, .text = Coded(TEXT_GUILD).c_str()});
    }
    EXPECT_LT(CharCliQuestLogEnum().size(), 1000u);
    EXPECT_LT(CharCliMissionObjectiveEnum().size(), 1000u);
}

TEST_F(ChCliQuest, TheLogFollowsTheServer)
{
    Add(QUEST, 8);
    EXPECT_EQ(CharCliQuestGetActive().quest, QUEST);
    Receive(WithTexts(In::QuestDefine{.quest = OTHER}));
    EXPECT_EQ(CharCliQuestGetActive().map, MapId{3}) << "the other one isn't followed";
    EXPECT_FALSE(CharCliQuestGetDetails(QUEST));
    Receive(In::QuestDetails{.quest = QUEST});
    EXPECT_TRUE(CharCliQuestGetDetails(QUEST));
    Add(QUEST, 16);
    EXPECT_EQ(CharCliQuestGetText(QUEST).flags, 9u) << "those that it had";
    Receive(In::QuestMarkerMove{.quest = OTHER, .place = PathPos{5, 5}});
    Receive(In::QuestMarkerMove{.quest = QUEST, .place = PathPos{6, 6}, .map = MapId{4}});
    EXPECT_EQ(Events(), "QuestAdded QuestAdded QuestDetailed QuestAdded ActiveQuestMoved");

    Receive(In::QuestComplete{.quest = QUEST});
    Receive(In::QuestRemove{.quest = QUEST});
    EXPECT_EQ(Events(), "QuestRemoved QuestRemoved");
    EXPECT_TRUE(CharCliQuestGetCompletedBits().Test(40));
    EXPECT_EQ(CharCliQuestGetActive().map, MISSION_NONE);
    EXPECT_EQ(CharCliQuestLogEnum(), std::vector{OTHER});

    // None of these fits.
    Receive(In::QuestDetails{.quest = QUEST});
    Receive(In::QuestActivate{.quest = QUEST});
    Receive(In::QuestActivate{.quest = OTHER, .place = PathPos{NAN, 0}});
    Receive(In::QuestMarkerKnown{.quest = OTHER, .map = MapId{5000}});
    Receive(In::QuestComplete{.quest = QuestId{0xFFFFFFFF}});
    EXPECT_EQ(Events(), "");
}

TEST_F(ChCliQuest, ThePlayerFollowsQuests)
{
    Receive(In::QuestDefine{.quest = OTHER});
    Add(QUEST);
    Events();
    CharCliQuestSetActive(OTHER);
    EXPECT_EQ(Sent<Out::QuestSetActive>().noMarker, 1u);
    CharCliQuestSetActive(QUEST);
    EXPECT_EQ(Sent<Out::QuestSetActive>().noMarker, 0u);
    CharCliQuestClearActive();
    EXPECT_EQ(Events(), "ActiveQuestMoved ActiveQuestCleared");
    Sent<Out::QuestClearActive>();
    CharCliQuestConfirm(QuestId{99});
    EXPECT_FALSE(IsAnythingSent()) << "the server has just taken it away";
}

TEST_F(ChCliQuest, RewardsAreToldWhenThereAreAny)
{
    static std::vector<uint32_t> s_values;
    Heard::Answer<QuestRewarded>(
        [](QuestRewarded& event)
        {
            s_values.clear();
            for (const Reward& reward : event.rewards)
                s_values.insert(s_values.end(), {reward.kind, reward.values[0], reward.values[1], reward.values[2]});
        });
    Receive(In::QuestReward{.a = 10, .b = 20, .c = 30});
    EXPECT_EQ(s_values, (std::vector<uint32_t>{REWARD_QUEST, 10, 30, 20}));
    Receive(In::QuestReward{});
    EXPECT_TRUE(s_values.empty());
}

// All are told in one text, which would take minutes and gigabytes.
TEST_F(ChCliQuest, OneTextTellsOfSoManyPlayersAndNoMore)
{
    static size_t s_told;
    Heard::Answer<SkillPointsRewarded>([](SkillPointsRewarded& event) { s_told = event.rewards.size(); });
    for (uint32_t i = 0; i < 1000; ++i)
        Receive(In::RecordsAdd{.a = 1, .b = i, .c = i, .d = i});
    Receive(In::RecordsShow{.text = Coded(TEXT_GUILD).c_str()});
    EXPECT_EQ(s_told, 64u);
}

TEST_F(ChCliMap, ExploredCellsComeAsRuns)
{
    // Packed the plain way: cell by cell.
    constexpr uint32_t COLUMNS = 64, ROWS = 48;
    std::mt19937 random(5);
    std::vector<bool> cells(COLUMNS * ROWS);
    bool isSeen = false;
    for (size_t i = 0, left = 0; i < cells.size(); ++i, --left)
    {
        if (!left)
        {
            left = random() % 3 ? 1 + random() % 9 : 1 + random() % 800;
            isSeen = !isSeen;
        }
        cells[i] = isSeen;
    }
    std::vector<uint8_t> bytes;
    for (size_t band = 0; band < ROWS / 16; ++band)
    {
        std::vector<uint8_t> runs;
        bool value = false;
        size_t at = band * COLUMNS * 16;
        const size_t first = at, end = at + COLUMNS * 16;
        while (at < end)
        {
            size_t length = 0;
            for (; at < end && cells[at] == value; ++at)
                ++length;
            value = !value;
            length -= runs.empty() ? 0 : 1;
            for (; length >= 255; length -= 255)
                runs.push_back(255);
            runs.push_back(static_cast<uint8_t>(length));
        }
        ASSERT_EQ(at, first + COLUMNS * 16);
        bytes.push_back(static_cast<uint8_t>(runs.size()));
        bytes.push_back(static_cast<uint8_t>(runs.size() >> 8));
        bytes.insert(bytes.end(), runs.begin(), runs.end());
    }
    Send(bytes, COLUMNS, ROWS);
    for (uint32_t i = 0; i < cells.size(); ++i)
        ASSERT_EQ(IsSeen(i % COLUMNS, i / COLUMNS), cells[i]) << i;

    // What is cut or too long does no harm.
    for (size_t size = 0; size < bytes.size(); ++size)
        Send({bytes.begin(), bytes.begin() + static_cast<ptrdiff_t>(size)}, COLUMNS, ROWS);
    Send(bytes, 32, 16);
    Receive(In::ExploredMapPiece{.words = {1, {5}}});
    Receive(In::ExploredMapStart{.columns = 64, .rows = 32, .bytes = 9});
    EXPECT_FALSE(IsSeen(63, 31)) << "windows may ask while it arrives";
    Receive(In::ExploredMapStart{.columns = 1u << 31, .rows = 64, .bytes = 1u << 31});
}

TEST_F(ChCliMap, ThePlayerSeesTheCellsAround)
{
    Send({}, 64, 32);
    const struct
    {
        uint32_t x, y, seen;
    } cases[] = {{0, 0, 4}, {30, 5, 9}, {63, 31, 4}, {64, 0, 0}, {0, 0xFFFFFFFF, 0}};
    for (const auto& test : cases)
    {
        Send({}, 64, 32);
        Receive(In::ExploredMapMark{.x = test.x, .y = test.y});
        uint32_t seen = 0;
        for (const uint32_t word : CharCliExploreMapGet().words)
            seen += static_cast<uint32_t>(std::popcount(word));
        EXPECT_EQ(seen, test.seen) << test.x;
    }
    EXPECT_FALSE(IsSeen(0, 0));
}

TEST_F(ChCliCounter, PointsAddUpAndAreShownWhenTheBlowHasLanded)
{
    In::PointCounters all{};
    all.counters[COUNTER_LEVEL] = 4;
    Receive(all);
    EXPECT_EQ(Events(), "") << "those that were 0 change silently";
    Receive(In::PointCounterAdd{.counter = COUNTER_LEVEL, .amount = 7});
    EXPECT_EQ(CharCliGetPointCounter(COUNTER_LEVEL), 11u);
    EXPECT_EQ(Events(), "PointCounterChanged ChatLine");
    Receive(In::PointCounterAdd{.counter = 1, .amount = 5});
    Receive(In::PointCounterAdd{.counter = 15, .amount = 5});
    EXPECT_EQ(CharCliGetFactionBalance(), 0u);
    EXPECT_EQ(Events(), "PointCounterChanged");
}

TEST_F(ChCliCounter, TheAttributePointsOfAllNewLevelsAreTold)
{
    static std::u16string s_told;
    Heard::Answer<ChatLine>([](ChatLine& line) { s_told = line.text; });
    In::PointCounters all{};
    all.counters[COUNTER_LEVEL] = 1;
    Receive(all);
    constexpr struct
    {
        uint32_t levels, level, points;
    } TESTS[] = {{3, 4, 15}, {1, 5, 5}, {7, 12, 45}, {8, 20, 105}, {0u - 1, 19, 0}};
    for (const auto& test : TESTS)
    {
        Receive(In::PointCounterAdd{.counter = COUNTER_LEVEL, .amount = test.levels});
        Events();     // shown when nothing more happens
        EXPECT_EQ(s_told, std::u16string(CodedText{TEXT_LEVEL_REACHED, Num1(test.level), Num2(test.points)}))
            << test.level;
    }
}

TEST_F(ChCliCounter, BitsAreSetAndCleared)
{
    Receive(In::VisibilityFlags{.bits = 0xF0, .mask = 0xFF});
    Receive(In::VisibilityFlags{.bits = 0x05, .mask = 0x0F});
    EXPECT_EQ(CharCliGetVisibilityFlags(), 0xF5u);

    constexpr uint32_t FIRST = 1, SECOND = 2, OTHERS = 4;
    Receive(In::MapProgressChange{.map = MapId{70}, .flags = FIRST});
    Receive(In::MapProgressChange{.map = MapId{70}, .flags = FIRST | SECOND | OTHERS});
    EXPECT_EQ(CharCliMapGetProgress(70), 2u);
    EXPECT_EQ(CharCliMapGetSecondProgress(70), 3u);
    Receive(In::MapProgressChange{.map = MapId{70}, .flags = SECOND});
    EXPECT_EQ(CharCliMapGetProgress(70), 1u);
    EXPECT_TRUE(CharCliFlagSetGet(1).Words().IsEmpty());
}

TEST_F(ChCliCounter, MissionsWaitUntilSomebodyShowsThem)
{
    for (const uint32_t isNew : {1, 0})
        Receive(In::MapReached{.map = MapId{19 + isNew}, .flag = isNew});
    EXPECT_EQ(CharCliNewMissionsTake(), std::vector{MapId{20}}) << "the other one isn't new";
    EXPECT_TRUE(CharCliNewMissionsTake().empty());
}

TEST_F(ChCliText, LinesComeInPieces)
{
    Send<In::ChatPiece>(Coded(TEXT_GUILD));
    Receive(In::ChatSpeakerLine{.agent = AgentId{3}, .channel = 2});
    EXPECT_EQ(Events<SpeakerLine>().front().agent, AgentId{3});
    Events();
    Receive(In::ChatLine{.channel = 2});
    Send<In::ChatPiece>(u"not coded");
    Receive(In::ChatPlayerLine{.channel = 2});
    Send<In::ChatPiece>(Coded(TEXT_GUILD));
    Receive(In::ChatLine{.channel = 200});
    EXPECT_EQ(Events(), "") << "nothing, nothing that can be read, and no such channel";

    Receive(In::DialogText{.agent = AgentId{3}});
    EXPECT_EQ(Events<Conversation>().front().text, nullptr) << "that ends it";
}

TEST_F(ChCliVendor, ListsGoToTheWindowThatComesNext)
{
    static std::string s_shown;
    s_shown.clear();
    Heard::Answer<VendorShown>(
        [](VendorShown& shown)
        {
            s_shown += std::to_string(shown.kind) + (shown.isNew ? " new" : " old");
            for (const uint32_t value : shown.values)
                s_shown += " " + std::to_string(value);
            for (const VendorSkill& skill : shown.skills)
                s_shown += " " + std::to_string(IdNumber(skill.skill)) + (skill.isMarked ? "!" : "");
            s_shown += "; ";
        });
    const auto list = [&](std::vector<uint32_t> values)
    {
        In::VendorListA in{};
        in.values.Assign(values);
        Receive(in);
    };
    Receive(In::VendorAgent{.agent = AgentId{3}});
    list({1, 2});
    list({3});
    Receive(In::VendorGoods{.kind = 4});
    Receive(In::VendorGoods{.kind = 4});
    list({0x80000005, 7, 0x7FFFFFFF});
    Receive(In::VendorSkills{.kind = 10});
    list({1});
    Receive(In::VendorSkills{.kind = 3});
    In::VendorText text{.kind = 6};
    text.text = Coded(TEXT_GUILD).c_str();
    Receive(text);
    list({8, 9});
    Receive(text);
    EXPECT_EQ(s_shown, "4 new 1 2 3; 4 old; 10 old 5! 7; 6 old 9; ");

    // One without an end is dropped.
    s_shown.clear();
    for (size_t count = 0; count <= STAGED_MOST; count += 16)
        list(std::vector<uint32_t>(16));
    Receive(In::VendorGoods{.kind = 4});
    EXPECT_EQ(s_shown, "4 old; ");

    list({1});
    Events();
    Receive(In::VendorShow134{.a = 1});
    EXPECT_EQ(Events(), "") << "the lists don't fit together";
}
