#include "AgentView/Square.h"
#include "Support/Allocations.h"

BENCH(CharacterFrame)
{
    constexpr uint32_t PEOPLE = 200;
    Square square(PEOPLE);
    for (int i = 0; i < 100; ++i)
        square.Play();
    Require(square.Seen() >= PEOPLE, "everybody is seen");
    CompareSpeed(
        "200 characters updated and collected, against animating their models alone", 1 / 1.25, [&] { square.Play(); },
        [&] { square.OnlyAnimate(); });
    PrintNone("allocations in a steady frame of 200 characters", CountAllocations([&] { square.Play(); }, 100), 0,
              "allocations");
}

// Whom the mouse points at, beside a loop over all cylinders that does nothing else. No question leaves anything behind for
// the next one.
BENCH(Picking)
{
    constexpr uint32_t PEOPLE = 500;
    constexpr Vec3 EYE = {0, -500, -300}, TARGET = {0, 100, -130};
    Square square(PEOPLE);
    const Vec3 ahead = Vec3NormalizeTo(TARGET - EYE);
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransPerspective(GR_TRANS_PROJECTION, 0.8f, 8000);
    GrTransLookAt(GR_TRANS_VIEW, EYE, TARGET, {0, 0, -1});
    for (int i = 0; i < 10; ++i)
        square.Play();
    const auto loop = [&]
    {
        AgentId best{};
        float nearest = 5000;
        for (uint32_t i = 1; i <= PEOPLE; ++i)
            if (AvManagerFindView(AgentId{i})->HitTest(EYE, ahead, nearest))
                best = AgentId{i};
        return best;
    };
    Require(loop() != AgentId{} && AvPickAgent(FILTER_CHARACTERS, {0, 0}) == loop(), "the same one");
    CompareSpeed(
        "picking among 500 views, against a plain loop over all cylinders", 1,
        [&] {
            Keep(AvPickAgent(FILTER_CHARACTERS, {0, 0}));
        },
        [&] { Keep(loop()); });
}
