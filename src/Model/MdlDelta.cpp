#include "Base/rtl/Log.h"
#include "Model/MdlDecompInt.h"

namespace
{
constexpr uint32_t FIRST_BITS = 6;     // beside the sign
constexpr uint32_t NEXT_BITS = 7;
constexpr uint8_t MORE_FOLLOWS = 0x80;
constexpr uint8_t SIGN = 0x40;

struct Code
{
    uint32_t magnitude = 0;
    bool hasSign = false;

    // Where it ended: the number of the byte that is missing, or one more than that of one with bits too many.
    uint32_t brokenAt = 0;
    bool isBroken = false;
};

// Low bits come first. The last byte that a number of so many bits can have tells nothing of others to follow.
Code ReadCode(ByteReader& in, uint32_t bits)
{
    if (!in.Left())
        return {.isBroken = true};
    uint8_t byte = in.U8();
    Code code = {byte & (SIGN - 1u), (byte & SIGN) != 0};
    for (uint32_t shift = FIRST_BITS, number = 1; byte & MORE_FOLLOWS; shift += NEXT_BITS, ++number)
    {
        if (!in.Left())
            return {.brokenAt = number, .isBroken = true};
        byte = in.U8();
        if (shift + NEXT_BITS >= bits)
        {
            if (byte >> (bits - shift))
                return {.brokenAt = number + 1, .isBroken = true};
            code.magnitude |= static_cast<uint32_t>(byte) << shift;
            return code;
        }
        code.magnitude |= (byte & (MORE_FOLLOWS - 1u)) << shift;
    }
    return code;
}
}

std::optional<uint32_t> ExpandUnsignedDeltaDeltaVLEToDword(ByteReader& in, uint32_t last, uint32_t beforeLast)
{
    const auto refuse = [](uint32_t level) -> std::optional<uint32_t>
    {
        LogPrint(LOG_FAILURE, "ExpandUnsignedDeltaDeltaVLEToDword() parse error lvl(%d)", level);
        return std::nullopt;
    };
    const Code code = ReadCode(in, 32);
    if (code.isBroken)
        return code.brokenAt ? refuse(code.brokenAt - 1) : std::nullopt;

    const uint32_t expected = last + (last - beforeLast);
    const uint32_t value = code.hasSign ? expected + code.magnitude : expected - code.magnitude;
    if (value >= last)
        return value;
    LogPrint(LOG_FAILURE, "ExpandUnsignedDeltaDeltaVLEToDword() decomp error %u %u %u %u", value, last, beforeLast,
             code.magnitude);
    return refuse(5);
}

std::optional<uint16_t> ExpandSignedDeltaVLEToWord(ByteReader& in, uint16_t last)
{
    const Code code = ReadCode(in, 16);
    if (code.isBroken)
    {
        LogPrint(LOG_FAILURE, "ExpandSignedDeltaVLEToWord() parse error lvl(%d)", code.brokenAt);
        return std::nullopt;
    }
    return static_cast<uint16_t>(code.hasSign ? last - code.magnitude : last + code.magnitude);
}
