#include "Download/Client/FcDep.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

namespace
{
using Words = std::vector<uint32_t>;

std::span<const uint8_t> Bytes(const Words& words)
{
    return {reinterpret_cast<const uint8_t*>(words.data()), words.size() * sizeof(uint32_t)};
}

std::vector<uint32_t> BasesOf(std::span<const FcFile> files)
{
    std::vector<uint32_t> bases;
    for (const FcFile& file : files)
        bases.push_back(IdNumber(file.base));
    return bases;
}
}

TEST(FcDep, RefusesWhatIsNoTable)
{
    const struct
    {
        Words words;
        size_t cut;
        FcDepError error;
        size_t files;
    } cases[] = {
        {{0}, 0, FcDepError::NONE, 0},
        {{0, 5000, 4200, 0}, 0, FcDepError::NONE, 1},
        {{0}, 1, FcDepError::TOO_SHORT, 0},
        {{0, 5000}, 0, FcDepError::TOO_SHORT, 0},
        {{0, 5000, 4200, 0, 7}, 2, FcDepError::TOO_SHORT, 0},
        {{1, 5000, 4200, 0}, 0, FcDepError::UNKNOWN_FORM, 0},
        {{0, 0, 4200, 0}, 0, FcDepError::NO_VERSION, 0},
        {{0, 5000, 0, 0}, 0, FcDepError::NO_BASE, 0},
        {{0, 5000, 4200, 4300}, 0, FcDepError::NO_END, 0},
        {{0, 5000, 4200, 0}, 1, FcDepError::NO_END, 0},
    };
    for (const auto& c : cases)
    {
        const std::span<const uint8_t> bytes = Bytes(c.words);
        FcDepError error;
        const auto table = FcDepTable::Load(bytes.first(bytes.size() - c.cut), error);
        EXPECT_EQ(error, c.error) << testing::PrintToString(c.words);
        EXPECT_EQ(table ? table->Files().size() : 0, c.files) << testing::PrintToString(c.words);
    }
}

TEST(FcDep, RefusesMillionsOfFiles)
{
    Words words = {0};
    for (uint32_t file = 5000; file < 1'500'000; ++file)
        words.insert(words.end(), {file, file, 0});
    FcDepError error;
    EXPECT_FALSE(FcDepTable::Load(Bytes(words), error));
    EXPECT_EQ(error, FcDepError::TOO_LONG);
}

TEST(FcDep, LeavesOutWhatCannotBe)
{
    const Words words = {0,          10,   10,   0,                              // a preference of the player
                         9000,       11,   0,                                    // another preference
                         4999,       5000, 0,                                    // never current
                         0x40000001, 5001, 0,                                    // where files are made
                         0x80000000, 5001, 0,                                    // where older copies stand
                         6000,       5002, 5003, 5009, 11, 0, 6001, 5002, 0,     // a second time
                         6000,       5004, 0,                                    // another file's version
                         6001,       5003, 0};
    FcDepError error;
    const auto table = FcDepTable::Load(Bytes(words), error);
    ASSERT_TRUE(table);
    EXPECT_EQ(BasesOf(table->Files()), (Words{5002})) << "6001 has been taken by a record that came before";
    const FileId wanted[] = {FileId{5002}, FileId{5001}};
    EXPECT_EQ(BasesOf(table->Resolve(wanted, FcDepth::WITH_NEEDS)), (Words{5002}));
}

TEST(FcDep, ListsWhatIsNeededFirst)
{
    constexpr uint32_t A = 5001, B = 5002, C = 5003, D = 5004, E = 5005;
    const auto version = [](uint32_t base) { return base + 1000; };
    const Words words = {0, version(A), A,          B, C, 0, version(B), B,          C, 0, version(C),
                         C, 0,          version(D), D, E, C, 0,          version(E), E, D, 0};
    FcDepError error;
    const auto table = FcDepTable::Load(Bytes(words), error);
    ASSERT_TRUE(table);
    const struct
    {
        Words wanted;
        FcDepth depth;
        Words found;
    } cases[] = {
        {{A}, FcDepth::WITH_NEEDS, {C, B, A}},          {{A, B}, FcDepth::WITH_NEEDS, {C, B, A}},
        {{C, 4999, A}, FcDepth::WITH_NEEDS, {C, B, A}}, {{A, C, A, 4999}, FcDepth::ALONE, {A, C}},
        {{D}, FcDepth::WITH_NEEDS, {C, E, D}},     // D and E need each other
        {{E}, FcDepth::WITH_NEEDS, {C, D, E}},
    };
    for (int i = 0; i < 300; ++i)     // the marks of earlier rounds do no harm
    {
        const auto& c = cases[i % std::size(cases)];
        std::vector<FileId> wanted;
        for (const uint32_t base : c.wanted)
            wanted.push_back(FileId{base});
        EXPECT_EQ(BasesOf(table->Resolve(wanted, c.depth)), c.found) << testing::PrintToString(c.wanted);
    }
}

// Against the plainest way there is, on tables where much is shared and much is in a circle.
TEST(FcDep, FindsAllThatIsNeededOnce)
{
    std::mt19937 random(1);
    for (int round = 0; round < 200; ++round)
    {
        const uint32_t count = 1 + random() % 40;
        std::map<uint32_t, Words> needs;
        Words words = {0};
        for (uint32_t base = 5000; base < 5000 + count; ++base)
        {
            words.insert(words.end(), {base + 1000, base});
            for (uint32_t i = random() % 4; i > 0; --i)
                needs[base].push_back(5000 + random() % count);
            words.insert(words.end(), needs[base].begin(), needs[base].end());
            words.push_back(0);
        }
        FcDepError error;
        const auto table = FcDepTable::Load(Bytes(words), error);
        ASSERT_TRUE(table);

        std::vector<FileId> wanted;
        std::set<uint32_t> reached;
        const auto reach = [&](const auto& self, uint32_t base) -> void
        {
            if (reached.insert(base).second)
                for (const uint32_t need : needs[base])
                    self(self, need);
        };
        for (int i = 0; i < 3; ++i)
        {
            wanted.push_back(FileId{5000 + static_cast<uint32_t>(random()) % count});
            reach(reach, IdNumber(wanted.back()));
        }
        const Words found = BasesOf(table->Resolve(wanted, FcDepth::WITH_NEEDS));
        EXPECT_EQ(found.size(), reached.size());
        EXPECT_EQ(std::set(found.begin(), found.end()), reached);
    }
}
