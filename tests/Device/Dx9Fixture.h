// A core of plain data for the Direct3D 9 layer, and a device that is driven by packets.
#pragma once

#include "Device/RecordingDevice.h"
#include "Graphics/Core/GrFvf.h"
#include "Graphics/Core/GrPerf.h"
#include "Graphics/Device/Dx9/Dx9Ddi.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Support/CheckRecorder.h"
#include "Win/Direct3DFaults.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <optional>
#include <set>

// What the layer asks of the core is answered from here. Ids are chosen by the tests.
struct FakeCore
{
    struct Texture
    {
        DdiTextureInfo info;
        std::vector<ImgPixelFormat> formats = {IMG_ARGB_8888};
        uint32_t color = 0xFFFFFFFF;     // of every pixel
        GrTextureKind kind = GrTextureKind::FLAT;
    };
    struct Geoset
    {
        std::vector<uint16_t> indices;
        uint32_t vertexCount;
    };
    struct Vertices
    {
        std::vector<float> data;
        GrFvf format;
    };

    struct Material
    {
        std::vector<std::vector<GrMatStage>> passes;     // with their terminators
        uint32_t flags = 0;
        std::vector<uint8_t> chunk;
        std::vector<uint32_t> transforms;
    };

    std::map<uint32_t, uint32_t> banks[GR_BANKS];
    struct Program
    {
        std::vector<uint32_t> tokens;
        std::vector<const char*> constantNames;
    };

    uint32_t bank = static_cast<uint32_t>(GrBank::WINDOWED);
    std::set<uint32_t> dirty;     // kinds that the layer marked
    uint32_t resets = 0;
    std::map<uint32_t, Texture> textures;
    std::map<uint32_t, uint32_t> fills;     // how often the pixels of each texture were asked for
    std::map<uint32_t, Geoset> geosets;
    std::map<uint32_t, Vertices> vertices;
    std::map<uint32_t, uint32_t> uploads;     // how often the vertices of each id were asked for
    std::map<uint32_t, Material> materials;
    std::map<uint32_t, Program> programs;     // of materials
    std::map<uint32_t, std::vector<uint32_t>> textureSets;
    std::vector<std::string> constantNames;
    std::vector<GrVector4> constants;
    GrMatrix4x4 view = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};     // the projection does nothing
    GrVector4 bumps[DX9_STAGES] = {};
    std::vector<GrVector4> bones;     // three rows each; none: the transform above
    GrMatrix4x4 textureTransform = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
    GrMatrix transform = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, 0};
    GrPlane depthPlane = {0, 0, 1, 0};
    uint32_t counters[GR_PERF_COUNTERS] = {};
    Vertices dynamic = {{0, 0, 0, 1, 0, 0, 0, 1, 0}, GR_FVF_POSITION};

    static FakeCore& It()
    {
        static FakeCore core;
        return core;
    }
    static DdiCallbacks Callbacks();
};

inline DdiCallbacks FakeCore::Callbacks()
{
    DdiCallbacks c = {};
    c.deviceGetSetting = [](uint32_t, uint32_t kind, uint32_t* value)
    {
        const auto& bank = It().banks[It().bank];
        const auto at = bank.find(kind);
        if (at != bank.end())
            *value = at->second;
        return at != bank.end();
    };
    c.deviceSetSetting = [](uint32_t, uint32_t bank, uint32_t kind, uint32_t value, bool markDirty)
    {
        It().banks[bank][kind] = value;
        if (markDirty)
            It().dirty.insert(kind);
    };
    c.deviceGetBank = [](uint32_t, uint32_t* bank)
    {
        *bank = It().bank;
        return true;
    };
    c.deviceSelectBank = [](uint32_t, uint32_t bank, bool) { It().bank = bank; };
    c.deviceGetWindowTitle = [](uint32_t) { return "Device test"; };
    c.deviceNotifyReset = [](uint32_t) { ++It().resets; };
    c.idMarkResident = [](uint32_t, GrIdType, uint32_t) {};
    c.perfAddCounter = [](uint32_t counter, uint32_t amount) { return It().counters[counter] += amount; };

    c.textureGetInfo = [](uint32_t id) { return It().textures.at(id).info; };
    c.textureGetKind = [](uint32_t id) { return It().textures.at(id).kind; };
    c.textureExists = [](uint32_t id) { return It().textures.contains(id); };
    c.textureReleaseSource = [](uint32_t) {};
    c.textureGetDeviceFormat = [](uint32_t id, uint32_t n, ImgPixelFormat* format, uint32_t* bits)
    {
        const auto& formats = It().textures.at(id).formats;
        if (n >= formats.size())
            return false;
        *format = formats[n];
        *bits = ImgFmtGetBitsPerPixel(formats[n]);
        return true;
    };
    c.textureBlt = [](uint32_t id, void* pixels, const DdiLevelTarget& target)
    {
        const Texture& texture = It().textures.at(id);
        ++It().fills[id];
        const uint32_t width = std::max(texture.info.size.width >> target.level, 1u);
        const uint32_t height = std::max(texture.info.size.height >> target.level, 1u);
        for (uint32_t y = 0; target.format <= IMG_XRGB_8888 && y < height; ++y)
            std::fill_n(reinterpret_cast<uint32_t*>(static_cast<uint8_t*>(pixels) + y * target.pitch), width,
                        texture.color);
    };
    c.textureCubeBlt = [](uint32_t id, uint32_t, void* pixels, const DdiLevelTarget& target)
    { It().Callbacks().textureBlt(id, pixels, target); };
    c.textureBltRect = [](uint32_t id, void* const* levels, ImgPixelFormat, DdiPoint, const DdiSize&,
                          const uint32_t* pitches, const DdiRect& rect, uint32_t)
    {
        for (int32_t y = rect.y0; y < rect.y1; ++y)
            std::fill_n(
                reinterpret_cast<uint32_t*>(static_cast<uint8_t*>(levels[0]) + static_cast<uint32_t>(y) * pitches[0]) +
                    rect.x0,
                rect.x1 - rect.x0, It().textures.at(id).color);
    };

    c.geosetGetIndices = [](uint32_t id)
    {
        const Geoset& geoset = It().geosets.at(id);
        return DdiGeosetIndices{geoset.indices.data(), static_cast<uint32_t>(geoset.indices.size()),
                                geoset.vertexCount};
    };
    c.geosetGetVertices = [](uint32_t id)
    {
        const Vertices& vertices = It().vertices.at(id);
        ++It().uploads[id];
        return DdiGeosetVertices{
            reinterpret_cast<const uint8_t*>(vertices.data.data()),
            static_cast<uint32_t>(vertices.data.size() * sizeof(float) / GrFvfGetSize(vertices.format)),
            vertices.format};
    };
    c.convertFvf = [](void* out, GrFvf format, const void* in, GrFvf from, uint32_t count, const GrMatrix*)
    {
        auto* to = static_cast<uint8_t*>(out);
        const auto* source = static_cast<const uint8_t*>(in);
        for (uint32_t i = 0; i < count; ++i)
            for (GrFvf bit = 1; bit < 0x10000; bit <<= 1)
            {
                const size_t size = GrFvfGetSize(bit);
                if (format & from & bit)
                    std::memcpy(to, source, size);
                to += format & bit ? size : 0;
                source += from & bit ? size : 0;
            }
    };
    c.fvfPlaneDistances = [](float* distances, const void* vertices, GrFvf format, uint32_t count, const GrPlane* plane)
    {
        for (uint32_t i = 0; i < count; ++i)
        {
            float p[3];
            std::memcpy(p, static_cast<const uint8_t*>(vertices) + i * GrFvfGetSize(format), sizeof p);
            distances[i] = plane->a * p[0] + plane->b * p[1] + plane->c * p[2] + plane->d;
        }
    };
    c.materialGetTextures = [](uint32_t set, uint32_t* count) -> const uint32_t*
    {
        *count = static_cast<uint32_t>(It().textureSets.at(set).size());
        return It().textureSets.at(set).data();
    };
    c.materialGetPass =
        [](uint32_t id, uint32_t pass, uint32_t* counts, GrMatStage* stages, uint32_t* flags, bool* last)
    {
        const Material& material = It().materials.at(id);
        *flags = material.flags;
        if (pass >= material.passes.size() || material.passes[pass].size() > counts[pass])
            return false;
        counts[pass] = static_cast<uint32_t>(material.passes[pass].size());
        std::copy(material.passes[pass].begin(), material.passes[pass].end(), stages);
        *last = pass + 1 == material.passes.size();
        return true;
    };
    c.materialGetChunk = [](uint32_t id, uint32_t)
    {
        const Material& material = It().materials.at(id);
        return DdiMaterialChunk{material.chunk.empty() ? nullptr : material.chunk.data(),
                                static_cast<uint32_t>(material.chunk.size()), material.flags,
                                material.transforms.data(), static_cast<uint32_t>(material.transforms.size())};
    };
    c.materialGetProgram = c.materialGetProgram2 = [](uint32_t id)
    {
        const Program& program = It().programs.at(id);
        return DdiProgram{reinterpret_cast<const uint8_t*>(program.tokens.data()),
                          static_cast<uint32_t>(program.tokens.size() * sizeof(uint32_t)), program.constantNames.data(),
                          static_cast<uint32_t>(program.constantNames.size())};
    };
    c.materialIsDataBased = [](uint32_t id) { return !It().materials.at(id).chunk.empty(); };
    c.constantDefine = [](const char* name, uint32_t)
    {
        auto& names = It().constantNames;
        const auto at = std::find(names.begin(), names.end(), name);
        const auto id = static_cast<uint32_t>(at - names.begin());
        if (at == names.end())
            names.emplace_back(name);
        return id;
    };
    c.deviceGetConstants = [](uint32_t, uint32_t* count) -> const GrVector4*
    {
        *count = static_cast<uint32_t>(It().constants.size());
        return It().constants.data();
    };
    c.idExists = [](GrIdType, uint32_t) { return true; };
    c.viewGetMatrices = [](uint32_t, DdiViewMatrices& out) {
        out = {{0, 0, -1}, It().view, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}}};
    };
    c.modelGetTransforms3x4 = [](uint32_t, uint32_t, uint32_t* count) -> const GrVector4*
    {
        const std::vector<GrVector4>& bones = It().bones;
        *count = bones.empty() ? 1 : static_cast<uint32_t>(bones.size() / 3);
        return bones.empty() ? reinterpret_cast<const GrVector4*>(It().transform.rows) : bones.data();
    };
    c.modelGetTextureTransforms = [](uint32_t, uint32_t, const int32_t*, const bool*) -> const GrMatrix4x4*
    {
        static GrMatrix4x4 all[DX9_STAGES];
        std::fill(std::begin(all), std::end(all), It().textureTransform);
        return all;
    };
    c.modelGetBumpMatrices = [](uint32_t, uint32_t, const int32_t*) -> const GrVector4* { return It().bumps; };
    c.modelGetDepthPlanes = [](uint32_t, uint32_t, uint32_t) -> const GrPlane* { return &It().depthPlane; };
    c.modelGetTransforms = [](uint32_t, uint32_t) -> const GrMatrix* { return &It().transform; };
    c.dynamicGetVertexFormat = [](uint32_t) { return It().dynamic.format; };
    c.dynamicGetIndexCount = [](uint32_t) { return 0u; };
    c.dynamicGetVertexCount = [](uint32_t) { return static_cast<uint32_t>(It().dynamic.data.size() / 3); };
    c.dynamicOutputVertices = [](uint32_t, uint32_t, DdiDynamicOutput& output)
    {
        std::memcpy(output.vertices, It().dynamic.data.data(), It().dynamic.data.size() * sizeof(float));
        output.matricesApplied = true;
    };
    return c;
}

// A device without a window, for tests that call the layer's modules on a record of their own. Null when there is none.
inline IDirect3DDevice9* MakeBareDevice(IDirect3D9* root)
{
    D3DPRESENT_PARAMETERS parameters = {.BackBufferWidth = 16,
                                        .BackBufferHeight = 16,
                                        .BackBufferFormat = D3DFMT_X8R8G8B8,
                                        .SwapEffect = D3DSWAPEFFECT_DISCARD,
                                        .Windowed = TRUE,
                                        .EnableAutoDepthStencil = TRUE,
                                        .AutoDepthStencilFormat = D3DFMT_D24S8};
    IDirect3DDevice9* d3d = nullptr;
    root->CreateDevice(0, D3DDEVTYPE_HAL, 0, D3DCREATE_HARDWARE_VERTEXPROCESSING, &parameters, &d3d);
    return d3d;
}

// What a capture gave.
struct Picture
{
    uint32_t calls = 0;
    uint32_t width = 0;
    uint32_t height = 0;
    std::vector<uint32_t> pixels;     // empty when nothing could be read
    uint32_t At(uint32_t x, uint32_t y) const { return pixels.at(y * width + x) & 0xFFFFFF; }
};

// A device of the layer, numbered 0, in a window that no display shows. It works on the real runtime, whose calls are
// recorded.
class Dx9Test : public testing::Test
{
protected:
    static constexpr uint32_t ALL_SETTINGS = 0xFFFFFFFF;
    static inline DdiExecuteProc s_execute = Dx9DdiExecute;     // of which version

    void SetUp() override
    {
        setenv("LP_NUM_THREADS", "0", 0);     // tests already run side by side
        core = FakeCore();
        SetBoth(GR_SET_WIDTH, 64);
        SetBoth(GR_SET_HEIGHT, 48);
        RecordingRoot::Enter();
    }
    void TearDown() override
    {
        if (created)
        {
            EXPECT_EQ(Send(DdiDestroyDevice()), DdiResult::OK);
        }
        GfxFailNothing();
        RecordingRoot::Leave();
    }

    void SetBoth(GrSetting kind, uint32_t value) { core.banks[0][kind] = core.banks[2][kind] = value; }

    // Executes one packet, which its type names, with plain data behind it.
    template <typename Packet, typename Data = uint32_t>
    static DdiResult Send(Packet packet, std::initializer_list<Data> data = {}, uint32_t device = 0)
    {
        alignas(8) uint8_t buffer[1024] = {};
        packet.op = Packet::OPCODE;
        packet.size = DdiPacketSize(sizeof packet + data.size() * sizeof(Data));
        std::memcpy(buffer, &packet, sizeof packet);
        std::copy(data.begin(), data.end(), reinterpret_cast<Data*>(buffer + sizeof packet));
        return s_execute(device, packet.size, buffer);
    }

    static DdiResult Create()
    {
        static DdiCallbacks callbacks;
        callbacks = FakeCore::Callbacks();
        DdiCreateDevice packet = {};
        packet.callbacks = &callbacks;
        return Send(packet);
    }
    static DdiResult Apply(uint32_t dirty)
    {
        DdiSettings packet = {};
        packet.dirty = dirty;
        return Send(packet);
    }
    void Start()
    {
        created = true;
        ASSERT_EQ(Create(), DdiResult::OK);
        ASSERT_EQ(Apply(ALL_SETTINGS), DdiResult::OK);
        RecordingDevice::s_calls.clear();
    }

    static DdiResult Clear(uint32_t color, uint32_t flags = DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH)
    {
        DdiClear packet = {};
        packet.flags = flags;
        packet.color = color;
        return Send(packet);
    }
    static DdiResult Present() { return Send(DdiPresent()); }
    static DdiResult SetTarget(uint32_t texture, bool depth = true)
    {
        DdiRenderTarget packet = {};
        packet.texture = texture;
        packet.flags = depth;
        return Send(packet);
    }

    static inline Picture s_picture;
    static DdiResult Capture()
    {
        s_picture = {};
        DdiCapture packet = {};
        packet.proc =
            [](const DdiCapture&, const void* bits, ImgPixelFormat, uint32_t width, uint32_t height, uint32_t pitch)
        {
            ++s_picture.calls;
            s_picture.width = width;
            s_picture.height = height;
            for (uint32_t y = 0; bits && y < height; ++y)
            {
                const auto* row = reinterpret_cast<const uint32_t*>(static_cast<const uint8_t*>(bits) + y * pitch);
                s_picture.pixels.insert(s_picture.pixels.end(), row, row + width);
            }
        };
        return Send(packet);
    }

    static HWND Window()
    {
        HWND window = 0;
        DdiGetWindow packet = {};
        packet.window = &window;
        Send(packet);
        return window;
    }

    void AddTexture(uint32_t id, uint32_t width, uint32_t height, uint32_t levels = 1, uint32_t flags = 0)
    {
        core.textures[id].info = {{width, height}, levels, flags};
    }

    FakeCore& core = FakeCore::It();
    bool created = false;
};
