// Numbers and short words that burst from somebody: what was lost or gained, and by which skill.
#include "Ui/Game/Tag/AtFloat.h"

#include "AgentView/AvApi.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Platform/Pref/PrApi.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Window/GmCell.h"
#include "Ui/GameControls/UiIcon.h"

#include <algorithm>
#include <cmath>

namespace
{
// --- Values that change with time ---

struct Key
{
    float seconds, value;
};
struct Curve
{
    std::span<const Key> keys;
    bool isSmooth;

    // Smooth ones are rounded at their keys.
    float At(float seconds) const
    {
        const auto next = std::ranges::lower_bound(keys, seconds, {}, &Key::seconds);
        if (next == keys.begin())
            return keys.front().value;
        if (next == keys.end())
            return keys.back().value;
        const Key &from = next[-1], &to = next[0];
        const float u = (seconds - from.seconds) / (to.seconds - from.seconds);
        if (!isSmooth)
            return std::lerp(from.value, to.value, u);
        const float before = next - keys.begin() > 1 ? next[-2].value : from.value;
        const float after = keys.end() - next > 1 ? next[1].value : to.value;
        const float a = (3 * from.value + after - before - 3 * to.value) / 2;
        const float b = 2 * to.value + before - (5 * from.value + after) / 2;
        return ((a * u + b) * u + (to.value - before) / 2) * u + from.value;
    }
};

struct Motion
{
    Curve scale, alpha, rise;
};
constexpr Key GAIN_SCALE[] = {{0, 0.757401f}};
constexpr Key GAIN_ALPHA[] = {{0, 0.001f},    {0.200865f, 0.37137f}, {0.424039f, 1},
                              {0.837391f, 1}, {1.080876f, 0.37137f}, {1.25f, 0}};
constexpr Key RISE[] = {{0, 42.1021461f}, {1.25f, 150}};
constexpr Key LOSS_SCALE[] = {{0, 0.757401f}, {0.07879f, 1.230104f}, {0.248886f, 0.88414f}};
constexpr Key LATE_FADE[] = {{0, 1}, {1.12f, 1}, {1.25f, 0}};
constexpr Key TEXT_SCALE[] = {{0, 0.432134f}, {0.218691f, 0.757401f}};
constexpr Key TEXT_RISE[] = {{0, 22.1021461f}};
constexpr Motion GAIN = {{GAIN_SCALE, true}, {GAIN_ALPHA, true}, {RISE, false}};
constexpr Motion LOSS = {{LOSS_SCALE, true}, {LATE_FADE, true}, {RISE, true}};
constexpr Motion TEXT = {{TEXT_SCALE, false}, {LATE_FADE, false}, {TEXT_RISE, false}};
constexpr float DURATION = 1.25f, LARGEST = 1.25f;     // scale

bool IsFoe(AgentId agent)
{
    return !AvAgentIsValid(agent) || AvCharGetAllegiance(agent) == Allegiance::ENEMY;
}

// --- What both have in common: models that grow and shrink about the middle of the frame ---

class AtBurst : public AtFloating
{
public:
    bool Step(float seconds) override
    {
        if (m_size.width <= 0)
            return true;     // its text is on its way
        m_seconds += seconds;
        const float alpha = std::clamp(m_motion->alpha.At(m_seconds), 0.0f, 1.0f);
        if (m_seconds > DURATION || alpha == 0)
            return false;
        m_offset.y = m_start + m_motion->rise.At(m_seconds) * m_scale;
        FrSetAlpha(Frame(), alpha);
        ScaleModels();
        return true;
    }

protected:
    void Begin(const Motion& motion, float start)
    {
        m_motion = &motion;
        m_anchor = AtAnchor::CHEST;
        m_step = 10;
        m_offset.y = m_start = start;
        FrIgnoreMouse(Frame());
        FrSetAlpha(Frame(), 0);
    }

    // How large all of it is. The frame has room for when it is largest.
    void SetRoom(const FrArea& size)
    {
        m_size = {size.width * m_scale, size.height * m_scale};
        FrSetSize(Frame(), {m_size.width * LARGEST, m_size.height * LARGEST});
        FrInvalidate(Frame());
    }
    Rect Place(const Vec2& anchor) override
    {
        const Rect place = AtFloating::Place(anchor);
        const float x = m_size.width * (LARGEST - 1) / 2, y = m_size.height * (LARGEST - 1) / 2;
        return {place.x0 - x, place.y0 - y, place.x1 + x, place.y1 + y};
    }

    void Keep(HGrModel model)
    {
        if (model)
            m_models.emplace_back(HandleDuplicate(model));
    }
    void ForgetModels() { m_models.clear(); }

    // The text scale is in the units already.
    void FindScale()
    {
        constexpr float NEAREST = 1.1f, LESS_PER_UNIT = 1e-7f, SMALLEST = 0.5f;
        const float wanted = static_cast<float>(PrGetNumber(PR_NUMBER_FLOATER_SCALE)) * 0.008f + 0.7f;
        float near = 1;
        if (AvAgentIsValid(m_agent))
            near = NEAREST - LESS_PER_UNIT * Vec3LengthSquared(GmCamGetView().eye - AvAgentGetPosition(m_agent));
        m_scale = std::max(std::min(1.0f, 1 / FrGetTextScale()) * wanted * near, SMALLEST);
    }

    float m_scale = 1;

private:
    void ScaleModels()
    {
        const float scale = m_motion->scale.At(m_seconds);
        const Vec3 middle = {m_size.width * LARGEST / 2, m_size.height * LARGEST / 2, 0};
        GrTransLoadIdentity(GR_TRANS_MODEL);
        GrTransTranslate(GR_TRANS_MODEL, middle * (1 - scale));
        GrTransScaleXyz(GR_TRANS_MODEL, {scale, scale, 1});
        for (const Owned<HGrModel>& model : m_models)
            GrModelSetTransform(model.get(), 0);
    }

    const Motion* m_motion = &TEXT;
    float m_start = 0, m_seconds = 0;
    std::vector<Owned<HGrModel>> m_models;
};

// --- Numbers ---

constexpr float DIGIT = 32, DIGIT_STEP = 16;     // they overlap
constexpr uint32_t MOST_DIGITS = 5;
constexpr uint32_t MINUS = 10, PLUS = 11;     // cells behind the digits

Owned<HFrameImageList> s_icons;     // of the skills that did it

class AtModelNumber : public AtBurst
{
public:
    ~AtModelNumber() override
    {
        if (m_icon != NO_ICON && s_icons)
            FrImageListFreeCell(s_icons.get(), m_icon);
    }

    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t ICON = 1, LABEL = 2;
        constexpr uint32_t BY_FRIEND = 0xFFFFFF00, BY_FOE = 0xFFFF8080;
        const FloatNumber& number = in.Get<FloatNumber>();
        m_agent = number.agent;
        Begin(number.amount > 0 ? GAIN : LOSS, -20);
        FindScale();
        m_art = &ArtOf(number);
        FindDigits(number.amount);
        if (number.skill != SkillId{} && number.labelMode == ICON && s_icons)
        {
            m_icon = FrImageListAllocCell(s_icons.get());
            UiIconSetSkillCell(s_icons.get(), m_icon, number.skill, 0);
        }
        SetRoom(Needed());
        if (number.skill != SkillId{} && number.labelMode == LABEL && number.label)
        {
            m_labelColor = IsFoe(number.source) ? BY_FOE : BY_FRIEND;
            FrSetFont(Frame(), number.labelFont);
            m_label.SetCoded(Frame(), CodedText(number.label));
        }
    }
    void Decode(const FrTextMsg& in)
    {
        if (m_label.OnDecoded(in))
            SetRoom(Needed());
    }
    // The icon of a skill that is shown first is still to be loaded: it would come when the number has nearly gone.
    bool Step(float seconds) override
    {
        constexpr float LONGEST = 0.5f;
        if (m_icon == NO_ICON || m_waited >= LONGEST ||
            GrMaterialIsReady(FrImageListGetCell(s_icons.get(), m_icon).material.get()))
            return AtBurst::Step(seconds);
        m_waited += seconds;
        return true;
    }

    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        if (!in.Has(LAYER) && !in.Has(FR_LAYER_TEXT))
            return;
        ForgetModels();
        if (!in.Has(LAYER) || !in.Has(FR_LAYER_TEXT))
            return FrInvalidateMask(Frame(), 1 << LAYER | 1 << FR_LAYER_TEXT);     // both, or some wouldn't grow
        const float digit = DIGIT * m_scale, step = DIGIT_STEP * m_scale;
        const float width = DigitsWidth() * m_scale;
        float x = (in.rect.x1 - width) / 2;
        const float y = (in.rect.y1 - m_size.height) / 2 + LabelSize().height;
        for (const uint32_t cell : std::span(m_digits).first(m_digitCount))
        {
            Keep(GmCellAdd(Frame(), *m_art, cell, {x, y, x + digit, y + digit}, LAYER));
            x += step;
        }
        if (m_icon != NO_ICON)
            Keep(FrContentAddImageListCell(Frame(), s_icons.get(), m_icon,
                                           {x + digit - step, y, x + 2 * digit - step, y + digit}, LAYER));
        if (!m_label.Shown().empty())
            for (const Owned<HGrModel>& line :
                 FrContentAddText(Frame(), Request({0, y - LabelSize().height, in.rect.x1, y})).models)
                Keep(line.get());
    }

    static void Open() { s_icons = UiIconCreateImageList(true); }
    static void Close() { s_icons.reset(); }

private:
    static constexpr uint32_t NO_ICON = UINT32_MAX;

    static const UiArt& ArtOf(const FloatNumber& number)
    {
        constexpr uint32_t HEALTH = 0, ENERGY = 2;
        if (number.kind != HEALTH)
            return number.kind == ENERGY ? ART_NUMBERS_ENERGY : ART_NUMBERS_PLAIN;
        if (number.amount > 0)
            return ART_NUMBERS_GAIN;
        return IsFoe(number.source) ? ART_NUMBERS_LOSS : ART_NUMBERS_FRIEND;
    }

    // The sign and the last digits; 0 has no sign.
    void FindDigits(int32_t amount)
    {
        uint32_t rest = amount < 0 ? 0u - static_cast<uint32_t>(amount) : static_cast<uint32_t>(amount);
        do
            m_digits[m_digitCount++] = rest % 10;
        while ((rest /= 10) && m_digitCount < MOST_DIGITS);
        if (amount)
            m_digits[m_digitCount++] = amount < 0 ? MINUS : PLUS;
        std::reverse(m_digits, m_digits + m_digitCount);
    }

    float DigitsWidth() const
    {
        return DIGIT_STEP * static_cast<float>(m_digitCount + 1) + (m_icon == NO_ICON ? 0 : DIGIT);
    }
    FrTextLayoutRequest Request(const Rect& rect) const
    {
        return {.text = m_label.Shown(),
                .rect = rect,
                .flags = FR_TEXT_SINGLE_LINE | FR_TEXT_CENTRE,
                .effects = FNT_EFFECT_SHADOW,
                .color = m_labelColor};
    }
    FrArea LabelSize() const
    {
        return m_label.Shown().empty()
                   ? FrArea()
                   : FrTextMeasure(Frame(), Request({0, 0, FR_TEXT_ANY_HEIGHT, FR_TEXT_ANY_HEIGHT}));
    }
    FrArea Needed() const
    {
        const FrArea label = LabelSize();
        return {std::max(DigitsWidth(), label.width / m_scale), DIGIT + label.height / m_scale};
    }

    const UiArt* m_art = &ART_NUMBERS_PLAIN;
    uint32_t m_digits[MOST_DIGITS + 1] = {};
    uint32_t m_digitCount = 0;
    uint32_t m_icon = NO_ICON;
    float m_waited = 0;     // for the icon
    CtlLabel m_label;
    uint32_t m_labelColor = 0;
};

constexpr FrRow<AtModelNumber> NUMBER_ROWS[] = {
    FrOn<FrCreateMsg, &AtModelNumber::Create>,
    FrOn<FrTextMsg, &AtModelNumber::Decode>,
    FrOn<FrBuildMsg, &AtModelNumber::Build>,
};

// --- Words ---

class AtModelText : public AtBurst
{
public:
    void Create(const FrCreateMsg& in)
    {
        const FloatMessage& message = in.Get<FloatMessage>();
        m_agent = message.agent;
        m_color = message.color;
        Begin(TEXT, 0);
        FindScale();
        FrSetFont(Frame(), message.font);
        m_text.SetCoded(Frame(), CodedText(message.text));
    }
    void Decode(const FrTextMsg& in)
    {
        if (!m_text.OnDecoded(in))
            return;
        const FrArea size = FrTextMeasure(Frame(), Request({0, 0, FR_TEXT_ANY_HEIGHT, FR_TEXT_ANY_HEIGHT}));
        m_scale = 1;     // texts are as sharp as their font
        SetRoom(size);
    }
    void Build(const FrBuildMsg& in)
    {
        if (!in.Has(FR_LAYER_TEXT))
            return;
        ForgetModels();
        for (const Owned<HGrModel>& line : FrContentAddText(Frame(), Request(in.rect)).models)
            Keep(line.get());
    }

private:
    FrTextLayoutRequest Request(const Rect& rect) const
    {
        return {.text = m_text.Shown(),
                .rect = rect,
                .flags = FR_TEXT_SINGLE_LINE | FR_TEXT_CENTRE | FR_TEXT_MIDDLE,
                .effects = FNT_EFFECT_SHADOW,
                .color = m_color};
    }

    CtlLabel m_text;
    uint32_t m_color = 0;
};

constexpr FrRow<AtModelText> TEXT_ROWS[] = {
    FrOn<FrCreateMsg, &AtModelText::Create>,
    FrOn<FrTextMsg, &AtModelText::Decode>,
    FrOn<FrBuildMsg, &AtModelText::Build>,
};
}

constinit const FrClass AtModelNumberProc = {
    .rows = NUMBER_ROWS, .style = FR_STYLE_HIDDEN, .open = AtModelNumber::Open, .close = AtModelNumber::Close};
constinit const FrClass AtModelTextProc = {.rows = TEXT_ROWS, .style = FR_STYLE_HIDDEN};
