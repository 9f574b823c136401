// The own character beside a realm: it appears among others, walks, and both agree where it stands.
#include "Client/Character/ChCli.h"
#include "Client/RealmPlayer.h"
#include "Engine/Agent/agint.h"
#include "Events/MissionEvents.h"
#include "Net/Client/GcGameCmd.h"

namespace
{
constexpr float FRAME = 0.05f, WALKS = 1, STANDS = 2;     // seconds; the last two from the start on
float s_seconds = 0;
Vec2 s_start;

void Frame(uintptr_t, float seconds)
{
    const AgentId own = CharCliPlayerGetAgent();
    AgAdvanceTime(static_cast<uint32_t>(seconds * 1000));
    const float former = std::exchange(s_seconds, s_seconds + seconds);
    const auto passes = [&](float time) { return former <= time && s_seconds > time; };
    if (passes(0))
    {
        s_start = AgGetAgentPoint(own);
        CharCliPlayerWalk({0, 1}, 1, 2000, 0, true);
    }
    if (passes(WALKS))
        CharCliPlayerSyncPosition();
    if (!passes(STANDS))
        return EvtTimerAdd(Frame, 0, FRAME);

    const Vec2 shown = AgGetAgentPoint(own), server = AgGetContext()->server.Find(own)->Position().Point();
    const float walked = shown.y - s_start.y, off = std::sqrt(Vec2LengthSquared(shown - server));
    ClientProcess::Note(walked > 200 && walked < 320 ? "walked" : "walked " + std::to_string(walked));
    ClientProcess::Note(off < 1 ? "agreed" : "off by " + std::to_string(off));
    GcGameLeave();
}

void OnPost(const FrType& type, void* event)
{
    if (&type == &FR_TYPE<MapWanted>)
        static_cast<MapWanted*>(event)->isLoaded = true;
    if (&type == &FR_TYPE<ControlGained>)
    {
        const AgentId own = CharCliPlayerGetAgent();
        uint32_t others = 0;
        for (uint32_t id = 1; id < 100; ++id)
            others += AgentId{id} != own && CharCliAgentGetRelation(AgentId{id}) != Allegiance::NONE;
        ClientProcess::Note(others ? "among others" : "alone");
        EvtTimerAdd(Frame, 0, FRAME);
    }
    if (&type == &FR_TYPE<GameConnectionClosed>)
        EvtPostQuit();
}

void Start()
{
    GameSetPostProc(OnPost);
    RealmPlayerEnter([](uint32_t) {});
}
}

TEST(RealmWalk, BothEndsAgreeWhereItStands)
{
    const TestRoot root;
    const Realm realm(root / "", "");
    ASSERT_TRUE(realm.WaitUntilReady()) << realm.Log();
    EXPECT_EQ(ClientProcess::Run(root, realm.AuthAddress(), Start), "among others; walked; agreed; ") << realm.Log();
}
