#include "AgentView/AvRun.h"
#include "Graphics/Core/GrTrans.h"

namespace
{
int s_ended;

// A white prism that stands where its agent is.
class TestView : public IAgentView
{
public:
    explicit TestView(AgentId agent, AvKind kind = AV_KIND_GADGET) : IAgentView(agent, kind)
    {
        const Owned<HModel> prism(ModelCreate(FileId{1}, position, MODEL_READY_AT_ONCE));
        SetModel(prism.get());
    }
    ~TestView() override { ++s_ended; }

    void CollectModels(bool isCulled, float seconds, std::vector<HGrModel>& models) override
    {
        Fade();
        ModelAnimate(model.get(), isCulled ? nullptr : &models, seconds);
        flags |= AV_DRAWN;
    }
    AvTag GetTagInfo(AvTagDetail*) const override { return {.name = CodedText(u"\x108\x107x\x1")}; }
};

class AvTest : public AvRun
{
protected:
    IAgentView& Add(AgentId agent, const PathPos& place, AvKind kind = AV_KIND_GADGET)
    {
        Receive(Standing(agent, place));
        return AvManagerAddView(std::make_unique<TestView>(agent, kind));
    }
};
}

TEST_F(AvTest, FollowsItsAgent)
{
    const IAgentView& view = Add(AGENT, {1000, 1000});
    Receive(In::AgentMove{.agent = AGENT, .goal = PathPos{1000, 1500}});
    // Nothing of the time is lost, however short the frames are.
    const TimeMs before = AgGetContext()->shown.timers.Now();
    for (int i = 0; i < 300; ++i)
        AvUpdate(1.0f / 300);
    EXPECT_NEAR(AgGetContext()->shown.timers.Now() - before, 1000, 1);
    EXPECT_NEAR(view.position.y, 1100, 1);
    EXPECT_NEAR(view.facing.y, 1, 1e-5);
    EXPECT_NEAR(AvAgentGetVelocity(AGENT).y, 100, 1);
    EXPECT_GT(AvAgentGetHeight(AGENT), 0);
    AvUpdate(0);
}

TEST_F(AvTest, TagsFollowTheFilters)
{
    IAgentView& view = Add(AGENT, {1000, 1000});
    AvManagerSetTagFilter(AV_KIND_GADGET);
    EXPECT_EQ(Posted(), "TagShown ");
    view.SetHighlight(true);
    EXPECT_EQ(Posted(), "TagChanged ");
    AvAgentsHidePush();
    AvAgentsHidePush();
    AvAgentsHidePop();
    EXPECT_EQ(Posted(), "TagHidden ");
    AvAgentsHidePop();
    EXPECT_EQ(Posted(), "TagShown ");

    // Near ones only, as long as they are near.
    view.SetHighlight(false);
    AvManagerSetTagFilter(AV_KIND_ITEM);
    AvManagerSetNearTagFilter(AV_KIND_GADGET);
    Posted();
    AvManagerSetViewPoint({1000, 1000, 0});
    AvUpdate(0.01f);
    EXPECT_EQ(Posted(), "TagShown ");
    AvManagerSetViewPoint({9000, 1000, 0});
    AvUpdate(0.01f);
    EXPECT_EQ(Posted(), "TagHidden ");

    // The server uses the id again before the view has gone.
    const int before = s_ended;
    Add(AGENT, {1200, 1000});
    EXPECT_EQ(s_ended, before + 1);
    EXPECT_EQ(AvAgentGetPosition(AGENT).x, 1200);
}

TEST_F(AvTest, PicksWhatIsUnderTheMouse)
{
    const Rect map = MapGetRect();
    const Vec2 middle = {(map.x0 + map.x1) / 2, (map.y0 + map.y1) / 2};
    AgSetMapBounds(map);
    Add(AGENT, {middle.x, middle.y + 1000});
    Add(OTHER, {middle.x, middle.y + 2000}, AV_KIND_ITEM);
    const Vec3 eye = {middle.x, middle.y, AvAgentGetPosition(AGENT).z - 30};
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransPerspective(GR_TRANS_PROJECTION, 0.8f, 8000);
    GrTransLookAt(GR_TRANS_VIEW, eye, eye + Vec3{0, 100, 0}, {0, 0, -1});
    AvSetCamera(eye, eye + Vec3{0, 100, 0});
    std::vector<HGrModel> models;
    const AvCollected collected = AvCollectModels(models, 0.01f);
    EXPECT_EQ(collected.count, 2u);

    constexpr uint32_t ANY = AV_KIND_GADGET | AV_KIND_ITEM;
    EXPECT_EQ(AvPickAgent(ANY, {0, 0}), AGENT);
    EXPECT_EQ(AvPickAgent(AV_KIND_ITEM, {0, 0}), OTHER);
    EXPECT_EQ(AvPickAgent(AV_KIND_CHARACTER, {0, 0}), AgentId{});
    EXPECT_EQ(AvPickAgent(ANY, {0.9f, 0.9f}), AgentId{});
    EXPECT_EQ(AvQueryRect(map, ANY).size(), 2u);
    EXPECT_EQ(AvEnumAgents(AV_KIND_ITEM), std::vector{OTHER});

    // Of two at one place it is the later one.
    constexpr AgentId LATER{40};
    Add(LATER, {middle.x, middle.y + 1000});
    AvCollectModels(models, 0.01f);
    EXPECT_EQ(AvPickAgent(ANY, {0, 0}), LATER);
}

TEST_F(AvTest, StraightDownNothingIsNearTheRay)
{
    const IAgentView& view = Add(AGENT, {1000, 1000});
    const Vec3 above = view.position - Vec3{0, 0, 500};
    EXPECT_FALSE(view.IsNearRay(above, {0, 0, 1}, 1000, 0.1f));
    float distance = 1000;
    EXPECT_TRUE(view.HitTest(above, {0, 0, 1}, distance));
    EXPECT_NEAR(distance, 500 - view.Height(), 0.01);
}

TEST_F(AvTest, KnowsCharactersThatNobodySees)
{
    EXPECT_FALSE(AvCharIsKnown(AGENT));
    EXPECT_EQ(AvCharGetLevel(AGENT), LEVEL_UNKNOWN);
    EXPECT_EQ(AvCharGetHealth(AGENT).fraction, 1);
    EXPECT_EQ(AvCharGetAllegiance(AGENT), Allegiance::NONE);
    EXPECT_EQ(AvAgentGetKind(AgentId{70000}), AV_KIND_NONE);

    AvCharSetLevelNow(AGENT, 12);
    AvCharSetMeterMax(AGENT, METER_HEALTH, 100);
    AvCharSetMeter(AGENT, METER_HEALTH, 0.9f, 0);
    EXPECT_TRUE(AvCharIsKnown(AGENT));
    EXPECT_EQ(AvCharGetLevel(AGENT), 12u);
    EXPECT_FLOAT_EQ(AvCharGetHealth(AGENT).fraction, 0.9f);
    AvCharHealthChange(AGENT, OTHER, -0.4f, 0, 0);
    EXPECT_FLOAT_EQ(AvCharGetHealth(AGENT).fraction, 0.6f);
    AvCharHealthChange(AGENT, OTHER, -0.4f, 0, 2);
    EXPECT_FLOAT_EQ(AvCharGetHealth(AGENT).fraction, 0.6f);
    AvCharSetStateFlags(AGENT, CHAR_DEAD);
    const CharMeterDisplay dead = AvCharGetHealth(AGENT);
    EXPECT_EQ(dead.fraction, 0);
    EXPECT_EQ(dead.value, 1);
    EXPECT_EQ(dead.maximum, 100u);
}

TEST(CharMeter, KeepsWhatWasGained)
{
    const struct
    {
        uint32_t former, maximum;
        float fraction, expected;
    } cases[] = {{100, 200, 0.5f, 0.75f}, {200, 100, 0.75f, 0.5f}, {0, 100, 0.5f, 0.5f}, {100, 50, 0.25f, -0.5f}};
    for (const auto& c : cases)
    {
        CharMeter meter{.value = c.fraction, .maximum = c.former};
        meter.SetMaximum(c.maximum);
        EXPECT_FLOAT_EQ(meter.value, c.expected) << c.former << " to " << c.maximum;
    }
    CharMeter meter{.adjusted = 0.2f};
    EXPECT_FLOAT_EQ(meter.Adjust(-1), -0.2f);
    EXPECT_FLOAT_EQ(meter.Adjust(2), 1);
}
