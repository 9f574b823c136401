#include "Base/Crypt/CptSign.h"

#include "Support/TestKey.h"

#include <gtest/gtest.h>

namespace
{
constexpr FileId PROGRAM{4102};
constexpr FileId VERSION{0x1000002A};

// What "openssl dgst -sha256 -sign" answers for both ids and "a new program", its bytes in reverse order.
const std::string SIGNATURE = "5ca6128cf9455b2b1d0989dbb74668b28e44990bed01d87293e33991274a340f548f98593da8a885"
                              "59e6e2ab201e0774074e8e82b5b46a17eeb97f4892ac5147308e6cce2cb30f1232abb2e53782b432"
                              "34ed59f37b644ca5431de2d2786990c8be2f50017611fe1c364410034426ecc39635fd9480dd7a50"
                              "e6c307b4f4f11c3c774d66dd705de880e9f9edef644a07e2822df78035cb478557ecffa4ef915aa9"
                              "7ec34a8b560fbac2341db6b5e7c53344cb8888d2e81197857649ce24674380a89fb6e49eee07e9a7"
                              "f4348faf132b18f5c0ec3ae0b103d59e689796a315142b4de04147fb55e0ca6cc42bad436c92964a"
                              "8299a09d6b7832a6d8fd6a7cebf1d93d";

std::vector<uint8_t> SignedByOpenssl()
{
    const std::string_view content = "a new program";
    std::vector<uint8_t> bytes(content.begin(), content.end());
    for (size_t i = 0; i < SIGNATURE.size(); i += 2)
        bytes.push_back(static_cast<uint8_t>(std::stoul(SIGNATURE.substr(i, 2), nullptr, 16)));
    for (const char letter : std::string_view("KySg"))
        bytes.push_back(static_cast<uint8_t>(letter));
    return bytes;
}
}

TEST(CptSign, TakesWhatOpensslHasSignedAndNothingThatDiffersByABit)
{
    TestRoot root;
    const TestProgramKey key(root);
    std::vector<uint8_t> bytes = SignedByOpenssl();
    EXPECT_EQ(bytes, TestSign(PROGRAM, VERSION, "a new program"));
    const std::optional<CptSignedFile> file = CptSignedFile::Check(PROGRAM, VERSION, bytes);
    ASSERT_TRUE(file);
    EXPECT_TRUE(std::ranges::equal(file->Bytes(), bytes));

    for (size_t bit = 0; bit < 8 * bytes.size(); ++bit)
    {
        bytes[bit / 8] ^= static_cast<uint8_t>(1 << bit % 8);
        EXPECT_FALSE(CptSignedFile::Check(PROGRAM, VERSION, bytes)) << "bit " << bit;
        bytes[bit / 8] ^= static_cast<uint8_t>(1 << bit % 8);
    }
    for (uint32_t bit = 0; bit < 32; ++bit)
    {
        EXPECT_FALSE(CptSignedFile::Check(FileId{IdNumber(PROGRAM) ^ 1u << bit}, VERSION, bytes));
        EXPECT_FALSE(CptSignedFile::Check(PROGRAM, FileId{IdNumber(VERSION) ^ 1u << bit}, bytes));
    }
    for (const size_t size : {size_t{0}, size_t{4}, size_t{259}, bytes.size() - 1})
        EXPECT_FALSE(CptSignedFile::Check(PROGRAM, VERSION, std::span(bytes).last(size))) << size << " bytes";
}

TEST(CptSign, TakesNothingWithoutAKey)
{
    TestRoot root;
    SettingUseFile(u"C:\\nothing.ini");
    EXPECT_FALSE(CptHasProgramKey());
    EXPECT_FALSE(CptSignedFile::Check(PROGRAM, VERSION, SignedByOpenssl()));
    SettingUseFile(nullptr);
}
