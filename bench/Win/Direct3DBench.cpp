// Direct3D beside the same work written straight in OpenGL. Pixels are few, so that calls count and not the filling.
#include "Graphics/Shader/ShaderTokens.h"
#include "Support/Figure.h"
#include "Support/PlainGl.h"
#include "Win/Direct3D9.h"
#include "Win/Memory.h"

#include <array>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string>

#include <unistd.h>

namespace
{
constexpr UINT EDGE = 16;
constexpr int DRAWS = 2000;
constexpr int TEXTURES = 16;
constexpr UINT TRIANGLES = 100;
constexpr UINT VERTICES = TRIANGLES + 2;

struct Vertex
{
    float x, y, z, u, v;
};

// A strip of triangles, as a list with indices.
std::array<Vertex, VERTICES> MakeVertices()
{
    std::array<Vertex, VERTICES> vertices;
    for (UINT i = 0; i < VERTICES; ++i)
        vertices[i] = {static_cast<float>(i / 2) / 50 - 0.5f, i % 2 ? 0.2f : -0.2f, 0.5f, static_cast<float>(i % 7),
                       static_cast<float>(i % 5)};
    return vertices;
}

std::array<WORD, 3 * TRIANGLES> MakeIndices()
{
    std::array<WORD, 3 * TRIANGLES> indices;
    for (UINT i = 0; i < TRIANGLES; ++i)
        for (UINT k = 0; k < 3; ++k)
            indices[3 * i + k] = static_cast<WORD>(i + k);
    return indices;
}

// What one draw changes: a matrix and a colour, the texture, the blending, the depth test.
std::array<std::array<float, 4>, 5> Constants(int draw)
{
    const float shift = static_cast<float>(draw % 100) / 1000;
    return {{{1, 0, 0, shift}, {0, 1, 0, -shift}, {0, 0, 1, 0}, {0, 0, 0, 1}, {1, shift, 0.5f, 0.7f}}};
}

class Device
{
public:
    Device()
    {
        root = Direct3DCreate9(D3D_SDK_VERSION);
        Require(root && root->CreateDevice(0, D3DDEVTYPE_HAL, 0, D3DCREATE_HARDWARE_VERTEXPROCESSING, &parameters,
                                           &device) == D3D_OK,
                "making a device");
        Start();
    }
    ~Device()
    {
        device->Release();
        root->Release();
    }

    void Reset()
    {
        device->EndScene();
        Require(device->Reset(&parameters) == D3D_OK, "resetting the device");
        Start();
    }

    IDirect3D9* root = nullptr;
    IDirect3DDevice9* device = nullptr;

private:
    void Start()
    {
        device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
        device->BeginScene();
    }

    D3DPRESENT_PARAMETERS parameters = {.BackBufferWidth = EDGE,
                                        .BackBufferHeight = EDGE,
                                        .BackBufferFormat = D3DFMT_X8R8G8B8,
                                        .SwapEffect = D3DSWAPEFFECT_DISCARD,
                                        .Windowed = TRUE,
                                        .EnableAutoDepthStencil = TRUE,
                                        .AutoDepthStencilFormat = D3DFMT_D24S8};
};

constexpr const char* VERTEX_CODE =
    "vs_1_1\ndcl_position v0\ndcl_texcoord v7\nm4x4 oPos, v0, c0\nmov oD0, c4\nmov oT0.xy, v7\n";
constexpr const char* VERTEX_GLSL =
    "#version 330 core\n"
    "layout(location = 0) in vec3 position;\nlayout(location = 1) in vec2 texcoord;\n"
    "uniform vec4 constants[5];\nout vec4 colour;\nout vec2 at;\n"
    "void main()\n{\n    vec4 p = vec4(position, 1.0);\n"
    "    gl_Position = vec4(dot(p, constants[0]), dot(p, constants[1]), dot(p, constants[2]), dot(p, constants[3]));\n"
    "    colour = constants[4];\n    at = texcoord;\n}\n";

std::string PixelGlsl(const char* formula)
{
    return std::string("#version 330 core\nuniform sampler2D picture;\nin vec4 colour;\nin vec2 at;\nout vec4 result;\n"
                       "void main()\n{\n    vec4 t = texture(picture, at), c = colour;\n    result = ") +
           formula + ";\n}\n";
}

// The materials take turns: each combines texture and colour in its own way, which needs a program of its own.
void CompareDraws(const char* name, UINT triangles, int materials)
{
    static constexpr D3DTEXTUREOP OPERATIONS[] = {D3DTOP_MODULATE, D3DTOP_ADD, D3DTOP_MODULATE2X, D3DTOP_ADDSMOOTH};
    static constexpr const char* FORMULAS[] = {"t * c", "t + c", "t * c * 2.0", "t + c - t * c"};
    const auto vertices = MakeVertices();
    const auto indices = MakeIndices();
    const std::array<DWORD, 16> texels{};

    // Ours
    Device d3d;
    IDirect3DDevice9* device = d3d.device;
    IDirect3DVertexBuffer9* vertexBuffer;
    IDirect3DIndexBuffer9* indexBuffer;
    IDirect3DVertexShader9* shader;
    std::array<IDirect3DTexture9*, TEXTURES> textures;
    void* data;
    device->CreateVertexBuffer(sizeof vertices, D3DUSAGE_WRITEONLY, 0, D3DPOOL_DEFAULT, &vertexBuffer, nullptr);
    vertexBuffer->Lock(0, 0, &data, 0);
    std::memcpy(data, vertices.data(), sizeof vertices);
    vertexBuffer->Unlock();
    device->CreateIndexBuffer(sizeof indices, D3DUSAGE_WRITEONLY, D3DFMT_INDEX16, D3DPOOL_DEFAULT, &indexBuffer,
                              nullptr);
    indexBuffer->Lock(0, 0, &data, 0);
    std::memcpy(data, indices.data(), sizeof indices);
    indexBuffer->Unlock();
    for (IDirect3DTexture9*& texture : textures)
    {
        device->CreateTexture(4, 4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);
        D3DLOCKED_RECT locked;
        texture->LockRect(0, &locked, nullptr, 0);
        std::memcpy(locked.pBits, texels.data(), sizeof texels);
        texture->UnlockRect(0);
    }
    device->CreateVertexShader(ShdAssemble(VERTEX_CODE).tokens.data(), &shader);
    const auto ours = [&]
    {
        device->SetVertexShader(shader);
        device->SetFVF(D3DFVF_XYZ | D3DFVF_TEX1);
        device->SetStreamSource(0, vertexBuffer, 0, sizeof(Vertex));
        device->SetIndices(indexBuffer);
        for (int i = 0; i < DRAWS; ++i)
        {
            const auto constants = Constants(i);
            device->SetTexture(0, textures[i % TEXTURES]);
            device->SetTextureStageState(0, D3DTSS_COLOROP, OPERATIONS[i % materials]);
            device->SetRenderState(D3DRS_ALPHABLENDENABLE, i % 3 != 0);
            device->SetRenderState(D3DRS_SRCBLEND, i % 3 == 1 ? D3DBLEND_SRCALPHA : D3DBLEND_ONE);
            device->SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
            device->SetRenderState(D3DRS_ZWRITEENABLE, i % 2);
            device->SetVertexShaderConstantF(0, constants[0].data(), 5);
            device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, VERTICES, 0, triangles);
        }
        device->EndScene();
        device->Present(nullptr, nullptr, 0, nullptr);
        glFinish();     // what other threads have left to do belongs to the side that asked for it
        device->BeginScene();
    };

    // The same by hand
    PlainGl plain(EDGE);
    GLuint buffers[2];
    glGenBuffers(2, buffers);
    glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
    glBufferData(GL_ARRAY_BUFFER, sizeof vertices, vertices.data(), GL_STATIC_DRAW);
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, sizeof indices, indices.data(), GL_STATIC_DRAW);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), nullptr);
    glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), reinterpret_cast<void*>(12));
    glEnableVertexAttribArray(0);
    glEnableVertexAttribArray(1);
    std::array<GLuint, TEXTURES> names;
    glGenTextures(TEXTURES, names.data());
    for (const GLuint name : names)
    {
        glBindTexture(GL_TEXTURE_2D, name);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 4, 4, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, texels.data());
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    }
    std::vector<std::pair<GLuint, GLint>> programs;
    for (int i = 0; i < materials; ++i)
    {
        const GLuint program = PlainGl::Program(VERTEX_GLSL, PixelGlsl(FORMULAS[i]));
        programs.emplace_back(program, glGetUniformLocation(program, "constants"));
    }
    glEnable(GL_DEPTH_TEST);
    glDepthFunc(GL_LEQUAL);
    const auto rival = [&]
    {
        plain.Use();
        for (int i = 0; i < DRAWS; ++i)
        {
            const auto constants = Constants(i);
            glBindTexture(GL_TEXTURE_2D, names[i % TEXTURES]);
            if (i % 3)
            {
                glEnable(GL_BLEND);
                glBlendFunc(i % 3 == 1 ? GL_SRC_ALPHA : GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
            }
            else
                glDisable(GL_BLEND);
            glDepthMask(i % 2);
            const auto& [program, location] = programs[static_cast<size_t>(i % materials)];
            if (materials > 1)
                glUseProgram(program);
            glUniform4fv(location, 5, constants[0].data());
            glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(3 * triangles), GL_UNSIGNED_SHORT, nullptr);
        }
        glFinish();
    };
    CompareSpeed<ProcessorClock>(name, 1 / 1.5, ours, rival);

    shader->Release();
    vertexBuffer->Release();
    indexBuffer->Release();
    for (IDirect3DTexture9* texture : textures)
        texture->Release();
}

constexpr Vertex TRIANGLE[3] = {};

// Creates the shaders of that number, draws with them and releases them.
void DrawWithShaders(IDirect3DDevice9* device, int which)
{
    const std::string number = std::to_string(which);
    const auto vertexCode = ShdAssemble("vs_1_1\ndcl_position v0\ndcl_texcoord v7\ndef c9, " + number +
                                        ", 1, 2, 3\nm4x4 oPos, v0, c0\ndp3 r0.x, v0, c4\nmax r0.x, r0.x, c9.y\nmul "
                                        "oD0, r0.x, c9\nmov oT0.xy, v7\n");
    const auto pixelCode =
        ShdAssemble("ps_1_1\ndef c0, 0.5, 0.25, 1, 0." + number + "\ntex t0\nmul r0, t0, v0\nmad r0, r0, c0, c1\n");
    IDirect3DVertexShader9* vertexShader;
    IDirect3DPixelShader9* pixelShader;
    device->CreateVertexShader(vertexCode.tokens.data(), &vertexShader);
    device->CreatePixelShader(pixelCode.tokens.data(), &pixelShader);
    device->SetVertexShader(vertexShader);
    device->SetPixelShader(pixelShader);
    device->SetFVF(D3DFVF_XYZ | D3DFVF_TEX1);
    device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, TRIANGLE, sizeof(Vertex));
    vertexShader->Release();
    pixelShader->Release();
}

// How many shaders and programs the work has the driver make.
template <typename Work>
size_t CountCompilations(Work&& work)
{
    static size_t s_count;
    static PFNGLCOMPILESHADERPROC s_compile;
    static PFNGLLINKPROGRAMPROC s_link;
    s_count = 0;
    s_compile = std::exchange(glCompileShader,
                              [](GLuint shader)
                              {
                                  ++s_count;
                                  s_compile(shader);
                              });
    s_link = std::exchange(glLinkProgram,
                           [](GLuint program)
                           {
                               ++s_count;
                               s_link(program);
                           });
    work();
    glCompileShader = s_compile;
    glLinkProgram = s_link;
    return s_count;
}

size_t ResidentBytes()
{
    _heapmin();     // what is free doesn't count
    size_t all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return resident * static_cast<size_t>(sysconf(_SC_PAGESIZE));
}
}

BENCH(Draws)
{
    CompareDraws("Direct3D, 2,000 draws of 100 triangles", TRIANGLES, 1);
    CompareDraws("Direct3D, 2,000 draws of 1 triangle", 1, 1);
    CompareDraws("Direct3D, 2,000 draws of 1 triangle, four materials in turn", 1, 4);
}

// States that stand already, as the client sets them between draws, beside the calls that would change them in OpenGL.
BENCH(RedundantStates)
{
    constexpr int ROUNDS = 250;
    Device d3d;
    IDirect3DTexture9* texture;
    d3d.device->CreateTexture(4, 4, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);
    std::pair<D3DRENDERSTATETYPE, DWORD> states[] = {{D3DRS_SRCBLEND, D3DBLEND_SRCALPHA}, {D3DRS_ZFUNC, D3DCMP_EQUAL}};
    std::pair<D3DSAMPLERSTATETYPE, DWORD> filter = {D3DSAMP_MAGFILTER, D3DTEXF_LINEAR};
    const auto ours = [&, device = d3d.device]
    {
        for (int i = 0; i < ROUNDS; ++i)
        {
            Keep(&states);     // the states come from tables, which may be others each time
            Keep(&filter);
            for (const auto& [state, value] : states)
                device->SetRenderState(state, value);
            device->SetSamplerState(0, filter.first, filter.second);
            device->SetTexture(0, texture);
        }
    };

    PlainGl plain(EDGE);
    GLuint names[2], sampler;
    glGenTextures(2, names);
    glGenSamplers(1, &sampler);
    const auto rival = [&]
    {
        plain.Use();
        for (int i = 0; i < ROUNDS; ++i)
        {
            glBlendFunc(i % 2 ? GL_SRC_ALPHA : GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
            glDepthFunc(i % 2 ? GL_EQUAL : GL_LEQUAL);
            glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, i % 2 ? GL_LINEAR : GL_NEAREST);
            glBindTexture(GL_TEXTURE_2D, names[i % 2]);
        }
    };
    CompareSpeed("Direct3D, 1,000 states that stand already, beside changing them in OpenGL", 10, ours, rival);
    texture->Release();
}

BENCH(TextureMemory)
{
    constexpr int COUNT = 48;
    constexpr UINT SIZE = 1024;
    const std::vector<DWORD> pixels(SIZE * SIZE, 0x12345678);
    PlainGl plain(EDGE);
    size_t before = ResidentBytes();
    for (int i = 0; i < COUNT; ++i)
    {
        GLuint name;
        glGenTextures(1, &name);
        glBindTexture(GL_TEXTURE_2D, name);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, SIZE, SIZE, 0, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, pixels.data());
    }
    glFinish();
    const double rival = static_cast<double>(ResidentBytes() - before) / COUNT / 1e6;

    Device d3d;
    std::array<IDirect3DTexture9*, COUNT> textures;
    before = ResidentBytes();
    for (IDirect3DTexture9*& texture : textures)
    {
        d3d.device->CreateTexture(SIZE, SIZE, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);
        D3DLOCKED_RECT locked;
        texture->LockRect(0, &locked, nullptr, 0);
        std::memcpy(locked.pBits, pixels.data(), pixels.size() * 4);
        texture->UnlockRect(0);
    }
    const double ours = static_cast<double>(ResidentBytes() - before) / COUNT / 1e6;
    PrintFigure("Direct3D, memory of a texture", ours, rival, "MB", ours / rival, 1.1, Better::LOWER);
    for (IDirect3DTexture9* texture : textures)
        texture->Release();
}

// Changed settings release all shaders, reset the device and create them again.
BENCH(ShadersAreTranslatedOnce)
{
    constexpr int PAIRS = 20;
    Device d3d;
    DrawWithShaders(d3d.device, 0);     // the first call of an OpenGL function replaces its entry
    const auto drawAll = [&]
    {
        for (int i = 1; i <= PAIRS; ++i)
            DrawWithShaders(d3d.device, i);
    };
    Require(CountCompilations(drawAll) >= PAIRS, "counting compilations");
    d3d.Reset();
    PrintNone("Direct3D, shaders that are compiled a second time", CountCompilations(drawAll), 0, "compilations");
}

BENCH(FirstUseOfShaders)
{
    setenv("MESA_SHADER_CACHE_DISABLE", "true", 1);
    // Each round has shaders that no one has seen, so that nothing is remembered.
    Device d3d;
    PlainGl plain(EDGE);
    int round = 0;
    const auto ours = [&] { DrawWithShaders(d3d.device, ++round); };
    GLuint buffer;
    glGenBuffers(1, &buffer);
    glBindBuffer(GL_ARRAY_BUFFER, buffer);
    glBufferData(GL_ARRAY_BUFFER, sizeof TRIANGLE, TRIANGLE, GL_STATIC_DRAW);
    glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, sizeof(Vertex), nullptr);
    glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, sizeof(Vertex), reinterpret_cast<void*>(12));
    glEnableVertexAttribArray(0);
    glEnableVertexAttribArray(1);
    const auto rival = [&]
    {
        plain.Use();
        const std::string number = std::to_string(++round);
        PlainGl::Program(
            "#version 330 core\nlayout(location = 0) in vec3 position;\nlayout(location = 1) in vec2 texcoord;\n"
            "uniform vec4 c[5];\nout vec4 colour;\nout vec2 at;\n"
            "void main()\n{\n    vec4 p = vec4(position, 1.0);\n"
            "    gl_Position = vec4(dot(p, c[0]), dot(p, c[1]), dot(p, c[2]), dot(p, c[3]));\n"
            "    colour = clamp(max(dot(position, c[4].xyz), 1.0) * vec4(" +
                number + ".0, 1.0, 2.0, 3.0), 0.0, 1.0);\n    at = texcoord;\n}\n",
            "#version 330 core\nuniform sampler2D picture;\nuniform vec4 c1;\nin vec4 colour;\nin vec2 at;\nout vec4 "
            "result;\n"
            "void main()\n{\n    result = texture(picture, at) * colour * vec4(0.5, 0.25, 1.0, 0." +
                number + ") + c1;\n}\n");
        glDrawArrays(GL_TRIANGLES, 0, 3);
    };
    CompareSpeed("Direct3D, first draw with new shaders", 0.5, ours, rival, 5);
}
