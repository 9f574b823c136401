#include "Win/Direct3D/FixedVertex.h"

#include "Win/Direct3D/Formats.h"

namespace
{
using Row = std::array<float, 4>;

enum Location : BYTE
{
    POSITION,
    NORMAL,
    DIFFUSE,
    SPECULAR,
    TEXCOORDS,
};

// D3DTSS_TEXCOORDINDEX, high word: where coordinates come from when not from the vertex
constexpr DWORD FROM_NORMAL = 0x10000;
constexpr DWORD FROM_POSITION = 0x20000;
constexpr DWORD FROM_REFLECTION = 0x30000;

D3DMATRIX Product(const D3DMATRIX& a, const D3DMATRIX& b)
{
    D3DMATRIX out{};
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            for (int i = 0; i < 4; ++i)
                out.m[row][column] += a.m[row][i] * b.m[i][column];
    return out;
}

void PutColumns(const D3DMATRIX& matrix, Row* out)
{
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row)
            out[column][row] = matrix.m[row][column];
}

Row Color(const D3DCOLORVALUE& c)
{
    return {c.r, c.g, c.b, c.a};
}

// A place or a direction in the view's space; w tells which of them it was.
Row Transformed(const D3DVECTOR& v, float w, const D3DMATRIX& m)
{
    Row out{};
    for (int i = 0; i < 3; ++i)
        out[i] = v.x * m.m[0][i] + v.y * m.m[1][i] + v.z * m.m[2][i] + w * m.m[3][i];
    out[3] = w;
    return out;
}

std::string Constant(UINT index)
{
    return "vertexConstants[" + std::to_string(index) + "]";
}

std::string Multiplied(const std::string& vector, UINT first, int columns = 4)
{
    std::string text = "vec" + std::to_string(columns) + "(";
    for (int i = 0; i < columns; ++i)
        text += (i ? ", dot(" : "dot(") + vector + ", " + Constant(first + static_cast<UINT>(i)) + ")";
    return text + ")";
}

std::string Coordinates(const GfxFixedKey& key, UINT stage)
{
    const DWORD source = key.coordinates[stage] & 0xFF0000;
    const UINT count = key.transformed ? 0 : key.coordinates[stage] >> 24;
    std::string value = "texcoordIn" + std::to_string(key.coordinates[stage] & 7);
    if (source == FROM_NORMAL)
        value = "vec4(normal, 1.0)";
    else if (source == FROM_POSITION)
        value = "vec4(place, 1.0)";
    else if (source == FROM_REFLECTION)
        value = "vec4(reflect(normalize(place), normal), 1.0)";
    else if (count > 0)
        value = "vec4(" + value + ".xy, 1.0, 0.0)";     // two coordinates are a point of the plane: the third row moves
    if (count == 0)
        return value;
    // Projected coordinates are divided by the last one that the transform makes.
    return Multiplied(value, GFX_FIXED_TEXTURES + 4 * stage) + (count == 3 ? ".xyzz" : "");
}
}

void GfxFillFixedConstants(const GfxFixedState& state, DWORD ambient, float fogStart, float fogEnd,
                           std::array<Row, GFX_FIXED_CONSTANTS>& out)
{
    const D3DMATRIX worldView = Product(state.world, state.view);
    PutColumns(Product(worldView, state.projection), &out[GFX_FIXED_TRANSFORM]);
    PutColumns(worldView, &out[GFX_FIXED_WORLD_VIEW]);
    for (UINT i = 0; i < state.textures.size(); ++i)
        PutColumns(state.textures[i], &out[GFX_FIXED_TEXTURES + 4 * i]);

    UINT count = 0;
    for (UINT i = 0; i < state.lights.size() && count < GFX_LIGHTS; ++i)
    {
        if (!(state.lightsOn >> i & 1))
            continue;
        const D3DLIGHT9& light = state.lights[i];
        const bool point = light.Type == D3DLIGHT_POINT;
        Row* const at = &out[GFX_FIXED_LIGHTS + 4 * count++];
        at[0] = Transformed(point ? light.Position : light.Direction, point ? 1.0f : 0.0f, state.view);
        at[1] = Color(light.Diffuse);
        at[2] = Color(light.Ambient);
        at[3] = {light.Attenuation0, light.Attenuation1, light.Attenuation2, light.Range};
    }
    const float fogLength = fogEnd - fogStart;
    out[GFX_FIXED_COUNT] = {static_cast<float>(count), fogEnd, fogLength != 0 ? 1 / fogLength : 0, 0};

    const D3DMATERIAL9& material = state.material;
    const std::array<float, 4> global = GfxColor(ambient);
    out[GFX_FIXED_AMBIENT] = {material.Ambient.r * global[0] + material.Emissive.r,
                              material.Ambient.g * global[1] + material.Emissive.g,
                              material.Ambient.b * global[2] + material.Emissive.b, 0};
    out[GFX_FIXED_MATERIAL_DIFFUSE] = Color(material.Diffuse);
    out[GFX_FIXED_MATERIAL_AMBIENT] = Color(material.Ambient);
}

std::vector<ShdVertexInput> GfxFixedInputs()
{
    std::vector<ShdVertexInput> inputs = {{POSITION, D3DDECLUSAGE_POSITION, 0},
                                          {NORMAL, D3DDECLUSAGE_NORMAL, 0},
                                          {DIFFUSE, D3DDECLUSAGE_COLOR, 0},
                                          {SPECULAR, D3DDECLUSAGE_COLOR, 1}};
    for (BYTE i = 0; i < SHD_MAX_TEXCOORDS; ++i)
        inputs.push_back({static_cast<BYTE>(TEXCOORDS + i), D3DDECLUSAGE_TEXCOORD, i});
    return inputs;
}

std::string GfxFixedToGlsl(const GfxFixedKey& key)
{
    std::string text = GFX_VERTEX_BEGIN;
    for (const ShdVertexInput& input : GfxFixedInputs())
    {
        static constexpr const char* NAMES[] = {"positionIn", "normalIn", "diffuseIn", "specularIn"};
        text += "layout(location = " + std::to_string(input.location) + ") in vec4 " +
                (input.location < TEXCOORDS ? NAMES[input.location] : "texcoordIn" + std::to_string(input.usageIndex)) +
                ";\n";
    }
    text += "uniform vec4 vertexConstants[" + std::to_string(GFX_FIXED_CONSTANTS) + "];\nvoid main()\n{\n";
    text += key.specular ? "    vec4 oD1 = specularIn;\n" : "    vec4 oD1 = vec4(0.0);\n";
    text += key.diffuse ? "    vec4 own = diffuseIn;\n" : "    vec4 own = vec4(1.0);\n";
    text += "    vec4 oD0 = own, oFog = vec4(1.0);\n";

    if (key.transformed)
    {
        // Pixels to the viewport's own space; the fourth number is 1/w.
        text += "    vec4 oPos = vec4((positionIn.x - device[0].z) * 2.0 * device[0].x - 1.0,\n"
                "                     1.0 - (positionIn.y - device[0].w) * 2.0 * device[0].y, positionIn.z, 1.0);\n"
                "    oPos /= positionIn.w == 0.0 ? 1.0 : positionIn.w;\n";
        if (key.specular)
            text += "    oFog = specularIn.wwww;\n";
    }
    else
    {
        text += "    vec4 position = vec4(positionIn.xyz, 1.0);\n    vec4 oPos = " +
                Multiplied("position", GFX_FIXED_TRANSFORM) +
                ";\n    vec3 place = " + Multiplied("position", GFX_FIXED_WORLD_VIEW, 3) + ";\n";
        text += "    vec3 normal = " + Multiplied("vec4(normalIn.xyz, 0.0)", GFX_FIXED_WORLD_VIEW, 3) + ";\n";
        if (key.normalize)
            text += "    normal = dot(normal, normal) > 0.0 ? normalize(normal) : normal;\n";
        if (key.linearFog)
            text += "    oFog = vec4((" + Constant(GFX_FIXED_COUNT) + ".y - place.z) * " + Constant(GFX_FIXED_COUNT) +
                    ".z);\n";
    }

    if (key.lit && !key.transformed)
    {
        // The vertex's own colour stands for the material's diffuse one.
        text += "    vec4 base = " + (key.diffuse ? std::string("own") : Constant(GFX_FIXED_MATERIAL_DIFFUSE)) + ";\n";
        text += "    vec3 sum = " + Constant(GFX_FIXED_AMBIENT) + ".rgb;\n";
        text += "    for (int i = 0; i < int(" + Constant(GFX_FIXED_COUNT) +
                ".x); ++i)\n    {\n        int at = " + std::to_string(GFX_FIXED_LIGHTS) + " + 4 * i;\n";
        text += "        vec4 light = vertexConstants[at], fall = vertexConstants[at + 3];\n"
                "        vec3 way = light.w > 0.0 ? light.xyz - place : -light.xyz;\n"
                "        float far = length(way);\n"
                "        float strength = light.w > 0.0 ? (far > fall.w ? 0.0 : 1.0 / (fall.x + far * (fall.y + far * "
                "fall.z))) : 1.0;\n"
                "        float facing = far > 0.0 ? max(dot(normal, way / far), 0.0) : 0.0;\n"
                "        sum += strength * (facing * base.rgb * vertexConstants[at + 1].rgb + " +
                Constant(GFX_FIXED_MATERIAL_AMBIENT) + ".rgb * vertexConstants[at + 2].rgb);\n    }\n";
        text += "    oD0 = vec4(sum, base.a);\n";
    }

    for (UINT stage = 0; stage < SHD_MAX_TEXCOORDS; ++stage)
        text += "    vec4 oT" + std::to_string(stage) + " = " + Coordinates(key, stage) + ";\n";
    return text + GFX_VERTEX_END;
}
