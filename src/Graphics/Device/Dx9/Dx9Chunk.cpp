#include "Graphics/Device/Dx9/Dx9Chunk.h"

#include "Graphics/Device/Dx9/Dx9Program.h"
#include "Graphics/Device/Dx9/Dx9State.h"
#include "Win/Direct3D/ShaderCode.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace
{
// Records may be shared, so a small chunk could name a huge one. No honest one names more than so many times its size.
constexpr size_t MOST_SHARING = 16;
constexpr size_t SMALL_CHUNK = 4096;

constexpr uint32_t PIXEL_REGISTERS_1 = 8;
constexpr uint32_t PIXEL_REGISTERS_2 = 32;
constexpr uint32_t KEY_FLAGS = 0x1F;

// Reads by position. Whatever lies outside is 0, and marks the reader.
class Reader
{
public:
    explicit Reader(std::span<const uint8_t> bytes)
        : m_bytes(bytes), m_budget(std::max(bytes.size(), SMALL_CHUNK) * MOST_SHARING)
    {
    }

    bool Failed() const { return m_failed; }
    void Require(bool condition) { m_failed |= !condition; }

    uint32_t U32(size_t at) { return Value<uint32_t>(at); }
    uint16_t U16(size_t at) { return Value<uint16_t>(at); }

    // Where the offset in a field leads, if so many bytes are there.
    size_t Follow(size_t field, uint64_t size)
    {
        const int64_t to = static_cast<int64_t>(field) + static_cast<int32_t>(U32(field));
        if (m_failed || to < 0 || !Holds(static_cast<size_t>(to), size) || size > m_budget)
        {
            m_failed = true;
            return 0;
        }
        m_budget -= size;
        return static_cast<size_t>(to);
    }

    Array<uint32_t> Words(size_t field, uint32_t count)
    {
        Array<uint32_t> words;
        if (const size_t at = count ? Follow(field, uint64_t(count) * 4) : 0; count && !m_failed)
        {
            words.Resize(count);
            std::memcpy(words.Data(), m_bytes.data() + at, size_t(count) * 4);
        }
        return words;
    }

    // A name with its end.
    const char* Name(size_t field)
    {
        const size_t at = Follow(field, 1);
        const void* end = m_failed ? nullptr : std::memchr(m_bytes.data() + at, 0, m_bytes.size() - at);
        const char* name = reinterpret_cast<const char*>(m_bytes.data() + at);
        const size_t length = end ? static_cast<size_t>(static_cast<const char*>(end) - name) : 0;
        if (!end || length > m_budget)
        {
            m_failed = true;
            return "";
        }
        m_budget -= length;
        return name;
    }

    // Reads each record of a table; the field before the table's offset has the count.
    template <typename T, typename ReadRecord>
    Array<T> Table(size_t countField, size_t recordSize, const ReadRecord& readRecord)
    {
        Array<T> records;
        const uint32_t count = U32(countField);
        const size_t table = Follow(countField + 4, uint64_t(count) * 4);
        for (size_t i = 0; i < count && !m_failed; ++i)
        {
            const size_t at = Follow(table + 4 * i, recordSize);
            records.Append(readRecord(at));
        }
        return records;
    }

private:
    template <typename T>
    T Value(size_t at)
    {
        T value = 0;
        if (Holds(at, sizeof value))
            std::memcpy(&value, m_bytes.data() + at, sizeof value);
        return value;
    }

    bool Holds(size_t at, uint64_t size)
    {
        const bool holds = at <= m_bytes.size() && size <= m_bytes.size() - at;
        m_failed |= !holds;
        return holds;
    }

    std::span<const uint8_t> m_bytes;
    uint64_t m_budget;
    bool m_failed = false;
};

// Whether words are a block, or none at all.
bool IsBlock(std::span<const uint32_t> words, std::span<const uint32_t> known)
{
    if (words.empty())
        return true;
    if (words.size() < known.size())
        return false;
    size_t length = known.size();
    for (size_t i = 0; i < known.size(); ++i)
    {
        if (words[i] & ~known[i])
            return false;
        length += static_cast<size_t>(std::popcount(words[i]));
    }
    return words.size() == length;
}

constexpr uint32_t KNOWN_SAMPLER_STATES[] = {DX9_SAMPLER_STATES};
constexpr uint32_t KNOWN_RENDER_STATES[] = {static_cast<uint32_t>(DX9_RENDER_STATES),
                                            static_cast<uint32_t>(DX9_RENDER_STATES >> 32)};

Dx9StoredSampler ReadSampler(Reader& in, size_t at)
{
    Dx9StoredSampler sampler;
    sampler.texture = in.U32(at);
    sampler.states = in.Words(at + 8, in.U32(at + 4));
    in.Require(IsBlock(sampler.states, KNOWN_SAMPLER_STATES));
    return sampler;
}

Dx9StoredProgram ReadProgram(Reader& in, size_t at)
{
    Dx9StoredProgram program;
    program.tokens = in.Words(at + 12, in.U32(at + 8));
    if (in.Failed())
        return program;
    const ShdProgram parsed = ShdParse(program.tokens);
    in.Require(static_cast<bool>(parsed));
    program.isPixel = parsed.Pixel();
    program.version = static_cast<uint16_t>(ShdVersionToken(parsed.version));

    const Array<uint32_t> registers = in.Words(at + 20, in.U32(at + 16));
    const size_t names = registers.IsEmpty() ? 0 : in.Follow(at + 24, registers.Count() * 4);
    const uint32_t available = !program.isPixel              ? SHD_MAX_VERTEX_CONSTANTS
                               : parsed.version < SHD_PS_2_0 ? PIXEL_REGISTERS_1
                                                             : PIXEL_REGISTERS_2;
    for (size_t i = 0; i < registers.Count() && !in.Failed(); ++i)
    {
        const uint32_t first = registers[i] & 0xFFFF, count = registers[i] >> 16;
        in.Require(count > 0 && first + count <= available);
        program.constants.Append({in.Name(names + 4 * i), static_cast<uint16_t>(first), static_cast<uint16_t>(count)});
    }
    return program;
}

bool IsOutput(uint32_t output)
{
    const uint32_t source = output & 0xF;
    return output == DX9_OUT_UNUSED || source < DX9_OUT_DEPTH || output == DX9_OUT_DEPTH;
}

Dx9StoredPass ReadPass(Reader& in, size_t at, const Dx9StoredTechniques& chunk)
{
    Dx9StoredPass pass;
    in.Require(in.U32(at) == DX9_PASS_TAG);
    pass.renderStates = in.Words(at + 12, in.U32(at + 8));
    in.Require(IsBlock(pass.renderStates, KNOWN_RENDER_STATES));
    pass.samplers = in.Words(at + 20, in.U32(at + 16));
    in.Require(pass.samplers.Count() <= DX9_STAGES);
    for (const uint32_t sampler : pass.samplers)
        in.Require(sampler < chunk.samplers.Count());

    const size_t programs = chunk.programs.Count();
    pass.pixelProgram = in.U32(at + 24);
    in.Require(pass.pixelProgram < programs && chunk.programs[pass.pixelProgram].isPixel);
    if (const uint32_t vertexProgram = in.U32(at + 28); vertexProgram < programs)
    {
        pass.vertexProgram = vertexProgram;
        in.Require(!chunk.programs[vertexProgram].isPixel);
    }

    const uint32_t outputs = in.U32(at + 32);
    in.Require(outputs <= DX9_MOST_OUTPUTS);
    pass.outputs = in.Words(at + 36, outputs);
    pass.transforms = in.Words(at + 40, outputs);
    in.Require(std::all_of(pass.outputs.begin(), pass.outputs.end(), IsOutput));
    pass.keyFlags = in.U32(at + 44) & KEY_FLAGS;
    pass.flags = in.U32(at + 48);
    return pass;
}

Dx9StoredTechnique ReadTechnique(Reader& in, size_t at, const Dx9StoredTechniques& chunk)
{
    constexpr size_t PASS_SIZE = 52;
    Dx9StoredTechnique technique;
    in.Require(in.U32(at) == DX9_TECHNIQUE_TAG);
    technique.quality = *in.Name(at + 8);
    technique.passes =
        in.Table<Dx9StoredPass>(at + 16, PASS_SIZE, [&](size_t pass) { return ReadPass(in, pass, chunk); });
    technique.pixelVersion = in.U16(at + 24);
    technique.vertexVersion = in.U16(at + 26);
    if (in.Failed())
        return technique;

    // A device needs what the programs need, whatever the technique says.
    for (const Dx9StoredPass& pass : technique.passes)
    {
        technique.pixelVersion = std::max(technique.pixelVersion, chunk.programs[pass.pixelProgram].version);
        if (pass.vertexProgram != DX9_NO_PROGRAM)
            technique.vertexVersion = std::max(technique.vertexVersion, chunk.programs[pass.vertexProgram].version);
    }
    return technique;
}
}

std::optional<Dx9StoredTechniques> Dx9ReadTechniques(std::span<const uint8_t> chunk)
{
    constexpr size_t SAMPLER_SIZE = 12, PROGRAM_SIZE = 28, TECHNIQUE_SIZE = 28;
    Reader header(chunk);
    const uint32_t tag = header.U32(0);
    const uint64_t size = uint64_t(header.U32(4)) + DX9_CHUNK_HEADER;
    if (header.Failed() || tag != DX9_CHUNK_TAG || size > chunk.size())
        return std::nullopt;

    Reader in(chunk.first(static_cast<size_t>(size)));
    Dx9StoredTechniques all;
    all.samplers = in.Table<Dx9StoredSampler>(8, SAMPLER_SIZE, [&](size_t at) { return ReadSampler(in, at); });
    all.programs = in.Table<Dx9StoredProgram>(16, PROGRAM_SIZE, [&](size_t at) { return ReadProgram(in, at); });
    all.techniques =
        in.Table<Dx9StoredTechnique>(24, TECHNIQUE_SIZE, [&](size_t at) { return ReadTechnique(in, at, all); });
    if (in.Failed())
        return std::nullopt;
    return all;
}
