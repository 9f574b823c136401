#include "Agent/AgentRun.h"
#include "AgentView/AvCharQueue.h"

namespace
{
constexpr float FRAME = 0.125f;
constexpr float BEFORE_HIT = 2 * FRAME, HIT = 3 * FRAME;

std::string s_seen;

// Notes what it is told to do and to show.
class Fighter final : public CharQueue
{
public:
    explicit Fighter(AgentId agent) : CharQueue(agent) { flags |= AV_DRAWN; }
    ~Fighter() override = default;

    void Frame()
    {
        ProcessUnboundEvents();
        ProcessActions();
    }

private:
    void CollectModels(bool, float, std::vector<HGrModel>&) override {}
    void Run(const CharAction& action) override
    {
        s_seen += std::holds_alternative<ActMelee>(action) ? "S" : "e";
        if (!std::holds_alternative<ActMelee>(action))
            return;
        ScheduleTrigger(BEFORE_HIT, AtBeforeHit{});
        ScheduleTrigger(HIT, AtHit{});
        ScheduleTrigger(100, AtStep{});     // when all is done at once it isn't
    }
    void Land(const CharAction&) override {}
    void Show(const CharEvent& event, const QueuedAction*) override
    {
        const auto* health = std::get_if<EvHealth>(&event);
        s_seen += health                                    ? health->flags & HIT_WAS_SHOWN ? "w" : "W"
                  : std::holds_alternative<EvState>(event)  ? "D"
                  : std::holds_alternative<EvMarker>(event) ? std::to_string(std::get<EvMarker>(event).value)
                                                            : "l";
    }
    void React(AgentId target, uint32_t reactionFlags) override
    {
        s_seen += IdNumber(target) != 9 ? "?" : reactionFlags & HIT_NO_FLINCH ? "r" : "R";
    }
    void EnterCombatStance() override {}
    void OnTrigger(AvTrigger& trigger) override
    {
        if (std::holds_alternative<AtStep>(trigger.moment))
            s_seen += "f";
        CharQueue::OnTrigger(trigger);
    }
};

class QueueTest : public AgentRun
{
protected:
    QueueTest()
    {
        AvTriggerStart();
        AvCharQueueStart();
        s_seen.clear();
        attacker.emplace(AGENT);
        victim.emplace(OTHER);
    }
    ~QueueTest() override
    {
        attacker.reset();
        victim.reset();
        AvCharQueueShutdown();
        AvTriggerShutdown();
    }

    void Do(char step)
    {
        switch (step)
        {
        case '.':
            s_seen += ".";
            AvTriggerUpdate(FRAME);
            for (std::optional<Fighter>* each : {&attacker, &victim})
                if (*each)
                    (*each)->Frame();
            AvCharQueueUpdate();
            break;
        case '7':     // seconds without a frame
            AvTriggerUpdate(7);
            break;
        case 'm':
            attacker->QueueAction(ActMelee{});
            break;
        case 's':
            attacker->QueueAction(ActSync0{});
            break;
        case 'e':
            attacker->QueueAction(ActEquip{});
            break;
        case 'x':     // it waits for what never comes
            attacker->isWaiting = true;
            break;
        case 'w':
            victim->QueueEvent(EvHealth{.source = AGENT, .change = -0.1f});
            break;
        case 'd':
            victim->QueueEvent(EvState{.flags = CHAR_DEAD});
            break;
        case 'l':
            victim->QueueEvent(EvLevel{});
            break;
        case '3':
        case '0':
            victim->QueueEvent(EvMarker{static_cast<uint32_t>(step - '0')});
            break;
        case 'p':
            AvCharRunWhenIdle([] { s_seen += "P"; });
            break;
        case 'q':
            AvCharRunWhenIdle([] { s_seen += "Q"; });
            break;
        case '!':
            attacker->Reset();
            break;
        case '-':
            victim.reset();
            break;
        case '/':
            attacker.reset();
            break;
        }
    }

    std::optional<Fighter> attacker, victim;
};
}

TEST_F(QueueTest, WoundsShowWhenTheBladeArrives)
{
    // A blow is struck at S, whoever is hit reacts at R, or r when it falls, and the wound shows at w; f is a step.
    const struct
    {
        const char* what;
        const char* told;
        const char* seen;
    } fights[] = {
        {"told in time", "m.sw....", ".S..R.w."},
        {"told when it had been", "m.....sw...", ".S......Rw."},
        {"that nobody struck", "m.w..", ".S.W."},
        {"that kills", "m.swd...", ".S..r.wD"},
        {"the next blow waits, and so does what isn't of the first", "m.swml...", ".S..R.wlS"},
        {"only actions of blows join them", "m.swe...", ".S..R.we"},
        {"a mark shows last, its end at once", "m.sw330..", ".S0..R"},
        {"all at once", "m.sw!.", ".SRw."},
        {"the view goes before", "m.sw-...", ".S..."},
        {"and that of whoever struck", "m.sw/..", ".S.W."},
        {"procedures wait for all", "m.swpq....", ".S..R.wPQ."},
        {"and for nobody otherwise", "pq", "PQ"},
        {"late ones are hurried", "m.swm7..", ".S.fRS.w"},
        {"what never comes isn't waited for", "xe.7.", "..e"},
    };
    for (const auto& fight : fights)
    {
        SCOPED_TRACE(fight.what);
        attacker.emplace(AGENT);
        victim.emplace(OTHER);
        s_seen.clear();
        for (const char* step = fight.told; *step; ++step)
            Do(*step);
        EXPECT_EQ(s_seen, fight.seen);
        attacker.reset();
        victim.reset();
        AvCharQueueUpdate();
    }
}

TEST_F(QueueTest, ServersLetNobodyDoThingsWithoutEnd)
{
    constexpr int MANY = 5000;
    for (int i = 0; i < MANY; ++i)
        Do('e');
    Do('.');
    EXPECT_LT(s_seen.size(), size_t{MANY} / 2);
    s_seen.clear();
    for (int i = 0; i < 300; ++i)
        Do('m'), Do('s');
    Do('!');
    s_seen.clear();
    Do('e');
    Do('.');
    EXPECT_EQ(s_seen, ".e");

    // Nor does more and more wait for one blow.
    Do('m'), Do('.'), Do('s');
    s_seen.clear();
    for (int i = 0; i < MANY; ++i)
        Do('l');
    EXPECT_GT(s_seen.size(), size_t{MANY} / 2);
}

TEST_F(QueueTest, ProceduresRunOnceAtTheEnd)
{
    for (const char step : {'m', 'p', 'q'})
        Do(step);
    attacker.reset();
    AvCharQueueShutdown();
    EXPECT_EQ(s_seen, "PQ");
    AvCharQueueStart();
}

namespace
{
struct Waiter final : AvTriggered
{
    void OnTrigger(AvTrigger& trigger) override
    {
        if (const auto* step = std::get_if<AtStep>(&trigger.moment))
            s_seen += std::to_string(step->foot);
        else
            delete this;
    }
};
}

// Else each one would be looked for among all others, whatever a server names.
TEST_F(QueueTest, WhatDoesNotFlyArrivesTogether)
{
    for (uint32_t projectile = 1; projectile <= 3; ++projectile)
    {
        attacker->QueueAction(ActAwait{{}, projectile, 0});
        victim->QueueEvent(EvLevel{});
    }
    attacker->Frame();
    for (uint32_t projectile = 1; projectile <= 3; ++projectile)
        EXPECT_EQ(attacker->FindArrival(projectile), nullptr);
    AvTriggerUpdate(FRAME);
    EXPECT_EQ(s_seen, "lll");
}

TEST_F(QueueTest, TriggersFireInTheirOrder)
{
    auto* waiter = new Waiter;
    for (const auto& [seconds, foot] :
         std::initializer_list<std::pair<float, uint32_t>>{{2, 5}, {1, 3}, {1, 4}, {NAN, 1}, {-3, 2}, {INFINITY, 9}})
        waiter->ScheduleTrigger(seconds, AtStep{{}, foot});
    AvTriggerUpdate(0);
    EXPECT_EQ(s_seen, "12");
    // Whoever waits may end with one of them.
    waiter->ScheduleTrigger(1.5f, AtHit{});
    AvTriggerUpdate(5);
    EXPECT_EQ(s_seen, "1234");
}
