#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"

#include "GameControls/WindowFixture.h"
#include "Graphics/Core/grint.h"
#include "Text/Const/ConstSkill.h"
#include "Ui/Game/Shared/Skill/GmIcons.h"
#include "Ui/Game/Shared/Skill/GmSkMarks.h"

#include <cmath>

namespace
{
constexpr SkillId SKILL{180};
constexpr FrArea PLACE = {56, 56};
}

class GmSkImageTest : public WindowTest
{
protected:
    GmSkImageTest() { Open(GmCtlSkImageProc, GM_SK_IMAGE_NEEDS, {}, PLACE); }

    template <typename... Messages>
    void Tell(const Messages&... messages)
    {
        (FrSendMessage(m_opened, messages), ...);
    }

    // The marks that can be seen, by their numbers.
    std::string Marks() const
    {
        std::string all;
        for (uint32_t mark = 0; mark < GM_SK_MARKS; ++mark)
            if (FrIsVisible(FrGetChild(m_opened, mark)))
                all += (all.empty() ? "" : " ") + std::to_string(mark);
        return all;
    }
};

TEST_F(GmSkImageTest, MarksGiveWayToOneAnother)
{
    Tell(GmSkImageSkillMsg{SKILL}, GmSkImageReadyMsg{true});
    EXPECT_EQ(Marks(), "11");
    Tell(GmSkImageChargeMsg{25, 75});
    EXPECT_EQ(Marks(), "1");
    Tell(GmSkImageMark9Msg{true});
    EXPECT_EQ(Marks(), "9") << "waiting hides the charge";
    Tell(GmSkImageClockMsg{2, 5});
    EXPECT_EQ(Marks(), "1 12") << "the clock hides that it waits, and goes with the charge";
    Tell(GmSkImageBarredMsg{true});
    EXPECT_EQ(Marks(), "4");
    Tell(GmSkImageBarredMsg{false}, GmSkImageMark9Msg{false}, GmSkImageChargeMsg{75, 75});
    EXPECT_EQ(Marks(), "12");

    FrBroadcast(FrTickMsg{1.9f, 1.9f});
    EXPECT_EQ(Marks(), "12");
    FrBroadcast(FrTickMsg{0.2f, 0.2f});
    EXPECT_EQ(Marks(), "11") << "the time is over";
}

// Servers name any skill, and any times.
TEST_F(GmSkImageTest, TakesWhateverServersSay)
{
    constexpr float TIMES[] = {0, 1, 1e30f, INFINITY};
    for (const uint32_t skill : {0u, 1u, 11u, SKILL_COUNT - 1, SKILL_COUNT, UINT32_MAX})
        for (const float remaining : TIMES)
            for (const float total : TIMES)
            {
                Tell(GmSkImageSkillMsg{SkillId{skill}}, GmSkImageAgentMsg{AgentId{skill}},
                     GmSkImageClockMsg{remaining, total}, GmSkImageBarMsg{remaining, total},
                     GmSkImageChargeMsg{5, skill}, GmSkImageChargeEndsMsg{remaining});
                Show();
                FrBroadcast(FrTickMsg{0.5f, 0.5f});
                EXPECT_TRUE(FrSendMessage(m_opened, GmSkImageModelMsg{}).model) << skill;
            }
}

// --- The textures that all pictures share ---

TEST_F(GmSkImageTest, IconsStayAsLongAsTheyAreShown)
{
    constexpr uint32_t FIRST = 440150, COUNT = 150, SHOWN = 120;
    GmTextureCacheAcquire();
    std::vector<GmIconRef> icons;
    std::vector<Owned<HGrTexture>> textures;
    for (uint32_t i = 0; i < COUNT; ++i)
    {
        icons.emplace_back(FileId{FIRST + i});
        textures.push_back(icons.back().Texture());
    }
    icons.erase(icons.begin() + SHOWN, icons.end());
    GmTextureCacheTrim();

    const auto isSame = [&](uint32_t i)
    { return GrTextureGetId(GmIconRef(FileId{FIRST + i}).Texture().get()) == GrTextureGetId(textures[i].get()); };
    EXPECT_TRUE(isSame(0));
    EXPECT_TRUE(isSame(SHOWN - 1));
    EXPECT_FALSE(isSame(SHOWN));
    EXPECT_FALSE(isSame(COUNT - 1));
    GmTextureCacheRelease();
}
