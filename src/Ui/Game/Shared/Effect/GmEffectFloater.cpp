#include "Ui/Game/Shared/Effect/GmEffectFloater.h"

#include "Base/rtl/Array.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"

#include <cmath>

namespace
{
constexpr uint32_t LAYER = 5;

float Ease(GmEase ease, float part)
{
    switch (ease)
    {
    case GmEase::LINEAR:
        return part;
    case GmEase::SLOW_IN:
        return part * part * part;
    case GmEase::SLOW_OUT:
        return std::cbrt(part);
    default:
        return 0;
    }
}

// A value along its keys.
template <typename Value>
class Track
{
public:
    using Key = GmEffectFloaterKey<Value>;

    void Set(std::span<const Key> keys)
    {
        if (!ED_CHECK(!keys.empty()))
            return;
        float time = 0;
        for (const Key& key : keys)
        {
            const bool isFirst = m_keys.IsEmpty();
            time += isFirst ? 0 : key.seconds;
            m_keys.Add(Key{time, isFirst ? GmEase::HOLD : key.ease, key.value});
        }
    }
    float End() const { return m_keys.Count() ? m_keys[m_keys.Count() - 1].seconds : 0; }
    Value At(float time) const
    {
        const auto next = std::ranges::upper_bound(m_keys, time, {}, &Key::seconds);
        if (next == m_keys.end())
            return m_keys.Count() ? m_keys[m_keys.Count() - 1].value : Value{};
        if (next == m_keys.begin())
            return next->value;
        const Key& before = *(next - 1);
        const float part = Ease(next->ease, (time - before.seconds) / (next->seconds - before.seconds));
        return before.value + (next->value - before.value) * part;
    }

private:
    Array<Key> m_keys;     // with times from the start on
};

class EffectFloater : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const auto& parameter = in.Get<GmEffectFloaterParams>();
        FrIgnoreMouse(Frame());
        if (!ED_CHECK(parameter.model))
            return;
        m_model.reset(HandleDuplicate(parameter.model));
        m_modelRect = parameter.modelRect;
        m_size = parameter.size;
        m_alpha.Set(parameter.alpha);
        m_position.Set(parameter.position);
        m_scale.Set(parameter.scale);
        m_end = std::max({m_alpha.End(), m_position.End(), m_scale.End()});
        FrMsgSubscribe<FrTickMsg>(*this);
    }
    void Build(const FrBuildMsg& in)
    {
        if (!in.Has(LAYER) || !m_model)
            return;
        Move();
        const HGrModel model = m_model.get();
        FrContentAddModels(Frame(), {&model, 1}, LAYER);
    }
    void Tick(const FrTickMsg& in)
    {
        m_elapsed = std::min(m_elapsed + in.seconds, m_end);
        Move();
        if (m_elapsed < m_end)
            return;
        FrMsgUnsubscribe<FrTickMsg>(*this);
        FrNotifyParent(Frame(), GmEffectFloaterDone{});
    }

private:
    // The layer holds the same model, and needn't be built anew.
    void Move() const
    {
        constexpr float OPAQUE = 255;
        const float width = m_modelRect.x1 - m_modelRect.x0, height = m_modelRect.y1 - m_modelRect.y0;
        if (!ED_CHECK(width > 0 && height > 0))
            return;
        const FrArea unit = FrTestStyle(Frame(), GM_FLOATER_IN_PARTS) ? FrGetSize(Frame()) : FrArea{1, 1};
        const float scale = m_scale.At(m_elapsed);
        const Vec2 place = m_position.At(m_elapsed);
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransTranslate(GR_TRANS_MODEL, {place.x * unit.width, place.y * unit.height, 0});
        GrTransScaleXyz(GR_TRANS_MODEL,
                        {m_size.width * scale * unit.width / width, m_size.height * scale * unit.height / height, 1});
        GrTransTranslate(GR_TRANS_MODEL, {-m_modelRect.x0 - width / 2, -m_modelRect.y0 - height / 2, 0});
        GrModelSetTransform(m_model.get(), 0);
        GrModelSetAlpha(m_model.get(), static_cast<uint8_t>(std::lround(m_alpha.At(m_elapsed) * OPAQUE)));
    }

    Owned<HGrModel> m_model;
    Rect m_modelRect{};
    FrArea m_size;
    Track<float> m_alpha, m_scale;
    Track<Vec2> m_position;
    float m_elapsed = 0, m_end = 0;
};

constexpr FrRow<EffectFloater> ROWS[] = {
    FrOn<FrCreateMsg, &EffectFloater::Create>,
    FrOn<FrBuildMsg, &EffectFloater::Build>,
    FrHearWhile<FrTickMsg, &EffectFloater::Tick>,
};
}

constinit const FrClass GmEffectFloaterProc = {.rows = ROWS};

FrameId GmEffectFloaterCreate(FrameId parent, uint32_t id, bool isSmall, HGrModel model, const Rect& modelRect)
{
    constexpr GmEffectFloaterKey<float> ALPHA[] = {{0, GmEase::HOLD, 0}, {0.2f, GmEase::SLOW_OUT, 1}};
    constexpr GmEffectFloaterKey<Vec2> MIDDLE[] = {{0, GmEase::HOLD, {0.5f, 0.5f}}};
    const GmEffectFloaterKey<float> scale[] = {
        {0, GmEase::HOLD, 0.25f}, {0.2f, GmEase::SLOW_OUT, isSmall ? 1.6f : 4.0f}, {0.3f, GmEase::SLOW_IN, 1}};
    return FrCreate(parent,
                    {.id = id,
                     .proc = &GmEffectFloaterProc,
                     .style = FR_STYLE_FILL | GM_FLOATER_IN_PARTS,
                     .parameter = GmEffectFloaterParams{
                         .model = model, .modelRect = modelRect, .alpha = ALPHA, .position = MIDDLE, .scale = scale}});
}
