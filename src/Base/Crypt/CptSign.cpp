#include "Base/Crypt/CptSign.h"

#include "Base/Crypt/BigNum.h"
#include "Base/Crypt/CptApi.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Setting.h"
#include "Platform/Os/OsPatch.h"
#include "Platform/Os/OsPath.h"

#include <algorithm>
#include <bit>

namespace
{
// A signed file ends with the signature, a number with its lowest byte first, and this mark.
constexpr size_t SIGNATURE_SIZE = 256;
constexpr std::array<uint8_t, 4> MARK = {'K', 'y', 'S', 'g'};
constexpr size_t TAIL_SIZE = SIGNATURE_SIZE + MARK.size();

// What stands before the digest, so that it counts as one of SHA-256 and no other.
constexpr uint8_t DIGEST_NAME[] = {0x30, 0x31, 0x30, 0x0D, 0x06, 0x09, 0x60, 0x86, 0x48, 0x01,
                                   0x65, 0x03, 0x04, 0x02, 0x01, 0x05, 0x00, 0x04, 0x20};

struct ProgramKey
{
    std::array<uint8_t, SIGNATURE_SIZE> modulus;
    std::array<uint8_t, 4> exponent;
};

std::optional<ProgramKey> ReadProgramKey()
{
    ProgramKey key;
    if (!SettingReadKey(u"ProgramModulus", key.modulus) || !SettingReadKey(u"ProgramExponent", key.exponent))
        return {};
    return key;
}

// The one block that may come out of the signature: 0, 1, as many 255 as it takes, 0, the digest with its name.
std::array<uint8_t, SIGNATURE_SIZE> MakeBlock(const CptDigest256& digest)
{
    std::array<uint8_t, SIGNATURE_SIZE> block;
    block.fill(0xFF);
    block[0] = 0;
    block[1] = 1;
    const auto name = std::copy_backward(digest.begin(), digest.end(), block.end());
    *(std::copy_backward(std::begin(DIGEST_NAME), std::end(DIGEST_NAME), name) - 1) = 0;
    return block;
}

bool HasTail(std::span<const uint8_t> bytes)
{
    return bytes.size() >= TAIL_SIZE && std::ranges::equal(bytes.last(MARK.size()), MARK);
}

bool IsSigned(const ProgramKey& key, FileId file, FileId version, std::span<const uint8_t> bytes)
{
    if (!HasTail(bytes))
        return false;
    const BigNum modulus(key.modulus);
    const BigNum signature(bytes.last(TAIL_SIZE).first(SIGNATURE_SIZE));
    if (BigNumCompare(signature, modulus) >= 0)
        return false;

    const auto ids = std::bit_cast<std::array<uint8_t, 8>>(std::array{IdNumber(file), IdNumber(version)});
    const std::span<const uint8_t> buffers[] = {ids, bytes.first(bytes.size() - TAIL_SIZE)};
    std::array<uint8_t, SIGNATURE_SIZE> expected = MakeBlock(CptHash256(buffers));
    std::ranges::reverse(expected);
    return BigNumCompare(BigNumModExp(signature, BigNum(key.exponent), modulus), BigNum(expected)) == 0;
}
}

std::optional<CptSignedFile> CptSignedFile::Check(FileId file, FileId version, std::span<const uint8_t> bytes)
{
    const std::optional<ProgramKey> key = ReadProgramKey();
    if (!key)
    {
        LogPrint(LOG_FAILURE, "The settings name no program key: file %u isn't used", IdNumber(file));
        return {};
    }
    // The copy is checked, and nobody can change it afterwards.
    CptSignedFile copy({bytes.begin(), bytes.end()});
    if (IsSigned(*key, file, version, copy.m_bytes))
        return copy;
    LogPrint(LOG_FAILURE, "File %u has no valid signature as version %u: it isn't used", IdNumber(file),
             IdNumber(version));
    return {};
}

std::optional<CptSignedFile> CptSignedFile::OfRunningProgram()
{
    char16_t path[PATH_SIZE];
    GetModuleName(nullptr, path, PATH_SIZE);
    std::optional<std::vector<uint8_t>> bytes = OsPatchReadFile(path);
    if (!bytes)
        return {};
    return CptSignedFile(std::move(*bytes));
}

bool CptSignedFile::IsRunningProgram() const
{
    const std::optional<CptSignedFile> running = OfRunningProgram();
    return running && m_bytes.size() >= running->m_bytes.size() &&
           std::ranges::equal(running->m_bytes, std::span(m_bytes).first(running->m_bytes.size()));
}

bool CptHasProgramKey()
{
    return ReadProgramKey().has_value();
}

std::span<const uint8_t> CptWithoutSignature(std::span<const uint8_t> bytes)
{
    return HasTail(bytes) ? bytes.first(bytes.size() - TAIL_SIZE) : bytes;
}
