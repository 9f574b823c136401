// Draws through command packets beside the same draws written straight in OpenGL. Pixels are few, so that calls count
// and not the filling.
#include "Graphics/Device/Dx9/Dx9Ddi.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Support/Figure.h"
#include "Support/PlainGl.h"

#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>

namespace
{
constexpr uint32_t EDGE = 16;
uint32_t s_edge = EDGE;     // of our window
constexpr uint32_t DRAWS = 2000;
constexpr uint32_t TEXTURES = 16;
constexpr uint32_t MATERIALS = 3;
constexpr uint32_t TRIANGLES = 100;
constexpr uint32_t VERTICES = TRIANGLES + 2;
constexpr uint32_t NO_DEPTH_WRITE = 0x100, COLOR_FACTOR = 0x20000;

struct Vertex
{
    float x, y, z, u, v;
};

// A strip of triangles, as a list with indices.
struct Strip
{
    std::array<Vertex, VERTICES> vertices;
    std::array<uint16_t, 3 * TRIANGLES> indices;

    Strip()
    {
        for (uint32_t i = 0; i < VERTICES; ++i)
            vertices[i] = {static_cast<float>(i / 2) / 50 - 0.5f, i % 2 ? 0.2f : -0.2f, 0.5f, static_cast<float>(i % 7),
                           static_cast<float>(i % 5)};
        for (uint32_t i = 0; i < TRIANGLES; ++i)
            for (uint32_t k = 0; k < 3; ++k)
                indices[3 * i + k] = static_cast<uint16_t>(i + k);
    }
};
const Strip s_strip;

constexpr uint32_t ColorOf(uint32_t draw)
{
    return 0xFF000000 | draw * 0x1357;
}
float ShiftOf(uint32_t draw)
{
    return static_cast<float>(draw % 100) / 1000;
}

// The least core that the layer can draw with. Models and texture sets are numbers from 0 on.
DdiCallbacks Core()
{
    DdiCallbacks c = {};
    c.materialGetTextures = [](uint32_t set, uint32_t* count) -> const uint32_t*
    {
        static uint32_t texture;
        texture = set;
        *count = 1;
        return &texture;
    };
    c.materialGetPass =
        [](uint32_t material, uint32_t, uint32_t* counts, GrMatStage* stages, uint32_t* flags, bool* last)
    {
        constexpr int32_t BLEND_MODES[MATERIALS] = {0, 3, 11};
        stages[0] = {GR_ARG_TEXTURE_COLOR | GR_ARG_COMBINE_COLOR_A, 13, 16, 0, 0, 0, -1, -1, -1};
        stages[1] = {0, BLEND_MODES[material], GR_STAGE_END, 0, -1, GR_STAGE_UNUSED, -1, -1, -1};
        counts[0] = 2;
        *flags = COLOR_FACTOR;
        *last = true;
        return true;
    };
    c.materialIsDataBased = [](uint32_t) { return false; };
    c.deviceGetConstants = [](uint32_t, uint32_t* count) -> const GrVector4*
    {
        *count = 0;
        return nullptr;
    };
    c.deviceGetSetting = [](uint32_t, uint32_t kind, uint32_t* value)
    {
        if (kind == GR_SET_WIDTH || kind == GR_SET_HEIGHT)
            *value = s_edge;
        return kind == GR_SET_WIDTH || kind == GR_SET_HEIGHT;
    };
    c.deviceGetBank = [](uint32_t, uint32_t* bank)
    {
        *bank = static_cast<uint32_t>(GrBank::WINDOWED);
        return true;
    };
    c.deviceGetWindowTitle = [](uint32_t) { return ""; };
    c.deviceSetSetting = [](uint32_t, uint32_t, uint32_t, uint32_t, bool) {};
    c.deviceSelectBank = [](uint32_t, uint32_t, bool) {};
    c.deviceNotifyReset = [](uint32_t) {};
    c.idMarkResident = [](uint32_t, GrIdType, uint32_t) {};
    c.idExists = [](GrIdType, uint32_t) { return true; };
    c.convertFvf = [](void* out, GrFvf, const void* in, GrFvf, uint32_t count, const GrMatrix*)
    { std::memcpy(out, in, count * sizeof(Vertex)); };
    // A geoset's number is how many triangles it has.
    c.geosetGetIndices = [](uint32_t triangles) {
        return DdiGeosetIndices{s_strip.indices.data(), 3 * triangles, triangles + 2};
    };
    c.geosetGetVertices = [](uint32_t)
    {
        return DdiGeosetVertices{reinterpret_cast<const uint8_t*>(s_strip.vertices.data()), VERTICES,
                                 GR_FVF_POSITION | GR_FVF_TEXCOORD0};
    };
    c.viewGetMatrices = [](uint32_t, DdiViewMatrices& out)
    {
        constexpr GrMatrix4x4 IDENTITY = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
        out = {{0, 0, -1}, IDENTITY, IDENTITY};
    };
    c.modelGetTransforms3x4 = [](uint32_t model, uint32_t, uint32_t* count) -> const GrVector4*
    {
        static GrVector4 rows[3] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
        rows[0].w = ShiftOf(model);
        rows[1].w = -ShiftOf(model);
        *count = 1;
        return rows;
    };
    c.textureGetInfo = [](uint32_t) { return DdiTextureInfo{{4, 4}, 1, 0}; };
    c.textureGetDeviceFormat = [](uint32_t, uint32_t n, ImgPixelFormat* format, uint32_t* bits)
    {
        *format = IMG_ARGB_8888;
        *bits = 32;
        return n == 0;
    };
    c.textureGetKind = [](uint32_t) { return GrTextureKind::FLAT; };
    c.textureExists = [](uint32_t) { return true; };
    c.textureReleaseSource = [](uint32_t) {};
    c.textureBlt = [](uint32_t, void* pixels, const DdiLevelTarget& target)
    { std::memset(pixels, 0, 4 * target.pitch); };
    c.perfAddCounter = [](uint32_t, uint32_t) { return 0u; };
    c.perfGraphGetData = [](uint32_t)
    {
        static const char16_t* const names[] = {u"One", u"Two", u"Three"};
        static const uint32_t colors[] = {0xFFFF0000, 0xFF00FF00, 0xFF0000FF};
        static float values[3] = {};
        for (float& value : values)
            value = std::fmod(value * 1.1f + 1, 100.0f);
        return DdiPerfGraphData{u"Graph", 3, names, colors, values, 0, 100, 3, names, ~0u};
    };
    return c;
}

class Packets
{
public:
    template <typename Packet>
    Packet& Add(DdiOp op)
    {
        Packet packet = {};
        packet.op = op;
        packet.size = DdiPacketSize(sizeof packet);
        const size_t at = m_words.size();
        m_words.resize(at + packet.size / 8);
        std::memcpy(&m_words[at], &packet, sizeof packet);
        return *reinterpret_cast<Packet*>(&m_words[at]);
    }
    uint32_t Size() const { return static_cast<uint32_t>(m_words.size() * 8); }
    DdiPacket* First() { return reinterpret_cast<DdiPacket*>(m_words.data()); }
    DdiResult Run(DdiExecuteProc execute = Dx9DdiExecute) const
    {
        return execute(DeviceOf(execute), Size(), m_words.data());
    }

private:
    static uint32_t DeviceOf(DdiExecuteProc execute) { return execute == Dx8DdiExecute; }

    std::vector<uint64_t> m_words;
};

void Require(DdiResult result)
{
    if (result != DdiResult::OK)
        std::abort();
}

void OpenDevice(uint32_t edge, DdiExecuteProc execute = Dx9DdiExecute)
{
    static DdiCallbacks core = Core();
    s_edge = edge;
    Packets start;
    start.Add<DdiCreateDevice>(DdiOp::CREATE_DEVICE).callbacks = &core;
    start.Add<DdiSettings>(DdiOp::SETTINGS).dirty = 0xFFFFFFFF;
    Require(start.Run(execute));
}

void CloseDevice(DdiExecuteProc execute = Dx9DdiExecute)
{
    Packets end;
    end.Add<DdiDestroyDevice>(DdiOp::DESTROY_DEVICE);
    Require(end.Run(execute));
}

Packets MakeFrame(uint32_t triangles)
{
    Packets frame;
    frame.Add<DdiDrawBatch>(DdiOp::DRAW_BATCH);
    for (uint32_t i = 0; i < DRAWS; ++i)
    {
        auto& material = frame.Add<DdiMaterial>(DdiOp::MATERIAL);
        material.material = i % MATERIALS;
        material.flags = COLOR_FACTOR | (i % 2 ? 0 : NO_DEPTH_WRITE);
        frame.Add<DdiTextureSet>(DdiOp::TEXTURE_SET).textureSet = i % TEXTURES;
        auto& draw = frame.Add<DdiDrawPart>(DdiOp::DRAW_GEOSET);
        draw.model = i;
        draw.geometry = triangles;
        draw.color = ColorOf(i);
    }
    static_cast<DdiDrawBatch*>(frame.First())->totalSize = frame.Size();
    return frame;
}

void CompareDraws(const char* name, uint32_t triangles)
{
    // Ours
    OpenDevice(EDGE);
    const Packets frame = MakeFrame(triangles);
    Packets show;
    show.Add<DdiPresent>(DdiOp::PRESENT);
    const auto ours = [&]
    {
        Require(frame.Run());
        Require(show.Run());
        glFinish();     // what other threads have left to do belongs to the side that asked for it
    };

    // The same by hand
    PlainGl plain(EDGE);
    GLuint buffers[2];
    glGenBuffers(2, buffers);
    glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
    glBufferData(GL_ARRAY_BUFFER, sizeof s_strip.vertices, s_strip.vertices.data(), GL_STATIC_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, sizeof s_strip.indices, s_strip.indices.data(), GL_STATIC_DRAW);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), nullptr);
    glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), reinterpret_cast<void*>(12));
    glEnableVertexAttribArray(0);
    glEnableVertexAttribArray(1);
    std::array<GLuint, TEXTURES> textures;
    const std::array<uint32_t, 16> texels = {};
    glGenTextures(TEXTURES, textures.data());
    for (const GLuint texture : textures)
    {
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 4, 4, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, texels.data());
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    }
    const GLuint program = PlainGl::Program(
        "#version 330 core\nlayout(location = 0) in vec3 position;\nlayout(location = 1) in vec2 texcoord;\n"
        "uniform vec4 rows[4];\nout vec2 at;\nvoid main()\n{\n    vec4 p = vec4(position, 1.0);\n"
        "    gl_Position = vec4(dot(p, rows[0]), dot(p, rows[1]), dot(p, rows[2]), dot(p, rows[3]));\n"
        "    at = texcoord;\n}\n",
        "#version 330 core\nuniform sampler2D picture;\nuniform vec4 color;\nin vec2 at;\nout vec4 result;\n"
        "void main()\n{\n    result = texture(picture, at) * color;\n}\n");
    const GLint rows = glGetUniformLocation(program, "rows"), color = glGetUniformLocation(program, "color");
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    const auto rival = [&]
    {
        plain.Use();
        for (uint32_t i = 0; i < DRAWS; ++i)
        {
            const float shift = ShiftOf(i);
            const float matrix[] = {1, 0, 0, shift, 0, 1, 0, -shift, 0, 0, 1, 0, 0, 0, 0, 1};
            glUniform4fv(rows, 4, matrix);
            const uint32_t argb = ColorOf(i);
            glUniform4f(color, static_cast<float>(argb >> 16 & 0xFF) / 255, static_cast<float>(argb >> 8 & 0xFF) / 255,
                        static_cast<float>(argb & 0xFF) / 255, 1);
            glBindTexture(GL_TEXTURE_2D, textures[i % TEXTURES]);
            if (i % MATERIALS)
            {
                glEnable(GL_BLEND);
                glBlendFunc(GL_ONE, i % MATERIALS == 1 ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA);
            }
            else
                glDisable(GL_BLEND);
            glDepthMask(i % 2);
            glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(3 * triangles), GL_UNSIGNED_SHORT, nullptr);
        }
        glFinish();
    };
    CompareSpeed<ProcessorClock>(name, 1 / 2.0, ours, rival);
    CloseDevice();
}
}

BENCH(DrawsThroughPackets)
{
    CompareDraws("Draws through packets, 2,000 of 100 triangles", TRIANGLES);
    CompareDraws("Draws through packets, 2,000 of 1 triangle", 1);
}

// Both versions draw the same.
BENCH(DrawsThroughDirect3D8)
{
    OpenDevice(EDGE);
    OpenDevice(EDGE, Dx8DdiExecute);
    const Packets frame = MakeFrame(TRIANGLES);
    Packets show;
    show.Add<DdiPresent>(DdiOp::PRESENT);
    const auto draw = [&](DdiExecuteProc execute)
    {
        Require(frame.Run(execute));
        Require(show.Run(execute));
        glFinish();
    };
    CompareSpeed<ProcessorClock>(
        "2,000 draws through Direct3D 8, beside Direct3D 9", 0.8, [&] { draw(Dx8DdiExecute); },
        [&] { draw(Dx9DdiExecute); });
    CloseDevice(Dx8DdiExecute);
    CloseDevice();
}

// A frame with performance graphs over it beside the same without.
BENCH(FrameWithGraphs)
{
    OpenDevice(800);
    const Packets frame = MakeFrame(TRIANGLES);
    const auto draw = [&](uint32_t mode)
    {
        Packets show;
        show.Add<DdiOverlayMode>(DdiOp::OVERLAY_MODE).mode = mode;
        show.Add<DdiPerfGraph>(DdiOp::PERF_GRAPH).graph = 1;
        show.Add<DdiPresent>(DdiOp::PRESENT);
        Require(frame.Run());
        Require(show.Run());
        glFinish();
    };
    CompareSpeed<ProcessorClock>(
        "A frame of 2,000 draws with graphs, beside one without", 1 / 1.1, [&] { draw(1); }, [&] { draw(0); });
    CloseDevice();
}
