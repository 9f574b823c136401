#include "Graphics/Image/ImgFamily.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

namespace
{
struct Key
{
    uint32_t hash;
    uint32_t rest;
    uint32_t Hash() const { return hash; }
    bool operator==(const Key&) const = default;
};
using Member = ImgFamilyMember<Key>;
}

TEST(ImgFamily, FindsMembersWhateverTheirBucket)
{
    ImgFamily<Key> family;
    std::vector<std::unique_ptr<Member>> members;

    // The low bits agree, so that every doubling leaves them together.
    for (uint32_t i = 0; i < 4; ++i)
        members.push_back(std::make_unique<Member>(family, Key{i * 1024, i}));
    EXPECT_EQ(family.BucketCount(), 8u);
    for (uint32_t i = 4; i < 20; ++i)
        members.push_back(std::make_unique<Member>(family, Key{i * 1024, i}));
    EXPECT_EQ(family.BucketCount(), 1024u);

    for (uint32_t i = 0; i < 20; ++i)
        EXPECT_EQ(family.Find({i * 1024, i}), members[i].get());
    EXPECT_EQ(family.Find({1024, 2}), nullptr);
}

TEST(ImgFamily, TheFirstOfTwoEqualKeysWinsWhileItLives)
{
    ImgFamily<Key> family;
    auto first = std::make_unique<Member>(family, Key{1, 1});
    Member second(family, Key{1, 1});
    EXPECT_EQ(family.Find({1, 1}), first.get());
    first.reset();
    EXPECT_EQ(family.Find({1, 1}), &second);
}
