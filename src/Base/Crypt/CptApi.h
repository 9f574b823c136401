// Hashes and cipher keys.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Handle.h"

#include <array>

enum class CptAlgorithm : uint32_t
{
    SHA1 = 0
};

// SHA-1's five state words, each lowest byte first: every group of four bytes stands reversed from the published
// form of the digest. CptStandardDigest turns one form into the other.
using CptDigest = std::array<uint8_t, 20>;

CptDigest CptHash(CptAlgorithm algorithm, std::span<const uint8_t> data);

// The digest of all buffers as if they were one.
CptDigest CptHashBuffers(CptAlgorithm algorithm, std::span<const std::span<const uint8_t>> buffers);

CptDigest CptStandardDigest(const CptDigest& digest);

// SHA-256 of all buffers as if they were one, in its published form.
using CptDigest256 = std::array<uint8_t, 32>;
CptDigest256 CptHash256(std::span<const std::span<const uint8_t>> buffers);

// HMAC-SHA-256 of all buffers as if they were one.
CptDigest256 CptHmac256(std::span<const uint8_t> key, std::span<const std::span<const uint8_t>> buffers);

enum class CptKeyType : uint32_t
{
    RC4 = 1
};

// A key carries its place in the cipher's stream on from call to call: one thread at a time may use it.
using HCryptKey = HandleTo<class CptRc4Key>*;

// The caller closes the key with HandleClose.
HCryptKey CptCreateKey(CptKeyType type, std::span<const uint8_t> bytes);

// Enciphers or deciphers, which are the same, into the output. The output must not hold the input.
void CptCrypt(HCryptKey key, Array<uint8_t>& output, std::span<const uint8_t> input);

// The 20 bytes of a key from material of any length but 0.
std::array<uint8_t, 20> CptDeriveKey(CptKeyType type, std::span<const uint8_t> material);
