#include "Ui/Game/Shared/Skill/GmCtlSkProgress.h"

#include "Text/Const/ConstSkill.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Skill/GmCtlSkImage.h"
#include "Ui/Game/Shared/Skill/GmTipSkill.h"
#include "Ui/Game/Shared/Window/GmSide.h"
#include "Ui/GameControls/UiControls.h"

#include <cmath>

namespace
{
enum : uint32_t
{
    IMAGE,
    FLASH_DONE,
    FLASH_BROKEN,
    FLASH_BROKEN_2,
    BAR
};

// --- A light over the picture, which comes and goes ---

struct FlashParam
{
    UiArt art;
    float fadeIn = 0, peak = 0, fadeOut = 0;     // seconds, and alpha
};
constexpr FlashParam DONE = {ART_GLOW_START, 0.2f, 0.8f, 1.1f}, BROKEN = {ART_GLOW_RUN, 0.2f, 1, 0.7f},
                     BROKEN_2 = {ART_GLOW_END, 1.3f, 0.7f, 2.5f};

class SkFlash : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_param = in.Get<FlashParam>();
        FrIgnoreMouse(Frame());
        FrFade(Frame(), FR_FADE_JUMP, 0, m_param.peak, m_param.fadeIn);
        FrTimerSet(Frame(), 0, m_param.fadeIn);
    }
    void FadeOut() { FrFade(Frame(), FR_FADE_DESTROY, FrGetAlpha(Frame()), 0, m_param.fadeOut); }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 5;
        constexpr Rect BORDERS = {8, 4, 8, 4};
        if (in.Has(LAYER))
            FrContentAddTextureSliced(Frame(), m_param.art, in.rect, BORDERS, LAYER);
    }

private:
    FlashParam m_param;
};
constexpr FrRow<SkFlash> FLASH_ROWS[] = {
    FrOn<FrCreateMsg, &SkFlash::Create>,
    FrOn<FrTimerMsg, &SkFlash::FadeOut>,
    FrOn<FrBuildMsg, &SkFlash::Build>,
};
constinit const FrClass FLASH = {.rows = FLASH_ROWS};

// --- Picture and bar ---

class SkProgress : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        if (!FrTestStyle(Frame(), GM_SK_PROGRESS_NO_IMAGE))
            FrSetDrawOrder(FrCreate(Frame(), {.id = IMAGE, .proc = &GmCtlSkImageProc, .style = FR_STYLE_LAYS_OUT}), 1);
        FrIgnoreMouse(FrCreate(Frame(), {.id = BAR, .proc = &UiCtlProgressLoadProc, .style = FR_STYLE_LAYS_OUT}));
        SetColor(RUNNING);
    }
    void GetSkill(GmSkProgressGetMsg& in) const { in.skill = m_skill; }
    void SetSkill(const GmSkProgressSkillMsg& in)
    {
        if (IdNumber(in.skill) >= SKILL_COUNT || std::exchange(m_skill, in.skill) == in.skill)
            return;
        FrSendMessage(Child(IMAGE), GmSkImageSkillMsg{m_skill});
        if (FrIsValid(Child(IMAGE)))
            FrTipSet(Child(IMAGE), &GmTipSkillProc, GmTipSkillParam{.skill = m_skill, .mode = GmTipSkillRank::ALL});
        FrSendMessage(Child(BAR), CtlProgressLabelMsg{ConstSkillGet(m_skill).name});
    }

    // --- What becomes of it ---
    void Start(const GmSkProgressStartMsg& in)
    {
        constexpr float MILLISECONDS = 1000, LONGEST = 1e6f;
        const float seconds = in.seconds > 0 ? std::min(in.seconds, LONGEST) : 0;
        const float elapsed = std::clamp(in.elapsed, 0.0f, seconds);
        CtlProgressSet(Child(BAR), static_cast<uint32_t>(elapsed * MILLISECONDS),
                       static_cast<uint32_t>(std::ceil(seconds * MILLISECONDS)));
        FrSendMessage(Child(BAR), CtlProgressRateMsg{MILLISECONDS});
        SetColor(RUNNING);
    }
    void Finish()
    {
        Flash(FLASH_DONE, DONE);
        SetColor(FINISHED);
        FrSendMessage(Child(BAR), UiCtlProgressFlashOtherMsg{});
    }
    void FinishAtOnce()
    {
        Finish();
        CtlProgressSet(Child(BAR), 1, 1);
    }
    void Break()
    {
        FrSendMessage(Child(BAR), CtlProgressRateMsg{0});
        Flash(FLASH_BROKEN, BROKEN);
        Flash(FLASH_BROKEN_2, BROKEN_2);
        SetColor(STOPPED);
        FrSendMessage(Child(BAR), UiCtlProgressFlashMsg{});
    }

    // --- Where it stands ---
    void Placed()
    {
        if (const bool isLower = GmSideOnScreen(Frame()).isLower; std::exchange(m_isLower, isLower) != isLower)
            FrInvalidateRect(Frame());
    }
    void Layout(const FrLayoutMsg& in);

    void TellPress(const FrNotifyMsg& in)
    {
        if (const FrPressedNote* press = in.As<FrPressedNote>())
            FrNotifyParent(Frame(), GmSkProgressPressed{*press});
    }
    void TellFilled() { FrNotifyParent(Frame(), GmSkProgressFilled{}); }

private:
    enum Color : uint32_t
    {
        STOPPED = 0,
        FINISHED = 2,
        RUNNING = 3
    };
    void SetColor(Color color) { FrSendMessage(Child(BAR), UiCtlProgressLoadColorMsg{color}); }
    void Flash(uint32_t child, const FlashParam& param)
    {
        if (!FrIsValid(Child(IMAGE)))
            return;
        FrDestroy(Child(child));
        const FrameId flash =
            FrCreate(Frame(), {.id = child, .proc = &FLASH, .style = FR_STYLE_LAYS_OUT, .parameter = param});
        FrSetDrawOrder(flash, 5 - static_cast<int32_t>(child));
    }

    SkillId m_skill{};
    bool m_isLower = false;
};

// The bar stands beside the picture or, where there is no room, on the side of the screen's middle.
void SkProgress::Layout(const FrLayoutMsg& in)
{
    constexpr float WIDE = 1.2f;
    const float side = FrIsValid(Child(IMAGE)) ? std::min(in.width, in.height) : 0;
    const float needed = FrMeasure(Child(BAR)).height;
    const Rect picture = {0, in.height - side, side, in.height};
    Rect bar;
    if (in.width >= WIDE * in.height)
    {
        const float height = std::min(needed, in.height), y = (in.height - height) / 2;
        bar = {side, y, in.width, y + height};
    }
    else
        bar = m_isLower ? Rect{0, in.height, side, in.height + needed} : Rect{0, picture.y0 - needed, side, picture.y0};
    FrSetPlacement(Child(BAR), bar);
    for (const FrameId child : FrGetChildren(Frame()))
        if (FrGetChildId(child) != BAR)
            FrSetPlacement(child, picture);

    const Vec2 offset = {bar.x0 - picture.x0, bar.y0 - picture.y0};
    if (m_isLower)
        FrTipSetPlacement(Child(IMAGE), FR_TIP_BOTTOM | FR_TIP_LEFT, FR_TIP_BOTTOM | FR_TIP_LEFT,
                          {offset.x, offset.y + needed});
    else
        FrTipSetPlacement(Child(IMAGE), FR_TIP_BOTTOM | FR_TIP_LEFT, FR_TIP_TOP | FR_TIP_LEFT, offset);
}

constexpr FrRow<SkProgress> ROWS[] = {
    FrOn<FrCreateMsg, &SkProgress::Create>,
    FrOn<FrPlacedMsg, &SkProgress::Placed>,
    FrOn<FrLayoutMsg, &SkProgress::Layout>,
    // from whoever shows it
    FrOn<GmSkProgressSkillMsg, &SkProgress::SetSkill>,
    FrOn<GmSkProgressGetMsg, &SkProgress::GetSkill>,
    FrOn<GmSkProgressStartMsg, &SkProgress::Start>,
    FrOn<GmSkProgressDoneMsg, &SkProgress::Finish>,
    FrOn<GmSkProgressAtOnceMsg, &SkProgress::FinishAtOnce>,
    FrOn<GmSkProgressBrokenMsg, &SkProgress::Break>,
    // from the children
    FrFrom<BAR, CtlProgressEnded, &SkProgress::TellFilled>,
    FrOn<FrNotifyMsg, &SkProgress::TellPress>,
};
}

constinit const FrClass GmCtlSkProgressProc = {.rows = ROWS};
