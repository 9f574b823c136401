// Geometry that changes with every frame on its way to the device, beside the same written straight in OpenGL.
#include "Graphics/Core/GrFvf.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Support/Figure.h"
#include "Win/Direct3D/GlContext.h"

#include <cstdlib>
#include <cstring>
#include <vector>

namespace
{
constexpr uint32_t GEOSETS = 1000;
constexpr uint32_t VERTICES = 60;
constexpr GrFvf FORMAT = GR_FVF_POSITION | GR_FVF_COLOR | GR_FVF_TEXCOORD0;
constexpr uint32_t STRIDE = GrFvfGetSize(FORMAT);
constexpr size_t GEOSET_BYTES = size_t(VERTICES) * STRIDE;

const std::vector<uint8_t> s_vertices(GEOSET_BYTES, 1);

DdiCallbacks Callbacks()
{
    DdiCallbacks callbacks = {};
    callbacks.dynamicGetVertexFormat = [](uint32_t) { return FORMAT; };
    callbacks.dynamicGetVertexCount = [](uint32_t) { return VERTICES; };
    callbacks.dynamicGetIndexCount = [](uint32_t) { return 0u; };
    callbacks.modelGetTransforms = [](uint32_t, uint32_t) -> const GrMatrix* { return nullptr; };
    callbacks.dynamicOutputVertices = [](uint32_t, uint32_t, DdiDynamicOutput& output)
    { std::memcpy(output.vertices, s_vertices.data(), GEOSET_BYTES); };
    return callbacks;
}
}

BENCH(DynamicGeosets)
{
    g_dx9Core = Callbacks();
    Dx9Device device;
    D3DPRESENT_PARAMETERS parameters = {.BackBufferWidth = 16,
                                        .BackBufferHeight = 16,
                                        .BackBufferFormat = D3DFMT_X8R8G8B8,
                                        .SwapEffect = D3DSWAPEFFECT_DISCARD,
                                        .Windowed = TRUE};
    IDirect3D9* root = Dx9BindGetInterface();
    if (!root ||
        FAILED(root->CreateDevice(0, D3DDEVTYPE_HAL, 0, D3DCREATE_HARDWARE_VERTEXPROCESSING, &parameters, &device.d3d)))
        std::abort();
    const auto ours = [&]
    {
        const DdiDrawPart part = {};
        for (uint32_t i = 0; i < GEOSETS; ++i)
            Dx9BufferSetStream(device, Dx9BufferGetDynaset(device, part).vertices);
        Dx9BufferBeginFrame(device);
    };

    std::string missing;
    const std::unique_ptr<GlContext> gl = GlContext::Create(missing);
    gl->Use();
    GLuint buffer = 0;
    GLuint array = 0;
    glGenVertexArrays(1, &array);
    glBindVertexArray(array);
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    const auto rival = [&]
    {
        gl->Use();
        glBufferData(GL_ARRAY_BUFFER, GEOSETS * GEOSET_BYTES, nullptr, GL_STREAM_DRAW);
        for (uint32_t i = 0; i < GEOSETS; ++i)
        {
            void* data = glMapBufferRange(GL_ARRAY_BUFFER, static_cast<GLintptr>(i * GEOSET_BYTES), GEOSET_BYTES,
                                          GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT);
            std::memcpy(data, s_vertices.data(), GEOSET_BYTES);
            glUnmapBuffer(GL_ARRAY_BUFFER);
        }
    };
    CompareSpeed("device layer, 1,000 dynamic geosets, beside mapping them in OpenGL", 0.5, ours, rival);
    Dx9BufferReleaseAll(device);
    device.d3d->Release();
}
