#include "Graphics/Device/Dx9/Dx9Chunk.h"

#include "Base/rtl/ByteReader.h"
#include "Graphics/Device/Dx9/Dx9Program.h"
#include "Graphics/Device/Dx9/Dx9State.h"
#include "Graphics/Shader/ShaderCode.h"

#include <algorithm>
#include <bit>

namespace
{
// Records may be shared, so a small chunk could name a huge one. No honest one names more than so many times its size.
constexpr size_t MOST_SHARING = 16;
constexpr size_t SMALL_CHUNK = 4096;

// Of a technique: each pass draws the whole model again, with all instructions for each point of it.
constexpr uint32_t MOST_PASSES = 32;
constexpr size_t MOST_PIXEL_INSTRUCTIONS = 256;

constexpr uint32_t PIXEL_REGISTERS_1 = 8;
constexpr uint32_t PIXEL_REGISTERS_2 = 32;
constexpr uint32_t KEY_FLAGS = 0x1F;

// Fields come one after the other. Those that are offsets lead to other places, and count from where they stand.
class Reader : public ByteReader
{
public:
    explicit Reader(std::span<const uint8_t> bytes)
        : ByteReader(bytes), m_budget(std::max(bytes.size(), SMALL_CHUNK) * MOST_SHARING)
    {
    }

    void Require(bool condition)
    {
        if (!condition)
            Fail();
    }

    // Where an offset leads, if so many bytes are there.
    template <typename Visit>
    auto Follow(uint64_t size, const Visit& visit)
    {
        const size_t field = Position();
        MoveTo(field + static_cast<uint64_t>(int64_t{Read<int32_t>()}));
        Require(size <= Left() && size <= m_budget);
        m_budget -= HasFailed() ? 0 : size;
        const auto result = visit();
        MoveTo(field + sizeof(uint32_t));
        return result;
    }

    Array<uint32_t> Words(uint32_t count)
    {
        if (!count)
        {
            Skip(sizeof(uint32_t));
            return {};
        }
        return Follow(uint64_t{count} * sizeof(uint32_t),
                      [&]
                      {
                          Array<uint32_t> words;
                          if (!HasFailed())
                              words.Resize(count);
                          ReadTo(std::span<uint32_t>(words));
                          return words;
                      });
    }

    // A name with its end.
    const char* Name()
    {
        return Follow(1,
                      [&]
                      {
                          const std::string_view name = BufReadStrA(*this);
                          Require(name.size() <= m_budget);
                          m_budget -= HasFailed() ? 0 : name.size();
                          return HasFailed() ? "" : name.data();
                      });
    }

    // A count, and the offset of a table of offsets to as many records.
    template <typename T, typename ReadRecord>
    Array<T> Table(size_t recordSize, const ReadRecord& readRecord)
    {
        const uint32_t count = U32();
        return Follow(uint64_t{count} * sizeof(uint32_t),
                      [&]
                      {
                          Array<T> records;
                          for (uint32_t i = 0; i < count && !HasFailed(); ++i)
                              records.Append(Follow(recordSize, readRecord));
                          return records;
                      });
    }

private:
    uint64_t m_budget;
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

Dx9StoredSampler ReadSampler(Reader& in)
{
    Dx9StoredSampler sampler;
    sampler.texture = in.U32();
    sampler.states = in.Words(in.U32());
    in.Require(IsBlock(sampler.states, KNOWN_SAMPLER_STATES));
    return sampler;
}

Dx9StoredProgram ReadProgram(Reader& in)
{
    Dx9StoredProgram program;
    in.Skip(DX9_CHUNK_HEADER);
    program.tokens = in.Words(in.U32());
    if (in.HasFailed())
        return program;
    const ShdProgram parsed = ShdParse(program.tokens);
    in.Require(static_cast<bool>(parsed));
    program.isPixel = parsed.Pixel();
    program.version = static_cast<uint16_t>(ShdVersionToken(parsed.version));
    program.instructions = parsed.instructions.size();

    const Array<uint32_t> registers = in.Words(in.U32());
    const uint32_t available = !program.isPixel              ? SHD_MAX_VERTEX_CONSTANTS
                               : parsed.version < SHD_PS_2_0 ? PIXEL_REGISTERS_1
                                                             : PIXEL_REGISTERS_2;
    if (registers.IsEmpty())
        return program;
    program.constants =
        in.Follow(registers.Count() * sizeof(uint32_t),
                  [&]
                  {
                      Array<Dx9NamedConstant> constants;
                      for (size_t i = 0; i < registers.Count() && !in.HasFailed(); ++i)
                      {
                          const uint32_t first = registers[i] & 0xFFFF, count = registers[i] >> 16;
                          in.Require(count > 0 && first + count <= available);
                          constants.Append({in.Name(), static_cast<uint16_t>(first), static_cast<uint16_t>(count)});
                      }
                      return constants;
                  });
    return program;
}

bool IsOutput(uint32_t output)
{
    const uint32_t source = output & 0xF;
    return output == DX9_OUT_UNUSED || source < DX9_OUT_DEPTH || output == DX9_OUT_DEPTH;
}

Dx9StoredPass ReadPass(Reader& in, const Dx9StoredTechniques& chunk)
{
    Dx9StoredPass pass;
    in.Require(in.U32() == DX9_PASS_TAG);
    in.Skip(sizeof(uint32_t));
    pass.renderStates = in.Words(in.U32());
    in.Require(IsBlock(pass.renderStates, KNOWN_RENDER_STATES));
    pass.samplers = in.Words(in.U32());
    in.Require(pass.samplers.Count() <= DX9_STAGES);
    for (const uint32_t sampler : pass.samplers)
        in.Require(sampler < chunk.samplers.Count());

    const size_t programs = chunk.programs.Count();
    pass.pixelProgram = in.U32();
    in.Require(pass.pixelProgram < programs && chunk.programs[pass.pixelProgram].isPixel);
    if (const uint32_t vertexProgram = in.U32(); vertexProgram < programs)
    {
        pass.vertexProgram = vertexProgram;
        in.Require(!chunk.programs[vertexProgram].isPixel);
    }

    const uint32_t outputs = in.U32();
    in.Require(outputs <= DX9_MOST_OUTPUTS);
    pass.outputs = in.Words(outputs);
    pass.transforms = in.Words(outputs);
    in.Require(std::all_of(pass.outputs.begin(), pass.outputs.end(), IsOutput));
    pass.keyFlags = in.U32() & KEY_FLAGS;
    pass.flags = in.U32();
    return pass;
}

Dx9StoredTechnique ReadTechnique(Reader& in, const Dx9StoredTechniques& chunk)
{
    constexpr size_t PASS_SIZE = 52;
    Dx9StoredTechnique technique;
    in.Require(in.U32() == DX9_TECHNIQUE_TAG);
    in.Skip(sizeof(uint32_t));
    technique.quality = *in.Name();
    in.Skip(sizeof(uint32_t));
    technique.passes = in.Table<Dx9StoredPass>(PASS_SIZE, [&] { return ReadPass(in, chunk); });
    technique.pixelVersion = in.U16();
    technique.vertexVersion = in.U16();
    in.Require(technique.passes.Count() <= MOST_PASSES);
    if (in.HasFailed())
        return technique;

    // A device needs what the programs need, whatever the technique says.
    size_t pixelInstructions = 0;
    for (const Dx9StoredPass& pass : technique.passes)
    {
        pixelInstructions += chunk.programs[pass.pixelProgram].instructions;
        technique.pixelVersion = std::max(technique.pixelVersion, chunk.programs[pass.pixelProgram].version);
        if (pass.vertexProgram != DX9_NO_PROGRAM)
            technique.vertexVersion = std::max(technique.vertexVersion, chunk.programs[pass.vertexProgram].version);
    }
    in.Require(pixelInstructions <= MOST_PIXEL_INSTRUCTIONS);
    return technique;
}
}

std::optional<Dx9StoredTechniques> Dx9ReadTechniques(std::span<const uint8_t> chunk)
{
    constexpr size_t SAMPLER_SIZE = 12, PROGRAM_SIZE = 28, TECHNIQUE_SIZE = 28;
    ByteReader header(chunk);
    const uint32_t tag = header.U32();
    const uint32_t size = header.U32();
    const std::span<const uint8_t> body = header.Bytes(size);
    if (header.HasFailed() || tag != DX9_CHUNK_TAG)
        return std::nullopt;

    Reader in(chunk.first(DX9_CHUNK_HEADER + body.size()));
    in.Skip(DX9_CHUNK_HEADER);
    Dx9StoredTechniques all;
    all.samplers = in.Table<Dx9StoredSampler>(SAMPLER_SIZE, [&] { return ReadSampler(in); });
    all.programs = in.Table<Dx9StoredProgram>(PROGRAM_SIZE, [&] { return ReadProgram(in); });
    all.techniques = in.Table<Dx9StoredTechnique>(TECHNIQUE_SIZE, [&] { return ReadTechnique(in, all); });
    if (in.HasFailed())
        return std::nullopt;
    return all;
}
