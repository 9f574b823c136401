// Encrypts credentials for the server that holds the private key: RSAES-OAEP with SHA-1 and an empty label (PKCS #1).
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

constexpr size_t FGT_KEY_SIZE = 256;
constexpr size_t FGT_HASH_SIZE = 20;
constexpr size_t FGT_MAX_MESSAGE = FGT_KEY_SIZE - 2 * FGT_HASH_SIZE - 2;

bool FgtHasKey();     // in the settings; without it nobody can log in

// Encrypts "first:second" as UTF-8 into FGT_KEY_SIZE bytes, most significant first. False when the texts are too long or
// the settings hold no key; the output is then all zeros.
bool FgtEncryptTexts(std::span<uint8_t> output, const char16_t* first, const char16_t* second);

// Pads a message of at most FGT_MAX_MESSAGE bytes into a block, with new random bytes each time.
void FgtOaepEncode(std::span<uint8_t, FGT_KEY_SIZE> block, std::span<const uint8_t> message);

// Changes the target by the mask that follows from the seed; a second time changes it back.
void FgtMgf1(std::span<const uint8_t> seed, std::span<uint8_t> target);
