// Makes the client's built-in materials from their shaders and descriptions in data/materials.

#include "Base/rtl/ByteReader.h"
#include "Graphics/Core/GrMatFormat.h"
#include "Graphics/Device/Dx9/Dx9Chunk.h"
#include "Graphics/Device/Dx9/Dx9Program.h"
#include "Graphics/Device/Dx9/Dx9State.h"
#include "Graphics/Shader/ShaderTokens.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <fstream>
#include <map>
#include <optional>
#include <sstream>
#include <string>
#include <vector>

namespace
{
constexpr const char* USAGE =
    R"(Built-in materials, in the form that material files have.

  materials FILE OUT         write the materials of the text FILE to OUT, as C++ arrays of bytes
  materials -files FILE OUT  write each of them to a file of its own in the folder OUT, for models to share

A file has programs, which passes name, and materials. Words are separated by blanks; # and ; start a comment.

  program NAME                    up to a line "end": shader text, as ShdAssemble takes it, and lines such as
    constant c4 BloomAmount       registers from c4 on hold that constant: one that the game defined, or one that the
    constant c0 grWorldViewProj 4   device layer fills itself (grView, grTime, ...), here with 4 registers
  end

  material NAME                   that of the array or file; what follows belongs to the material
    textures 2                    how many it takes; also "coordinates" (sets of the vertices) and "transforms"
    order 2                       sort order
    cubes 1                       numbers of the textures that are cubes
    flags lit translucent         also bump, frame, normals, bias, tinted, depth
    layer 13 1 coordinates=1 transform=0 flags=0x400
                                  operation and texture of a layer, for devices that run none of the techniques;
                                  the flags are those of material files
    technique high                or medium, low; the first pass starts one by itself
    pass                          what follows belongs to the pass
      pixel NAME
      vertex NAME                 without it the vertex shader is generated from the next two
      light primary               also secondary, facing, wrapped, half
      output 0                    a coordinate set, or eye, half, light, normal, position, depth; then, as needed, the
                                  space: tangent, view, world; and three, four, screen, reflect, color, swizzle,
                                  transform=0, transform3=0 (of three components), projected
      sampler 0 linear mips clamp texture, then how it is read; nothing: point, wrapped
      blend srcalpha invsrcalpha  also zero, one, srccolor, invsrccolor, destcolor
      alpha 128                   texels with less alpha are left out
      cull ccw                    or cw; without it both sides are drawn
      flags nodepthwrite          also nodepthtest, anydepth, nocolor, alphaonly, fogblack, foggrey, fogwhite
)";

struct BadMaterial
{
    std::string what;
};

using Names = std::map<std::string, uint32_t>;

const Names MATERIAL_FLAGS = {{"bump", 0x1},    {"lit", 0x2},      {"frame", 0x8},        {"bias", 0x10},
                              {"tinted", 0x20}, {"normals", 0x40}, {"translucent", 0x80}, {"depth", 0x100}};
const Names PASS_FLAGS = {
    {"nocolor", DX9_PASS_NO_COLOR},
    {"alphaonly", DX9_PASS_ALPHA_ONLY},
    {"anydepth", DX9_PASS_ANY_DEPTH},
    {"nodepthtest", DX9_PASS_NO_DEPTH_TEST},
    {"nodepthwrite", DX9_PASS_NO_DEPTH_WRITE},
    {"fogblack", DX9_PASS_FOG_BLACK},
    {"foggrey", DX9_PASS_FOG_GREY},
    {"fogwhite", DX9_PASS_FOG_WHITE},
};
const Names LIGHT_FLAGS = {{"primary", DX9_KEY_PRIMARY},
                           {"secondary", DX9_KEY_SECONDARY},
                           {"facing", DX9_KEY_FACING},
                           {"wrapped", DX9_KEY_WRAPPED},
                           {"half", DX9_KEY_HALF}};
const Names OUTPUT_SOURCES = {{"eye", DX9_OUT_EYE},       {"half", DX9_OUT_HALF_VECTOR},  {"light", DX9_OUT_LIGHT},
                              {"normal", DX9_OUT_NORMAL}, {"position", DX9_OUT_POSITION}, {"depth", DX9_OUT_DEPTH}};
const Names OUTPUT_WORDS = {
    {"tangent", DX9_OUT_TANGENT_SPACE}, {"view", DX9_OUT_VIEW_SPACE}, {"world", DX9_OUT_WORLD_SPACE},
    {"three", DX9_OUT_WRITE_3},         {"four", DX9_OUT_WRITE_4},    {"screen", DX9_OUT_SCREEN},
    {"reflect", DX9_OUT_REFLECT},       {"color", DX9_OUT_COLOR},     {"swizzle", DX9_OUT_SWIZZLE}};
const Names BLENDS = {{"zero", D3DBLEND_ZERO},          {"one", D3DBLEND_ONE},
                      {"srccolor", D3DBLEND_SRCCOLOR},  {"invsrccolor", D3DBLEND_INVSRCCOLOR},
                      {"srcalpha", D3DBLEND_SRCALPHA},  {"invsrcalpha", D3DBLEND_INVSRCALPHA},
                      {"destcolor", D3DBLEND_DESTCOLOR}};
const Names CULLS = {{"ccw", DX9_PASS_CULL_CCW}, {"cw", DX9_PASS_CULL_CW}};

constexpr uint32_t ALL_TEXTURES = 0xFFFFFFFF;

// --- What a file says

struct Program
{
    struct Constant
    {
        std::string name;
        uint32_t first, count;
    };
    std::vector<DWORD> tokens;
    std::vector<Constant> constants;
};

struct Sampler
{
    uint32_t texture;
    std::vector<uint32_t> states;
    bool operator==(const Sampler&) const = default;
};

struct Pass
{
    Dx9RenderBlock render;
    std::vector<Sampler> samplers;
    std::string pixel, vertex;
    std::vector<uint32_t> outputs, transforms;
    uint32_t keyFlags = 0, flags = 0;
};

struct Technique
{
    std::string name;
    std::vector<Pass> passes;
};

struct Layer
{
    uint32_t operation = 0, texture = 0, coordinates = 0, transform = ALL_TEXTURES, flags = 0;
};

struct Material
{
    std::string name;
    uint32_t textures = 0, coordinates = 0, transforms = 0, order = 1, flags = 0, cubes = 0;
    std::vector<Layer> layers;
    std::vector<Technique> techniques;
};

// --- Reading

using Words = std::vector<std::string>;

uint32_t Number(const std::string& word)
{
    const bool hex = word.starts_with("0x");
    uint32_t value = 0;
    const auto [end, error] =
        std::from_chars(word.data() + (hex ? 2 : 0), word.data() + word.size(), value, hex ? 16 : 10);
    if (error != std::errc() || end != word.data() + word.size())
        throw BadMaterial{"\"" + word + "\" is no number"};
    return value;
}

uint32_t Find(const Names& names, const std::string& word)
{
    const auto at = names.find(word);
    if (at == names.end())
        throw BadMaterial{"\"" + word + "\" is not known here"};
    return at->second;
}

uint32_t FindAll(const Names& names, const Words& words)
{
    uint32_t flags = 0;
    for (size_t i = 1; i < words.size(); ++i)
        flags |= Find(names, words[i]);
    return flags;
}

const std::string& Word(const Words& words, size_t i)
{
    if (i >= words.size())
        throw BadMaterial{"something is missing behind \"" + words.back() + "\""};
    return words[i];
}

// "name=3" gives 3.
std::optional<uint32_t> Option(const std::string& word, const char* name)
{
    const std::string start = std::string(name) + "=";
    return word.starts_with(start) ? std::optional(Number(word.substr(start.size()))) : std::nullopt;
}

uint32_t CodeOf(std::span<const uint8_t> values, const std::string& word)
{
    const auto at = std::find(values.begin(), values.end(), Number(word));
    if (at == values.end())
        throw BadMaterial{"materials with data have no " + word + " here"};
    return static_cast<uint32_t>(at - values.begin());
}

class Parser
{
public:
    std::vector<Material> materials;
    std::map<std::string, Program> programs;

    void Read(std::istream& file)
    {
        for (std::string line; std::getline(file, line);)
        {
            ++m_line;
            if (const Words words = Split(line); !words.empty())
                words[0] == "program" ? ReadProgram(file, Word(words, 1)) : ReadStatement(words);
        }
    }

    int Line() const { return m_line; }

private:
    static Words Split(const std::string& line)
    {
        std::istringstream in(line.substr(0, line.find_first_of("#;")));
        Words words;
        for (std::string word; in >> word;)
            words.push_back(word);
        return words;
    }

    void ReadProgram(std::istream& file, const std::string& name)
    {
        const int start = m_line;
        Program program;
        std::string text;
        for (std::string line; std::getline(file, line); text += '\n')
        {
            ++m_line;
            const Words words = Split(line);
            if (!words.empty() && words[0] == "end")
            {
                ShdAssembly code = ShdAssemble(text);
                if (!code.error.empty())
                    throw BadMaterial{"program " + name + ", counted from line " + std::to_string(start + 1) + ": " +
                                      code.error};
                program.tokens = std::move(code.tokens);
                if (!programs.emplace(name, std::move(program)).second)
                    throw BadMaterial{"there are two programs " + name};
                return;
            }
            if (!words.empty() && words[0] == "constant")
                program.constants.push_back(
                    {Word(words, 2), Number(Word(words, 1).substr(1)), words.size() > 3 ? Number(words[3]) : 1});
            else
                text += line.substr(0, line.find('#'));
        }
        throw BadMaterial{"program " + name + " has no end"};
    }

    void ReadStatement(const Words& words)
    {
        const std::string& what = words[0];
        if (what == "material")
        {
            const std::string& name = Word(words, 1);
            if (std::ranges::find(materials, name, &Material::name) != materials.end())
                throw BadMaterial{"there are two materials " + name};
            materials.push_back({.name = name});
            return;
        }
        if (materials.empty())
            throw BadMaterial{"\"" + what + "\" stands outside of a material"};
        Material& material = materials.back();
        if (what == "technique" || (what == "pass" && material.techniques.empty()))
            material.techniques.push_back({.name = what == "technique" ? Word(words, 1) : "high"});
        if (what == "pass")
            material.techniques.back().passes.emplace_back();
        if (what == "technique" || what == "pass")
            return;
        if (material.techniques.empty())
            ReadMaterial(material, words);
        else if (material.techniques.back().passes.empty())
            throw BadMaterial{"\"" + what + "\" stands outside of a pass"};
        else
            ReadPass(material.techniques.back().passes.back(), words);
    }

    static void ReadMaterial(Material& material, const Words& words)
    {
        const std::string& what = words[0];
        if (what == "textures")
            material.textures = Number(Word(words, 1));
        else if (what == "coordinates")
            material.coordinates = Number(Word(words, 1));
        else if (what == "transforms")
            material.transforms = Number(Word(words, 1));
        else if (what == "order")
            material.order = CodeOf(GR_MAT_SORT_ORDERS, Word(words, 1));
        else if (what == "flags")
            material.flags |= FindAll(MATERIAL_FLAGS, words);
        else if (what == "cubes")
            for (size_t i = 1; i < words.size(); ++i)
                material.cubes |= 1u << (Number(words[i]) & 15);
        else if (what == "layer")
        {
            Layer layer = {.operation = CodeOf(GR_MAT_OPERATIONS, Word(words, 1)), .texture = Number(Word(words, 2))};
            for (size_t i = 3; i < words.size(); ++i)
                if (const auto coordinates = Option(words[i], "coordinates"))
                    layer.coordinates = *coordinates;
                else if (const auto transform = Option(words[i], "transform"))
                    layer.transform = *transform;
                else if (const auto flags = Option(words[i], "flags"))
                    layer.flags = *flags;
                else
                    throw BadMaterial{"\"" + words[i] + "\" is not known here"};
            material.layers.push_back(layer);
        }
        else
            throw BadMaterial{"materials have no \"" + what + "\""};
    }

    static void ReadPass(Pass& pass, const Words& words)
    {
        const std::string& what = words[0];
        if (what == "pixel")
            pass.pixel = Word(words, 1);
        else if (what == "vertex")
            pass.vertex = Word(words, 1);
        else if (what == "light")
            pass.keyFlags |= FindAll(LIGHT_FLAGS, words) >> DX9_KEY_FLAGS_SHIFT;
        else if (what == "flags")
            pass.flags |= FindAll(PASS_FLAGS, words);
        else if (what == "cull")
            pass.flags |= Find(CULLS, Word(words, 1));
        else if (what == "output")
            ReadOutput(pass, words);
        else if (what == "sampler")
            pass.samplers.push_back(ReadSampler(words));
        else if (what == "blend")
        {
            pass.render.Set(D3DRS_ALPHABLENDENABLE, 1);
            pass.render.Set(D3DRS_SRCBLEND, Find(BLENDS, Word(words, 1)));
            pass.render.Set(D3DRS_DESTBLEND, Find(BLENDS, Word(words, 2)));
        }
        else if (what == "alpha")
        {
            pass.render.Set(D3DRS_ALPHATESTENABLE, 1);
            pass.render.Set(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
            pass.render.Set(D3DRS_ALPHAREF, Number(Word(words, 1)));
        }
        else
            throw BadMaterial{"passes have no \"" + what + "\""};
    }

    static void ReadOutput(Pass& pass, const Words& words)
    {
        const std::string& source = Word(words, 1);
        uint32_t output = source[0] >= '0' && source[0] <= '7' ? Number(source) : Find(OUTPUT_SOURCES, source);
        uint32_t transform = DX9_STORED_NO_TRANSFORM;
        bool projected = false;
        for (size_t i = 2; i < words.size(); ++i)
        {
            const auto two = Option(words[i], "transform"), three = Option(words[i], "transform3");
            if (two || three)
            {
                transform = two ? *two : *three;
                output |= two ? DX9_OUT_MATRIX_2 : DX9_OUT_MATRIX_3;
                pass.flags |= DX9_PASS_TEXTURE_MATRICES;
            }
            else if (words[i] == "projected")
                projected = true;
            else
                output |= Find(OUTPUT_WORDS, words[i]);
        }
        if (projected && transform == DX9_STORED_NO_TRANSFORM)
            throw BadMaterial{"only an output with a transform can be projected"};
        pass.outputs.push_back(output | (projected ? uint32_t(DX9_OUT_WRITE_4) : 0));
        pass.transforms.push_back(transform | (projected ? uint32_t(DX9_TRANSFORM_MARK) : 0));
    }

    static Sampler ReadSampler(const Words& words)
    {
        Dx9StageBlock states;
        for (size_t i = 2; i < words.size(); ++i)
            if (words[i] == "linear")
            {
                states.Set(D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
                states.Set(D3DSAMP_MINFILTER, D3DTEXF_LINEAR);
            }
            else if (words[i] == "mips")
                states.Set(D3DSAMP_MIPFILTER, D3DTEXF_LINEAR);
            else if (words[i] == "clamp")
            {
                states.Set(D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
                states.Set(D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
            }
            else
                throw BadMaterial{"\"" + words[i] + "\" is not known here"};
        Array<uint32_t> block;
        states.AppendTo(block);
        return {Number(Word(words, 1)), {block.begin(), block.end()}};
    }

    int m_line = 0;
};

// --- Writing

// Places records one behind the other; offsets count from the field that holds them.
class Writer : public ByteWriter
{
public:
    using ByteWriter::ByteWriter;

    // A word that is put in when it is known; answers its place.
    size_t Later()
    {
        U32(0);
        return Position() - sizeof(uint32_t);
    }
    void PointHere(size_t field) { Put(field, static_cast<uint32_t>(Position() - field)); }

    template <typename List>
    void PutWords(size_t field, const List& words)
    {
        PointHere(field);
        WriteList(words);
    }

    // A table of offsets to records, each written by the procedure.
    template <typename List, typename Write>
    void Table(size_t field, const List& records, const Write& write)
    {
        PointHere(field);
        std::vector<size_t> offsets;
        for (size_t i = 0; i < records.size(); ++i)
            offsets.push_back(Later());
        for (size_t i = 0; i < records.size(); ++i)
        {
            PointHere(offsets[i]);
            write(records[i]);
        }
    }

    // Starts a chunk; its size is put in by EndChunk.
    size_t BeginChunk(uint32_t tag)
    {
        U32(tag);
        return Later();
    }
    void EndChunk(size_t size) { Put(size, static_cast<uint32_t>(Position() - size - sizeof(uint32_t))); }
};

class ChunkWriter
{
public:
    ChunkWriter(Writer& out, const Material& material, const std::map<std::string, Program>& programs)
        : m_out(out), m_material(material), m_programs(programs)
    {
        for (const Technique& technique : material.techniques)
            for (const Pass& pass : technique.passes)
            {
                for (const Sampler& sampler : pass.samplers)
                    Place(m_samplers, sampler);
                Place(m_used, pass.pixel);
                if (!pass.vertex.empty())
                    Place(m_used, pass.vertex);
            }
    }

    void Write()
    {
        const size_t size = m_out.BeginChunk(DX9_CHUNK_TAG);
        const size_t samplers = Counted(m_samplers.size());
        const size_t programs = Counted(m_used.size());
        const size_t techniques = Counted(m_material.techniques.size());
        m_out.Table(samplers, m_samplers, [&](const Sampler& sampler) { WriteSampler(sampler); });
        m_out.Table(programs, m_used, [&](const std::string& name) { WriteProgram(name); });
        m_out.Table(techniques, m_material.techniques, [&](const Technique& technique) { WriteTechnique(technique); });
        m_out.EndChunk(size);
    }

private:
    // The place of an element in a list, which gets it if it is new.
    template <typename T>
    static uint32_t Place(std::vector<T>& list, const T& element)
    {
        const auto at = std::find(list.begin(), list.end(), element);
        const auto place = static_cast<uint32_t>(at - list.begin());
        if (at == list.end())
            list.push_back(element);
        return place;
    }

    // A count and the offset behind it.
    size_t Counted(size_t count)
    {
        m_out.U32(static_cast<uint32_t>(count));
        return m_out.Later();
    }

    const Program& Find(const std::string& name) const
    {
        const auto at = m_programs.find(name);
        if (at == m_programs.end())
            throw BadMaterial{"material " + m_material.name + ": there is no program \"" + name + "\""};
        return at->second;
    }

    void WriteSampler(const Sampler& sampler)
    {
        m_out.U32(sampler.texture);
        m_out.PutWords(Counted(sampler.states.size()), sampler.states);
    }

    void WriteProgram(const std::string& name)
    {
        const Program& program = Find(name);
        const size_t size = m_out.BeginChunk(0);
        const size_t tokens = Counted(program.tokens.size());
        const size_t registers = Counted(program.constants.size());
        const size_t names = m_out.Later();
        m_out.PutWords(tokens, program.tokens);
        m_out.PointHere(registers);
        for (const Program::Constant& constant : program.constants)
            m_out.U32(constant.first | constant.count << 16);
        m_out.Table(names, program.constants, [&](const Program::Constant& constant) { m_out.Text(constant.name); });
        m_out.EndChunk(size);
    }

    void WriteTechnique(const Technique& technique)
    {
        m_out.U32(DX9_TECHNIQUE_TAG);
        m_out.U32(0);
        const size_t name = m_out.Later();
        m_out.U32(0);
        const size_t passes = Counted(technique.passes.size());
        uint32_t pixelVersion = 0, vertexVersion = 0x0101;     // that of generated shaders
        for (const Pass& pass : technique.passes)
        {
            pixelVersion = std::max(pixelVersion, Find(pass.pixel).tokens[0] & 0xFFFF);
            if (!pass.vertex.empty())
                vertexVersion = std::max(vertexVersion, Find(pass.vertex).tokens[0] & 0xFFFF);
        }
        m_out.U16(static_cast<uint16_t>(pixelVersion));
        m_out.U16(static_cast<uint16_t>(vertexVersion));
        m_out.PointHere(name);
        m_out.Text(technique.name);
        m_out.Table(passes, technique.passes, [&](const Pass& pass) { WritePass(pass); });
    }

    void WritePass(const Pass& pass)
    {
        Array<uint32_t> render;
        pass.render.AppendTo(render);
        m_out.U32(DX9_PASS_TAG);
        m_out.U32(0);
        const size_t states = Counted(render.Count());
        const size_t samplers = Counted(pass.samplers.size());
        m_out.U32(Place(m_used, pass.pixel));
        m_out.U32(pass.vertex.empty() ? DX9_NO_PROGRAM : Place(m_used, pass.vertex));
        const size_t outputs = Counted(pass.outputs.size());
        const size_t transforms = m_out.Later();
        m_out.U32(pass.keyFlags);
        m_out.U32(pass.flags);
        m_out.PutWords(states, render);
        m_out.PointHere(samplers);
        for (const Sampler& sampler : pass.samplers)
            m_out.U32(Place(m_samplers, sampler));
        m_out.PutWords(outputs, pass.outputs);
        m_out.PutWords(transforms, pass.transforms);
    }

    Writer& m_out;
    const Material& m_material;
    const std::map<std::string, Program>& m_programs;
    std::vector<Sampler> m_samplers;
    std::vector<std::string> m_used;
};

void WriteLayers(Writer& out, const std::vector<Layer>& layers)
{
    const size_t size = out.BeginChunk(GR_MAT_LAYERS_TAG);
    out.U32(static_cast<uint32_t>(layers.size()));
    constexpr uint32_t Layer::*COLUMNS[] = {&Layer::operation, &Layer::coordinates, &Layer::transform, &Layer::flags,
                                            &Layer::texture};
    size_t fields[std::size(COLUMNS)];
    for (size_t& field : fields)
        field = out.Later();
    for (size_t i = 0; i < std::size(COLUMNS); ++i)
    {
        out.PointHere(fields[i]);
        for (const Layer& layer : layers)
            out.U32(layer.*COLUMNS[i]);
    }
    out.EndChunk(size);
}

std::vector<uint8_t> Build(const Material& material, const std::map<std::string, Program>& programs)
{
    std::vector<uint8_t> bytes;
    Writer out(bytes);
    out.U32(GR_MAT_SIGNATURE);
    out.U32(GR_MAT_VERSION);
    const size_t size = out.BeginChunk(GR_MAT_HEADER_TAG);
    for (const uint32_t value : {material.coordinates, material.textures, material.transforms, material.order})
        out.U8(static_cast<uint8_t>(value));
    out.U16(static_cast<uint16_t>(material.flags));
    out.U16(static_cast<uint16_t>(material.cubes));
    for (int level = 0; level < 4; ++level)
        out.U32(ALL_TEXTURES);
    out.EndChunk(size);
    if (!material.layers.empty())
        WriteLayers(out, material.layers);
    if (material.techniques.empty())
        return bytes;

    const size_t start = bytes.size();
    ChunkWriter(out, material, programs).Write();
    // The client refuses chunks that don't fit together: this is the time to hear of it.
    if (!Dx9ReadTechniques(std::span(bytes).subspan(start)))
        throw BadMaterial{"material " + material.name +
                          ": there are too many samplers or outputs, or registers that shaders don't have"};
    return bytes;
}

void WriteArray(std::ostream& out, const std::string& name, const std::vector<uint8_t>& bytes)
{
    constexpr size_t BYTES_IN_LINE = 24;
    out << "constexpr uint8_t " << name << "[] = {";
    for (size_t i = 0; i < bytes.size(); ++i)
        out << (i % BYTES_IN_LINE ? " " : "\n    ") << static_cast<int>(bytes[i]) << ',';
    out << "\n};\n";
}
}

int main(int argc, char** argv)
{
    const bool makesFiles = argc == 4 && std::string_view(argv[1]) == "-files";
    if (argc != 3 && !makesFiles)
    {
        std::fputs(USAGE, stderr);
        return 2;
    }
    const std::string from = argv[argc - 2], to = argv[argc - 1];
    std::ifstream file(from);
    if (!file)
    {
        std::fprintf(stderr, "%s can't be read\n", from.c_str());
        return 1;
    }
    Parser parser;
    std::ostringstream arrays;
    std::map<std::string, std::string> made;     // by the paths of files
    try
    {
        parser.Read(file);
        for (const Material& material : parser.materials)
        {
            const std::vector<uint8_t> bytes = Build(material, parser.programs);
            if (makesFiles)
                made[to + '/' + material.name] = {bytes.begin(), bytes.end()};
            else
                WriteArray(arrays, material.name, bytes);
        }
    }
    catch (const BadMaterial& bad)
    {
        std::fprintf(stderr, "%s:%d: %s\n", from.c_str(), parser.Line(), bad.what.c_str());
        return 1;
    }
    if (!makesFiles)
        made[to] = "// Made by tools/materials.\n" + arrays.str();
    for (const auto& [path, content] : made)
        if (!(std::ofstream(path, std::ios::binary) << content).flush())
        {
            std::fprintf(stderr, "%s can't be written\n", path.c_str());
            return 1;
        }
    return 0;
}
