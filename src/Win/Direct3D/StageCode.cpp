#include "Win/Direct3D/Programs.h"
#include "Win/Direct3D9.h"

namespace
{
// The code of one stage. "current" is what the stage before gave; "texel" is the stage's texture.
class StageWriter
{
public:
    StageWriter(const GfxStage& stage, UINT index, bool bumped)
        : m_stage(stage), m_index(std::to_string(index)), m_bumped(bumped)
    {
    }

    std::string Run() const
    {
        std::string text = "    texel = " + Texel() + ";\n";
        if (m_stage.colorOp == D3DTOP_BUMPENVMAP)
            return text + "    bump = device[" + std::to_string(GFX_BUMP_MATRICES) + " + " + m_index +
                   "].xy * texel.x + device[" + std::to_string(GFX_BUMP_MATRICES) + " + " + m_index +
                   "].zw * texel.y;\n";

        // Both results come from the current of the stage before.
        const std::string color = Operation(m_stage.colorOp, m_stage.colorArg1, m_stage.colorArg2);
        const std::string alpha = m_stage.alphaOp == D3DTOP_DISABLE || m_stage.alphaOp == D3DTOP_BUMPENVMAP
                                      ? "current"
                                      : Operation(m_stage.alphaOp, m_stage.alphaArg1, m_stage.alphaArg2);
        return text + "    current = clamp(vec4((" + color + ").rgb, (" + alpha + ").a), 0.0, 1.0);\n";
    }

private:
    std::string Texel() const
    {
        const std::string coordinates = "texcoord" + m_index;
        const std::string bump = m_bumped ? " + bump" : "";
        switch (m_stage.texture)
        {
        case GfxStageTexture::FLAT:
            return "texture(sampler" + m_index + ", " + coordinates + ".xy" +
                   (m_stage.projected ? " / " + coordinates + ".w" : "") + bump + ")";
        case GfxStageTexture::CUBE:
            return "texture(sampler" + m_index + ", " + coordinates + ".xyz" + (m_bumped ? " + vec3(bump, 0.0)" : "") +
                   ")";
        default:
            return "vec4(1.0)";
        }
    }

    static std::string Argument(uint32_t argument)
    {
        static constexpr const char* SOURCES[] = {"diffuse", "current", "texel", "factor", "specular"};
        const uint32_t source = argument & 0xF;
        const std::string text = source < std::size(SOURCES) ? SOURCES[source] : "vec4(1.0)";
        return argument & D3DTA_COMPLEMENT ? "(1.0 - " + text + ")" : text;
    }

    static std::string Operation(uint32_t operation, uint32_t argument1, uint32_t argument2)
    {
        const std::string a = Argument(argument1), b = Argument(argument2);
        const auto blend = [&](const char* by) { return "mix(" + b + ", " + a + ", " + by + ".a)"; };
        switch (operation)
        {
        case D3DTOP_SELECTARG1:
            return a;
        case D3DTOP_SELECTARG2:
            return b;
        case D3DTOP_MODULATE:
            return a + " * " + b;
        case D3DTOP_MODULATE2X:
            return a + " * " + b + " * 2.0";
        case D3DTOP_MODULATE4X:
            return a + " * " + b + " * 4.0";
        case D3DTOP_ADD:
            return a + " + " + b;
        case D3DTOP_ADDSIGNED:
            return a + " + " + b + " - 0.5";
        case D3DTOP_ADDSIGNED2X:
            return "(" + a + " + " + b + " - 0.5) * 2.0";
        case D3DTOP_SUBTRACT:
            return a + " - " + b;
        case D3DTOP_ADDSMOOTH:
            return a + " + " + b + " - " + a + " * " + b;
        case D3DTOP_BLENDDIFFUSEALPHA:
            return blend("diffuse");
        case D3DTOP_BLENDTEXTUREALPHA:
            return blend("texel");
        case D3DTOP_BLENDFACTORALPHA:
            return blend("factor");
        case D3DTOP_BLENDTEXTUREALPHAPM:
            return a + " + " + b + " * (1.0 - texel.a)";
        case D3DTOP_BLENDCURRENTALPHA:
            return blend("current");
        case D3DTOP_MODULATEALPHA_ADDCOLOR:
            return a + " + " + a + ".a * " + b;
        default:
            return "current";
        }
    }

    const GfxStage& m_stage;
    const std::string m_index;
    const bool m_bumped;
};
}

std::string GfxStagesToGlsl(const GfxStages& stages, bool alphaTest)
{
    std::string samplers, code;
    bool bumped = false;
    for (UINT i = 0; i < stages.size() && stages[i].colorOp != D3DTOP_DISABLE; ++i)
    {
        if (stages[i].texture != GfxStageTexture::NONE)
            samplers += (stages[i].texture == GfxStageTexture::CUBE ? "uniform samplerCube sampler"
                                                                    : "uniform sampler2D sampler") +
                        std::to_string(i) + ";\n";
        code += StageWriter(stages[i], i, bumped).Run();
        bumped = stages[i].colorOp == D3DTOP_BUMPENVMAP;
    }
    return GFX_PIXEL_BEGIN + samplers + "void main()\n{\n    vec4 factor = device[" +
           std::to_string(GFX_TEXTURE_FACTOR) + "];\n    vec4 current = diffuse, texel;\n    vec2 bump = vec2(0.0);\n" +
           code + "    vec4 color = current;\n" + GfxPixelEnd(alphaTest);
}
