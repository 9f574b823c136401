#include "Graphics/Shader/ShaderCode.h"
#include "Win/Direct3D/ShaderGlsl.h"
#include "Win/Direct3D9.h"

#include <gtest/gtest.h>

#include <random>

namespace
{
std::vector<uint32_t> Tokens(std::string_view text)
{
    ShdAssembly assembly = ShdAssemble(text);
    EXPECT_EQ(assembly.error, "") << text;
    return std::move(assembly.tokens);
}

constexpr const char* VERTEX_SHADER = "vs_1_1\n"
                                      "dcl_position v0\n"
                                      "dcl_blendindices v1\n"
                                      "dcl_texcoord3 v7\n"
                                      "def c9, 0.5, -1, 768, 3.4028235e+38\n"
                                      "mul r0.x, v1.z, c9.z\n"
                                      "mov a0.x, r0.x\n"
                                      "m4x3 r1.xyz, v0, c[a0.x + 53]\n"
                                      "mad r1.yw, -r1.zyxw, c4.x, c9\n"
                                      "m4x4 oPos, r1, c0\n"
                                      "mov oFog, r1.w\n"
                                      "mov oD1.xyz, c9\n"
                                      "mov oT7.xy, v7\n";

constexpr const char* PIXEL_SHADER = "ps_1_3\n"
                                     "def c2, 0, 0.25, 0.5, 1\n"
                                     "tex t0\n"
                                     "texbem t1, t0\n"
                                     "texm3x2pad t2, t0_bx2\n"
                                     "texm3x2tex t3, t0_bx2\n"
                                     "mul_x2_sat r0.xyz, t1, v0\n"
                                     "+mad_d2 r0.w, 1-t1, v1_bias.z, c2.z\n"
                                     "cnd r1, r0.w, -t3_bias, -t2_bx2\n"
                                     "dp3_x4 r0, r1_bias, t3\n";

constexpr const char* LATER_SHADERS[] = {
    "vs_2_0\ndcl_position v0\nmova a0.yz, v0\nmad r1.yw, -r1.zyxw, c[a0.z + 4].x, c[a0.y + 9]\nmov oPos, r1\n",
    "ps_2_0\ndcl t0.xy\ndcl v0\ndcl_2d s0\ndcl_cube s3\ntexldp r1, t0, s0\ntexldb r2, r1, s3\nmov_sat_pp oC0, -r2\n",
    "ps_1_4\ntexcrd r0.xyz, t0\ntexld r1, t1_dw.xyw\nmul_x8 r0, r0_x2, -r1_x2\nphase\ntexld r2, r0_dz.xyz\n",
};
}

// As the published format lays the tokens out.
TEST(ShaderText, EncodesTheTokensOfTheFormat)
{
    const std::vector<uint32_t> vertex = {
        0xFFFE0101, 31,         0x80000000, 0x900F0000,     // dcl_position v0
        31,         0x80030005, 0x900F0007,                 // dcl_texcoord3 v7
        81,         0xA00F0004, 0x3F800000, 0,          0xBF800000,
        0x3F000000,                                                     // def c4, 1, 0, -1, .5
        20,         0xC00F0000, 0x90E40000, 0xA0E40000,                 // m4x4 oPos, v0, c0
        1,          0xB0010000, 0x80FF0001,                             // mov a0.x, r1.w
        4,          0x80050002, 0xA1002005, 0x90E40000, 0x80540000,     // mad r2.xz, ...
        0x0000FFFF};
    EXPECT_EQ(Tokens("vs_1_1 // first\ndcl_position v0\ndcl_texcoord3 v7\n\ndef c4, 1, 0, -1, .5\n"
                     "m4x4 oPos, v0, c0\nmov a0.x, r1.w ; address\nmad r2.xz, -c[5 + a0.x].x, v0, r0.xyy\n"),
              vertex);

    const std::vector<uint32_t> pixel = {
        0xFFFF0101, 66,         0xB00F0000,                  // tex t0
        5,          0x81170000, 0xB4E40000, 0x96E40001,      // mul_x2_sat r0.rgb, t0_bx2, 1-v1
        0x40000001, 0x8F080000, 0xA2FF0003, 0x0000FFFF};     // +mov_d2 r0.a, c3_bias.a
    EXPECT_EQ(Tokens("ps_1_1\ntex t0\nmul_x2_sat r0.rgb, t0_bx2, 1-v1\n+mov_d2 r0.a, c3_bias.a"), pixel);
}

TEST(ShaderText, ReadsWhatItWrites)
{
    for (const char* text : {VERTEX_SHADER, PIXEL_SHADER, LATER_SHADERS[0], LATER_SHADERS[1], LATER_SHADERS[2]})
        EXPECT_EQ(ShdDisassemble(Tokens(text)), text);
}

TEST(ShaderText, NamesTheLineOfAnError)
{
    const struct
    {
        const char* text;
        const char* error;
    } cases[] = {
        {"", "line 1: no version"},
        {"\nvs_1\n", "line 2: expected a version such as vs_1_1"},
        {"vs_3_0\nnop", "line 1: version 0xfffe0300 is not supported"},
        {"vs_1_1\nfoo r0, r1", "line 2: unknown instruction foo"},
        {"vs_1_1\n\nmov r0, q1", "line 3: unknown register q1"},
        {"vs_1_1\nmov r0.yx, r1", "line 2: wrong write mask .yx"},
        {"vs_1_1\nadd r0, r1", "line 2: unknown register "},
        {"vs_1_1\nmov r0, r1, r2", "line 2: too many operands"},
        {"vs_1_1\nnop\nmov v0, r1", "line 3: mov can't write its destination"},
        {"vs_1_1\nm4x4 oPos, v0, c253", "line 2: m4x4 can't read one of its sources"},
        {"vs_1_1\ntex t0", "line 2: unknown instruction tex"},
        {"ps_1_1\ndp4 r0, t0, t1", "line 2: unknown instruction dp4"},
        {"ps_1_1\ntexm3x2tex t1, t0", "line 2: texm3x2tex lacks the rows before it"},
        {"ps_1_1\n+mov r0, t0", "line 2: mov can't run together with another instruction"},
    };
    for (const auto& c : cases)
    {
        const ShdAssembly assembly = ShdAssemble(c.text);
        EXPECT_EQ(assembly.error, c.error) << c.text;
        EXPECT_TRUE(assembly.tokens.empty()) << c.text;
    }
}

// Drivers would need minutes for it, and the game stands still meanwhile.
TEST(ShaderCode, RefusesEndlessCode)
{
    const auto make = [](uint32_t instructions)
    {
        std::string text = "ps_2_0\n";
        for (uint32_t i = 0; i < instructions; ++i)
            text += "mov r0, c0\n";
        return ShdAssemble(text);
    };
    EXPECT_EQ(make(SHD_MAX_INSTRUCTIONS).error, "");
    std::vector<uint32_t> tokens = make(SHD_MAX_INSTRUCTIONS).tokens;
    ASSERT_TRUE(ShdParse(tokens));
    const std::vector<uint32_t> one(tokens.end() - 4, tokens.end() - 1);
    tokens.insert(tokens.end() - 1, one.begin(), one.end());
    EXPECT_FALSE(ShdParse(tokens));
}

// Shader code comes with materials from files.
TEST(ShaderCode, RefusesDamagedStreamsWithoutHarm)
{
    std::mt19937 random(1);
    for (const char* text : {VERTEX_SHADER, PIXEL_SHADER, LATER_SHADERS[0], LATER_SHADERS[1], LATER_SHADERS[2]})
    {
        const std::vector<uint32_t> good = Tokens(text);
        for (size_t length = 0; length < good.size(); ++length)
            EXPECT_FALSE(ShdParse(std::span(good).first(length))) << "cut to " << length;

        for (int i = 0; i < 1000; ++i)
        {
            std::vector<uint32_t> bad = good;
            for (int changes = 1 + static_cast<int>(random() % 3); changes > 0; --changes)
                bad[random() % bad.size()] ^= 1u << random() % 32;
            if (const ShdProgram program = ShdParse(bad))
            {
                EXPECT_FALSE(ShdToGlsl(program).text.empty());
            }
            EXPECT_FALSE(ShdDisassemble(bad).empty());
        }
    }
}
