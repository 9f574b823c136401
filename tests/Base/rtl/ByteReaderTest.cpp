#include "Base/rtl/ByteReader.h"

#include "Base/rtl/Array.h"
#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

namespace
{
#pragma pack(push, 1)
struct Place
{
    uint8_t kind;
    float x;
    uint16_t name;
    bool operator==(const Place&) const = default;
};
#pragma pack(pop)

constexpr Place PLACES[] = {{1, 0.5f, 300}, {2, -7, 2}};

template <typename Buffer>
Buffer WriteAll()
{
    Buffer bytes;
    ByteWriter out(bytes);
    out.U8(1);
    const size_t size = out.Position();
    out.U16(0);
    out.U32(0x12345678);
    out.U64(uint64_t{1} << 40);
    out.F32(1.5f);
    out.WriteList(PLACES);
    out.Put(size, static_cast<uint16_t>(out.Position()));
    return bytes;
}
}

TEST(ByteReader, ReadsWhatWasWritten)
{
    const auto bytes = WriteAll<std::vector<uint8_t>>();
    EXPECT_TRUE(std::ranges::equal(bytes, WriteAll<Array<uint8_t>>()));
    EXPECT_EQ(bytes[3], 0x78) << "the lowest byte first";
    ByteReader in(bytes);
    EXPECT_EQ(in.U8(), 1);
    EXPECT_EQ(in.U16(), bytes.size());
    EXPECT_EQ(in.U32(), 0x12345678u);
    EXPECT_EQ(in.U64(), uint64_t{1} << 40);
    EXPECT_EQ(in.F32(), 1.5f);
    EXPECT_TRUE(std::ranges::equal(in.ReadList<Place>(2), PLACES));
    EXPECT_TRUE(in.AtEnd());
    in.MoveTo(bytes.size() - sizeof(Place));
    EXPECT_EQ(in.Read<Place>(), PLACES[1]);
}

TEST(ByteReader, AnswersNothingBehindAFailure)
{
    const uint8_t bytes[] = {1, 2, 3, 4, 5, 6};
    constexpr uint64_t HUGE = UINT64_MAX / 2;
    const struct
    {
        const char* name;
        void (*fail)(ByteReader& in);
    } cases[] = {
        {"number", [](ByteReader& in) { EXPECT_EQ(in.U64(), 0u); }},
        {"list", [](ByteReader& in) { EXPECT_TRUE(in.ReadList<uint16_t>(4).empty()); }},
        {"huge list", [](ByteReader& in) { EXPECT_TRUE(in.ReadList<uint32_t>(HUGE + 2).empty()); }},
        {"bytes", [](ByteReader& in) { EXPECT_TRUE(in.Bytes(HUGE).empty()); }},
        {"place", [](ByteReader& in) { in.MoveTo(7); }},
        {"text", [](ByteReader& in) { EXPECT_EQ(BufReadStrA(in), ""); }},
        {"wide text", [](ByteReader& in) { EXPECT_EQ(BufReadStrW(in), u""); }},
        {"parser", [](ByteReader& in) { in.Fail(); }},
    };
    for (const auto& c : cases)
    {
        ByteReader in(bytes);
        in.U8();
        c.fail(in);
        EXPECT_TRUE(in.HasFailed()) << c.name;
        EXPECT_EQ(in.Left(), 0u) << c.name;
        EXPECT_FALSE(in.AtEnd()) << c.name;
        in.MoveTo(0);
        EXPECT_EQ(in.U8(), 0) << c.name;
    }
}

TEST(ByteReader, TakesTextsWithTheirEnds)
{
    std::vector<uint8_t> bytes;
    ByteWriter out(bytes);
    out.Text("ab");
    out.Text(u"x\x3042");     // at an odd address
    out.Text("");
    ByteReader in(bytes);
    EXPECT_EQ(BufReadStrA(in), "ab");
    EXPECT_EQ(BufReadStrW(in), u"x\x3042");
    EXPECT_EQ(BufReadStrA(in), "");
    EXPECT_TRUE(in.AtEnd());
}

TEST(ByteWriter, PutsOnlyWhereItHasWritten)
{
    std::vector<uint8_t> bytes(3);
    CheckRecorder checks;
    ByteWriter(bytes).Put(2, uint16_t{1});
    EXPECT_EQ(checks.Take(), 1u);
    EXPECT_EQ(bytes[2], 0);
}
