// Files that only the holder of the program key can have made: programs and libraries that arrive while the client runs, and
// the table by which all other content is checked.
//
// Only the check makes a CptSignedFile, and whatever starts, installs or loads code takes nothing else.
#pragma once

#include "Base/rtl/Ids.h"

#include <optional>
#include <span>
#include <vector>

class CptSignedFile
{
public:
    // Nothing, with a line in the log, unless the holder of the program key has signed these bytes as this version of
    // this file. The signature is their tail.
    static std::optional<CptSignedFile> Check(FileId file, FileId version, std::span<const uint8_t> bytes);

    // The program that runs needs no signature to be installed; nothing when its file can't be read.
    static std::optional<CptSignedFile> OfRunningProgram();

    CptSignedFile(CptSignedFile&&) = default;     // these are large: one moves, nobody copies
    CptSignedFile& operator=(CptSignedFile&&) = default;

    std::span<const uint8_t> Bytes() const { return m_bytes; }     // with the signature
    bool IsRunningProgram() const;                                 // whose own file may lack the signature

private:
    explicit CptSignedFile(std::vector<uint8_t> bytes) : m_bytes(std::move(bytes)) {}

    std::vector<uint8_t> m_bytes;
};

// Whether the settings name a program key. Without one no file passes the check: then programs aren't fetched, and content is
// taken unchecked.
bool CptHasProgramKey();

// What a signature stands behind, whether it's valid or not; all of it when there is none.
std::span<const uint8_t> CptWithoutSignature(std::span<const uint8_t> bytes);
