#include "Base/Crypt/BigNum.h"
#include "Base/Crypt/CptApi.h"
#include "Base/Crypt/CptRc4.h"
#include "Support/Figure.h"

#include <nettle/arcfour.h>
#include <openssl/bn.h>
#include <sha1.h>
#include <sha2.h>

namespace
{
std::vector<uint8_t> MakeBytes(size_t size, uint8_t seed)
{
    std::vector<uint8_t> bytes(size);
    for (size_t i = 0; i < size; ++i)
        bytes[i] = static_cast<uint8_t>(i * 167 + i / 256 * 13 + seed);
    return bytes;
}
}

BENCH(Sha1)
{
    const std::vector<uint8_t> data = MakeBytes(65536, 1);
    CompareSpeed(
        "SHA-1 against libmd, 64 KiB", 1, [&] { Keep(CptHash(CptAlgorithm::SHA1, data)); },
        [&]
        {
            SHA1_CTX context;
            uint8_t digest[20];
            SHA1Init(&context);
            SHA1Update(&context, data.data(), data.size());
            SHA1Final(digest, &context);
            Keep(digest[0]);
        });
}

BENCH(Sha256)
{
    const std::vector<uint8_t> data = MakeBytes(60 << 20, 1);
    const std::span<const uint8_t> buffers[] = {data};
    CompareSpeed(
        "SHA-256 against libmd, 60 MiB", 1, [&] { Keep(CptHash256(buffers)); },
        [&]
        {
            SHA2_CTX context;
            uint8_t digest[32];
            SHA256Init(&context);
            SHA256Update(&context, data.data(), data.size());
            SHA256Final(digest, &context);
            Keep(digest[0]);
        });
}

BENCH(Rc4)
{
    const std::vector<uint8_t> data = MakeBytes(65536, 1), key = MakeBytes(20, 2);
    std::vector<uint8_t> output(data.size());
    CptRc4 ours(key);
    arcfour_ctx rival;
    nettle_arcfour_set_key(&rival, key.size(), key.data());
    CompareSpeed(
        "RC4 against Nettle, 64 KiB", 1, [&] { ours.Crypt(data, output.data()); },
        [&] { nettle_arcfour_crypt(&rival, data.size(), output.data(), data.data()); });
}

BENCH(ModExp)
{
    std::vector<uint8_t> modulus = MakeBytes(64, 3);
    modulus.front() |= 1;
    modulus.back() |= 0x80;
    const std::vector<uint8_t> base = MakeBytes(64, 4), exponent = MakeBytes(64, 5);
    const BigNum m(modulus), b(base), e(exponent);

    const auto toRival = [](const std::vector<uint8_t>& bytes)
    { return BN_lebin2bn(bytes.data(), static_cast<int>(bytes.size()), nullptr); };
    BN_CTX* const context = BN_CTX_new();
    BIGNUM *const rm = toRival(modulus), *const rb = toRival(base), *const re = toRival(exponent);
    BIGNUM* const result = BN_new();
    CompareSpeed(
        "512-bit exponentiation against OpenSSL", 0.1, [&] { Keep(BigNumModExp(b, e, m).IsZero()); },
        [&] { BN_mod_exp(result, rb, re, rm, context); });
    for (BIGNUM* number : {rm, rb, re, result})
        BN_free(number);
    BN_CTX_free(context);
}
