#include "Net/Msg/MsgCipher.h"

#include "Base/Crypt/BigNum.h"

namespace
{
constexpr uint32_t EXPONENT_BITS = 512;
}

MsgExchange MsgKeyExchange(const MsgKeyBlock& block, const MsgSecret& seed)
{
    MsgExchange exchange{};
    if (block.version != 1)
        return exchange;
    MsgSecret stretched = seed;
    const BigNum exponent = BigNumRandom(EXPONENT_BITS, stretched);
    MemWipe(stretched.data(), stretched.size());

    const BigNum prime(block.prime);
    const BigNum agreed = BigNumModExp(BigNum(block.serverPublic), exponent, prime);
    const std::span<const uint8_t> bytes = agreed.Bytes();
    std::copy_n(bytes.begin(), std::min(bytes.size(), exchange.secret.size()), exchange.secret.begin());
    exchange.publicValue.Append(BigNumModExp(BigNum(block.generator), exponent, prime).Bytes());
    return exchange;
}

CptRc4 MsgCipherInit(std::span<const uint8_t> key)
{
    if (!ED_CHECK(key.size() <= MSG_KEY_SIZE))
        key = key.first(MSG_KEY_SIZE);
    MsgSecret block{};
    std::copy(key.begin(), key.end(), block.begin());
    return CptRc4(CptRc4Mix(block));
}
