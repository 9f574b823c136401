#include "Base/Error/Check.h"
#include "Win/Direct3DShader.h"

ShdAssembly ShdAssemble(std::string_view)
{
    ED_NOT_IMPLEMENTED();
    return {};
}

std::string ShdDisassemble(std::span<const DWORD>)
{
    ED_NOT_IMPLEMENTED();
    return {};
}
