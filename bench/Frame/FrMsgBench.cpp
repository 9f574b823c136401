// Messages of frames beside plain procedure objects.

#include "Support/Allocations.h"
#include "Ui/Frame/FrInt.h"

#include <functional>
#include <numeric>
#include <random>
#include <unordered_map>

namespace
{
constexpr uint32_t HEARERS = 1000;

GAME_EVENT(0, BenchEvent, uint32_t value;);

uint32_t s_sum;

class Hearer : public CtlInstance
{
public:
    void Hear(const BenchEvent& in) { s_sum += m_factor * in.value; }

private:
    uint32_t m_factor = 3;
};
constexpr FrRow<Hearer> ROWS[] = {FrHear<BenchEvent, &Hearer::Hear>};
constinit const FrClass HEARER = {.rows = ROWS};

// What the same hearers would be without frames: objects with a number and a procedure.
struct RivalHearer
{
    virtual ~RivalHearer() = default;
    uint32_t factor = 3;
};
}

BENCH(Broadcast)
{
    FrCreateRoot();
    for (uint32_t i = 0; i < HEARERS; ++i)
        FrCreate(FR_ROOT, {.id = i, .proc = &HEARER});

    std::vector<std::unique_ptr<RivalHearer>> objects;
    std::unordered_map<uint32_t, std::function<void(const BenchEvent&)>> procedures;
    std::vector<uint32_t> numbers(HEARERS);
    std::iota(numbers.begin(), numbers.end(), 1);
    for (const uint32_t number : numbers)
    {
        RivalHearer& hearer = *objects.emplace_back(std::make_unique<RivalHearer>());
        procedures[number] = [&hearer](const BenchEvent& event) { s_sum += hearer.factor * event.value; };
    }

    const auto ours = [] { GamePost(BenchEvent{1}); };
    const auto rival = [&]
    {
        for (const uint32_t number : numbers)
            procedures.find(number)->second(BenchEvent{1});
    };
    s_sum = 0;
    ours();
    Require(s_sum == 3 * HEARERS, "every frame hears once");
    CompareSpeed("a broadcast to 1,000 frames", 0.5, ours, rival);
    PrintNone("a broadcast, allocations", CountAllocations(ours, 100), CountAllocations(rival, 100), "blocks");
    FrDestroyRoot();
}
