#include "Win/Direct3D/Programs.h"

#include <algorithm>
#include <cstdio>
#include <utility>

namespace
{
constexpr const char* GLSL_VERSION = "#version 330 core\n";

std::string Bytes(std::span<const DWORD> tokens)
{
    return {reinterpret_cast<const char*>(tokens.data()), tokens.size_bytes()};
}

GLuint Compile(GLenum kind, const char* defines, const std::string& text)
{
    const GLuint shader = glCreateShader(kind);
    const char* parts[] = {GLSL_VERSION, defines, text.c_str()};
    glShaderSource(shader, 3, parts, nullptr);
    glCompileShader(shader);
    GLint good = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &good);
    if (good)
        return shader;
    char log[1024] = "";
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    std::fprintf(stderr, "Direct3D: a shader doesn't compile: %s\n%s", log, text.c_str());
    glDeleteShader(shader);
    return 0;
}

ShdPixelSetup Unpack(uint32_t setup)
{
    return {static_cast<BYTE>(setup), static_cast<BYTE>(setup >> 8), (setup >> 16 & 1) != 0};
}

// The registers that an array has in a program, which may be fewer than its text names.
UINT ArraySize(GLuint program, const char* name)
{
    GLuint index = GL_INVALID_INDEX;
    glGetUniformIndices(program, 1, &name, &index);
    if (index == GL_INVALID_INDEX)
        return 0;
    GLint size = 0;
    glGetActiveUniformsiv(program, 1, &index, GL_UNIFORM_SIZE, &size);
    return static_cast<UINT>(size);
}
}

void GfxPrograms::Clear()
{
    for (const auto& [key, program] : m_programs)
        glDeleteProgram(program.name);
    for (const auto& [key, fragment] : m_fragments)
        glDeleteShader(fragment.shader);
    const auto clear = [](GfxVertexCode& code)
    {
        for (GLuint& shader : code.shaders)
            glDeleteShader(std::exchange(shader, 0));
    };
    for (const auto& [key, code] : m_vertex)
        clear(*code);
    for (const auto& [key, code] : m_fixed)
        clear(*code);
    m_programs.clear();
    m_fragments.clear();
}

bool GfxPrograms::EndPicture()
{
    m_room = std::min(m_room + NEW_IN_EACH, NEW_AT_ONCE);
    m_passedOver = m_refused - std::min(m_refused, m_room);
    m_refused = 0;
    if (m_programs.size() < MOST_PROGRAMS)
        return false;
    Clear();
    return true;
}

GfxVertexCode* GfxPrograms::Vertex(std::span<const DWORD> tokens)
{
    std::string key = Bytes(tokens);
    if (const auto known = m_vertex.find(key); known != m_vertex.end())
        return known->second.get();
    const ShdProgram program = ShdParse(tokens);
    if (!program || program.Pixel())
        return nullptr;
    ShdGlsl glsl = ShdToGlsl(program);
    auto code = std::make_unique<GfxVertexCode>();
    code->id = m_nextId++;
    code->text = std::move(glsl.text);
    code->inputs = std::move(glsl.inputs);
    return (m_vertex[std::move(key)] = std::move(code)).get();
}

GfxVertexCode* GfxPrograms::Fixed(const GfxFixedKey& key)
{
    for (const auto& [known, code] : m_fixed)
        if (known == key)
            return code.get();
    auto code = std::make_unique<GfxVertexCode>();
    code->id = m_nextId++;
    code->text = GfxFixedToGlsl(key);
    code->inputs = GfxFixedInputs();
    return m_fixed.emplace_back(key, std::move(code)).second.get();
}

GfxPixelCode* GfxPrograms::Pixel(std::span<const DWORD> tokens)
{
    std::string key = Bytes(tokens);
    if (const auto known = m_pixel.find(key); known != m_pixel.end())
        return known->second.get();
    ShdProgram program = ShdParse(tokens);
    if (!program || !program.Pixel())
        return nullptr;
    auto code = std::make_unique<GfxPixelCode>();
    code->id = m_nextId++;
    code->program = std::move(program);
    m_pixelById[code->id] = code.get();
    return (m_pixel[std::move(key)] = std::move(code)).get();
}

HRESULT GfxPrograms::Find(GfxVertexCode& vertex, bool clipPlanes, const GfxPixelKey& pixel, GfxProgram*& program)
{
    Fragment& fragment = m_fragments[std::string(reinterpret_cast<const char*>(&pixel), sizeof pixel)];
    if (fragment.id == 0)
        fragment.id = m_nextId++;
    const uint64_t key = static_cast<uint64_t>(vertex.id) << 33 | static_cast<uint64_t>(clipPlanes) << 32 | fragment.id;
    auto entry = m_programs.find(key);
    if (entry == m_programs.end())
    {
        if (m_refused < m_passedOver || m_room == 0)
        {
            ++m_refused;
            return S_FALSE;
        }
        --m_room;
        entry = m_programs.emplace(key, Make(vertex, clipPlanes, pixel, fragment)).first;
    }
    program = &entry->second;
    return program->name ? D3D_OK : D3DERR_DRIVERINTERNALERROR;
}

GfxProgram GfxPrograms::Make(GfxVertexCode& vertex, bool clipPlanes, const GfxPixelKey& pixel, Fragment& fragment)
{
    if (!fragment.shader)
    {
        const ShdPixelSetup setup = Unpack(pixel.setup);
        fragment.shader = Compile(GL_FRAGMENT_SHADER, "",
                                  pixel.code ? ShdToGlsl(m_pixelById.at(pixel.code)->program, setup).text
                                             : GfxStagesToGlsl(pixel.stages, setup.alphaTest));
    }
    GLuint& shader = vertex.shaders[clipPlanes];
    if (!shader)
        shader = Compile(GL_VERTEX_SHADER, clipPlanes ? "#define CLIP_PLANES\n" : "", vertex.text);
    return shader && fragment.shader ? Link(shader, fragment.shader) : GfxProgram();
}

GfxProgram GfxPrograms::Link(GLuint vertex, GLuint fragment)
{
    GfxProgram program;
    program.name = glCreateProgram();
    glAttachShader(program.name, vertex);
    glAttachShader(program.name, fragment);
    glLinkProgram(program.name);
    GLint good = 0;
    glGetProgramiv(program.name, GL_LINK_STATUS, &good);
    if (!good)
    {
        char log[1024] = "";
        glGetProgramInfoLog(program.name, sizeof log, nullptr, log);
        std::fprintf(stderr, "Direct3D: a program doesn't link: %s\n", log);
        glDeleteProgram(program.name);
        return {};
    }
    glDetachShader(program.name, vertex);
    glDetachShader(program.name, fragment);
    glUseProgram(program.name);
    for (GLint unit = 0; unit < static_cast<GLint>(SHD_MAX_SAMPLERS); ++unit)
        if (const GLint sampler = glGetUniformLocation(program.name, ("sampler" + std::to_string(unit)).c_str());
            sampler >= 0)
            glUniform1i(sampler, unit);
    program.vertexConstants = glGetUniformLocation(program.name, "vertexConstants");
    program.pixelConstants = glGetUniformLocation(program.name, "pixelConstants");
    program.device = glGetUniformLocation(program.name, "device");
    program.vertexCount = ArraySize(program.name, "vertexConstants");
    program.pixelCount = ArraySize(program.name, "pixelConstants");
    program.deviceCount = ArraySize(program.name, "device");
    return program;
}
