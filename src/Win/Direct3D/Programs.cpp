#include "Win/Direct3D/Programs.h"

#include <cstdio>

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

GfxPrograms::~GfxPrograms()
{
    for (const auto& [key, program] : m_programs)
        glDeleteProgram(program.name);
    for (const auto& [key, fragment] : m_fragments)
        glDeleteShader(fragment.shader);
    for (const auto& [key, code] : m_vertex)
        for (const GLuint shader : code->shaders)
            glDeleteShader(shader);
    for (const auto& [key, code] : m_fixed)
        for (const GLuint shader : code->shaders)
            glDeleteShader(shader);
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

GfxPrograms::Fragment* GfxPrograms::FindFragment(const GfxPixelKey& key)
{
    Fragment& fragment = m_fragments[std::string(reinterpret_cast<const char*>(&key), sizeof key)];
    if (fragment.id == 0)
    {
        const ShdPixelSetup setup = Unpack(key.setup);
        fragment.id = m_nextId++;
        fragment.shader = Compile(GL_FRAGMENT_SHADER, "",
                                  key.code ? ShdToGlsl(m_pixelById.at(key.code)->program, setup).text
                                           : GfxStagesToGlsl(key.stages, setup.alphaTest));
    }
    return fragment.shader ? &fragment : nullptr;
}

GfxProgram* GfxPrograms::Find(GfxVertexCode& vertex, bool clipPlanes, const GfxPixelKey& pixel)
{
    const Fragment* fragment = FindFragment(pixel);
    if (!fragment)
        return nullptr;
    const uint64_t key =
        static_cast<uint64_t>(vertex.id) << 33 | static_cast<uint64_t>(clipPlanes) << 32 | fragment->id;
    const auto [entry, fresh] = m_programs.try_emplace(key);
    if (fresh)
    {
        GLuint& shader = vertex.shaders[clipPlanes];
        if (!shader)
            shader = Compile(GL_VERTEX_SHADER, clipPlanes ? "#define CLIP_PLANES\n" : "", vertex.text);
        if (shader)
            entry->second = Link(shader, fragment->shader);
    }
    return entry->second.name ? &entry->second : nullptr;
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
