// Materials without shaders of their own: their passes run on the fixed texture stages, behind generated vertex shaders.
#include "Base/rtl/Log.h"
#include "Base/rtl/Math.h"
#include "Graphics/Device/Dx8/Dx8Program.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Graphics/Device/Dx9/Dx9Program.h"

#include <bit>

namespace
{
constexpr uint32_t MOST_PASSES = 8;
constexpr uint32_t MOST_STAGES = 7;     // of a pass, with its terminator

constexpr uint32_t WRITES_NO_COLOR = GR_MAT_NO_COLOR | GR_MAT_STENCIL_ADD | GR_MAT_STENCIL_SUBTRACT;

// Texels that a pass leaves out: those that would hardly change the picture, or not belong to it.
enum class AlphaTest : uint8_t
{
    NONE,
    CLEAR,         // alpha 0
    CLEAR_INV,     // alpha 1, where that counts as clear
    HALF,          // below one half
    HALF_INV,      // above one half, there
    OPEN           // none: the test lets every alpha pass
};

struct BlendMode
{
    D3DBLEND source;
    D3DBLEND destination;
    AlphaTest test;
    uint32_t fog;     // Dx9PassFlags; 0: the device's own
};

constexpr BlendMode BLEND_MODES[] = {
    {D3DBLEND_ONE, D3DBLEND_ZERO, AlphaTest::NONE, 0},
    {D3DBLEND_ONE, D3DBLEND_ZERO, AlphaTest::HALF, 0},
    {D3DBLEND_ONE, D3DBLEND_ZERO, AlphaTest::HALF_INV, 0},
    {D3DBLEND_ONE, D3DBLEND_ONE, AlphaTest::NONE, DX9_PASS_FOG_BLACK},
    {D3DBLEND_SRCALPHA, D3DBLEND_ONE, AlphaTest::CLEAR, DX9_PASS_FOG_BLACK},
    {D3DBLEND_ONE, D3DBLEND_SRCALPHA, AlphaTest::OPEN, DX9_PASS_FOG_BLACK},
    {D3DBLEND_ONE, D3DBLEND_INVSRCCOLOR, AlphaTest::NONE, DX9_PASS_FOG_BLACK},
    {D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, AlphaTest::CLEAR, 0},
    {D3DBLEND_INVSRCALPHA, D3DBLEND_SRCALPHA, AlphaTest::CLEAR_INV, 0},
    {D3DBLEND_SRCCOLOR, D3DBLEND_INVSRCCOLOR, AlphaTest::NONE, DX9_PASS_FOG_BLACK},
    {D3DBLEND_INVSRCCOLOR, D3DBLEND_SRCCOLOR, AlphaTest::NONE, DX9_PASS_FOG_WHITE},
    {D3DBLEND_ONE, D3DBLEND_INVSRCALPHA, AlphaTest::NONE, DX9_PASS_FOG_BLACK},
    {D3DBLEND_INVSRCALPHA, D3DBLEND_ONE, AlphaTest::NONE, DX9_PASS_FOG_BLACK},
    {D3DBLEND_DESTCOLOR, D3DBLEND_ZERO, AlphaTest::NONE, DX9_PASS_FOG_WHITE},
    {D3DBLEND_DESTCOLOR, D3DBLEND_SRCCOLOR, AlphaTest::NONE, DX9_PASS_FOG_GREY},
    {D3DBLEND_ZERO, D3DBLEND_INVSRCCOLOR, AlphaTest::NONE, DX9_PASS_FOG_BLACK},
    {D3DBLEND_ZERO, D3DBLEND_ONE, AlphaTest::NONE, 0},
    {D3DBLEND_ONE, D3DBLEND_ZERO, AlphaTest::CLEAR, 0},
    {D3DBLEND_ONE, D3DBLEND_ZERO, AlphaTest::CLEAR, 0},
    {D3DBLEND_SRCALPHA, D3DBLEND_ONE, AlphaTest::CLEAR, DX9_PASS_FOG_BLACK},
    {D3DBLEND_ONE, D3DBLEND_SRCALPHA, AlphaTest::OPEN, DX9_PASS_FOG_BLACK},
    {D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA, AlphaTest::CLEAR, 0},
    {D3DBLEND_INVSRCALPHA, D3DBLEND_SRCALPHA, AlphaTest::CLEAR_INV, 0},
    {D3DBLEND_ZERO, D3DBLEND_ZERO, AlphaTest::NONE, 0},
};

struct StageOperation
{
    D3DTEXTUREOP operation;     // 0: the stages can't do it
    bool swapped = false;       // takes its arguments the other way round
    bool complemented = false;
};

constexpr D3DTEXTUREOP UNAVAILABLE = {};
constexpr StageOperation STAGE_OPERATIONS[GR_STAGE_OPS] = {
    {D3DTOP_SELECTARG1},
    {UNAVAILABLE},
    {UNAVAILABLE},
    {D3DTOP_ADD},
    {UNAVAILABLE},
    {D3DTOP_MODULATEALPHA_ADDCOLOR},
    {D3DTOP_ADDSMOOTH},
    {D3DTOP_BLENDTEXTUREALPHA},
    {UNAVAILABLE},
    {UNAVAILABLE},
    {UNAVAILABLE},
    {D3DTOP_BLENDTEXTUREALPHAPM},
    {UNAVAILABLE},
    {D3DTOP_MODULATE},
    {D3DTOP_MODULATE2X},
    {D3DTOP_MODULATE, false, true},
    {D3DTOP_SELECTARG2},
    {UNAVAILABLE},
    {UNAVAILABLE},
    {D3DTOP_MODULATEALPHA_ADDCOLOR, true},
    {UNAVAILABLE},
    {D3DTOP_BLENDCURRENTALPHA},
    {D3DTOP_BLENDCURRENTALPHA, true},
    {D3DTOP_BUMPENVMAP},
};

// How a stage's args name the inputs of its colour, and of its alpha.
struct InputBits
{
    int32_t texture, diffuse, factor, complement;
    int32_t secondDiffuse, secondFactor, secondComplement;
};
constexpr InputBits COLOR_INPUTS = {0x1, 0x10, 0x4, 0x40, 0x400, 0x100, 0x1000};
constexpr InputBits ALPHA_INPUTS = {0x2, 0x20, 0x8, 0x80, 0x800, 0x200, 0x2000};
constexpr int32_t READS_DIFFUSE =
    COLOR_INPUTS.diffuse | ALPHA_INPUTS.diffuse | COLOR_INPUTS.secondDiffuse | ALPHA_INPUTS.secondDiffuse;

struct Arguments
{
    DWORD first, second;
};

Arguments ArgumentsOf(const GrMatStage& stage, const InputBits& bits, const StageOperation& operation)
{
    DWORD first = stage.args & bits.texture   ? D3DTA_TEXTURE
                  : stage.args & bits.diffuse ? D3DTA_DIFFUSE
                  : stage.args & bits.factor  ? D3DTA_TFACTOR
                                              : D3DTA_CURRENT;
    if (operation.complemented != ((stage.args & bits.complement) != 0))
        first |= D3DTA_COMPLEMENT;
    DWORD second = stage.args & bits.secondDiffuse  ? D3DTA_DIFFUSE
                   : stage.args & bits.secondFactor ? D3DTA_TFACTOR
                                                    : D3DTA_CURRENT;
    if (stage.args & bits.secondComplement)
        second |= D3DTA_COMPLEMENT;
    return operation.swapped ? Arguments{second, first} : Arguments{first, second};
}

// Blocks name only what differs from the defaults.
void SetStage(Dx9StageBlock& block, uint32_t stage, D3DTEXTURESTAGESTATETYPE state, DWORD value)
{
    if (value != Dx9StateDefaultStageState(stage, state))
        block.Set(state, value);
}

void SetSampler(Dx9StageBlock& block, D3DSAMPLERSTATETYPE state, DWORD value)
{
    if (value != Dx9StateDefaultSamplerState(state))
        block.Set(state, value);
}

void SetRender(Dx9RenderBlock& block, D3DRENDERSTATETYPE state, DWORD value)
{
    if (value != Dx9StateDefaultRenderState(state))
        block.Set(state, value);
}

struct Pass
{
    Dx9PassBlocks blocks;
    uint32_t flags = 0;
    uint32_t keyFlags = 0;
    uint32_t pixelProgram = DX9_NO_PROGRAM, vertexProgram = DX9_NO_PROGRAM;
    Array<uint32_t> textures, outputs;
    Array<int32_t> transforms;
};

// The vertex shader's output for a stage.
uint32_t OutputOf(const GrMatStage& stage)
{
    uint32_t output = 0;
    if (stage.texArray == GR_STAGE_UNUSED)
        return DX9_OUT_UNUSED;
    if (stage.texArray >= 0)
        output = static_cast<uint32_t>(stage.texArray) & 7;
    else if (stage.texArray == -1)
        output = DX9_OUT_POSITION | DX9_OUT_VIEW_SPACE;
    else if (stage.texArray == -2)
        output = DX9_OUT_NORMAL | DX9_OUT_VIEW_SPACE;
    else if (ED_CHECK(stage.texArray == -3))
        output = DX9_OUT_EYE | DX9_OUT_VIEW_SPACE | DX9_OUT_REFLECT;

    const bool generated = stage.flags & GR_STAGE_NO_COORDINATES;
    if (stage.flags & GR_LAYER_PROJECTED && ED_CHECK(generated && stage.texArray < 0))
        output |= DX9_OUT_WRITE_4;
    if (stage.texTransform != DX9_NO_TRANSFORM)
        output |= generated ? DX9_OUT_MATRIX_3 : DX9_OUT_MATRIX_2;
    else if (stage.texArray < 0)
        output |= DX9_OUT_WRITE_3;
    return output;
}

class Compiler
{
public:
    Compiler(const Dx9Device& device, std::span<const GrMatStage> stages, uint32_t materialFlags, uint32_t pass)
        : m_device(device), m_stages(stages.first(stages.size() - 1)), m_last(stages.back()),
          m_materialFlags(materialFlags), m_passIndex(pass)
    {
    }

    // False when the texture stages can't compute it.
    bool Compile(Pass& pass)
    {
        if (!ED_CHECK(m_last.colorOp >= 0 && m_last.colorOp < static_cast<int32_t>(std::size(BLEND_MODES))))
            return false;
        Array<uint32_t> stageWords;
        for (uint32_t i = 0; i < m_stages.size(); ++i)
            if (!CompileStage(pass, stageWords, i))
                return false;
        RenderStates().AppendTo(pass.blocks.words);
        pass.blocks.words.Append(std::span<const uint32_t>(stageWords));
        pass.blocks.stageCount = static_cast<uint32_t>(m_stages.size());
        if (pass.blocks.stageCount < DX9_STAGES)
        {
            // The defaults of the next stage end the chain.
            Dx9StageBlock().AppendTo(pass.blocks.words);
            Dx9StageBlock().AppendTo(pass.blocks.words);
            ++pass.blocks.stageCount;
        }
        pass.flags |= PassFlags();
        pass.keyFlags |= KeyFlags() >> DX9_KEY_FLAGS_SHIFT;
        return true;
    }

private:
    bool CompileStage(Pass& pass, Array<uint32_t>& words, uint32_t index)
    {
        const GrMatStage& stage = m_stages[index];
        Dx9StageBlock states, sampler;
        if (!StageStates(states, stage, index))
            return false;
        SamplerStates(sampler, stage);
        states.AppendTo(words);
        sampler.AppendTo(words);

        pass.textures.Append(static_cast<uint32_t>(stage.texture));
        pass.outputs.Append(OutputOf(stage));
        int32_t transform = stage.texTransform;
        if (transform != DX9_NO_TRANSFORM)
        {
            pass.flags |= DX9_PASS_TEXTURE_MATRICES;
            if (stage.flags & GR_STAGE_HAS_BUMP)
            {
                transform |= DX9_TRANSFORM_MARK;
                pass.flags |= DX9_PASS_BUMP;
            }
        }
        pass.transforms.Append(transform);
        // The vertex's colour is computed only for stages that read it.
        if (stage.flags & (GR_LAYER_LIGHT_COLOR | GR_LAYER_LIGHT_ALPHA) || stage.args & READS_DIFFUSE)
            pass.keyFlags = DX9_KEY_PRIMARY >> DX9_KEY_FLAGS_SHIFT;
        m_cutOut |= (stage.flags & GR_LAYER_ALPHA_TEST) != 0;
        return true;
    }

    bool StageStates(Dx9StageBlock& block, const GrMatStage& stage, uint32_t index) const
    {
        if (!ED_CHECK(stage.colorOp >= 0 && stage.colorOp < GR_STAGE_OPS && stage.alphaOp >= 0 &&
                      stage.alphaOp < GR_STAGE_OPS))
            return false;
        const StageOperation& color = STAGE_OPERATIONS[stage.colorOp];
        const StageOperation& alpha = STAGE_OPERATIONS[stage.alphaOp];
        if (color.operation == UNAVAILABLE || alpha.operation == UNAVAILABLE)
            return false;
        if (IsBump(stage) && m_device.adapter.compat & DX9_NO_BUMP)
            return false;

        const auto set = [&](D3DTEXTURESTAGESTATETYPE state, DWORD value) { SetStage(block, index, state, value); };
        const Arguments colors = ArgumentsOf(stage, COLOR_INPUTS, color);
        set(D3DTSS_COLOROP, color.operation);
        set(D3DTSS_COLORARG1, colors.first);
        set(D3DTSS_COLORARG2, colors.second);
        set(D3DTSS_ALPHAOP, alpha.operation);
        if (stage.alphaOp != GR_STAGE_NONE)
        {
            const Arguments alphas = ArgumentsOf(stage, ALPHA_INPUTS, alpha);
            set(D3DTSS_ALPHAARG1, alphas.first);
            set(D3DTSS_ALPHAARG2, alphas.second);
        }
        if (stage.flags & GR_LAYER_PROJECTED)
            set(D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_PROJECTED);
        return true;
    }

    static bool IsBump(const GrMatStage& stage)
    {
        return stage.colorOp == GR_STAGE_BUMP || stage.alphaOp == GR_STAGE_BUMP;
    }

    void SamplerStates(Dx9StageBlock& block, const GrMatStage& stage) const
    {
        const bool best = Dx9FiltersBest(m_device, m_materialFlags);
        const uint32_t caps = m_device.adapter.caps;
        const bool anisotropic =
            (stage.flags & GR_LAYER_ANISOTROPIC || best) && caps & DDI_CAP_ANISOTROPIC && !IsBump(stage);
        SetSampler(block, D3DSAMP_MAGFILTER, D3DTEXF_LINEAR);
        SetSampler(block, D3DSAMP_MINFILTER, anisotropic ? D3DTEXF_ANISOTROPIC : D3DTEXF_LINEAR);
        if (anisotropic)
            SetSampler(block, D3DSAMP_MAXANISOTROPY, 4);
        const bool pointMips = stage.flags & GR_LAYER_POINT_MIPS ||
                               (!m_device.life.stageOption && !(stage.flags & GR_LAYER_LINEAR_MIPS) && !best);
        SetSampler(block, D3DSAMP_MIPFILTER, pointMips ? D3DTEXF_POINT : D3DTEXF_LINEAR);
        if (stage.flags & (GR_LAYER_SHARP | GR_LAYER_BLURRED))
            SetSampler(block, D3DSAMP_MIPMAPLODBIAS, std::bit_cast<DWORD>(stage.flags & GR_LAYER_SHARP ? -0.5f : 0.5f));
        if (stage.texture >= 0 && stage.flags & GR_LAYER_CLAMP_U)
            SetSampler(block, D3DSAMP_ADDRESSU, D3DTADDRESS_CLAMP);
        if (stage.texture >= 0 && stage.flags & GR_LAYER_CLAMP_V)
            SetSampler(block, D3DSAMP_ADDRESSV, D3DTADDRESS_CLAMP);
    }

    Dx9RenderBlock RenderStates() const
    {
        Dx9RenderBlock block;
        const BlendMode& mode = BLEND_MODES[m_last.colorOp];
        if (m_last.colorOp != 0)
        {
            SetRender(block, D3DRS_ALPHABLENDENABLE, 1);
            SetRender(block, D3DRS_SRCBLEND, mode.source);
            SetRender(block, D3DRS_DESTBLEND, mode.destination);
        }
        if (const AlphaTest test = TestOf(mode); test != AlphaTest::NONE)
        {
            const bool half = test == AlphaTest::HALF || test == AlphaTest::HALF_INV;
            const bool inverse = test == AlphaTest::CLEAR_INV || test == AlphaTest::HALF_INV;
            const DWORD least = test == AlphaTest::OPEN ? 0 : m_cutOut ? 192 : half ? 128 : 1;
            SetRender(block, D3DRS_ALPHATESTENABLE, 1);
            SetRender(block, D3DRS_ALPHAFUNC, inverse ? D3DCMP_LESSEQUAL : D3DCMP_GREATEREQUAL);
            SetRender(block, D3DRS_ALPHAREF, inverse ? 255 - least : least);
        }
        SetRender(block, D3DRS_CULLMODE,
                  m_materialFlags & GR_MAT_CULL_BACK    ? D3DCULL_CCW
                  : m_materialFlags & GR_MAT_CULL_FRONT ? D3DCULL_CW
                                                        : D3DCULL_NONE);
        if (m_materialFlags & GR_MAT_STENCIL_DRAW)
            SetRender(block, D3DRS_STENCILFUNC, D3DCMP_LESS);
        else
            SetRender(block, D3DRS_STENCILPASS,
                      m_materialFlags & GR_MAT_STENCIL_ADD        ? D3DSTENCILOP_INCRSAT
                      : m_materialFlags & GR_MAT_STENCIL_SUBTRACT ? D3DSTENCILOP_DECRSAT
                                                                  : D3DSTENCILOP_REPLACE);
        if (m_last.flags & GR_LAYER_NEW_GROUP)
        {
            SetRender(block, D3DRS_FILLMODE, D3DFILL_WIREFRAME);
            if (Is8())
                SetRender(block, D3DRS_ZBIAS, 1);     // the lines lie over what they belong to
        }
        return block;
    }

    bool Is8() const { return m_device.version->number == 8; }

    AlphaTest TestOf(const BlendMode& mode) const
    {
        if (mode.test != AlphaTest::NONE || !Is8() || !(m_materialFlags & GR_MAT_ALPHA_TEST))
            return mode.test;
        return mode.source == D3DBLEND_INVSRCALPHA ? AlphaTest::CLEAR_INV : AlphaTest::CLEAR;
    }

    // What the vertex shader does besides.
    uint32_t KeyFlags() const
    {
        if (!Is8())
            return 0;
        return (m_last.program >= 0 ? uint32_t{DX9_KEY_PRIMARY} : 0) |     // programs may read the vertex's colour
               (m_materialFlags & GR_MAT_DUAL_LIGHT ? uint32_t{DX9_KEY_DUAL} : 0) |
               (m_materialFlags & GR_MAT_FARTHEST ? uint32_t{DX9_KEY_FARTHEST} : 0);
    }

    uint32_t PassFlags() const
    {
        uint32_t flags = BLEND_MODES[m_last.colorOp].fog;
        bool anyDepth = m_passIndex > 0 && m_materialFlags & (GR_MAT_TRANSLUCENT | GR_MAT_GROUPS);
        for (const GrMatStage& stage : m_stages)
            anyDepth &= !(stage.flags & GR_LAYER_LAST_DEPTH);
        if (anyDepth)
            flags |= DX9_PASS_ANY_DEPTH;
        if (m_materialFlags & WRITES_NO_COLOR)
            flags |= DX9_PASS_NO_COLOR;
        else if (m_materialFlags & GR_MAT_ALPHA_ONLY)
            flags |= DX9_PASS_ALPHA_ONLY;
        return flags;
    }

    const Dx9Device& m_device;
    const std::span<const GrMatStage> m_stages;
    const GrMatStage& m_last;
    const uint32_t m_materialFlags;
    const uint32_t m_passIndex;
    bool m_cutOut = false;
};

enum class Verdict
{
    RUNS,
    HAS_TOO_MANY_STAGES,
    FAILS
};

// Direct3D 8 asks the device whether it does the stages as they are set. Those that move coordinates are judged with a
// texture, which some drivers want to see.
Verdict Judge(Dx9Device& device, std::span<const GrMatStage> stages)
{
    if (stages.size() < 2)
        return Verdict::RUNS;
    constexpr UINT SIDE = 4;
    IDirect3DTexture9* texture = nullptr;
    if (device.adapter.compat & DX9_IDENTITY_VIEW)
        device.d3d->CreateTexture(SIDE, SIDE, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);
    Dx9TextureUnbindAll(device);     // the draw that asks for the pass binds its own afterwards
    for (DWORD i = 0; texture && i < stages.size(); ++i)
        device.d3d->SetTexture(i, stages[i].colorOp == GR_STAGE_BUMP ? texture : nullptr);
    DWORD passes = 0;
    const HRESULT result = static_cast<IDirect3DDevice8*>(device.d3d)->ValidateDevice(&passes);
    for (DWORD i = 0; texture && i < stages.size(); ++i)
        device.d3d->SetTexture(i, nullptr);
    Dx9ReleaseInterface(texture);
    if (result == D3DERR_DRIVERINTERNALERROR)
        return Verdict::FAILS;
    const bool isFine = SUCCEEDED(result) ? passes < 2 : result == D3DERR_DEVICELOST;     // then it judged nothing
    return isFine ? Verdict::RUNS : Verdict::HAS_TOO_MANY_STAGES;
}

class Dx9StageProgram final : public Dx9MaterialProgram
{
public:
    Dx9StageProgram(Dx9Device& device, uint32_t material) : m_cache(device.state.shaders)
    {
        bool isLast = false;
        while (!isLast && m_passes.Count() < MOST_PASSES)
            if (!Dx9StageProgramBuildPass(device, material, isLast))
            {
                FreePasses();     // half a material would look wrong
                return;
            }
    }
    ~Dx9StageProgram() override { FreePasses(); }

    Dx9Pass BeginPass(Dx9Device& device, uint32_t index) override
    {
        const Pass& pass = m_passes[index];
        const auto pixels = Apply(device, pass);
        Dx9SetPassFog(device, pass.flags);
        return {pixels.constants, pass.textures, pass.outputs, pass.transforms, pass.flags};
    }

    uint32_t PassCount() const override { return static_cast<uint32_t>(m_passes.Count()); }

    Dx9ShaderRequest VertexShader(uint32_t pass) const override
    {
        return {m_passes[pass].vertexProgram, m_passes[pass].keyFlags, m_passes[pass].outputs};
    }

private:
    Dx9CachedShader<IDirect3DPixelShader9> Apply(Dx9Device& device, const Pass& pass)
    {
        pass.blocks.Apply(device);
        Dx9CachedShader<IDirect3DPixelShader9> pixels = {};
        if (pass.pixelProgram != DX9_NO_PROGRAM)
            pixels = Dx9ShaderCacheGetPixelShader(*m_cache, pass.pixelProgram);
        Dx9SetPixelShader(device, pixels.shader);
        return pixels;
    }

    void FreePasses()
    {
        for (const Pass& pass : m_passes)
            ReleasePrograms(pass);
        m_passes.Free();
    }

    void ReleasePrograms(const Pass& pass)
    {
        for (const uint32_t program : {pass.pixelProgram, pass.vertexProgram})
            if (program != DX9_NO_PROGRAM)
                Dx9ShaderCacheReleaseProgram(*m_cache, program);
    }

    // The programs that the end of a pass names, where this version runs them. False when they can't be used.
    bool AddPrograms(const Dx9Device& device, const GrMatStage& end, Pass& pass)
    {
        if (!device.version->hasPrograms || !m_cache)
            return true;
        if (end.program >= 0)
        {
            pass.pixelProgram =
                Dx8ProgramAddPixel(*m_cache, g_dx9Core.materialGetProgram(static_cast<uint32_t>(end.program)));
            if (pass.pixelProgram == DX9_NO_PROGRAM)
                return false;
            if (!Dx9ShaderCacheGetPixelShader(*m_cache, pass.pixelProgram).shader)
            {
                LogPrint(LOG_FAILURE, "The device refuses a pixel program of a material.");
                return false;
            }
        }
        if (end.program2 < 0)
            return true;
        pass.vertexProgram =
            Dx8ProgramAddVertex(*m_cache, g_dx9Core.materialGetProgram2(static_cast<uint32_t>(end.program2)));
        return pass.vertexProgram != DX9_NO_PROGRAM;
    }

    // Asks for the pass with as many stages as the device has, then with fewer, until it can run what it got.
    bool Dx9StageProgramBuildPass(Dx9Device& device, uint32_t material, bool& isLast)
    {
        const uint32_t index = PassCount(), available = device.adapter.textureStages;
        for (uint32_t count = std::min(available + 1, MOST_STAGES); count >= 2; --count)
        {
            GrMatStage stages[MOST_STAGES];
            uint32_t materialFlags = 0;
            m_counts[index] = count;
            if (!g_dx9Core.materialGetPass(material, index, m_counts, stages, &materialFlags, &isLast))
                return false;
            if (!ED_CHECK(m_counts[index] >= 2 && m_counts[index] <= count))
                return false;
            Pass pass;
            if (m_counts[index] - 1 <= available &&
                Compiler(device, std::span(stages, m_counts[index]), materialFlags, index).Compile(pass))
            {
                Verdict verdict = Verdict::FAILS;
                if (AddPrograms(device, stages[m_counts[index] - 1], pass))
                    verdict = Verdict::RUNS;
                if (verdict == Verdict::RUNS && device.version->number == 8)
                {
                    Apply(device, pass);
                    verdict = Judge(device, std::span(stages, m_counts[index] - 1));
                }
                if (verdict == Verdict::RUNS)
                {
                    m_passes.Append(std::move(pass));
                    return true;
                }
                ReleasePrograms(pass);
                if (verdict == Verdict::FAILS)
                    return false;
            }
            count = m_counts[index];     // it may have been shorter than it could be
        }
        return false;
    }

    Dx9ShaderCache* const m_cache;
    Array<Pass> m_passes;
    uint32_t m_counts[MOST_PASSES] = {};     // records of each pass so far: the core splits the later ones by them
};
}

Dx9MaterialProgram* Dx9StageProgramCreate(Dx9Device& device, uint32_t material)
{
    return new Dx9StageProgram(device, material);
}

bool Dx9FiltersBest(const Dx9Device& device, uint32_t materialFlags)
{
    return Dx9GetSetting(device, GR_SET_MATERIAL_MODE) == 1 && !(materialFlags & GR_MAT_NO_DEPTH_TEST);
}
