// What windows cost while one plays: still bags, items on the move, effects that run out, and a fight with many skills.

#include "../../tools/Support/Pockets.h"
#include "Events/AgentEvents.h"
#include "Events/CharEvents.h"
#include "Play.h"
#include "Support/Allocations.h"
#include "Ui/Game/Item/InvPane.h"
#include "Ui/Game/Shared/Effect/GmEffect.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmCtlSkList.h"
#include "Ui/Game/Target/GmSkMonitor.h"

namespace
{
// --- Bags ---

constexpr uint32_t STORED_SLOTS = 25, COLUMNS = 5;
constexpr float SLOT_WIDTH = 40, SLOT_HEIGHT = 48;

class Bags : public Play
{
public:
    Bags() : Play(InstanceKind::TOWN)
    {
        for (uint32_t i = 0; i < INV_STORED_BAGS; ++i)
            pockets.AddContainer(Stored(i), ItCliContainerKind::STORAGE, INV_BAG_FIRST_STORED + i, STORED_SLOTS);
    }
    static ContainerId Stored(uint32_t index) { return ContainerId{20 + index}; }

    // Beside each other, at the size that they need.
    static void Show(uint32_t child, uint32_t bag)
    {
        constexpr float WIDTH = COLUMNS * SLOT_WIDTH + 10, HEIGHT = 350;
        const FrameId pane = FrCreate(FR_ROOT, {.id = child, .proc = &InvBagProc, .parameter = bag});
        const float x = static_cast<float>(child % 7) * WIDTH, y = static_cast<float>(child / 7) * HEIGHT;
        FrSetPlacement(pane, {x, y, x + WIDTH, y + HEIGHT});
    }

    Pockets pockets{server};
};

void DrawRival(uint32_t slots)
{
    Rival::Draw(
        [=]
        {
            for (uint32_t i = 0; i < slots; ++i)
            {
                constexpr uint32_t IN_ROW = 40;
                ImGui::SetCursorPos(
                    {static_cast<float>(i % IN_ROW) * SLOT_WIDTH, static_cast<float>(i / IN_ROW) * SLOT_HEIGHT});
                ImGui::PushID(static_cast<int>(i));
                ImGui::Button("", {SLOT_WIDTH, SLOT_HEIGHT});
                ImGui::PopID();
                if (i % 2)
                    continue;
                const ImVec2 corner = ImGui::GetItemRectMin(),
                             end = ImGui::GetItemRectMax();     // an item, and how many
                ImGui::GetWindowDrawList()->AddRectFilled(corner, end, 0xFF808080);
                ImGui::GetWindowDrawList()->AddText(corner, 0xFFFFFFFF, "5");
            }
        });
}
}

BENCH(StillBags)
{
    constexpr uint32_t OTHERS[] = {0, 1, INV_BAG_MATERIALS};
    Bags bags;
    bags.pockets.AddStorage();
    uint32_t child = 0;
    for (const uint32_t bag : OTHERS)
        Bags::Show(child++, bag);
    for (uint32_t i = 0; i < INV_STORED_BAGS; ++i)
    {
        Bags::Show(child++, INV_BAG_FIRST_STORED + i);
        for (uint32_t slot = 0; slot < STORED_SLOTS; slot += 2)
            bags.pockets.Put(bags.pockets.Make({.quantity = 5}), Bags::Stored(i), slot);
    }
    constexpr uint32_t SLOTS =
        INV_STORED_BAGS * STORED_SLOTS + Pockets::BACKPACK_SLOTS + Pockets::POUCH_SLOTS + ITEM_KINDS;
    for (int i = 0; i < 10; ++i)
        ShowFrame();

    const Rival rival;
    CompareSpeed<ProcessorClock>("a still frame with all bags open, against Dear ImGui", 0.5, ShowFrame,
                                 [] { DrawRival(SLOTS); });
    PrintNone("a still frame with all bags open, allocations", CountAllocations(ShowFrame, 100), 0, "blocks");
}

// A hundred items go to other bags and back in one frame.
BENCH(MovingItems)
{
    constexpr uint32_t PANES = 8;
    Bags bags;
    const auto open = []
    {
        for (uint32_t i = 0; i < PANES; ++i)
            Bags::Show(i, INV_BAG_FIRST_STORED + i);
    };
    std::vector<ItemId> items;
    for (uint32_t i = 0; i < PANES / 2 * STORED_SLOTS; ++i)
    {
        items.push_back(bags.pockets.Make({.quantity = 5}));
        bags.pockets.Put(items.back(), Bags::Stored(i / STORED_SLOTS), i % STORED_SLOTS);
    }
    open();
    ShowFrame();
    const auto move = [&]
    {
        for (const uint32_t first : {PANES / 2, 0u})
            for (uint32_t i = 0; i < items.size(); ++i)
                bags.pockets.Put(items[i], Bags::Stored(first + i / STORED_SLOTS), i % STORED_SLOTS);
        ShowFrame();
    };
    const auto build = [&]
    {
        FrDestroyChildren(FR_ROOT);
        open();
        ShowFrame();
    };
    CompareSpeed<ProcessorClock>("200 moves of items in a frame, against building their 200 slots", 0.67, move, build);
}

// --- Skills ---

BENCH(RunningEffects)
{
    constexpr uint32_t EFFECTS = 200;
    constexpr float LONG = 1000;
    Play play(InstanceKind::FIELD);
    const FrameId effects = FrCreate(FR_ROOT, {.proc = &GmEffectProc});
    FrSetPlacement(effects, {0, 0, 1000, 600});
    for (uint32_t i = 1; i <= EFFECTS; ++i)
        play.server.Say(
            In::BuffTargetAddTimed{.target = OWN, .skill = SkillId{i}, .level = 5, .buff = BuffId{i}, .seconds = LONG});
    FrSendMessage(effects, GmAgentMsg{OWN});
    constexpr double HISTORY = 1.5;     // seconds of figures that the core keeps
    SecondsPerCall(ShowFrame, HISTORY);
    Require(!FrGetChildren(effects).IsEmpty(), "there are effects");
    PrintNone("200 running effects, allocations in a frame", CountAllocations(ShowFrame, 100), 0, "blocks");
}

// Only what the target does is seen.
BENCH(SkillsInAFight)
{
    constexpr uint32_t AGENTS = 60, FIRST = 100;
    Play play(InstanceKind::FIELD);
    const FrameId monitor = FrCreate(FR_ROOT, {.proc = &GmSkMonitorProc});
    FrSetPlacement(monitor, {0, 0, 400, 32});
    GamePost(TargetChanged{.target = AgentId{FIRST}, .targetChanged = true});
    const auto fight = [](uint32_t agents)
    {
        for (uint32_t i = 0; i < AGENTS; ++i)     // a second
        {
            if (i < agents)
            {
                GamePost(SkillStarted{AgentId{FIRST + i}, SkillId{150 + i}, 0.5f, 0});
                GamePost(SkillUsed{AgentId{FIRST + i}, SkillId{150 + i}});
            }
            ShowFrame();
        }
    };
    fight(AGENTS);
    CompareSpeed<ProcessorClock>(
        "a second in which 60 agents use skills, against only the target's", 0.67, [&] { fight(AGENTS); },
        [&] { fight(1); });
}

BENCH(SkillList)
{
    constexpr uint32_t SKILLS = 1000;
    Play play(InstanceKind::TOWN);
    const auto list = []
    {
        FrDestroyChildren(FR_ROOT);
        const FrameId frame = FrCreate(FR_ROOT, {.proc = &GmCtlSkListProc});
        FrSetPlacement(frame, {0, 0, 600, 1000});
        for (uint32_t i = 1; i <= SKILLS; ++i)
            FrSendMessage(frame, GmSkListAddMsg{{SkillId{i}}});
        ShowFrame();
    };
    const auto bare = []
    {
        FrDestroyChildren(FR_ROOT);
        for (uint32_t i = 1; i <= SKILLS; ++i)
        {
            constexpr float SIDE = 32;
            const FrameId image = FrCreate(FR_ROOT, {.id = i, .proc = &GmCtlSkImageProc});
            const float x = static_cast<float>(i % 50) * SIDE, y = static_cast<float>(i / 50) * SIDE;
            FrSetPlacement(image, {x, y, x + SIDE, y + SIDE});
            FrSendMessage(image, GmSkImageSkillMsg{SkillId{i}});
        }
        ShowFrame();
    };
    CompareSpeed<ProcessorClock>("a list of 1,000 skills opened, against as many bare skill images", 0.5, list, bare,
                                 3);
}
