#include "Net/Msg/FgtEncrypt.h"

#include "Base/Crypt/BigNum.h"
#include "Base/Crypt/CptApi.h"
#include "Base/rtl/Setting.h"
#include "Base/rtl/Str.h"
#include "Text/Rules/RandomPool.h"

#include <algorithm>
#include <optional>

namespace
{
// SHA-1 of nothing: the hash of the empty label.
constexpr std::array<uint8_t, FGT_HASH_SIZE> EMPTY_LABEL = {0xDA, 0x39, 0xA3, 0xEE, 0x5E, 0x6B, 0x4B, 0x0D, 0x32, 0x55,
                                                            0xBF, 0xEF, 0x95, 0x60, 0x18, 0x90, 0xAF, 0xD8, 0x07, 0x09};

struct ServerKey
{
    std::array<uint8_t, FGT_KEY_SIZE> modulus;
    std::array<uint8_t, 4> exponent;
};

std::optional<ServerKey> ReadKey()
{
    ServerKey key;
    if (!SettingReadKey(u"CredentialModulus", key.modulus) || !SettingReadKey(u"CredentialExponent", key.exponent))
        return {};
    return key;
}

// The text as UTF-8. Both it and what it is made from are secrets, and wiped.
Array<char> JoinTexts(const char16_t* first, const char16_t* second)
{
    Array<char16_t> text;
    text.Resize(StrLenW(first) + StrLenW(second) + 2);
    StrPrintfW(text.Data(), text.Count(), u"%s:%s", first, second);
    Array<char> utf8;
    utf8.Resize(StrUtf8MaxSize(text.Data()));
    utf8.Truncate(StrToUtf8(utf8.Data(), text.Data(), utf8.Count()));
    MemWipe(text.Data(), text.Count() * sizeof(char16_t));
    return utf8;
}
}

bool FgtHasKey()
{
    return ReadKey().has_value();
}

bool FgtEncryptTexts(std::span<uint8_t> output, const char16_t* first, const char16_t* second)
{
    std::fill(output.begin(), output.end(), uint8_t{0});
    if (!ED_CHECK(output.size() >= FGT_KEY_SIZE) || !ED_CHECK(first && second))
        return false;
    const std::optional<ServerKey> key = ReadKey();
    if (!key)
        return false;

    Array<char> message = JoinTexts(first, second);
    const bool fits = message.Count() <= FGT_MAX_MESSAGE;
    std::array<uint8_t, FGT_KEY_SIZE> block;
    if (fits)
        FgtOaepEncode(block, {reinterpret_cast<const uint8_t*>(message.Data()), message.Count()});
    MemWipe(message.Data(), message.Count());
    if (!fits)
        return false;

    // Blocks have their most significant byte first, numbers their least.
    std::reverse(block.begin(), block.end());
    const BigNum encrypted = BigNumModExp(BigNum(block), BigNum(key->exponent), BigNum(key->modulus));
    const std::span<const uint8_t> bytes = encrypted.Bytes();
    std::reverse_copy(bytes.begin(), bytes.end(), output.begin() + static_cast<ptrdiff_t>(FGT_KEY_SIZE - bytes.size()));
    return true;
}

// A zero, the seed, and the data: the label's hash, zeros, a one, the message. Seed and data mask each other.
void FgtOaepEncode(std::span<uint8_t, FGT_KEY_SIZE> block, std::span<const uint8_t> message)
{
    std::fill(block.begin(), block.end(), uint8_t{0});
    if (!ED_CHECK(message.size() <= FGT_MAX_MESSAGE))
        return;
    const std::span<uint8_t> seed = block.subspan(1, FGT_HASH_SIZE);
    const std::span<uint8_t> data = block.subspan(1 + FGT_HASH_SIZE);
    std::copy(EMPTY_LABEL.begin(), EMPTY_LABEL.end(), data.begin());
    std::copy_backward(message.begin(), message.end(), data.end());
    data[data.size() - message.size() - 1] = 1;

    RandomPoolFill(seed);
    FgtMgf1(seed, data);
    FgtMgf1(data, seed);
}

void FgtMgf1(std::span<const uint8_t> seed, std::span<uint8_t> target)
{
    for (uint32_t counter = 0; !target.empty(); ++counter)
    {
        const uint8_t number[] = {static_cast<uint8_t>(counter >> 24), static_cast<uint8_t>(counter >> 16),
                                  static_cast<uint8_t>(counter >> 8), static_cast<uint8_t>(counter)};
        const std::span<const uint8_t> buffers[] = {seed, number};
        const CptDigest mask = CptStandardDigest(CptHashBuffers(CptAlgorithm::SHA1, buffers));
        const size_t size = std::min(target.size(), mask.size());
        for (size_t i = 0; i < size; ++i)
            target[i] ^= mask[i];
        target = target.subspan(size);
    }
}
