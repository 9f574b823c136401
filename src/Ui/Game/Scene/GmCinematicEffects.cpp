#include "Ui/Game/Scene/GmCinematicEffects.h"

#include "Client/Cinematic/CiCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/CinematicEvents.h"
#include "Events/MissionEvents.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrMat.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/Game/Scene/GmLabel.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr uint32_t BLACK = 0xFF000000;

class Effects : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        BindKeys();
        if (FrTestStyle(Frame(), GM_CINEMATIC_STARTS_BLACK))
            Fade({0, BLACK, GR_OP_BLEND});
    }
    void Arrange(const FrLayoutMsg& in);

    // --- The scene ---

    void Begin(const CinematicStarted& in);
    void End();
    void CountVotes(const CinematicSkipVotes& in)
    {
        CtlTextSetText(Child(VOTES), {TEXT_SKIP_COUNT, Num1(in.votes), Num2(in.players)});
        FrShow(Child(VOTES), in.votes > 0);
    }
    void ForbidSkip() { FrEnable(Child(SKIP), false); }
    void Skip()
    {
        ForbidSkip();
        CiCliRequestSkip();
    }

    // --- What it shows ---

    void ShowBars(const CinematicBarsShown& in);
    void Fade(const ScreenFade& in);
    void FadeBack(const CinematicFadeOut& in)
    {
        const float seconds = in.seconds > 0 && std::isfinite(in.seconds) ? in.seconds : 0;
        FrFade(Child(COLOR), FR_FADE_DESTROY, 1, 0, seconds);
    }
    void ShowCaption(const CinematicLine& in);
    void ShowTitle(const CinematicTitle& in)
    {
        constexpr float MS = 0.001f;
        GmLabelCreate(Frame(), TITLE,
                      {.title = CodedText(in.title), .text = CodedText(in.text), .hold = float(in.milliseconds) * MS});
    }
    void EndCaption() { FrDestroy(Child(CAPTION)); }

    // --- For the server's own people ---

    void BindKeys()
    {
        FrKeyUnbindAll(Frame());
        if (MsCliMayFilm())
            FrKeyBind(Frame(), BARS_KEY, FR_KEY_PRIORITY | FR_KEY_CTRL | FR_KEY_SHIFT);
    }
    void KeyDown(const FrKeyDownMsg& in)
    {
        if (in.key == BARS_KEY && MsCliMayFilm())
            ShowBars({!FrIsValid(Child(LOWER))});
    }

private:
    enum : uint32_t
    {
        SKIP,
        LOWER,
        UPPER,
        COLOR,
        TITLE,
        VOTES,
        CAPTION
    };
    static constexpr uint32_t BARS_KEY = 'B';

    // Centred in the middle of an area, at its own size.
    void PlaceInside(uint32_t id, float width, const Rect& area)
    {
        const FrArea size = FrMeasure(Child(id), {width, area.y1 - area.y0});
        const float x = (area.x0 + area.x1 - size.width) / 2, y = (area.y0 + area.y1 - size.height) / 2;
        FrSetPlacement(Child(id), {x, y, x + size.width, y + size.height});
    }

    bool m_hasScript = false;     // else the scene came with the map
};

void Effects::Begin(const CinematicStarted& in)
{
    m_hasScript = in.hasScript;
    if (!FrIsValid(Child(SKIP)))
    {
        FrSetDrawOrder(FrCreate(Frame(), {.id = SKIP,
                                          .proc = &UiCtlBtnProc,
                                          .style = CTL_BTN_ART | CTL_BTN_CANCEL | CTL_BTN_WIDER | FR_STYLE_LAYS_OUT,
                                          .parameter = TEXT_SKIP}),
                       2);
        FrSetDrawOrder(FrCreate(Frame(), {.id = VOTES,
                                          .proc = &CtlTextProc,
                                          .style = CTL_TEXT_SINGLE_LINE | FR_STYLE_LAYS_OUT | FR_STYLE_HIDDEN}),
                       2);
    }
    ShowBars({true});
    if (m_hasScript)
        return;
    constexpr float UNTIL_IT_ENDS = 5000;
    Fade({0, BLACK, GR_OP_BLEND});
    GmLabelCreate(Frame(), TITLE, {.title = TEXT_STORY_BEGINS, .text = TEXT_PLEASE_WAIT_2, .hold = UNTIL_IT_ENDS});
}

void Effects::End()
{
    constexpr float SECONDS = 0.5f;
    FrDestroy(Child(SKIP));
    FrDestroy(Child(VOTES));
    ShowBars({false});
    EndCaption();
    FadeBack({SECONDS});
    if (!m_hasScript)
        FrDestroy(Child(TITLE));
}

void Effects::ShowBars(const CinematicBarsShown& in)
{
    for (const uint32_t bar : {LOWER, UPPER})
        if (!in.isShown)
            FrDestroy(Child(bar));
        else if (!FrIsValid(Child(bar)))
        {
            const Owned<HGrTexture> texture(GrBuildColorTexture(BLACK));
            const GrMatLayer layer = {texture.get(), GR_OP_REPLACE};
            const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
            const FrameId frame = FrCreate(Frame(), {.id = bar, .proc = &CtlImgProc, .style = FR_STYLE_LAYS_OUT});
            CtlImgSetImage(frame, {material.get()});
            FrSetDrawOrder(frame, 1);
        }
}

// It goes on from the colour that is there.
void Effects::Fade(const ScreenFade& in)
{
    if (in.mode >= GR_LAYER_OPS)
        return;
    if (!FrIsValid(Child(COLOR)))
    {
        FrSetDrawOrder(FrCreate(Frame(), {.id = COLOR, .proc = &CtlImgProc, .style = FR_STYLE_FILL}), -1);
        FrSetAlpha(Child(COLOR), 0);
    }
    const Owned<HGrTexture> texture(GrBuildColorTexture(in.color));
    const GrMatLayer layer = {texture.get(), GrLayerOp(in.mode), GR_LAYER_FADES};
    const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY));
    CtlImgSetImage(Child(COLOR), {material.get()});
    if (in.seconds > 0 && std::isfinite(in.seconds))
        FrFade(Child(COLOR), 0, FrGetAlpha(Child(COLOR)), 1, in.seconds);
    else
        FrSetAlpha(Child(COLOR), 1);
}

void Effects::ShowCaption(const CinematicLine& in)
{
    constexpr float MS = 0.001f;
    if (!in.text)
        return EndCaption();
    if (!FrIsValid(Child(CAPTION)))
    {
        const FrameId caption = FrCreate(Frame(), {.id = CAPTION, .proc = &CtlTextMlProc, .style = FR_STYLE_LAYS_OUT});
        FrSetFont(caption, TXT_CINECAPTION);
        FrSendMessage(caption, CtlTextMlEffectsMsg{FNT_EFFECT_SHADOW});
        FrIgnoreMouse(caption);
        FrSetDrawOrder(caption, 2);
    }
    CtlTextMlSetText(Child(CAPTION), CodedText(in.text));
    FrTimerKill(Frame(), 0);
    FrTimerSet(Frame(), 0, static_cast<float>(in.milliseconds) * MS);
}

void Effects::Arrange(const FrLayoutMsg& in)
{
    constexpr float CAPTION_PART = 0.8f;
    const float bar = GmCinematicGetBarHeight(in);
    const Rect lower = {0, 0, in.width, bar}, upper = {0, in.height - bar, in.width, in.height};
    FrSetPlacement(Child(LOWER), lower);
    FrSetPlacement(Child(UPPER), upper);
    const FrArea skip = FrMeasure(Child(SKIP), {in.width, bar});
    FrSetPlacement(Child(SKIP), {in.width - skip.width, 0, in.width, skip.height});
    PlaceInside(VOTES, in.width, upper);
    PlaceInside(CAPTION, in.width * CAPTION_PART, lower);
}

constexpr FrRow<Effects> ROWS[] = {
    FrOn<FrCreateMsg, &Effects::Create>,
    FrOn<FrLayoutMsg, &Effects::Arrange>,
    FrOn<FrTimerMsg, &Effects::EndCaption>,
    // the scene
    FrHear<CinematicStarted, &Effects::Begin>,
    FrHear<CinematicEnded, &Effects::End>,
    FrHear<CinematicSkipVotes, &Effects::CountVotes>,
    FrHear<CinematicAnnounced, &Effects::ForbidSkip>,
    FrFrom<0, CtlClicked, &Effects::Skip>,
    // what it shows
    FrHear<CinematicBarsShown, &Effects::ShowBars>,
    FrHear<ScreenFade, &Effects::Fade>,
    FrHear<CinematicFadeOut, &Effects::FadeBack>,
    FrHear<CinematicLine, &Effects::ShowCaption>,
    FrHear<CinematicTitle, &Effects::ShowTitle>,
    // for the server's own people
    FrHear<ServerOptionsChanged, &Effects::BindKeys>,
    FrOn<FrKeyDownMsg, &Effects::KeyDown>,
};
}

constinit const FrClass GmCinematicEffectsProc = {.rows = ROWS, .style = FR_STYLE_FILL};

// The picture between them is 1.85 times as wide as high, as far as an eighth to a half of the screen may be black.
float GmCinematicGetBarHeight(FrArea screen)
{
    constexpr float SHAPE = 0.5405405f;
    return std::clamp(screen.height - screen.width * SHAPE, screen.height / 8, screen.height / 2) / 2;
}
