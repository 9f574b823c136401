// Teams and scores of missions, and the commands of cinematics.

#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Messages/SceneCommand.h"
#include "Support/CheckRecorder.h"
#include "Text/Rules/CiCommand.h"
#include "Text/Rules/MsnScore.h"
#include "Text/Rules/MsnTeam.h"

#include <gtest/gtest.h>

TEST(MsnTeam, FindsEntriesByIndexAndByTheirSharedKeys)
{
    MsnTeamTable table;
    MsnTeamAdd(table, 3, 70, PARTY_HAS_SHORT_NAME, 1, 2, u"A name that is much too long");
    MsnTeamAdd(table, 1, 70, PARTY_HAS_GUILD, 3, 4, u"Two");
    MsnTeamAdd(table, 0xFFFFFFFF, 70, 0, 0, 0, u"No server has so many");
    MsnTeamSetGuildInfo(table, 1, 5, 6, {1, 2, 3, 4, 5, 6, 7}, u"The Guild", u"LONGER");

    MsnTeamEntry* const first = MsnTeamFind(table, 70, 0);
    MsnTeamEntry* const second = MsnTeamFind(table, 70, 1);
    ASSERT_TRUE(first && second && first != second);
    EXPECT_EQ(MsnTeamFind(table, 70, 2), nullptr);
    EXPECT_EQ(first->index + second->index, 4u);
    EXPECT_EQ(std::u16string(MsnTeamGet(table, 3)->name), u"A name that is much");
    EXPECT_EQ(std::u16string(MsnTeamGet(table, 1)->infoB->tag), u"LONG");
    EXPECT_EQ(MsnTeamGet(table, 2), nullptr);
    EXPECT_EQ(MsnTeamGet(table, 9), nullptr);

    const MsnTeamEntry* entry = MsnTeamNext(table, nullptr);
    entry = MsnTeamNext(table, entry);
    EXPECT_TRUE(entry);
    EXPECT_EQ(MsnTeamNext(table, entry), nullptr);
    MsnTeamClear(table);
    EXPECT_EQ(MsnTeamNext(table, nullptr), nullptr);
}

TEST(MsnTeam, IsNotHarmedByMessagesOutOfOrder)
{
    MsnTeamTable table;
    MsnTeamSetShortInfo(table, 0, 1, 2, u"early");
    MsnTeamAdd(table, 0, 7, 0, 1, 2, u"old");
    MsnTeamSetShortInfo(table, 0, 1, 2, u"not announced");
    MsnTeamSetGuildInfo(table, 5, 1, 2, {}, u"", u"");
    EXPECT_EQ(MsnTeamGet(table, 0)->infoA, nullptr);

    MsnTeamAdd(table, 0, 8, 0, 1, 2, u"new");
    EXPECT_EQ(MsnTeamFind(table, 7, 0), nullptr);
    EXPECT_EQ(std::u16string(MsnTeamFind(table, 8, 0)->name), u"new");
}

TEST(MsnTeam, HasAnEnd)
{
    MsnTeamTable table;
    for (uint32_t i = 0; i < 5000; ++i)
        MsnTeamAdd(table, i, 7, 0, 0, 0, u"old");
    EXPECT_EQ(MsnTeamFind(table, 7, 2000), nullptr);
    MsnTeamAdd(table, 0, 8, 0, 0, 0, u"new");
    EXPECT_TRUE(MsnTeamFind(table, 8, 0));
}

class MsnScore : public testing::Test
{
protected:
    MsnScore()
    {
        PropSetContext(m_context);
        TimeUseContextClocks(true);
    }
    ~MsnScore() override
    {
        TimeUseContextClocks(false);
        PropSetContext(nullptr);
        PropContextDestroy(m_context);
    }

private:
    PropContext* m_context = PropContextCreate(0);
};

TEST_F(MsnScore, TimersCountUpAndDown)
{
    MsnScoreTable table;
    TimeSetVirtual(0xFFFFFFF0, TIME_EPOCH_FILE_TIME);
    MsnScoreSet(table, 0, {.flags = MSN_SCORE_TIMER, .limit = 60000, .text1 = u"Flag"});
    MsnScoreSet(table, 2, {.flags = MSN_SCORE_TIMER});
    MsnScoreSet(table, 3, {.flags = 0, .limit = 5});
    TimeAdvance(15000);
    EXPECT_EQ(MsnScoreGetTime(table, 0), 45000u);
    EXPECT_EQ(MsnScoreGetTime(table, 1), 0u);
    EXPECT_EQ(MsnScoreGetTime(table, 3), 0u);
    EXPECT_EQ(MsnScoreResume(table, 2), 15000u);

    MsnScoreStop(table, 2, 5000);
    TimeAdvance(55000);
    EXPECT_EQ(MsnScoreGetTime(table, 0), 0u);
    EXPECT_EQ(MsnScoreGetTime(table, 2), 5000u);
    EXPECT_EQ(MsnScoreResume(table, 2), 5000u);
    TimeAdvance(10);
    EXPECT_EQ(MsnScoreGetTime(table, 2), 5010u);

    MsnScoreSet(table, 0, {.flags = MSN_SCORE_TIMER, .limit = 100});
    EXPECT_EQ(MsnScoreGetTime(table, 0), 100u);
    MsnScoreRemove(table, 0);
    MsnScoreRemove(table, 99);
    EXPECT_EQ(MsnScoreGet(table, 0), nullptr);
}

TEST(CiCommand, ListsTheArgumentsOfEachCommand)
{
    using enum CiEncoding;
    const auto list = [](SceneCommand command)
    {
        const auto arguments = CiCommandGet(static_cast<uint32_t>(command));
        return std::vector(arguments.begin(), arguments.end());
    };
    std::vector<CiArgument> prefix = {
        {CiTarget::COMMAND, BYTE}, {CiTarget::OPTIONAL, BYTE}, {CiTarget::SLOT_1, BYTE}, {CiTarget::TIME, DWORD}};
    EXPECT_EQ(list(SceneCommand::RISE_BACK), prefix);
    prefix.insert(prefix.end(), {{CiTarget::A, STRING}, {CiTarget::B, STRING}, {CiTarget::C, WORD}});
    EXPECT_EQ(list(SceneCommand::TITLE), prefix);
    EXPECT_EQ(list(SceneCommand::PLACE_ON_GROUND), (std::vector<CiArgument>{{CiTarget::COMMAND, BYTE},
                                                                            {CiTarget::A_19, BYTE},
                                                                            {CiTarget::B_FLOAT, DWORD},
                                                                            {CiTarget::C_FLOAT, DWORD}}));
    size_t commands = 0;
    for (uint32_t i = 0; i < CI_COMMANDS; ++i)
        commands += !CiCommandGet(i).empty();
    EXPECT_EQ(commands, 49u);
    CheckRecorder checks;
    EXPECT_TRUE(CiCommandGet(95).empty());
    EXPECT_EQ(checks.Take(), 1u);
}
