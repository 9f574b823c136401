#include "Support/BenchDevice.h"
#include "Support/Content.h"

#include "Model/CpsApi.h"
#include "Model/MdlInt.h"
#include "Text/Rules/CharData.h"

#include <malloc.h>

namespace
{
constexpr uint32_t KNIGHT = 1;
constexpr uint32_t CHEST_CLASS = 15;

// With all clothes.
struct Wardrobe : Content
{
    Wardrobe()
    {
        ModelSetCacheHold(true);
        CompositeInitialize(FileId{13290});
    }
    ~Wardrobe()
    {
        CompositeShutdown();
        ModelSetCacheHold(false);
        ModelCacheRelease();
    }
};

// The first and the last piece that there is for each part of a knight's body.
std::array<std::vector<uint32_t>, 2> FindClothes()
{
    constexpr uint32_t MOST_IDS = 0x10000;
    std::array<std::vector<uint32_t>, 2> clothes;
    for (const uint32_t kind : {CHEST_CLASS - 1, CHEST_CLASS, CHEST_CLASS + 1, CHEST_CLASS + 3})
    {
        std::vector<uint32_t> ids;
        for (uint32_t id = 1; id < MOST_IDS; ++id)
            if (CompositeMatches(id, ProfessionId{KNIGHT}, kind) && CompositeGetItemGeometry(id) != FILE_ID_NONE)
                ids.push_back(id);
        Require(ids.size() > 1, "two pieces to choose from");
        clothes[0].push_back(ids.front());
        clothes[1].push_back(ids.back());
    }
    return clothes;
}

void Wear(HCompositePlayer person, const std::vector<uint32_t>& clothes, uint32_t dye)
{
    for (const uint32_t id : clothes)
        CompositePlayerSetItem(person, id, dye, 1);
    CompositeProcessPending();
}

CompositeMade<HCompositePlayer> MakeKnight()
{
    return CompositePlayerCreate(COMPOSITE_FULL_DETAIL, CompositeResolution::FULL,
                                 CharDataMakeField(APPEARANCE_PROFESSION, KNIGHT), {});
}
}

BENCH(ModelDress)
{
    const BenchDevice device;
    const Wardrobe wardrobe;
    const auto clothes = FindClothes();
    const auto person = MakeKnight();
    uint32_t changes = 0;
    const auto change = [&]
    {
        ++changes;
        Wear(person.composite.get(), clothes[changes % 2], 2 + changes % 8);
    };
    for (int i = 0; i < 16; ++i)
        change();     // everything is loaded
    const auto countVertices = [&]
    {
        size_t count = 0;
        for (const MdlGeoset& geoset : MdlGetInstance(person.model.get())->geometry->content->geosets)
            count += geoset.vertexCount;
        return count;
    };
    const size_t verticesBefore = countVertices();
    change();
    Require(countVertices() != verticesBefore, "other clothes");
    std::vector<double> times;
    for (int i = 0; i < 101; ++i)
        times.push_back(SecondsOf(change));
    constexpr double FRAME = 1.0 / 60;
    PrintFigure("a change of all clothes, against a frame of 60 Hz", Median(times) * 1000, FRAME * 1000, "ms",
                Median(times) / FRAME, 0.25, Better::LOWER);

    // What nobody uses any more is kept for some seconds, which don't pass here.
    const auto live = [&](uint32_t people)
    {
        constexpr uint32_t AT_ONCE = 100;
        for (uint32_t i = 0; i < people; ++i)
        {
            Wear(MakeKnight().composite.get(), clothes[i % 2], 2 + i % 8);
            if (i % AT_ONCE == AT_ONCE - 1)
                ModelDataFlush();
        }
    };
    // The heap also counts some blocks that it has at hand, now more and now fewer: so the median of several rounds.
    constexpr uint32_t ROUNDS = 10, PEOPLE = 10000 / ROUNDS;
    live(PEOPLE);
    std::vector<double> growths;
    for (uint32_t round = 0; round < ROUNDS; ++round)
    {
        const size_t before = mallinfo2().uordblks;
        live(PEOPLE);
        growths.push_back((static_cast<double>(mallinfo2().uordblks) - static_cast<double>(before)) / PEOPLE);
    }
    constexpr double LEAST_BLOCK = 24;
    const double left = Median(growths);
    PrintFigure("what each of 10,000 people leaves behind, against the smallest block", left, LEAST_BLOCK, "bytes",
                left / LEAST_BLOCK, 0.5, Better::LOWER);
}
