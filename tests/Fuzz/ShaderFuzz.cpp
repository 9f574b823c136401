#include "Fuzz/Fuzz.h"

#include "Win/Direct3D/ShaderGlsl.h"

#include <cstdlib>
#include <cstring>
#include <vector>

// The input is shader code, as materials carry it. What is taken must translate, and its text must assemble again.
void FuzzOne(std::span<const uint8_t> input)
{
    std::vector<DWORD> tokens(input.size() / sizeof(DWORD));
    if (tokens.empty())
        return;
    std::memcpy(tokens.data(), input.data(), tokens.size() * sizeof(DWORD));
    const ShdProgram program = ShdParse(tokens);
    const std::string text = ShdDisassemble(tokens);
    if (!program)
        return;
    if (ShdToGlsl(program, {.cubes = 0x55, .projected = 0x33, .alphaTest = true}).text.empty())
        std::abort();
    const ShdAssembly again = ShdAssemble(text);
    if (!again.error.empty() || ShdDisassemble(again.tokens) != text)
        std::abort();
}
