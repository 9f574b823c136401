// Shader code of a device, translated once each, and the OpenGL programs linked from it.
//
// Code is known by its content: a shader that is released and created again, as around a Reset, costs nothing the
// second time. A program is linked when a draw first needs its pair.
#pragma once

#include "Win/Direct3D/FixedVertex.h"

#include <epoxy/gl.h>

#include <array>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>

// Registers of four floats, each with the number of the change that wrote it last, so that a program is sent only
// what changed since it was last drawn with.
template <UINT COUNT>
class GfxRegisters
{
public:
    void Set(UINT first, const float* values, UINT count)
    {
        ++m_change;
        std::memcpy(&m_values[first], values, count * sizeof m_values[0]);
        for (UINT i = first; i < first + count; ++i)
            m_changed[i] = m_change;
    }
    void Set(UINT index, float x, float y, float z, float w)
    {
        const float value[4] = {x, y, z, w};
        if (std::memcmp(&m_values[index], value, sizeof value) != 0)
            Set(index, value, 1);
    }

    // Sends the uniform array what changed since the change given, and moves that on.
    void Send(GLint location, UINT count, uint64_t& seen) const
    {
        if (seen == m_change)
            return;
        UINT first = 0, end = count;
        while (first < end && m_changed[first] <= seen)
            ++first;
        while (end > first && m_changed[end - 1] <= seen)
            --end;
        if (first < end)
            glUniform4fv(location + static_cast<GLint>(first), static_cast<GLsizei>(end - first),
                         m_values[first].data());
        seen = m_change;
    }

private:
    std::array<std::array<float, 4>, COUNT> m_values{};
    std::array<uint64_t, COUNT> m_changed{};
    uint64_t m_change = 1;     // 32 bits would be used up within hours
};

struct GfxVertexCode
{
    uint32_t id = 0;
    std::string text;
    std::vector<ShdVertexInput> inputs;
    std::array<GLuint, 2> shaders{};     // without and with clip planes
};

struct GfxPixelCode
{
    uint32_t id = 0;
    ShdProgram program;
};

// What a draw without a pixel shader does in one texture stage.
enum class GfxStageTexture : uint32_t
{
    NONE,     // reads as white
    FLAT,
    CUBE,
};

struct GfxStage
{
    uint32_t colorOp : 5 = D3DTOP_OFF;
    uint32_t colorArg1 : 5 = 0;
    uint32_t colorArg2 : 5 = 0;
    uint32_t alphaOp : 5 = D3DTOP_OFF;
    uint32_t alphaArg1 : 5 = 0;
    uint32_t alphaArg2 : 5 = 0;
    uint32_t projected : 2 = 0;
    GfxStageTexture texture = GfxStageTexture::NONE;

    static constexpr uint32_t D3DTOP_OFF = 1;
};
static_assert(sizeof(GfxStage) == 8);
using GfxStages = std::array<GfxStage, SHD_MAX_SAMPLERS>;

// The pixel part of a draw. All of it counts, byte by byte.
struct GfxPixelKey
{
    uint32_t code = 0;      // of a pixel shader; 0: the stages
    uint32_t setup = 0;     // ShdPixelSetup, packed
    GfxStages stages{};
};

struct GfxProgram
{
    GLuint name = 0;
    GLint vertexConstants = -1, pixelConstants = -1, device = -1;
    UINT vertexCount = 0, pixelCount = 0, deviceCount = 0;
    uint64_t vertexSeen = 0, pixelSeen = 0, deviceSeen = 0;
};

class GfxPrograms
{
public:
    ~GfxPrograms() { Clear(); }     // with the device's context current

    // Null for code that is damaged or more than the version offers.
    GfxVertexCode* Vertex(std::span<const DWORD> tokens);
    GfxPixelCode* Pixel(std::span<const DWORD> tokens);

    // The code for draws without a vertex shader.
    GfxVertexCode* Fixed(const GfxFixedKey& key);

    // S_FALSE when it has to wait for a later picture, as this one had too many new ones. An error when the driver refuses
    // it; the error stream has its reason.
    HRESULT Find(GfxVertexCode& vertex, bool clipPlanes, const GfxPixelKey& pixel, GfxProgram*& program);

    // True when there were so many programs that all begin anew.
    bool EndPicture();

private:
    // A driver may need 10 ms and half a megabyte for a program, and more. The first picture of a map has some 20 new ones,
    // that of a new device over 50, and all maps together need 150. There is room for twice as many at once, since models
    // are drawn only once for how they look from afar: what had to wait would be missing there for good.
    static constexpr uint32_t NEW_AT_ONCE = 128, NEW_IN_EACH = 16;
    static constexpr size_t MOST_PROGRAMS = 512;

    struct Fragment
    {
        uint32_t id = 0;
        GLuint shader = 0;
    };

    void Clear();
    GfxProgram Make(GfxVertexCode& vertex, bool clipPlanes, const GfxPixelKey& pixel, Fragment& fragment);
    GfxProgram Link(GLuint vertex, GLuint fragment);

    std::unordered_map<std::string, std::unique_ptr<GfxVertexCode>> m_vertex;     // by tokens
    std::vector<std::pair<GfxFixedKey, std::unique_ptr<GfxVertexCode>>> m_fixed;
    std::unordered_map<std::string, std::unique_ptr<GfxPixelCode>> m_pixel;
    std::unordered_map<uint32_t, GfxPixelCode*> m_pixelById;
    std::unordered_map<std::string, Fragment> m_fragments;     // by the bytes of the key
    std::unordered_map<uint64_t, GfxProgram> m_programs;
    uint32_t m_nextId = 1;

    // New ones that this picture may still have, and that it refused. Of many that wait, those drawn last come first: the
    // interface, with which one leaves such a place.
    uint32_t m_room = NEW_AT_ONCE, m_refused = 0, m_passedOver = 0;
};

// Fragment code for the texture stages.
std::string GfxStagesToGlsl(const GfxStages& stages, bool alphaTest);
