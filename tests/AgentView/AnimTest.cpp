#include "AgentView/AvAnim.h"
#include "Model/SavedModels.h"
#include "Support/Allocations.h"

#include <cmath>

namespace
{
constexpr uint32_t IDLE = 0x33E46F23, READY = 0x3712868A, ATTACK = 0x337C96C1, ATTACK_AGAIN = 0x34D2901F;

class AnimTest : public SavedModels
{
protected:
    ~AnimTest() override { AvCharAnimShutdown(); }

    struct Sequence
    {
        uint32_t base, stance;
    };
    Owned<HModel> Make(const std::string& name, std::vector<Sequence> sequences)
    {
        const auto idOf = [](const Sequence& sequence) { return AvSeqGetId(sequence.base, sequence.stance); };
        std::ranges::sort(sequences, {}, idOf);
        SkeletonFile file;
        for (const Sequence& sequence : sequences)
            file.Add(MDL_SECTION_SEQUENCES, BytesOf(MdlFileSequence{0, idOf(sequence), 0, MDL_SECOND, 0, 0, 0, 0}));
        return Create(Save(name, file));
    }
};
}

TEST(AvSeq, StandsForOthers)
{
    EXPECT_EQ(AvSeqGetId(IDLE, STANCE_NONE), 0x8985FC38);     // as portraits ask for it
    EXPECT_EQ(AvSeqGetVariant(0x33E46E31, 0), 0x33E46E31u);
    EXPECT_EQ(AvSeqGetVariant(0x33E46E31, 1), IDLE);
    EXPECT_EQ(AvSeqGetVariant(0x33E46E31, 2), SEQUENCE_NONE);
    EXPECT_EQ(AvSeqGetVariant(17, 1), SEQUENCE_NONE);
}

TEST_F(AnimTest, FindsWhatTheModelHas)
{
    const struct
    {
        const char* what;
        std::vector<Sequence> has;
        uint32_t stance;
        AnimKind kind;
        Sequence found;
    } cases[] = {
        {"its own", {{IDLE, 1}, {IDLE, 5}, {IDLE, 9}}, 5, ANIM_IDLE, {IDLE, 5}},
        {"the second of its others", {{IDLE, 0}, {IDLE, 9}}, 1, ANIM_IDLE, {IDLE, 9}},
        {"one that isn't among its others", {{IDLE, 6}}, 2, ANIM_IDLE, {IDLE, 6}},
        {"a variant", {{READY, 4}}, 4, ANIM_ATTACK, {READY, 4}},
        {"a variant before another stance", {{ATTACK_AGAIN, 3}, {ATTACK, 2}}, 2, ANIM_ATTACK_AGAIN, {ATTACK, 2}},
        {"the same for a kind with any stance", {{ATTACK, 3}, {READY, 2}}, 2, ANIM_ATTACK, {ATTACK, 3}},
    };
    for (const auto& c : cases)
    {
        const Owned<HModel> model = Make("found.model", c.has);
        CharAnimTable table(model.get());
        for (int i = 0; i < 2; ++i)     // the second time it is known
        {
            const AnimSequence found = table.Lookup(c.stance, c.kind);
            EXPECT_TRUE(found.isFound) << c.what;
            EXPECT_EQ(found.id, AvSeqGetId(c.found.base, c.found.stance)) << c.what;
            EXPECT_EQ(ModelQuerySequence(model.get(), static_cast<uint32_t>(found.index)).id, ModelSequenceId{found.id})
                << c.what;
        }
        EXPECT_FALSE(table.Lookup(c.stance, ANIM_LIE).isFound) << c.what;
        ModelDataFlush();
    }
}

TEST_F(AnimTest, FindsTheOneBehindMany)
{
    std::vector<Sequence> sequences = {{IDLE, 1}};
    for (uint32_t i = 0; i < 255; ++i)
        sequences.push_back({0x30000000 + i, 0});
    const Owned<HModel> model = Make("many.model", sequences);
    CharAnimTable table(model.get());
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(table.Lookup(1, ANIM_IDLE).id, AvSeqGetId(IDLE, 1));
}

TEST_F(AnimTest, ModelsOfOneFileShareATable)
{
    const Owned<HModel> wolf = Make("wolf.model", {{IDLE, 1}}), other = Make("bear.model", {{IDLE, 1}});
    CharAnimTableRef first = AvCharAnimGetTable(wolf.get());
    const CharAnimTableRef second = AvCharAnimGetTable(wolf.get()), third = AvCharAnimGetTable(other.get());
    EXPECT_EQ(first.get(), second.get());
    EXPECT_NE(first.get(), third.get());
}

#ifdef __SANITIZE_ADDRESS__
TEST_F(AnimTest, TablesOfManyModelsLeaveTheMemoryWithTheirUsers)
{
    constexpr int MANY = 300;
    for (int i = 0; i < MANY; ++i)
    {
        const Owned<HModel> model = Make(std::to_string(i) + ".model", {{IDLE, 1}});
        AvCharAnimGetTable(model.get());
    }
    const Owned<HModel> last = Make("last.model", {{IDLE, 1}});
    AvCharAnimGetTable(last.get());
    EXPECT_GT(CountAllocations([&] { AvCharAnimGetTable(last.get()); }), 0u);
}
#endif
