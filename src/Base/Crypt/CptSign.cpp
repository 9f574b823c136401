// Not built yet.
#include "Base/Crypt/CptSign.h"

std::optional<CptSignedFile> CptSignedFile::Check(FileId, FileId, std::span<const uint8_t>)
{
    return {};
}

std::optional<CptSignedFile> CptSignedFile::OfRunningProgram()
{
    return {};
}

bool CptHasProgramKey()
{
    return false;
}
