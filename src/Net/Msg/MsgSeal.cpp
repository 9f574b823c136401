#include "Net/Msg/MsgSeal.h"

#include "Base/Crypt/BigNum.h"

#include <cstring>

namespace
{
constexpr uint32_t EXPONENT_BITS = 256;
constexpr uint32_t GENERATOR = 2;

// Group 5 of RFC 3526, the lowest words first.
constexpr uint64_t PRIME[] = {0xFFFFFFFFFFFFFFFF, 0xF1746C08CA237327, 0x670C354E4ABC9804, 0x9ED529077096966D,
                              0x1C62F356208552BB, 0x83655D23DCA3AD96, 0x69163FA8FD24CF5F, 0x98DA48361C55D39A,
                              0xC2007CB8A163BF05, 0x49286651ECE45B3D, 0xAE9F24117C4B1FE6, 0xEE386BFB5A899FA5,
                              0x0BFF5CB6F406B7ED, 0xF44C42E9A637ED6B, 0xE485B576625E7EC6, 0x4FE1356D6D51C245,
                              0x302B0A6DF25F1437, 0xEF9519B3CD3A431B, 0x514A08798E3404DD, 0x020BBEA63B139B22,
                              0x29024E088A67CC74, 0xC4C6628B80DC1CD1, 0xC90FDAA22168C234, 0xFFFFFFFFFFFFFFFF};
static_assert(sizeof PRIME == sizeof(MsgSealValue));

template <typename Value>
std::span<const uint8_t> BytesOf(const Value& value)
{
    return {reinterpret_cast<const uint8_t*>(&value), sizeof value};
}

// Turns the bytes by a stream that only the key's owner knows: HMAC-SHA-256 of the text and 1, of the text and 2, and so on.
void Turn(std::span<uint8_t> bytes, const CptDigest256& key, std::span<const uint8_t> text)
{
    CptDigest256 stream;
    for (size_t at = 0; at < bytes.size(); ++at)
    {
        if (at % stream.size() == 0)
        {
            const uint32_t number = __builtin_bswap32(static_cast<uint32_t>(at / stream.size() + 1));
            const std::span<const uint8_t> buffers[] = {text, BytesOf(number)};
            stream = CptHmac256(key, buffers);
        }
        bytes[at] ^= stream[at % stream.size()];
    }
}
}

MsgSealExchange MsgSealAgree(const MsgSealValue& serverPublic, MsgSecret seed)
{
    const BigNum exponent = BigNumRandom(EXPONENT_BITS, seed);
    MemWipe(seed.data(), seed.size());
    const BigNum prime(BytesOf(PRIME));
    const auto raise = [&](const BigNum& base)
    {
        const BigNum raised = BigNumModExp(base, exponent, prime);
        MsgSealValue value{};
        std::copy(raised.Bytes().begin(), raised.Bytes().end(), value.begin());
        return value;
    };

    MsgSealExchange exchange{.publicValue = raise(BigNum(GENERATOR))};
    MsgSealValue agreed = raise(BigNum(serverPublic));
    const std::span<const uint8_t> buffer = agreed;
    exchange.secret = CptHmac256(exchange.publicValue, {&buffer, 1});
    MemWipe(agreed.data(), agreed.size());
    return exchange;
}

MsgSeal::MsgSeal(const CptDigest256& secret, const Nonce& nonce, uint32_t protocol, MsgSpeaker speaker)
{
    struct
    {
        Nonce nonce;
        uint8_t protocol;
        MsgSpeaker speaker;
    } const text = {nonce, static_cast<uint8_t>(protocol), speaker};
    static_assert(sizeof text == sizeof(Nonce) + 2);
    Turn({m_keys.cipher.data(), sizeof m_keys}, secret, BytesOf(text));
}

MsgSeal::~MsgSeal()
{
    MemWipe(&m_keys, sizeof m_keys);
}

MsgSealHead MsgSeal::MakeHead(std::span<const uint8_t> bytes) const
{
    MsgSealHead head = {.size = static_cast<uint16_t>(bytes.size())};
    const std::span<const uint8_t> buffers[] = {BytesOf(m_count), BytesOf(head.size), bytes};
    const CptDigest256 digest = CptHmac256(m_keys.check, buffers);
    std::copy_n(digest.begin(), head.check.size(), head.check.begin());
    return head;
}

MsgSealHead MsgSeal::Close(std::span<uint8_t> bytes)
{
    Turn(bytes, m_keys.cipher, BytesOf(m_count));
    const MsgSealHead head = MakeHead(bytes);
    ++m_count;
    return head;
}

bool MsgSeal::Open(const MsgSealHead& head, std::span<uint8_t> bytes)
{
    if (head.check != MakeHead(bytes).check)
        return false;
    Turn(bytes, m_keys.cipher, BytesOf(m_count));
    ++m_count;
    return true;
}
