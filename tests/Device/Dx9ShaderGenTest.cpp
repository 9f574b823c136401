#include "Graphics/Device/Dx9/Dx9ShaderGen.h"

#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Shader/ShaderInterpreter.h"

#include <gtest/gtest.h>

#include <random>

namespace
{
using Vector = Vec<double>;
using Rows = std::array<Vector, 4>;

struct Shader
{
    Array<DWORD> tokens;
    Array<Dx9ConstantUse> uses;
    bool fits;
};

constexpr uint32_t BONES = 5;

Shader Generate(uint32_t key, uint32_t format, std::vector<uint32_t> outputs = {})
{
    Shader shader;
    shader.fits = Dx9ShaderGenerate(shader.tokens, shader.uses, key, format, outputs, BONES);
    return shader;
}

double Dot(const Vector& a, const Vector& b)
{
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

Vector Times(const Vector& v, double factor)
{
    return {v[0] * factor, v[1] * factor, v[2] * factor, v[3] * factor};
}

Vector Minus(const Vector& a, const Vector& b)
{
    return {a[0] - b[0], a[1] - b[1], a[2] - b[2], 0};
}

Vector Unit(const Vector& v)
{
    return Times(v, 1 / std::sqrt(Dot(v, v)));
}

Vector Apply(const Rows& m, const Vector& v)
{
    Vector out;
    for (size_t i = 0; i < 4; ++i)
        out[i] = Dot(m[i], v) + m[i][3] * v[3];
    return out;
}

Rows Product(const Rows& a, const Rows& b)
{
    Rows out{};
    for (size_t i = 0; i < 4; ++i)
        for (size_t k = 0; k < 4; ++k)
            for (size_t j = 0; j < 4; ++j)
                out[i][k] += a[i][j] * b[j][k];
    return out;
}

// One vertex in its world, and what drawing it must give by plain geometry.
struct Scene
{
    std::mt19937 random;
    uint32_t format, key;

    Vector position, texcoords[8], color;
    Vector normal, tangent, binormal;
    uint32_t bone;
    Rows bones[BONES], world, view, projection, textures[7];
    Vector ambient, camera, sunTo[7], sunColor[7], lampAt[7], lampColor[7], hazeHeight, haze;

    double Number(double low = -1, double high = 1) { return std::uniform_real_distribution(low, high)(random); }
    Vector Direction() { return Unit({Number(), Number(), Number(0.1, 1), 0}); }
    Vector Any() { return {Number(), Number(), Number(), Number()}; }

    Rows Placement()
    {
        const Vector z = Direction(), side = Direction();
        const Vector x = Unit(Minus(side, Times(z, Dot(side, z))));
        const Vector y = {z[1] * x[2] - z[2] * x[1], z[2] * x[0] - z[0] * x[2], z[0] * x[1] - z[1] * x[0], 0};
        Rows m = {x, y, z, Vector{0, 0, 0, 1}};
        for (size_t i = 0; i < 3; ++i)
            m[i][3] = Number();
        return m;
    }

    Scene(unsigned seed, uint32_t vertexFormat, uint32_t shaderKey) : random(seed), format(vertexFormat), key(shaderKey)
    {
        position = {Number(), Number(), Number(), 1};
        for (Vector& set : texcoords)
            set = {Number(), Number(), 0, 1};
        color = {Number(0, 1), Number(0, 1), Number(0, 1), Number(0, 1)};
        normal = Direction();
        tangent = Direction();
        binormal = Direction();
        bone = random() % BONES;
        for (Rows& m : bones)
            m = Placement();
        world = (format & D3DFVF_POSITION_MASK) == D3DFVF_XYZB1 ? bones[bone] : Placement();
        view = Placement();
        view[2][3] += 5;     // before the eye
        projection = {Vector{1.3, 0, 0, 0}, Vector{0, 1.7, 0, 0}, Vector{0, 0, 1.1, -1}, Vector{0, 0, 1, 0}};
        for (Rows& m : textures)
            m = {Any(), Any(), Any(), Any()};
        ambient = Any();
        camera = {3, 4, 5, 1};
        for (size_t i = 0; i < 7; ++i)
        {
            sunTo[i] = Direction();
            sunColor[i] = {Number(), Number(), Number(), 0};
            lampAt[i] = {Number(-3, 3), Number(-3, 3), Number(-3, 3), Number(0.5, 2)};
            lampColor[i] = {Number(), Number(), Number(), Number(1, 4)};
        }
        hazeHeight = {0, Number(), Number(), Number()};
        haze = {0, 0, Number(), Number()};
    }

    Vector WorldPosition() const { return Apply(world, position); }
    Vector ViewPosition() const { return Apply(view, WorldPosition()); }
    Vector Turned(const Rows& m, Vector v) const
    {
        v[3] = 0;
        return Apply(m, v);
    }
    Vector ToObject(const Vector& v) const
    {
        Vector out{};
        for (size_t i = 0; i < 3; ++i)
            for (size_t k = 0; k < 3; ++k)
                out[k] += v[i] * world[i][k];
        return out;
    }
    Vector ToTangent(const Vector& v) const { return Unit({Dot(tangent, v), Dot(binormal, v), Dot(normal, v), 0}); }

    Vector Normal(uint32_t space) const
    {
        const Vector inWorld = Turned(world, normal);
        return space == DX9_OUT_OBJECT_SPACE    ? normal
               : space == DX9_OUT_TANGENT_SPACE ? Vector{0, 0, 1, 1}
               : space == DX9_OUT_WORLD_SPACE   ? inWorld
                                                : Turned(view, inWorld);
    }

    // Red, green and blue of the two colours.
    std::array<Vector, 2> Lit() const
    {
        const bool dual = key & DX9_KEY_DUAL;
        const bool first = dual || key & DX9_KEY_PRIMARY, second = !dual && key & DX9_KEY_SECONDARY;
        const Vector n = Normal(DX9_OUT_WORLD_SPACE), at = WorldPosition();
        const double facing = Dot(n, Unit(Minus(camera, at)));
        const uint32_t suns = key & 7, lamps = key >> 3 & 7;
        Vector main{}, rest = ambient;
        const auto add = [](Vector& sum, const Vector& light, double factor)
        {
            for (size_t i = 0; i < 3; ++i)
                sum[i] += light[i] * factor;
        };
        for (uint32_t i = first ? 0 : 1; i < suns; ++i)
        {
            double c = -Dot(n, sunTo[i]);
            if (key & DX9_KEY_WRAPPED)
                c = (c / 2 + 0.5) * (c / 2 + 0.5);
            add(i && !dual ? rest : main, sunColor[i], key & DX9_KEY_FACING ? c * facing : std::max(c, 0.0));
        }
        for (uint32_t i = 0; i < lamps; ++i)
        {
            const Vector to = Minus(lampAt[i], at);
            const double distance = std::sqrt(Dot(to, to)), c = Dot(n, to) / distance;
            if (distance < lampColor[i][3])
                add(rest, lampColor[i],
                    (key & DX9_KEY_FACING ? c * facing : std::max(c, 0.0)) * lampAt[i][3] / distance);
        }
        std::array<Vector, 2> out = {main, rest};
        for (size_t i = 0; i < 3; ++i)
            if (!second)
                out[0][i] = main[i] + rest[i];
            else if (suns + lamps != 1)
                out[0][i] = main[i] + std::min(rest[i], 0.0);
        return key & DX9_KEY_HALF ? std::array<Vector, 2>{Times(out[0], 0.5), Times(out[1], 0.5)} : out;
    }

    double Fog() const
    {
        const double depth = ViewPosition()[2], distance = haze[3] - depth * haze[2];
        if ((key & DX9_KEY_FOG_MASK) == 0)
            return distance;
        const double height = hazeHeight[3] - WorldPosition()[2] * hazeHeight[2];
        return std::max(std::min(distance, height), 1 - depth * hazeHeight[1]);
    }

    Vector Source(uint32_t output) const
    {
        const uint32_t space = output & 0x30;
        const Vector eye = Unit(Minus(camera, WorldPosition())), half = Unit(Minus(eye, sunTo[0]));
        const Vector light = Times(sunTo[0], -1);
        switch (output & 0xF)
        {
        case DX9_OUT_EYE:
            return space == DX9_OUT_WORLD_SPACE  ? eye
                   : space == DX9_OUT_VIEW_SPACE ? Times(Unit(ViewPosition()), -1)
                                                 : Times(ToTangent(ToObject(eye)), -1);
        case DX9_OUT_HALF_VECTOR:
            return space == DX9_OUT_WORLD_SPACE  ? half
                   : space == DX9_OUT_VIEW_SPACE ? Turned(view, half)
                                                 : ToTangent(ToObject(half));
        case DX9_OUT_LIGHT:
            return space == DX9_OUT_WORLD_SPACE    ? light
                   : space == DX9_OUT_OBJECT_SPACE ? ToObject(light)
                                                   : ToTangent(ToObject(light));
        case DX9_OUT_NORMAL:
            return Normal(space);
        case DX9_OUT_POSITION:
            return space == DX9_OUT_WORLD_SPACE  ? WorldPosition()
                   : space == DX9_OUT_VIEW_SPACE ? ViewPosition()
                                                 : position;
        default:
            return texcoords[output & 7];
        }
    }

    // The components that the output must have; the others are not looked at.
    std::vector<double> Coordinates(uint32_t output, size_t index) const
    {
        Vector v = Source(output);
        const uint32_t source = output & 0xF, space = output & 0x30;
        bool three = output & DX9_OUT_WRITE_3 || source == DX9_OUT_HALF_VECTOR || source == DX9_OUT_LIGHT ||
                     (source == DX9_OUT_EYE && space == DX9_OUT_TANGENT_SPACE);
        if (output & DX9_OUT_REFLECT)
            v = Minus(Times(Normal(space), 2 * Dot(v, Normal(space))), v);
        if (output & DX9_OUT_SCREEN)
        {
            v = {v[0] / 2 + 0.5, 0.5 - v[1] / 2, 0, 0};
            three = false;
        }
        if (output & (DX9_OUT_MATRIX_2 | DX9_OUT_MATRIX_3))
        {
            if (output & DX9_OUT_MATRIX_2)
            {
                v[2] = 1;
                three = false;
            }
            v[3] = 1;
            v = Apply(textures[index], v);
            if (output & DX9_OUT_WRITE_4)
                return {v[0], v[1], v[2], v[2]};
        }
        return three ? std::vector{v[0], v[1], v[2]} : std::vector{v[0], v[1]};
    }

    void Load(ShaderMachine<double>& machine, const Array<Dx9ConstantUse>& uses) const
    {
        const bool packed = format & DX9_FVF_PACKED_FRAME;
        const auto frame = [&](const Vector& v) {
            return packed ? Vector{v[0] / 2 + 0.5, v[1] / 2 + 0.5, v[2] / 2 + 0.5, 0} : v;
        };
        machine.v[0] = position;
        machine.v[1] = {0, 0, bone / 255.0, 0};
        machine.v[2] = frame(normal);
        machine.v[3] = frame(tangent);
        machine.v[4] = frame(binormal);
        machine.v[5] = color;
        for (size_t i = 0; i < 8; ++i)
            machine.v[7 + i] = texcoords[i];

        for (const Dx9ConstantUse& use : uses)
        {
            const uint32_t c = use.constant;
            const auto rows = [&](const Rows& m) { std::copy_n(m.begin(), use.count, machine.c.begin() + use.first); };
            const auto one = [&](const Vector& v) { machine.c[use.first] = v; };
            if (c == DX9_CONST_BONES)
                for (size_t i = 0; i < BONES; ++i)
                    std::copy_n(bones[i].begin(), 3, machine.c.begin() + use.first + static_cast<ptrdiff_t>(3 * i));
            else if (c == DX9_CONST_VIEW)
                rows(view);
            else if (c == DX9_CONST_VIEW_PROJ)
                rows(Product(projection, view));
            else if (c == DX9_CONST_WORLD)
                rows(world);
            else if (c == DX9_CONST_WORLD_VIEW)
                rows(Product(view, world));
            else if (c == DX9_CONST_WORLD_VIEW_PROJ)
                rows(Product(projection, Product(view, world)));
            else if (c == DX9_CONST_LIGHT_AMBIENT)
                one(ambient);
            else if (c == DX9_CONST_CAMERA_POSITION)
                one(camera);
            else if (c == DX9_CONST_HAZE_HEIGHT)
                one(hazeHeight);
            else if (c == DX9_CONST_HAZE_PARAMS)
                one(haze);
            else if (c >= DX9_CONST_TEX_TRANS)
                rows(textures[c - DX9_CONST_TEX_TRANS]);
            else if (c >= DX9_CONST_LIGHT_PT_POS)
                one(lampAt[c - DX9_CONST_LIGHT_PT_POS]);
            else if (c >= DX9_CONST_LIGHT_PT_DIFFUSE)
                one(lampColor[c - DX9_CONST_LIGHT_PT_DIFFUSE]);
            else if (c >= DX9_CONST_LIGHT_DIR_DIR)
                one(sunTo[c - DX9_CONST_LIGHT_DIR_DIR]);
            else
                one(sunColor[c - DX9_CONST_LIGHT_DIR_DIFFUSE]);
        }
    }
};

void ExpectNear(const Vector& found, std::span<const double> wanted, const std::string& what)
{
    for (size_t i = 0; i < wanted.size(); ++i)
        EXPECT_NEAR(found[i], wanted[i], 1e-5) << what << ", component " << i;
}

constexpr uint32_t FORMATS[] = {
    D3DFVF_XYZ,
    D3DFVF_XYZ | D3DFVF_DIFFUSE | 3 * D3DFVF_TEX1,
    D3DFVF_XYZ | D3DFVF_NORMAL | 2 * D3DFVF_TEX1,
    D3DFVF_XYZ | D3DFVF_NORMAL | DX9_FVF_TANGENT | DX9_FVF_BINORMAL | D3DFVF_TEX1,
    D3DFVF_XYZB1 | D3DFVF_LASTBETA_D3DCOLOR | DX9_FVF_PACKED_FRAME | 8 * D3DFVF_TEX1,
    D3DFVF_XYZB1 | D3DFVF_LASTBETA_D3DCOLOR | D3DFVF_NORMAL | D3DFVF_TEX1,
};

// Sources and spaces that fit each other, for vertices with a tangent frame and without.
constexpr uint32_t PLAIN_SOURCES[] = {0,    1,    0x0B, 0x1B, 0x2B, 0x3B, 0x0C, 0x2C,
                                      0x3C, 0x28, 0x38, 0x29, 0x39, 0x0A, 0x3A};
constexpr uint32_t TANGENT_SOURCES[] = {0x18, 0x19, 0x1A};
}

TEST(Dx9ShaderGen, DrawsWhatGeometryAsksFor)
{
    std::mt19937 random(1);
    const auto chance = [&](unsigned one) { return static_cast<uint32_t>(random() % one == 0); };
    int run = 0;
    for (unsigned seed = 0; seed < 3000; ++seed)
    {
        const uint32_t format = FORMATS[random() % std::size(FORMATS)];
        const uint32_t fog = random() % 3 << DX9_KEY_FOG_SHIFT;
        const uint32_t key = random() % 4 | random() % 4 << DX9_KEY_POINT_SHIFT | fog | (random() & 0x7F00);
        const bool framed = format & (DX9_FVF_TANGENT | DX9_FVF_PACKED_FRAME);
        const bool hasNormal = format & (D3DFVF_NORMAL | DX9_FVF_PACKED_FRAME);
        std::vector<uint32_t> outputs(random() % 5);
        for (uint32_t& output : outputs)
        {
            output = framed && chance(3) ? TANGENT_SOURCES[random() % 3] : PLAIN_SOURCES[random() % 15];
            const bool derived = (output & 0xF) >= 8;
            if (derived && (output & 0xF) != DX9_OUT_LIGHT && (output & 0x30) != 0x10 && chance(3))
                output |= DX9_OUT_REFLECT;
            output |= chance(3) * DX9_OUT_WRITE_3 | chance(4) * DX9_OUT_SCREEN;
            if (chance(3))
                output |= (chance(2) || output & DX9_OUT_SCREEN ? DX9_OUT_MATRIX_2 : DX9_OUT_MATRIX_3) |
                          chance(2) * DX9_OUT_WRITE_4;
            if (!hasNormal && ((output & 0xF) == DX9_OUT_NORMAL || output & DX9_OUT_REFLECT))
                output = 0;
        }
        const Shader shader = Generate(key, format, outputs);
        if (!shader.fits)
            continue;
        ++run;
        const ShdProgram program = ShdParse(std::span(shader.tokens.Data(), shader.tokens.Count()));
        ASSERT_TRUE(program) << program.error;
        const Scene scene(seed, format, key);
        ShaderMachine<double> machine;
        scene.Load(machine, shader.uses);
        machine.Run(program);

        const std::string what = ShdDisassemble(std::span(shader.tokens.Data(), shader.tokens.Count()));
        const uint32_t sets = (format & D3DFVF_TEXCOUNT_MASK) >> D3DFVF_TEXCOUNT_SHIFT;
        Vector position = Apply(scene.projection, scene.ViewPosition());
        if (key & DX9_KEY_FARTHEST)
            position[3] = position[2];
        ExpectNear(machine.position, position, "position of\n" + what);
        if (fog >> DX9_KEY_FOG_SHIFT != static_cast<uint32_t>(Dx9FogMode::NONE))
            ExpectNear(machine.fog, std::array{scene.Fog()}, "fog of\n" + what);
        for (size_t i = 0; i < outputs.size(); ++i)
            ExpectNear(machine.texcoords[i],
                       outputs[i] % 16 < 8 && outputs[i] % 16 >= sets ? std::vector{0.0, 0.0}
                                                                      : scene.Coordinates(outputs[i], i),
                       "output " + std::to_string(i) + " of\n" + what);
        for (uint32_t i = 0; i < 2; ++i)
            if (key & (DX9_KEY_PRIMARY << i | DX9_KEY_DUAL))
            {
                const Vector wanted = format & D3DFVF_DIFFUSE ? scene.color
                                      : hasNormal             ? scene.Lit()[i]
                                                              : Vector{1, 1, 1, 1};
                ExpectNear(machine.colors[i], std::span(wanted).first(3),
                           "colour " + std::to_string(i) + " of\n" + what);
            }
        if (HasFailure())
            return;
    }
    EXPECT_GT(run, 2900);
}

TEST(Dx9ShaderGen, WritesNoMoreThanNeeded)
{
    const Shader plain = Generate(0, D3DFVF_XYZ);
    EXPECT_EQ(ShdDisassemble(std::span(plain.tokens.Data(), plain.tokens.Count())), "vs_1_1\n"
                                                                                    "dcl_position v0\n"
                                                                                    "m4x4 oPos, v0, c0\n"
                                                                                    "dp4 r0.z, v0, c7\n"
                                                                                    "mad oFog, -r0.z, c4.z, c4.w\n");
    const Array<Dx9ConstantUse> uses = {
        {DX9_CONST_WORLD_VIEW_PROJ, 0, 4}, {DX9_CONST_HAZE_PARAMS, 4, 1}, {DX9_CONST_WORLD_VIEW, 5, 3}};
    EXPECT_EQ(plain.uses, uses);
}

// Colours between texture coordinates don't change their numbers, and what a vertex lacks keeps its place.
TEST(Dx9ShaderGen, NumbersOutputsByTheirKind)
{
    const Shader shader = Generate(2 << DX9_KEY_FOG_SHIFT, D3DFVF_XYZ | 2 * D3DFVF_TEX1,
                                   {1, DX9_OUT_COLOR | DX9_OUT_SWIZZLE, 3, DX9_OUT_UNUSED, 0});
    ShaderMachine<double> machine;
    machine.v[7] = {0.25, 0.5, -1, 1};
    machine.v[8] = {3, 4, 0, 1};
    machine.Run(ShdParse(std::span(shader.tokens.Data(), shader.tokens.Count())));
    EXPECT_EQ(machine.colors[0], (Vector{1, 0.75, 0, 0.625}));     // halved and raised, as (w, y, z, x)
    EXPECT_EQ(machine.texcoords[0], (Vector{3, 4, 0, 1}));
    for (const size_t empty : {1, 2})
        EXPECT_EQ(machine.texcoords[empty], (Vector{0, 0, 0, 1}));
    EXPECT_EQ(machine.texcoords[3], (Vector{0.25, 0.5, 0, 1}));
}

TEST(Dx9ShaderGen, GivesTheDepthOfTheDrawnPoint)
{
    const Shader shader = Generate(2 << DX9_KEY_FOG_SHIFT, D3DFVF_XYZ, {DX9_OUT_DEPTH});
    const Scene scene(1, D3DFVF_XYZ, 0);
    ShaderMachine<double> machine;
    scene.Load(machine, shader.uses);
    machine.Run(ShdParse(std::span(shader.tokens.Data(), shader.tokens.Count())));
    const Vector clip = Apply(scene.projection, scene.ViewPosition());
    ExpectNear(machine.position, clip, "position");
    ExpectNear(machine.texcoords[0], std::array{clip[2] / clip[3]}, "depth");
}

// Materials from files can ask for more than the registers below the bones hold.
TEST(Dx9ShaderGen, TellsWhenTheConstantsDoNotFit)
{
    const uint32_t key = 7 | 7 << DX9_KEY_POINT_SHIFT | DX9_KEY_PRIMARY;
    const std::vector<uint32_t> outputs(7, DX9_OUT_MATRIX_2);
    const uint32_t format = D3DFVF_XYZ | D3DFVF_NORMAL | D3DFVF_TEX1;
    EXPECT_FALSE(Generate(key, format, outputs).fits);
    EXPECT_TRUE(Generate(key & ~DX9_KEY_LIGHT_MASK, format, outputs).fits);
}
