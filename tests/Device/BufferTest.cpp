// Vertices and indices on their way into few large buffers.
#include "Device/Dx9Fixture.h"

#include <cmath>
#include <functional>

class BufferTest : public Dx9Test
{
protected:
    void SetUp() override
    {
        Dx9Test::SetUp();
        g_dx9Core = FakeCore::Callbacks();
        IDirect3D9* root = Dx9BindGetInterface();
        ASSERT_TRUE(root && Dx9BindAcquire());
        device.d3d = MakeBareDevice(root);
        ASSERT_TRUE(device.d3d);
        device.life.boneMatrices = 67;
        RecordingDevice::s_calls.clear();
    }
    void TearDown() override
    {
        Dx9BufferReleaseAll(device);
        Dx9FvfReleaseDeclarations(device);
        Dx9ReleaseInterface(device.d3d);
        Dx9BindRelease();
        Dx9Test::TearDown();
    }

    // Triangles in a row, each one further away.
    void AddGeoset(uint32_t id, uint32_t triangles, GrFvf format = GR_FVF_POSITION)
    {
        FakeCore::Vertices& vertices = core.vertices[id];
        vertices.format = format;
        const uint32_t words = GrFvfGetSize(format) / 4;
        vertices.data.assign(size_t(triangles) * 3 * words, 0);
        core.geosets[id] = {{}, triangles * 3};
        for (uint32_t i = 0; i < triangles * 3; ++i)
        {
            vertices.data[i * words + 2] = static_cast<float>(i / 3);
            core.geosets[id].indices.push_back(static_cast<uint16_t>(i));
        }
    }

    Dx9Geometry Draw(uint32_t id, uint32_t flags = 0, uint32_t materialFlags = 0)
    {
        DdiDrawPart part = {};
        part.geometry = part.vertices = id;
        part.flags = flags;
        const Dx9Geometry geometry = Dx9BufferGetGeoset(device, materialFlags, part);
        if (geometry.vertices)
        {
            Dx9BufferSetStream(device, geometry.vertices);
            Dx9BufferSetIndices(device, geometry.indices);
        }
        return geometry;
    }

    Dx9Device device;
};

TEST_F(BufferTest, UploadsOnceAndBindsOnce)
{
    AddGeoset(1, 10);
    AddGeoset(2, 20);
    for (int frame = 0; frame < 3; ++frame)
    {
        const Dx9Geometry first = Draw(1);
        const Dx9Geometry second = Draw(2);
        EXPECT_EQ(Dx9BufferGetRange(first.vertices).count, 30u);
        EXPECT_EQ(Dx9BufferGetRange(second.vertices).first, 30u);
        EXPECT_EQ(Dx9BufferGetRange(second.indices).first, 30u);
        Dx9BufferBeginFrame(device);
    }
    EXPECT_EQ(core.uploads[1], 1u);
    EXPECT_EQ(RecordingDevice::Count("CreateVertexBuffer"), 1u);
    EXPECT_EQ(RecordingDevice::Count("SetStreamSource"), 1u);
    EXPECT_EQ(RecordingDevice::Count("SetIndices"), 1u);

    // Another size of vertices starts at a whole vertex, in the same buffer.
    AddGeoset(3, 1, GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TEXCOORD0);
    const Dx9Geometry wide = Draw(3);
    EXPECT_EQ(Dx9BufferGetRange(wide.vertices).first, (90 * 12 + 31) / 32u);
    EXPECT_EQ(RecordingDevice::Count("SetStreamSource"), 2u);

    // What the core released is gone, and what it makes under the same id is new.
    Dx9BufferReleaseVertices(device, 1);
    Draw(1);
    EXPECT_EQ(core.uploads[1], 2u);
}

TEST_F(BufferTest, LargeGeosetsHaveTheirOwnBuffers)
{
    AddGeoset(1, 4854);     // 174744 bytes
    AddGeoset(2, 4855);     // 174780 bytes
    AddGeoset(3, 10);
    Draw(1);
    Draw(2);
    Draw(3);
    EXPECT_EQ(RecordingDevice::Count("CreateVertexBuffer"), 2u);
    EXPECT_EQ(Dx9BufferGetRange(Draw(2).vertices).first, 0u);
}

TEST_F(BufferTest, IdleBuffersGoAndComeBack)
{
    AddGeoset(1, 10);
    Draw(1);
    for (int frame = 0; frame < 602; ++frame)
        Dx9BufferBeginFrame(device);
    EXPECT_EQ(core.uploads[1], 1u);
    EXPECT_TRUE(Draw(1).vertices);
    EXPECT_EQ(core.uploads[1], 2u);
}

TEST_F(BufferTest, SpentBuffersAreUsedAgain)
{
    AddGeoset(0, 10);
    Draw(0);
    // Geosets that come and go fill the buffer, although little of it is in use.
    for (uint32_t id = 1; id < 100; ++id)
    {
        AddGeoset(id, 1000);     // 36000 bytes
        Draw(id);
        Dx9BufferReleaseVertices(device, id);
        Dx9BufferReleaseIndices(device, id);
        Draw(0);
        Dx9BufferBeginFrame(device);
    }
    EXPECT_LE(RecordingDevice::Count("CreateVertexBuffer"), 2u);
    EXPECT_GT(core.uploads[0], 2u);
}

TEST_F(BufferTest, GeosetsFindTheWayOutOfBuffersThatAreLost)
{
    constexpr uint32_t GEOSETS = 6, RELEASED = 2, PASSING = GEOSETS;
    const struct
    {
        const char* what;
        std::function<void()> lose;
    } cases[] = {
        {"idle",
         [&]
         {
             for (int frame = 0; frame < 602; ++frame)
                 Dx9BufferBeginFrame(device);
         }},
        {"spent",
         [&]
         {
             for (int i = 0; i < 6; ++i)
             {
                 AddGeoset(PASSING, 1000);     // 36000 bytes
                 Draw(PASSING);
                 Dx9BufferReleaseVertices(device, PASSING);
             }
             Dx9BufferBeginFrame(device);
         }},
        {"reset", [&] { Dx9BufferReleaseAll(device); }},
    };
    for (const auto& c : cases)
    {
        const auto drawAll = [&]
        {
            for (uint32_t id = 0; id < GEOSETS; ++id)
            {
                EXPECT_TRUE(Draw(id).vertices) << c.what;
            }
        };
        for (uint32_t id = 0; id < GEOSETS; ++id)
            AddGeoset(id, 10);
        drawAll();
        Dx9BufferReleaseVertices(device, RELEASED);     // leaves the others where they are
        Dx9BufferBeginFrame(device);
        drawAll();
        core.uploads.clear();
        c.lose();
        core.uploads.erase(PASSING);
        EXPECT_TRUE(core.uploads.empty()) << c.what;
        for (int frame = 0; frame < 3; ++frame)
        {
            drawAll();
            Dx9BufferBeginFrame(device);
        }
        for (uint32_t id = 0; id < GEOSETS; ++id)
            EXPECT_EQ(core.uploads[id], 1u) << c.what << ": " << id;
    }
}

TEST_F(BufferTest, BonesBeyondTheShaderAreSkinnedHere)
{
    constexpr GrFvf SKINNED = GR_FVF_POSITION | GR_FVF_MATRIX_INDEX;
    AddGeoset(1, 1, SKINNED);
    std::vector<float>& data = core.vertices[1].data;
    std::ranges::fill(data, 0.0f);
    const size_t first = 3, last = data.size() - 1;
    const auto setBone = [&](size_t place, uint32_t bone) { std::memcpy(&data[place], &bone, sizeof bone); };
    for (const size_t place : {first, last})
    {
        setBone(place, 67);
        EXPECT_TRUE(Draw(1).transformed);
        EXPECT_EQ(Draw(1).format, D3DFVF_XYZ);
        setBone(place, 0);
    }
    setBone(last, 66);
    const Dx9Geometry onDevice = Draw(1);
    EXPECT_FALSE(onDevice.transformed);
    EXPECT_EQ(onDevice.format, D3DFVF_XYZB1 | D3DFVF_LASTBETA_D3DCOLOR);
}

TEST_F(BufferTest, MaterialsAddWhatTheyNeed)
{
    constexpr GrFvf POSITION = GR_FVF_POSITION;
    constexpr GrFvf FRAME = GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BINORMAL;
    const struct
    {
        GrFvf format;
        uint32_t material;
        uint32_t expected;
    } cases[] = {
        {POSITION, 0, D3DFVF_XYZ},
        {POSITION, 0x80000, D3DFVF_XYZ | D3DFVF_NORMAL},
        {POSITION | GR_FVF_COLOR, 0x80000, D3DFVF_XYZ | D3DFVF_DIFFUSE},
        {POSITION | GR_FVF_COLOR, 0x100000, D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_NORMAL},
        {POSITION | GR_FVF_PACKED_FRAME, 0x180000, D3DFVF_XYZ | DX9_FVF_PACKED_FRAME},
        {POSITION | FRAME, 0x200000, D3DFVF_XYZ | DX9_FVF_PACKED_FRAME},
        {POSITION | GR_FVF_COLOR | GR_FVF_TANGENT | GR_FVF_TEXCOORD0 * 3, 0,
         D3DFVF_XYZ | D3DFVF_DIFFUSE | DX9_FVF_TANGENT | 0x200},
    };
    for (uint32_t id = 0; id < std::size(cases); ++id)
    {
        AddGeoset(id, 1, cases[id].format);
        const uint32_t format = Draw(id, 0, cases[id].material).format;
        EXPECT_EQ(format, cases[id].expected) << "case " << id;
        RecordingDevice::s_calls.clear();
        Dx9FvfSetVertexFormat(device, format);
        Dx9FvfSetVertexFormat(device, format);
        const bool declared = (format & DX9_FVF_DECLARED) != 0;
        EXPECT_EQ(RecordingDevice::Count(declared ? "SetVertexDeclaration" : "SetFVF"), 2u);
        EXPECT_LE(RecordingDevice::Count("CreateVertexDeclaration"), 1u);
    }
}

TEST_F(BufferTest, FailuresDrawNothingAndAreTriedAgain)
{
    AddGeoset(1, 10);
    // Evicting textures helps, and main memory is the last resort.
    GfxFailNext(GfxCall::CREATE_VERTEX_BUFFER, D3DERR_OUTOFVIDEOMEMORY, 2);
    EXPECT_TRUE(Draw(1).vertices);
    EXPECT_EQ(RecordingDevice::Count("CreateVertexBuffer"), 3u);

    AddGeoset(2, 10);
    GfxFailNext(GfxCall::LOCK_BUFFER, D3DERR_INVALIDCALL);
    EXPECT_FALSE(Draw(2).vertices);
    EXPECT_TRUE(Draw(2).vertices);
    EXPECT_FALSE(device.life.driverError);

    AddGeoset(3, 10000);
    GfxFailNext(GfxCall::CREATE_VERTEX_BUFFER, D3DERR_DRIVERINTERNALERROR);
    EXPECT_FALSE(Draw(3).vertices);
    EXPECT_TRUE(device.life.driverError);
}

TEST_F(BufferTest, DynamicGeosetsLastOneFrame)
{
    DdiDrawPart part = {};
    for (int frame = 0; frame < 700; ++frame)
    {
        for (uint32_t i = 0; i < 3; ++i)
        {
            const Dx9Geometry geometry = Dx9BufferGetDynaset(device, part);
            ASSERT_TRUE(geometry.vertices);
            EXPECT_EQ(Dx9BufferGetRange(geometry.vertices).first, i * 3);
            EXPECT_FALSE(geometry.indices);
            EXPECT_TRUE(geometry.transformed);
            Dx9BufferSetStream(device, geometry.vertices);
        }
        Dx9BufferBeginFrame(device);
    }
    EXPECT_EQ(RecordingDevice::Count("CreateVertexBuffer"), 1u);
}

TEST_F(BufferTest, SortsTrianglesFromFarToNear)
{
    // Four corners a step apart in depth, and one that is nowhere.
    core.vertices[1] = {{0, 0, 0, 0, 0, 1, 0, 0, 2, 0, 0, 3, 0, 0, NAN}, GR_FVF_POSITION};
    const std::vector<uint16_t> source = {0, 1, 2, 0, 0, 3, 1, 1, 2, 0, 2, 1, 4, 4, 4};
    const struct
    {
        uint32_t flags;
        std::vector<uint16_t> expected;
    } cases[] = {
        {0x20000, {4, 4, 4, 1, 1, 2, 0, 0, 3, 0, 1, 2, 0, 2, 1}},     // by the nearest corner
        {0x40000, {4, 4, 4, 1, 1, 2, 0, 0, 3, 0, 1, 2, 0, 2, 1}},     // by the sum
        {0x80000, {4, 4, 4, 0, 0, 3, 0, 1, 2, 0, 2, 1, 1, 1, 2}},     // by the farthest
    };
    for (const auto& c : cases)
    {
        DdiDrawPart part = {};
        part.vertices = 1;
        part.flags = c.flags;
        std::vector<uint16_t> sorted(source.size());
        Dx9BufferSortTriangles(part, {source.data(), static_cast<uint32_t>(source.size()), 5}, sorted.data());
        EXPECT_EQ(sorted, c.expected) << std::hex << c.flags;
    }

    // Sorted indices are made for each draw.
    AddGeoset(2, 3);
    Draw(2, 0x20000);
    Draw(2, 0x20000);
    EXPECT_EQ(core.uploads[2], 3u);     // once as vertices, twice to sort
}
