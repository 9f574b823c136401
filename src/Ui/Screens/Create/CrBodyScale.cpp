// The page on which a new character grows: a slider beside it, as high as its head can come.

#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTrans.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlColor.h"
#include "Ui/BareControls/CtlSlider.h"
#include "Ui/GameControls/UiBackdrop.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"

#include <cmath>

namespace
{
enum : uint32_t
{
    LABEL,
    SLIDER,
    MARKER
};
constexpr CtlSliderRange HEIGHTS = {-8, 7};     // as a character's data word has them

// --- The slider's look ---

class HeightSkin : public CtlInstance
{
public:
    FrFlow Measure(CtlSliderLookMsg& in)
    {
        in.track = 16;
        in.thumb = {32, 32};
        return FrFlow::STOP;
    }
    FrFlow Paint(FrPaintMsg& in)
    {
        const bool isThumb = in.part == CTL_SLIDER_THUMB;
        in.model = UiArtAdd(Frame(), isThumb ? ART_HEIGHT_MARK : ART_HEIGHT_BACK, in.rect, in.layer);
        return FrFlow::STOP;
    }
};
constexpr FrRow<HeightSkin> SKIN_ROWS[] = {
    FrOn<CtlSliderLookMsg, &HeightSkin::Measure>,
    FrOn<FrPaintMsg, &HeightSkin::Paint>,
};
constinit const FrClass HeightSliderProc = {.rows = SKIN_ROWS, .base = &CtlSliderProc, .style = CTL_SLIDER_UPRIGHT};

// --- A light that runs along it ---

void DrawHeightGlow(FrameId frame, const FrBuildMsg& in, uint32_t layer)
{
    UiArtAdd(frame, ART_HEIGHT_GLOW, in.rect, layer);
}
constinit const FrClass HeightGlowProc = {.rows = UI_BACKDROP<&DrawHeightGlow, 2>};

// --- The page ---

class BodyScalePage : public CtlInstance
{
public:
    void Create();
    void Show(const FrShowMsg& in)
    {
        constexpr float SECONDS = 1;
        if (!in.isShown)
            return;
        FrFade(Frame(), FR_FADE_JUMP, 0, 1, SECONDS);
        Refresh();
    }
    void Refresh()
    {
        const auto step = static_cast<int32_t>(CrContextGetAppearanceField(APPEARANCE_BODY_SCALE));
        CtlSliderSetValue(Child(SLIDER), step >= 8 ? step - 16 : step);
    }
    void Grow(const CtlChanged& in)
    {
        constexpr FileId SLIDE{175332};
        UiPlaySound(SLIDE);
        CrContextSetAppearanceField(APPEARANCE_BODY_SCALE, static_cast<uint32_t>(in.value) & 15);
    }
    void Update(const FrRenderMsg& in);

private:
    void Place();
    void ShowSlider(bool isShown);

    float m_low = 1, m_high = 1;     // of the head, on the screen
    bool m_isShown = false;
    float m_seconds = 0;
};

void BodyScalePage::Create()
{
    FrIgnoreMouse(Frame());
    FrCreate(Frame(),
             {.id = LABEL, .proc = &CtlTextProc, .style = CTL_TEXT_MIDDLE, .parameter = TEXT_HEIGHT, .name = u"Label"});
    CtlTextSetLook(Child(LABEL), {TXT_HEADER_2, FNT_EFFECT_SHADOW, CTL_COLOR_LABEL});
    FrCreate(Frame(), {.id = SLIDER, .proc = &HeightSliderProc, .parameter = HEIGHTS, .name = u"ScaleSlider"});
    FrCreate(Frame(), {.id = MARKER, .proc = &HeightGlowProc, .name = u"SliderMarker"});
    FrSetDrawOrder(Child(MARKER), 1);
    FrFormApply(Frame(), u"CharCreate-AppearanceBodyScale");
    Refresh();
    FrSetAlpha(Child(SLIDER), 0);
    FrSetAlpha(Child(LABEL), 0);
    FrSetAlpha(Child(MARKER), 0);
}

void BodyScalePage::ShowSlider(bool isShown)
{
    constexpr float SECONDS = 1;
    if (std::exchange(m_isShown, isShown) == isShown)
        return;
    for (const uint32_t child : {LABEL, SLIDER, MARKER})
        FrFade(Child(child), 0, isShown ? 0.0f : 1.0f, isShown ? 1.0f : 0.0f, SECONDS);
}

// It follows the head, but not each breath.
void BodyScalePage::Update(const FrRenderMsg& in)
{
    constexpr float MOST_CHANGE = 0.1f, SPEED = 1.7f;
    if (!FrIsVisible(Frame()))
        return;
    const UiPregameHeadMsg head = FrSendMessage(CrContextGetPregame(), UiPregameHeadMsg{});
    const bool isSeen = (head.low != 0 || head.high != 0) && head.high <= 1 && head.low >= -1;
    if (isSeen && (!m_isShown || std::abs(head.high - m_high) > MOST_CHANGE * std::abs(m_high)))
    {
        m_low = head.low;
        m_high = head.high;
    }
    ShowSlider(isSeen);
    m_seconds += in.seconds;
    Place();
    const FrArea size = FrGetSize(Child(SLIDER));
    const Vec2 at = FrGetMetrics(Child(SLIDER)).position;
    const float way = (std::sin(m_seconds * SPEED) + 1) / 2 * std::max(size.height - 32, 0.0f);
    FrSetPlacement(Child(MARKER),
                   {at.x + size.width / 2 - 16, at.y + way, at.x + size.width / 2 + 16, at.y + way + 32});
}

void BodyScalePage::Place()
{
    constexpr float WIDTH = 32, BESIDE = 0.62f, LEAST = 120, LABEL_HEIGHT = 24, LABEL_WIDTH = 160;
    const FrArea size = FrGetSize(Frame());
    const float low = FrPointFromNormalized(Frame(), {0, m_low}).y,
                high = FrPointFromNormalized(Frame(), {0, m_high}).y;
    const float middle = (low + high) / 2, half = std::max(high - low + WIDTH, LEAST) / 2, x = size.width * BESIDE;
    FrSetPlacement(Child(SLIDER), {x, middle - half, x + WIDTH, middle + half});
    FrSetPlacement(Child(LABEL),
                   {x + WIDTH + 8, middle - LABEL_HEIGHT / 2, x + WIDTH + 8 + LABEL_WIDTH, middle + LABEL_HEIGHT / 2});
}

constexpr FrRow<BodyScalePage> ROWS[] = {
    FrOn<FrCreateMsg, &BodyScalePage::Create>,
    FrOn<FrShowMsg, &BodyScalePage::Show>,
    FrFrom<SLIDER, CtlChanged, &BodyScalePage::Grow>,
    FrHear<FrRenderMsg, &BodyScalePage::Update>,
    FrHear<CrAppearanceChanged, &BodyScalePage::Refresh>,
    FrHear<CrSexChanged, &BodyScalePage::Refresh>,
    FrHear<CrProfessionChanged, &BodyScalePage::Refresh>,
};
}

constinit const FrClass CrBodyScalePageProc = {.rows = ROWS};
