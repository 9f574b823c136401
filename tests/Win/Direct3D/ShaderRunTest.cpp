// Shaders on the card against the same code on the processor, for random programs.
#include "Shader/ShaderInterpreter.h"
#include "Win/Direct3D/Direct3DFixture.h"
#include "Win/Direct3D/GlContext.h"
#include "Win/Direct3D/ShaderGlsl.h"

#include <random>

namespace
{
constexpr int VERTICES = 8;
constexpr int SHIFTS[] = {16, 8, 0, 24};     // of red, green, blue and alpha in a colour

// What a vertex shader hands over, in the order in which the card writes it down.
constexpr const char* OUTPUTS[] = {"gl_Position", "diffuse",   "specular",  "fog",       "texcoord0", "texcoord1",
                                   "texcoord2",   "texcoord3", "texcoord4", "texcoord5", "texcoord6", "texcoord7"};
constexpr int OUTPUT_FLOATS = 11 * 4 + 1;

class Random
{
public:
    explicit Random(uint32_t seed) : m_engine(seed) {}

    int Below(int end) { return static_cast<int>(m_engine() % static_cast<uint32_t>(end)); }
    float Number() { return static_cast<float>(Below(2001) - 1000) / 500; }
    bool Chance(int percent) { return Below(100) < percent; }
    template <size_t N>
    const char* One(const char* const (&of)[N])
    {
        return of[Below(N)];
    }

    std::string Mask()
    {
        std::string mask;
        for (const char letter : {'x', 'y', 'z', 'w'})
            if (Chance(60))
                mask += letter;
        return mask.empty() ? "" : "." + mask;
    }

private:
    std::mt19937 m_engine;
};

std::string Swizzle(Random& random, bool single)
{
    std::string text = ".";
    for (int i = single ? 3 : 0; i < 4; ++i)
        text += "xyzw"[random.Below(4)];
    return text;
}

// A program that writes every output, whatever it does before.
std::string RandomVertexShader(Random& random, bool second)
{
    static constexpr const char* LATER[] = {"pow r%, @, @", "crs r%.xyz, #, #",        "abs r%, #",
                                            "nrm r%, #",    "sincos r%.xy, @, c1, c2", "mova a0.yz, #"};
    static constexpr const char* ONE_SOURCE[] = {"mov", "frc", "lit", "expp", "logp"};
    static constexpr const char* SCALAR[] = {"rcp", "rsq", "exp", "log", "expp", "logp"};
    static constexpr const char* TWO_SOURCES[] = {"add", "sub", "mul", "dp3", "dp4", "min", "max", "slt", "sge", "dst"};
    static constexpr const char* THREE_SOURCES[] = {"mad", "lrp"};
    static constexpr const char* MATRICES[] = {"m4x4 r%", "m4x3 r%.xyz", "m3x4 r%", "m3x3 r%.xyz", "m3x2 r%.xy"};

    std::string text = second ? "vs_2_0" : "vs_1_1";
    text += "\ndcl_position v0\ndcl_normal v1\ndcl_color v2\ndcl_texcoord v3\ndef c0, 0.5, -1, 2, 0.25\n"
            "def c30, 3, 0.125, -0.75, 1\ndef c39, -0.5, 1.5, 0.25, 2\n"     // an index finds these, too
            "mov r0, v0\nmov r1, v1\nmov r2, v2\nmov r3, v3\n";
    const auto source = [&](bool single = false)
    {
        std::string name;
        switch (random.Below(5))
        {
        case 0:
            name = "v" + std::to_string(random.Below(4));
            break;
        case 1:
            name = "c" + std::to_string(random.Below(20));
            break;
        case 2:
            name = std::string("c[a0.") + "xyz"[second ? random.Below(3) : 0] + " + " +
                   std::to_string(20 + random.Below(20)) + "]";
            break;
        default:
            name = "r" + std::to_string(random.Below(4));
            break;
        }
        return (random.Chance(30) ? "-" : "") + name + (single || random.Chance(50) ? Swizzle(random, single) : "");
    };
    for (int i = 0; i < 12; ++i)
    {
        if (second && random.Chance(40))
        {
            for (const char letter : std::string(random.One(LATER)) + "\n")
                text += letter == '%'   ? std::to_string(random.Below(4))
                        : letter == '#' ? source()
                        : letter == '@' ? source(true)
                                        : std::string(1, letter);
            continue;
        }
        const std::string target = " r" + std::to_string(random.Below(4));
        switch (random.Below(7))
        {
        case 0:
            text += random.One(ONE_SOURCE) + target + random.Mask() + ", " + source(true) + "\n";
            break;
        case 1:
            text += random.One(SCALAR) + target + random.Mask() + ", " + source(true) + "\n";
            break;
        case 2:
            text += (second ? "mova a0.x, " : "mov a0.x, ") + source(true) + "\n";
            break;
        case 3:
        {
            std::string matrix = random.One(MATRICES);
            matrix.replace(matrix.find('%'), 1, std::to_string(random.Below(4)));
            text += matrix + ", " + source() + ", c" + std::to_string(1 + random.Below(16)) + "\n";
            break;
        }
        case 4:
            text += random.One(THREE_SOURCES) + target + random.Mask() + ", " + source() + ", " + source() + ", " +
                    source() + "\n";
            break;
        default:
            text += random.One(TWO_SOURCES) + target + random.Mask() + ", " + source() + ", " + source() + "\n";
        }
    }
    text += "mov oPos, r0\nmov oD0, r1\nmov oD1.xyz, r2\nmov oFog, r3.x\n";
    for (int i = 0; i < 7; ++i)
        text += "mov oT" + std::to_string(i) + random.Mask() + ", r" + std::to_string(i % 4) + "\n";
    return text;
}

// The outputs of a vertex shader on the card, for all vertices.
std::vector<float> RunOnCard(const ShdGlsl& glsl, const std::vector<Vec<float>>& constants,
                             const std::vector<std::array<Vec<float>, 4>>& vertices)
{
    const GLuint shader = glCreateShader(GL_VERTEX_SHADER), program = glCreateProgram();
    const char* text[] = {"#version 330 core\n", glsl.text.c_str()};
    glShaderSource(shader, 2, text, nullptr);
    glCompileShader(shader);
    glAttachShader(program, shader);
    glTransformFeedbackVaryings(program, std::size(OUTPUTS), OUTPUTS, GL_INTERLEAVED_ATTRIBS);
    glLinkProgram(program);
    GLint good = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &good);
    EXPECT_TRUE(good) << glsl.text;
    glUseProgram(program);
    glUniform4fv(glGetUniformLocation(program, "vertexConstants"), static_cast<GLsizei>(constants.size()),
                 constants[0].data());

    GLuint array, buffers[2];
    glGenVertexArrays(1, &array);
    glBindVertexArray(array);
    glGenBuffers(2, buffers);
    glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(vertices.size() * sizeof vertices[0]), vertices.data(),
                 GL_STATIC_DRAW);
    for (GLuint i = 0; i < 4; ++i)
    {
        glEnableVertexAttribArray(i);
        glVertexAttribPointer(i, 4, GL_FLOAT, GL_FALSE, sizeof vertices[0], reinterpret_cast<void*>(uintptr_t{i} * 16));
    }
    std::vector<float> out(vertices.size() * OUTPUT_FLOATS);
    glBindBufferBase(GL_TRANSFORM_FEEDBACK_BUFFER, 0, buffers[1]);
    glBufferData(GL_TRANSFORM_FEEDBACK_BUFFER, static_cast<GLsizeiptr>(out.size() * 4), nullptr, GL_STATIC_READ);
    glEnable(GL_RASTERIZER_DISCARD);
    glBeginTransformFeedback(GL_POINTS);
    glDrawArrays(GL_POINTS, 0, static_cast<GLsizei>(vertices.size()));
    glEndTransformFeedback();
    glGetBufferSubData(GL_TRANSFORM_FEEDBACK_BUFFER, 0, static_cast<GLsizeiptr>(out.size() * 4), out.data());
    glDeleteBuffers(2, buffers);
    glDeleteVertexArrays(1, &array);
    glDeleteProgram(program);
    glDeleteShader(shader);
    return out;
}

template <typename T>
std::vector<T> RunHere(const ShdProgram& program, const std::vector<Vec<float>>& constants,
                       const std::array<Vec<float>, 4>& vertex, T nudge)
{
    ShaderMachine<T> machine;
    for (size_t i = 0; i < constants.size(); ++i)
        for (int k = 0; k < 4; ++k)
            machine.c[i][k] = static_cast<T>(constants[i][k]) * nudge;
    for (size_t i = 0; i < vertex.size(); ++i)
        for (int k = 0; k < 4; ++k)
            machine.v[i][k] = static_cast<T>(vertex[i][k]) * nudge;
    machine.Run(program);

    const Vec<T>& p = machine.position;
    std::vector<T> out = {p[0], -p[1], p[2], p[3]};     // the target's first row is on top
    const auto limited = [](T x) { return std::clamp(x, T(0), T(1)); };
    for (const Vec<T>& color : machine.colors)
        for (const T x : color)
            out.push_back(limited(x));
    out.push_back(limited(machine.fog[0]));
    for (const Vec<T>& texcoord : machine.texcoords)
        out.insert(out.end(), texcoord.begin(), texcoord.end());
    return out;
}

bool Close(double a, double b)
{
    return std::abs(a - b) <= 2e-4 * std::max({1.0, std::abs(a), std::abs(b)});
}
}

TEST(VertexShader, GivesWhatTheProcessorGives)
{
    std::string missing;
    const auto gl = GlContext::Create(missing);
    ASSERT_TRUE(gl) << missing;
    gl->Use();
    GLuint target, framebuffer;     // that nothing is drawn to, but without which nothing runs
    glGenRenderbuffers(1, &target);
    glBindRenderbuffer(GL_RENDERBUFFER, target);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, 1, 1);
    glGenFramebuffers(1, &framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, target);

    Random random(7);
    int compared = 0, skipped = 0;
    for (int round = 0; round < 15 && !HasFailure(); ++round)
    {
        const std::string text = RandomVertexShader(random, round % 3 == 2);
        const ShdAssembly assembly = ShdAssemble(text);
        ASSERT_EQ(assembly.error, "") << text;
        const ShdProgram program = ShdParse(assembly.tokens);
        const ShdGlsl glsl = ShdToGlsl(program);

        std::vector<Vec<float>> constants(SHD_MAX_VERTEX_CONSTANTS);
        for (Vec<float>& constant : constants)
            for (float& x : constant)
                x = random.Number();
        std::vector<std::array<Vec<float>, 4>> vertices(VERTICES);
        for (auto& vertex : vertices)
            for (Vec<float>& input : vertex)
                for (float& x : input)
                    x = random.Number();

        const std::vector<float> card = RunOnCard(glsl, constants, vertices);
        for (int i = 0; i < VERTICES; ++i)
        {
            // Where a breath of wind changes the result, rounding does too.
            const auto exact = RunHere<double>(program, constants, vertices[i], 1);
            const auto nudged = RunHere<double>(program, constants, vertices[i], 1 + 1e-6);
            const auto rounded = RunHere<float>(program, constants, vertices[i], 1);
            for (int k = 0; k < OUTPUT_FLOATS; ++k)
            {
                if (!std::isfinite(exact[k]) || std::abs(exact[k]) > 1e6 || !Close(exact[k], nudged[k]) ||
                    !Close(exact[k], rounded[k]))
                {
                    ++skipped;
                    continue;
                }
                ++compared;
                EXPECT_TRUE(Close(card[i * OUTPUT_FLOATS + k], exact[k]))
                    << "vertex " << i << ", number " << k << ": " << card[i * OUTPUT_FLOATS + k] << ", expected "
                    << exact[k] << "\n"
                    << text << glsl.text;
            }
        }
    }
    EXPECT_GT(compared, 4 * skipped);
}

namespace
{
class PixelShader : public Direct3DTest
{
protected:
    static constexpr int STAGES = 4;
    static constexpr UINT EDGE = 4;

    void MakeTextures(Random& random)
    {
        for (int stage = 0; stage < STAGES; ++stage)
        {
            for (DWORD& texel : m_texels[stage])
                texel = static_cast<DWORD>(random.Below(0x10000)) << 16 | static_cast<DWORD>(random.Below(0x10000));
            m_textures[stage] = Texture(EDGE, EDGE, D3DFMT_A8R8G8B8, m_texels[stage].data(), EDGE * 4, EDGE);
            device->SetTexture(static_cast<DWORD>(stage), m_textures[stage]);
        }
    }

    template <typename T>
    Vec<T> Sample(int stage, const Vec<T>& at) const
    {
        const auto place = [](T x) { return static_cast<UINT>(std::floor((x - std::floor(x)) * EDGE)) % EDGE; };
        const DWORD texel = m_texels[stage][place(at[1]) * EDGE + place(at[0])];
        return {T(texel >> 16 & 0xFF) / 255, T(texel >> 8 & 0xFF) / 255, T(texel & 0xFF) / 255, T(texel >> 24) / 255};
    }

    std::array<std::array<DWORD, EDGE * EDGE>, STAGES> m_texels{};
    std::array<Held<IDirect3DTexture9>, STAGES> m_textures;
};

std::string RandomPixelShader(Random& random)
{
    static constexpr const char* FIRST[] = {"tex t0",
                                            "texcoord t0",
                                            "tex t0\ntexbem t1, t0",
                                            "tex t0\ntexreg2ar t1, t0",
                                            "tex t0\ntexreg2gb t1, t0",
                                            "tex t0\ntexdp3 t1, t0",
                                            "tex t0\ntexdp3tex t1, t0_bx2",
                                            "tex t0\ntexreg2rgb t1, t0",
                                            "tex t0\ntexkill t1"};
    static constexpr const char* LAST[] = {"tex t2\ntex t3", "texm3x2pad t2, t0\ntexm3x2tex t3, t0_bx2",
                                           "texcoord t2\ntex t3"};
    static constexpr const char* TWO_SOURCES[] = {"add", "sub", "mul", "dp3", "dp4"};
    static constexpr const char* THREE_SOURCES[] = {"mad", "lrp", "cmp"};
    static constexpr const char* RESULTS[] = {"", "", "_sat", "_d2", "_d4_sat", "_x2"};
    static constexpr const char* REGISTERS[] = {"r0", "r1", "t0", "t1", "t2", "t3", "v0", "c0", "c1", "c2"};

    std::string text = "ps_1_3\ndef c1, 0.25, -0.5, 1.5, 0.75\n" + std::string(random.One(FIRST)) + "\n";
    if (text.find("t1") == std::string::npos)
        text += "tex t1\n";
    text += std::string(random.One(LAST)) + (random.Chance(30) ? "\ntexkill t0" : "") + "\nmov r0, t0\nmov r1, v0\n";
    const auto source = [&]
    {
        const std::string name = random.One(REGISTERS);
        const std::string end = random.Chance(20) ? ".w" : "";
        switch (name[0] == 'c' ? random.Below(2) : random.Below(8))
        {
        case 0:
            return "-" + name + end;
        case 2:
            return name + "_bias" + end;
        case 3:
            return name + "_bx2" + end;
        case 4:
            return "1-" + name + end;
        case 5:
            return "-" + name + "_bx2" + end;
        default:
            return name + end;
        }
    };
    const auto instruction = [&](const char* mask)
    {
        const std::string target =
            std::string(random.One(RESULTS)) + " r" + std::to_string(random.Below(2)) + mask + ", ";
        switch (random.Below(3))
        {
        case 0:
            return random.One(THREE_SOURCES) + target + source() + ", " + source() + ", " + source() + "\n";
        case 1:
            return "cnd" + target + "r0.w, " + source() + ", " + source() + "\n";
        default:
            return random.One(TWO_SOURCES) + target + source() + ", " + source() + "\n";
        }
    };
    for (int i = 0; i < 4; ++i)
        text += random.Chance(40) ? instruction(".xyz") + "+" + instruction(".w") : instruction("");
    return text + "mad_sat r0, r0, c1.x, r1_bias\n";
}

// Versions 1.4 and 2.0, whose textures are read by coordinates from anywhere.
std::string RandomLaterPixelShader(Random& random, bool second)
{
    static constexpr const char* LOOK_UPS[2][4] = {
        {"texld r1, t1_dw.xyw", "texcrd r1.xyz, t0", "texld r1, t0\ntexkill t1", "texld r1, t0"},
        {"texldp r1, t1, s1", "texld r1, r0, s2", "texkill t1\nmov r1, r0", "texld r1, t0, s3"},
    };
    static constexpr const char* ARITHMETIC[2][8] = {
        {"mul_x4 r%, r0_x2, c1", "mad_d8 r%, r1_bx2, v0, r2", "cnd r%, r0, r1, r2", "cmp r%, r1_bias, r0, v0",
         "dp3_sat r%.xyz, r1, r2_x2\n+mov r0.w, c1.y", "lrp r%, v0, r0, r1", "add r%, 1-r0, -r1_x2", "sub r%, r2, r0"},
        {"dp2add r%, r0, r1.zw, c1.w", "max r%, r1.wzyx, v0", "pow r%, r0.x, r1.y", "nrm r%, r1", "crs r%.xyz, r1, r2",
         "frc r%.xz, r2", "rsq r%.w, r1.x", "cmp_sat r%, -r1, r0, v0.y"},
    };
    std::string text = second ? "ps_2_0\ndcl t0.xy\ndcl t1\ndcl v0\ndcl_2d s0\ndcl_2d s1\ndcl_2d s2\ndcl_2d s3\n"
                                "def c1, 0.25, -0.5, 1.5, 0.75\ntexld r0, t0, s0\nmov r2, v0\n"
                              : "ps_1_4\ndef c1, 0.25, -0.5, 1.5, 0.75\ntexld r0, t0\ntexld r2, t1\n";
    text += std::string(random.One(LOOK_UPS[second])) + "\n";
    for (int i = 0; i < 6; ++i)
    {
        std::string line = random.One(ARITHMETIC[second]);
        line.replace(line.find('%'), 1, std::to_string(random.Below(3)));
        text += line + "\n";
        if (i == 3 && !second)
            text += "phase\ntexld r3, r1\nmov r2, r3\n";
    }
    return text + (second ? "mad oC0, r0, c1.x, r1\n" : "mad_sat r0, r0, c1.x, r1_bias\n");
}
}

TEST_F(PixelShader, GivesWhatTheProcessorGives)
{
    Random random(11);
    MakeTextures(random);
    int compared = 0, killed = 0;
    for (int round = 0; round < 40 && !HasFailure(); ++round)
    {
        const std::string text =
            round % 3 == 0 ? RandomPixelShader(random) : RandomLaterPixelShader(random, round % 3 == 2);
        const ShdAssembly assembly = ShdAssemble(text);
        ASSERT_EQ(assembly.error, "") << text;
        const ShdProgram program = ShdParse(assembly.tokens);
        Held<IDirect3DPixelShader9> shader;
        ASSERT_EQ(device->CreatePixelShader(assembly.tokens.data(), shader.Out()), D3D_OK);
        device->SetPixelShader(shader);

        // One set of coordinates and a matrix for all stages, constants beyond what pixel shaders hold.
        const Vec<float> constants[3] = {{0.3f, -0.7f, 1.5f, 0.5f}, {}, {-2, 0.9f, 0.1f, 0.2f}};
        device->SetPixelShaderConstantF(0, constants[0].data(), 3);
        const Vec<float> bump = {0.3f, -0.2f, 0.1f, 0.4f};
        const float u = 0.1f + 0.25f * static_cast<float>(random.Below(4)),
                    v = 0.6f - 0.25f * static_cast<float>(random.Below(4));
        const DWORD color = 0x60A0F020;
        for (DWORD stage = 0; stage < STAGES; ++stage)
        {
            device->SetTextureStageState(stage, D3DTSS_TEXCOORDINDEX, 0);
            for (DWORD i = 0; i < 4; ++i)
                device->SetTextureStageState(stage, static_cast<D3DTEXTURESTAGESTATETYPE>(D3DTSS_BUMPENVMAT00 + i),
                                             std::bit_cast<DWORD>(bump[i]));
        }
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0x12345678, 1, 0);
        const FlatVertex vertices[] = {
            {-1, -1, 0, 1, color, u, v}, {40, -1, 0, 1, color, u, v}, {-1, 40, 0, 1, color, u, v}};
        ASSERT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, vertices, sizeof(FlatVertex)), D3D_OK) << text;
        const DWORD pixel = Pixel();

        // The colour, and whether there is none.
        const auto run = [&]<typename T>(T nudge)
        {
            ShaderMachine<T> machine;
            for (int i = 0; i < 3; ++i)
                for (int k = 0; k < 4; ++k)
                    machine.c[i][k] = static_cast<T>(constants[i][k]);
            for (int i = 0; i < 4; ++i)
                machine.v[0][i] = static_cast<T>(color >> SHIFTS[i] & 0xFF) / 255 * nudge;
            machine.texcoords.fill({static_cast<T>(u) * nudge, static_cast<T>(v) * nudge, 0, 1});
            for (auto& matrix : machine.bump)
                std::ranges::copy(bump, matrix.begin());
            machine.sample = [&](int stage, Vec<T> at) { return Sample(stage, at); };
            machine.Run(program);
            return std::pair{program.version == SHD_PS_2_0 ? machine.result : machine.r[0], machine.killed};
        };
        const auto [exact, none] = run(1.0);
        if (none)
        {
            ++killed;
            EXPECT_EQ(pixel, 0x12345678u) << text;
            continue;
        }
        const auto nudged = run(1 + 1e-5).first;
        const auto rounded = run(1.0f).first;
        for (int i = 0; i < 4; ++i)
        {
            const auto shown = [&](double x) { return std::clamp(x, 0.0, 1.0) * 255; };
            const double expected = shown(exact[i]);
            if (!(std::abs(expected - shown(nudged[i])) < 0.3 && std::abs(expected - shown(rounded[i])) < 0.3))
                continue;
            ++compared;
            EXPECT_NEAR(static_cast<double>(pixel >> SHIFTS[i] & 0xFF), expected, 1.01) << "channel " << i << "\n"
                                                                                        << text;
        }
    }
    EXPECT_GT(compared, 50);
    EXPECT_GT(killed, 0);
}
