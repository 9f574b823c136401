#include "Graphics/Core/GrStage.h"

#include "Base/Error/Check.h"

#include <bit>
#include <utility>

namespace
{
constexpr uint32_t NO_OPERATION = 24;
constexpr uint32_t FIRST_BLEND_FORM = 16;     // from here on, forms blend with what the target holds

struct Operation
{
    bool leadsGroup;      // layers of the same operation may follow a first one
    bool joinsGroup;      // such a layer may follow one of its own operation
    uint8_t passForm;     // what the operation becomes for a whole pass
};
constexpr Operation OPERATIONS[GR_LAYER_OPS] = {
    {false, false, 0},  {false, false, 18}, {false, false, 17}, {true, true, 3},
    {false, true, 20},  {false, false, 19}, {false, true, 6},   {false, false, 22},
    {false, false, 21}, {false, false, 10}, {false, false, 9},  {false, false, 12},
    {false, false, 11}, {true, true, 13},   {false, false, 14}, {false, false, NO_OPERATION},
};

// The first layer of a group only makes the ground for the second.
constexpr bool IsGround(uint32_t operation)
{
    return operation <= GR_OP_CUT_OUT_INVERSE;
}

// Layers with these may change places with those below them.
constexpr bool IsCommutative(uint32_t operation)
{
    return operation == GR_OP_ADD || operation == GR_OP_SCREEN || operation == GR_OP_MULTIPLY ||
           operation == GR_OP_MULTIPLY_TWICE;
}

constexpr bool IsBlendBound(uint32_t operation)
{
    return operation >= GR_LAYER_OPS || OPERATIONS[operation].passForm >= FIRST_BLEND_FORM ||
           operation == GR_OP_BLEND_PREMULTIPLIED || operation == GR_OP_ADD_BY_INVERSE_ALPHA;
}

// The operation of a layer's alpha part.
constexpr uint32_t AlphaOperation(uint32_t flags)
{
    if (flags & GR_LAYER_INPUT_ADDED)
        return GR_OP_ADD;
    if (flags & GR_LAYER_OVER_PART_COLOR)
        return GR_OP_BLEND;
    if (flags & GR_LAYER_INPUT_MULTIPLIED)
        return GR_OP_MULTIPLY;
    return flags & GR_LAYER_INPUT_DOUBLED ? uint32_t{GR_OP_MULTIPLY_TWICE} : NO_OPERATION;
}

constexpr uint32_t Bit(uint32_t layer)
{
    return 1u << layer;
}

class Builder
{
public:
    Builder(std::span<const GrStageLayer> layers, uint32_t wanted, uint32_t* counts, GrMatStage* records)
        : m_layers(layers), m_wanted(wanted), m_counts(counts), m_out(records)
    {
    }

    GrStagePass Run()
    {
        while (m_groupStart < m_layers.size())
        {
            ScanGroup();
            if (m_records == 0)
                m_base = First().operation;
            m_combine = 0;
            while (m_color | m_bare | m_alpha | m_separate)
            {
                const uint32_t before = m_records;
                EmitFirstStage();
                EmitTextureStage();
                EmitAlphaStage();
                // A round without a stage would only be followed by more of them.
                if (!PassEnds() && m_records > before)
                    continue;
                if (!EndPass())
                    return {};
                if (m_isLast || m_pass > m_wanted)
                    return {m_pass > m_wanted, m_isLast};
            }
            m_groupStart += m_groupSize;
        }
        return {};
    }

private:
    const GrStageLayer& First() const { return m_layers[m_groupStart]; }
    bool ReachesEnd() const { return m_groupStart + m_groupSize == m_layers.size(); }
    uint32_t Limit() const { return m_counts[m_pass]; }
    bool HasRoom() const { return m_records + 1 < Limit(); }

    // Finds the layers that can share passes, from the group's start on.
    void ScanGroup()
    {
        const uint32_t base = IsGround(First().operation) ? 1 : 0;
        const bool hasBase = m_groupStart + base < m_layers.size();
        const uint32_t baseOperation = hasBase ? m_layers[m_groupStart + base].operation : NO_OPERATION;
        m_color = m_bare = m_alpha = m_separate = 0;
        uint32_t j = 0;
        for (; m_groupStart + j < m_layers.size(); ++j)
        {
            const GrStageLayer& layer = m_layers[m_groupStart + j];
            const Operation& operation = OPERATIONS[layer.operation];
            if (j > 0 && layer.flags & GR_LAYER_NEW_GROUP)
            {
                m_isSplit = true;
                break;
            }
            const uint32_t alpha = AlphaOperation(layer.flags);
            const bool isSeparate = alpha != NO_OPERATION && !(alpha == baseOperation && OPERATIONS[alpha].joinsGroup);
            if (isSeparate && (m_separate || (j > 0 && operation.passForm == NO_OPERATION)))
                break;
            if (j > base &&
                (layer.operation != baseOperation || !operation.joinsGroup || (base == 0 && !operation.leadsGroup)))
                break;
            if (layer.flags & GR_LAYER_NO_COLOR)
            {
                m_bare |= Bit(j);
                continue;
            }
            m_color |= Bit(j);
            if (alpha != NO_OPERATION)
                m_alpha |= Bit(j);
            if (isSeparate)
                m_separate |= Bit(j);
        }
        m_groupSize = j;
    }

    void EmitFirstStage()
    {
        if (m_records > 0 || !(m_color & m_alpha) || !HasRoom())
            return;
        const uint32_t both = m_color & m_alpha;
        const auto j = static_cast<uint32_t>(std::countr_zero(both & m_separate ? both & m_separate : both));
        const GrStageLayer& layer = m_layers[m_groupStart + j];
        const bool isLowest = !((m_color | m_bare) & (Bit(j) - 1));
        if (!isLowest && !CanGoFirst(layer))
            return;
        if (j > 0 && IsGround(First().operation))
            m_combine = OPERATIONS[layer.operation].passForm;
        const uint32_t operation = AlphaOperation(layer.flags);
        Emit(j, operation, IsBlendBound(m_combine ? m_combine : m_base), true);
        m_alpha &= ~Bit(j);
        m_separate &= ~Bit(j);
    }

    // Whether the layers below this one can be put under it afterwards.
    bool CanGoFirst(const GrStageLayer& layer) const
    {
        // A ground that is cut out by its alpha needs its own, and so does what is added by its inverse alpha.
        const uint32_t lowest = First().operation;
        if (lowest == GR_OP_CUT_OUT || lowest == GR_OP_CUT_OUT_INVERSE || layer.operation == GR_OP_ADD_BY_INVERSE_ALPHA)
            return false;
        // With one stage a pass they could only be put above it.
        return IsCommutative(layer.operation) || Limit() > 2;
    }

    void EmitTextureStage()
    {
        const uint32_t open = (m_color | m_bare) & ~m_separate;
        if (!open || !HasRoom())
            return;
        const auto j = static_cast<uint32_t>(std::countr_zero(open));
        const uint32_t own = m_layers[m_groupStart + j].operation;
        const uint32_t operation = m_records == 0 ? 0 : own == 0 ? m_combine : own;
        Emit(j, operation, m_records == 0 && IsBlendBound(m_base), m_color & Bit(j));
    }

    void EmitAlphaStage()
    {
        const uint32_t open = m_alpha & ~m_separate;
        if (!open || !HasRoom() || m_color & ~m_separate || (m_combine && m_records == 1))
            return;
        const auto j = static_cast<uint32_t>(std::countr_zero(open));
        uint32_t operation = AlphaOperation(m_layers[m_groupStart + j].flags);
        if (m_records == 0)
            m_base = std::exchange(operation, 0);
        Emit(j, operation, m_records == 0 && IsBlendBound(m_base), false);
        m_alpha &= ~Bit(j);
        m_separate &= ~Bit(j);
    }

    void Emit(uint32_t j, uint32_t operation, bool withAlpha, bool withTexture)
    {
        const uint32_t flags = m_layers[m_groupStart + j].flags;
        Write(operation, withAlpha ? operation : uint32_t{GR_STAGE_NONE}, flags,
              withTexture ? static_cast<int32_t>(m_groupStart + j) : -1);
        m_sticky |= flags & (GR_LAYER_LAST_DEPTH | GR_LAYER_NEW_GROUP);
        (withTexture ? m_color : m_bare) &= ~Bit(j);
    }

    void Write(uint32_t colorOp, uint32_t alphaOp, uint32_t flags, int32_t texture)
    {
        if (m_pass == m_wanted)
            m_out[m_records] = {0,
                                static_cast<int32_t>(colorOp),
                                static_cast<int32_t>(alphaOp),
                                static_cast<int32_t>(flags | m_sticky),
                                texture,
                                0,
                                -1,
                                -1,
                                -1};
        ++m_records;
    }

    bool PassEnds() const
    {
        const uint32_t left = m_color | m_alpha;
        if (!HasRoom() || m_sticky & GR_LAYER_NEW_GROUP)
            return true;
        if (m_separate && !(left & ~m_separate))
            return true;
        if (!IsGround(m_base) && (!left || !OPERATIONS[m_base].leadsGroup))
            return true;
        return !left && (ReachesEnd() || m_isSplit);
    }

    // False when no more stages can come of it.
    bool EndPass()
    {
        if (m_records == 0)
            return false;
        Write(m_base, GR_STAGE_END, 0, -1);
        if (m_pass < m_wanted && m_records != m_counts[m_pass])
            return false;
        if (m_pass == m_wanted)
            m_counts[m_pass] = m_records;
        m_records = 0;
        m_combine = 0;
        m_sticky &= ~GR_LAYER_NEW_GROUP;
        m_isSplit = false;
        m_base = m_layers[m_groupStart + m_groupSize - 1].operation;
        m_isLast = !(m_color | m_alpha) && ReachesEnd();
        ++m_pass;
        return true;
    }

    const std::span<const GrStageLayer> m_layers;
    const uint32_t m_wanted;
    uint32_t* const m_counts;
    GrMatStage* const m_out;

    uint32_t m_pass = 0;
    uint32_t m_records = 0;     // of this pass
    uint32_t m_base = 0;        // how the pass meets the target
    uint32_t m_combine = 0;     // what operation 0 stands for in a group whose second layer went first; 0: itself
    uint32_t m_sticky = 0;      // layer flags that all later records get
    bool m_isLast = false;

    // The group: what is still to be drawn of its layers.
    uint32_t m_groupStart = 0;
    uint32_t m_groupSize = 0;
    bool m_isSplit = false;      // the next layer wants a group of its own
    uint32_t m_color = 0;        // the texture's colour
    uint32_t m_bare = 0;         // layers without one
    uint32_t m_alpha = 0;        // alpha parts
    uint32_t m_separate = 0;     // alpha parts that need a stage of their own
};
}

GrStagePass GrStageBuildPass(std::span<const GrStageLayer> layers, uint32_t pass, uint32_t* counts, GrMatStage* records)
{
    if (!ED_CHECK(layers.size() <= GR_STAGE_MOST_LAYERS))
        return {};
    return Builder(layers, pass, counts, records).Run();
}

bool GrStageCheckLayerFlags(std::span<const GrStageLayer> layers)
{
    uint32_t all = 0;
    for (const auto& [operation, flags] : layers)
    {
        all |= flags;
        const bool hasAlphaPart = flags & GR_LAYER_ALPHA_PARTS, hasInput = flags & GR_LAYER_INPUTS;
        if (!ED_CHECK(hasAlphaPart || !(flags & GR_LAYER_NO_COLOR)) || !ED_CHECK(hasAlphaPart == hasInput) ||
            !ED_CHECK(!(flags & GR_LAYER_PART_COLOR && flags & GR_LAYER_LIGHT_COLOR)) ||
            !ED_CHECK(!(flags & GR_LAYER_PART_ALPHA && flags & GR_LAYER_LIGHT_ALPHA)) ||
            !ED_CHECK(!(flags & GR_LAYER_OVER_PART_COLOR && hasAlphaPart)))
            return false;
    }
    return ED_CHECK(!(all & GR_LAYER_OVER_PART_COLOR && all & (GR_LAYER_PART_COLOR | GR_LAYER_PART_ALPHA)));
}
