#include "Ui/Game/Tag/AtTag.h"
#include "Ui/Game/Tag/AtBubble.h"

#include "AgentView/AvApi.h"
#include "Engine/Map/Map.h"
#include "Events/ChatEvents.h"
#include "GameControls/GameFixture.h"
#include "Graphics/Core/GrModelInt.h"
#include "Graphics/Core/GrTrans.h"
#include "Support/Allocations.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmChild.h"

#include <random>

namespace
{
constexpr AtStanding At(float x, float y, float width = 60, float height = 14)
{
    return {.anchor = {x, y}, .rect = {x, y, x + width, y + height}};
}

std::vector<float> HeightsOf(std::vector<AtStanding> tags)
{
    AtLiftApart(tags);
    std::ranges::sort(tags, {}, [](const AtStanding& tag) { return tag.anchor.x; });
    std::vector<float> heights;
    for (const AtStanding& tag : tags)
        heights.push_back(tag.rect.y0);
    return heights;
}
}

TEST(AtTag, TagsAreLiftedApart)
{
    using Heights = std::vector<float>;
    EXPECT_EQ(HeightsOf({At(0, 10), At(1, 10), At(2, 10)}), Heights({10, 24, 38})) << "a column in their order";
    EXPECT_EQ(HeightsOf({At(0, 20), At(1, 10)}), Heights({24, 10})) << "the lowest stays";
    EXPECT_EQ(HeightsOf({At(0, 10), At(1, 24), At(60, 10)}), Heights({10, 24, 10})) << "they only touch";
}

TEST(AtTag, ThingsInOnePlaceDontFillTheScreenWithTheirNames)
{
    std::vector<AtStanding> tags(100, At(50, 10));
    AtLiftApart(tags);
    const auto shown = std::ranges::count_if(tags, AtIsNearAnchor);
    EXPECT_GT(shown, 3);
    EXPECT_LT(shown, 20);
}

TEST(AtTag, NoneCoversAnother)
{
    std::mt19937 random(3);
    std::uniform_real_distribution<float> x(0, 900), y(100, 300), width(20, 150), height(14, 40);
    for (int run = 0; run < 50; ++run)
    {
        std::vector<AtStanding> tags;
        for (int i = 0; i < 60; ++i)
            tags.push_back(At(x(random), y(random), width(random), height(random)));
        AtLiftApart(tags);
        for (const AtStanding& a : tags)
        {
            EXPECT_GE(a.rect.y0, a.anchor.y);
            for (const AtStanding& b : tags)
                if (&a != &b)
                {
                    const Rect shared = RectClip(a.rect, b.rect);
                    EXPECT_FALSE(shared.x1 - shared.x0 > 0.001f && shared.y1 - shared.y0 > 0.001f);
                }
        }
    }
}

TEST(AtTag, BubblesShowLinksAsWords)
{
    const struct
    {
        const char16_t *line, *shown;
    } cases[] = {{u"Hello [Bob;12345] there", u"Hello [Bob] there"},
                 {u"[a;1] and [b;2]", u"[a] and [b]"},
                 {u"[;x] stays", u"[;x] stays"},
                 {u"[no link] [b;2]", u"[no link] [b;2]"},
                 {u"a [b;", u"a [b;"},
                 {u"a<p>b<p>", u"ab"},
                 {u"a<x>b<p>c", u"a<x>b<p>c"}};
    for (const auto& c : cases)
    {
        std::u16string text = c.line;
        AtMonologSimplify(text);
        EXPECT_EQ(text, c.shown);
    }
}

// Each draws itself in all its states, and ends when its time is over.
using AtTagTest = WindowTest;

TEST_F(AtTagTest, AllKindsShowThemselves)
{
    constexpr AgentId AGENT{7};
    const std::u16string words{CodedText(TEXT_CANCEL)};
    const char16_t* text = words.c_str();
    const auto shows = [&](const FrClass& proc, const auto& parameter, bool ends)
    {
        const FrameId tag = FrCreate(m_window, {.proc = &proc, .parameter = parameter});
        FrShow(tag, true);
        Settle();
        EXPECT_GT(FrGetSize(tag).width, 8);
        EXPECT_GT(FrGetSize(tag).height, 8);
        for (int i = 0; i < 5; ++i)
        {
            AtUpdate(0.1f);
            FrShow(tag, true);
            FrInvalidate(tag);
            Settle();
        }
        EXPECT_TRUE(FrIsValid(tag));
        for (int i = 0; i < 60; ++i)
        {
            AtUpdate(0.1f);
            FrTimerAdvance(0.1f);
            FrLayoutPending();
            FrContentUpdate(0.1f);
        }
        EXPECT_NE(FrIsValid(tag), ends);
        FrDestroy(tag);
    };
    shows(AtNameProc, TagNews{.agent = AGENT, .hasBack = true, .isClickable = true, .name = text}, false);
    shows(AtNameProc, TagNews{.agent = AGENT, .hasBack = true, .name = text, .detail = text}, false);
    shows(AtMonologProc, Bubble{AGENT, text, 3000, false}, true);
    shows(AtPartyProc, AtPartyParam{AGENT, PlayerId{1}, 5}, false);
    shows(AtFloatProc, FloatText{.agent = AGENT, .text = text}, true);
    shows(AtModelTextProc, FloatMessage{.agent = AGENT, .text = text}, true);
    shows(AtModelNumberProc, FloatNumber{.agent = AGENT, .amount = -125}, true);
    shows(AtModelNumberProc,
          FloatNumber{.agent = AGENT, .label = text, .skill = SkillId{5}, .labelMode = 2, .amount = 1234567}, true);
}

TEST_F(AtTagTest, OnlyTheNameItselfCanBeClicked)
{
    const std::u16string name{CodedText(TEXT_OK)}, detail{CodedText(TEXT_LEAVE_GAME_QUESTION)};
    const FrameId tag = FrCreate(
        m_window, {.proc = &AtNameProc,
                   .parameter = TagNews{
                       .agent = AgentId{7}, .isClickable = true, .name = name.c_str(), .detail = detail.c_str()}});
    FrShow(tag, true);
    Settle();
    const auto [width, height] = FrGetSize(tag);
    const auto isHit = [&](float x, float y)
    {
        FrHitMsg hit{};
        hit.x = x, hit.y = y, hit.width = width, hit.height = height;
        FrSendMessage(tag, hit);
        return hit.zone == FrZone::CLIENT;
    };
    EXPECT_TRUE(isHit(5, height - 5));
    EXPECT_FALSE(isHit(width - 5, height - 5)) << "beside the name";
    EXPECT_FALSE(isHit(5, 5)) << "what is said of it";
}

// Over somebody who stands on an empty map.
class AtTagPlaceTest : public GameWindowTest
{
protected:
    AtTagPlaceTest()
    {
        EXPECT_TRUE(MapLoad(u"(null)"));
        AvStartup();
        AgSetMapBounds(MapGetRect());
        m_server.Enter(InstanceKind::TOWN);
        Join(PlayerId{1}, AGENT, u"Ana");
        EXPECT_TRUE(AvAgentIsValid(AGENT));
        GmViewSetFrame(m_window);
    }
    ~AtTagPlaceTest() override
    {
        FrDestroyChildren(FR_ROOT);
        AvShutdown();
        MapUnload();
    }

    static constexpr AgentId AGENT{7};
};

// Also when its text comes only after a while.
TEST_F(AtTagPlaceTest, FirstAppearsWhereItStays)
{
    const Vec3 place = AvAgentGetPosition(AGENT);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, place + Vec3{0, -500, 0}, place, {0, 0, -1});
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransFrustum(GR_TRANS_PROJECTION, {-1000, -1000, 1000, 1000}, 1000);

    const std::u16string words{CodedText(TEXT_CANCEL)};
    const auto stays = [&](const FrClass& proc, const auto& parameter)
    {
        const FrameId tag = FrCreate(m_window, {.proc = &proc, .parameter = parameter});
        std::vector<float> middles;     // in each picture that shows it
        for (int turn = 0; turn < 300 && middles.size() < 3; ++turn)
        {
            AtUpdate(0.01f);
            FrLayoutPending();
            if (FrIsVisible(tag))
                middles.push_back(FrGetMetrics(tag).position.x + FrGetSize(tag).width / 2);
            else
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            TextUpdate(100);
        }
        ASSERT_EQ(middles.size(), 3u);
        EXPECT_NEAR(middles[0], middles[2], 1);
        FrDestroy(tag);
    };
    stays(AtNameProc, TagNews{.agent = AGENT, .hasBack = true, .name = words.c_str()});
    stays(AtMonologProc, Bubble{AGENT, words.c_str(), 3000, false});
    stays(AtPartyProc, AtPartyParam{AGENT, PlayerId{1}, 1});
    stays(AtPartyProc, AtPartyParam{AGENT, PlayerId{1}, 2});
}

// Digits and the gaps between them.
TEST_F(AtTagTest, NumbersAreAsLargeAsThePlayerWants)
{
    struct Edges
    {
        float left, right;
    };
    const auto edgesOf = [](HGrModel model) -> Edges
    {
        const auto& quad = static_cast<CIGrGeoset&>(*GrModelGetPartGeoset(*GrIdFromHandle(GR_ID_MODEL, model), 0));
        Edges edges = {1e6f, -1e6f};
        for (uint32_t i = 0; i < quad.vertices.count; ++i)
        {
            float x;
            std::memcpy(&x, quad.vertices.bytes.Data() + size_t{i} * quad.vertices.stride, sizeof x);
            edges = {std::min(edges.left, x), std::max(edges.right, x)};
        }
        return edges;
    };
    constexpr uint32_t LAYER = 5;
    constexpr float PIXEL = 1;
    const struct
    {
        uint32_t chosen;
        float digit;
    } cases[] = {{0, 22.4f}, {50, 35.2f}, {100, 48}};
    for (const auto& [chosen, digit] : cases)
    {
        PrSetNumber(PR_NUMBER_FLOATER_SCALE, chosen);
        const FrameId tag = FrCreate(m_window, {.proc = &AtModelNumberProc, .parameter = FloatNumber{.amount = -125}});
        AtUpdate(0.1f);     // before that they are invisible
        FrShow(tag, true);
        Settle();
        const Array<Owned<HGrModel>>& models = FrFind(tag)->layers[LAYER];
        ASSERT_EQ(models.Count(), 4u);
        const Edges first = edgesOf(models[0].get()), last = edgesOf(models[3].get());
        EXPECT_NEAR(first.right - first.left, digit, PIXEL) << chosen;
        EXPECT_NEAR(last.left - first.left, 3 * digit / 2, PIXEL) << chosen;
        FrDestroy(tag);
    }
}

#ifdef __SANITIZE_ADDRESS__
// Else the sheets of icons would grow all through a fight.
TEST_F(AtTagTest, NumbersGiveTheirIconsBack)
{
    const auto strike = [&]
    {
        return FrCreate(m_window, {.proc = &AtModelNumberProc,
                                   .parameter = FloatNumber{.skill = SkillId{5}, .labelMode = 1, .amount = -5}});
    };
    strike();     // there is always one that stays
    const auto fight = [&](int blows)
    {
        for (int i = 0; i < blows; ++i)
            FrDestroy(strike());
        Settle();
        return AllocatedBytes();
    };
    constexpr size_t MOST = 256 << 10;
    const size_t before = fight(20);
    EXPECT_LT(fight(300), before + MOST);
}
#endif
