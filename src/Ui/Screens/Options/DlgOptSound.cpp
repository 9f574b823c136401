#include "Ui/Screens/Options/DlgOptSound.h"

#include "Events/ControlEvents.h"
#include "Platform/Pref/PrApi.h"
#include "Sound/SndApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiArt.h"
#include "Ui/GameControls/UiControls.h"

#include <cmath>

namespace
{
// --- A sign for the plug-in that chooses the music ---

class MusicSign : public CtlInstance
{
public:
    void Create()
    {
        const UiArt& art = ART_MUSIC_PLUGIN;
        const FrameId image =
            FrCreate(Frame(), {.proc = &CtlImageListProc, .style = FR_STYLE_FILL | FR_STYLE_MEASURES});
        struct Sign
        {
            int32_t cell;
            TextId tip;
        };
        const Sign sign = [&]() -> Sign
        {
            switch (SndGetMusicPluginState())
            {
            case SndMusicPluginState::FOUND:
                return {1, TEXT_MUSIC_PLUGIN_FOUND};
            case SndMusicPluginState::LOADED:
                return {3, TEXT_MUSIC_PLUGIN_LOADED};
            case SndMusicPluginState::PLAYING:
                return {0, TEXT_MUSIC_PLUGIN_PLAYS};
            default:
                return {-1, TEXT_NONE};
            }
        }();
        if (sign.cell < 0)
            return;
        const Owned<HFrameImageList> cells =
            FrImageListCreateNamed({IMG_ARGB_8888}, art.cell, art.size, art.name, CELLS);
        FrSendMessage(image, CtlImageListMsg{{cells.get(), sign.cell}});
        UiTipSetText(Frame(), sign.tip);
    }

private:
    static constexpr uint32_t CELLS = 4;
};
constexpr FrRow<MusicSign> SIGN_ROWS[] = {FrOn<FrCreateMsg, &MusicSign::Create>};
constinit const FrClass MusicSignProc = {.rows = SIGN_ROWS};

// --- The page ---

enum : uint32_t
{
    HEADER,
    MUSIC_LABEL,
    MUSIC,
    BACKGROUND_LABEL,
    BACKGROUND,
    EFFECTS_LABEL,
    EFFECTS,
    DIALOG_LABEL,
    DIALOG,
    INTERFACE_LABEL,
    INTERFACE,
    IN_FRONT_ONLY,
    QUALITY_LABEL,
    QUALITY_LOW,
    QUALITY_HIGH,
    QUALITY,
    HARDWARE,
    REVERB,
    DEFAULTS,
    SIGN
};

constexpr uint32_t TEXT_STYLE = FR_STYLE_ARRANGED, CHECK_STYLE = CTL_BTN_CHECK | FR_STYLE_ARRANGED;
constexpr FrChild CHILDREN[] = {
    {HEADER, nullptr, &CtlTextProc, TEXT_STYLE, TEXT_SOUND},
    {MUSIC_LABEL, nullptr, &CtlTextProc, TEXT_STYLE, TEXT_SOUND_MUSIC},
    {MUSIC, nullptr, &UiCtlSliderSkinProc},
    {BACKGROUND_LABEL, nullptr, &CtlTextProc, TEXT_STYLE, TEXT_SOUND_BACKGROUND},
    {BACKGROUND, nullptr, &UiCtlSliderSkinProc},
    {EFFECTS_LABEL, nullptr, &CtlTextProc, TEXT_STYLE, TEXT_SOUND_EFFECTS},
    {EFFECTS, nullptr, &UiCtlSliderSkinProc},
    {DIALOG_LABEL, nullptr, &CtlTextProc, TEXT_STYLE, TEXT_SOUND_VOICES},
    {DIALOG, nullptr, &UiCtlSliderSkinProc},
    {INTERFACE_LABEL, nullptr, &CtlTextProc, TEXT_STYLE, TEXT_SOUND_INTERFACE},
    {INTERFACE, nullptr, &UiCtlSliderSkinProc},
    {IN_FRONT_ONLY, nullptr, &UiCtlBtnProc, CHECK_STYLE, TEXT_SOUND_IN_FRONT_ONLY},
    {QUALITY_LABEL, nullptr, &CtlTextProc, TEXT_STYLE, TEXT_SOUND_QUALITY},
    {QUALITY_LOW, nullptr, &CtlTextProc, TEXT_STYLE, TEXT_SOUND_FAST},
    {QUALITY_HIGH, nullptr, &CtlTextProc, TEXT_STYLE, TEXT_SOUND_BEST},
    {QUALITY, nullptr, &UiCtlSliderSkinProc},
    {HARDWARE, nullptr, &UiCtlBtnProc, CHECK_STYLE, TEXT_SOUND_HARDWARE},
    {REVERB, nullptr, &UiCtlBtnProc, CHECK_STYLE, TEXT_SOUND_ENVIRONMENT},
    {DEFAULTS, nullptr, &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_WIDER | FR_STYLE_ARRANGED, TEXT_DEFAULTS},
    {SIGN, u"TuneLinkStatus", &MusicSignProc},
};

struct Volume
{
    uint32_t slider;
    SndVolume category;
    PrNumber row;
};
constexpr Volume VOLUMES[] = {
    {MUSIC, SndVolume::MUSIC, PR_NUMBER_VOLUME_MUSIC},
    {BACKGROUND, SndVolume::BACKGROUND, PR_NUMBER_VOLUME_BACKGROUND},
    {EFFECTS, SndVolume::EFFECTS, PR_NUMBER_VOLUME_EFFECT},
    {DIALOG, SndVolume::DIALOG, PR_NUMBER_VOLUME_DIALOG},
    {INTERFACE, SndVolume::INTERFACE, PR_NUMBER_VOLUME_UI},
};
uint32_t GetPercent(SndVolume category)
{
    return static_cast<uint32_t>(std::lround(SndGetCategoryVolume(category) * 100));
}

class Page : public CtlInstance
{
public:
    void Create();
    void Show();
    void Hear(const FrNotifyMsg& in);

    void ChangeFocus(const CtlChecked& in)
    {
        SndSetGlobalFocus(!in.isChecked);
        PrSetFlag(PR_FLAG_SOUND_GLOBAL_FOCUS, !in.isChecked);
    }
    void ChangeQuality(const CtlChanged& in)
    {
        SndSetQuality(in.value);
        PrSetNumber(PR_NUMBER_SOUND_QUALITY, static_cast<uint32_t>(in.value));
    }
    void ChangeHardware(const CtlChecked& in)
    {
        SndSetHardware3d(in.isChecked);
        PrSetFlag(PR_FLAG_SOUND_HARDWARE_3D, in.isChecked);
        Show();
    }
    void ChangeReverb(const CtlChecked& in)
    {
        SndSetReverbEnabled(in.isChecked);
        PrSetFlag(PR_FLAG_SOUND_EAX, in.isChecked);
    }
    void Reset();

    void Arrange(FrRoom& in);
};

void Page::Create()
{
    FrCreateChildren(Frame(), CHILDREN);
    CtlTextSetLook(Child(HEADER), {TXT_HEADER_2});
    for (const Volume& volume : VOLUMES)
        FrSendMessage(Child(volume.slider), CtlSliderRangeMsg{{0, 100}});
    FrSendMessage(Child(QUALITY), CtlSliderRangeMsg{{0, SND_BEST_QUALITY}});
    FrSetDrawOrder(Child(SIGN), 1);
    Show();
}

// What is heard, whatever is stored.
void Page::Show()
{
    for (const Volume& volume : VOLUMES)
        CtlSliderSetValue(Child(volume.slider), static_cast<int32_t>(GetPercent(volume.category)));
    CtlBtnSetChecked(Child(IN_FRONT_ONLY), !SndGetGlobalFocus());
    CtlSliderSetValue(Child(QUALITY), SndGetQuality());
    const bool hasHardware = SndHasHardware3d(), isHardware = SndGetHardware3d();
    FrEnable(Child(HARDWARE), hasHardware);
    CtlBtnSetChecked(Child(HARDWARE), hasHardware && isHardware);
    FrEnable(Child(REVERB), isHardware && SndHasEax());
    CtlBtnSetChecked(Child(REVERB), isHardware && SndGetReverbEnabled());
}

void Page::Hear(const FrNotifyMsg& in)
{
    const auto* changed = in.As<CtlChanged>();
    if (!changed)
        return;
    for (const Volume& volume : VOLUMES)
        if (volume.slider == in.child)
        {
            SndSetCategoryVolume(volume.category, static_cast<float>(changed->value) * 0.01f);
            PrSetNumber(volume.row, static_cast<uint32_t>(changed->value));
        }
}

void Page::Reset()
{
    SndResetOptions();
    PrSetFlag(PR_FLAG_SOUND_HARDWARE_3D, SndGetHardware3d());
    PrSetFlag(PR_FLAG_SOUND_EAX, SndGetReverbEnabled());
    PrSetFlag(PR_FLAG_SOUND_GLOBAL_FOCUS, SndGetGlobalFocus());
    for (const Volume& volume : VOLUMES)
        PrSetNumber(volume.row, GetPercent(volume.category));
    PrSetNumber(PR_NUMBER_SOUND_QUALITY, static_cast<uint32_t>(SndGetQuality()));
    Show();
}

void Page::Arrange(FrRoom& in)
{
    constexpr uint32_t ROW = MARGINS_TOP | MARGINS_FILL_WIDTH | MARGINS_CUT_HEIGHT,
                       CENTRED = MARGINS_TOP | MARGINS_CENTRE | MARGINS_CUT_HEIGHT;
    constexpr float INDENT = 20;
    const float gap = FrGetFontHeight(Frame()) / 2;
    Margins room(in);
    const auto rows = [&](std::initializer_list<uint32_t> children)
    {
        for (const uint32_t child : children)
            room.Place(Child(child), ROW);
        room.Inset(MARGINS_TOP, gap);
    };
    rows({HEADER});
    for (const Volume& volume : VOLUMES)
        rows({volume.slider - 1, volume.slider});
    rows({IN_FRONT_ONLY});
    rows({QUALITY_LABEL});
    room.Place(Child(QUALITY_LOW), MARGINS_LEFT | MARGINS_TOP);
    room.Place(Child(QUALITY_HIGH), MARGINS_RIGHT | MARGINS_TOP | MARGINS_CUT_HEIGHT);
    rows({QUALITY});
    room.Place(Child(HARDWARE), ROW);
    Margins indented = room;
    indented.Inset(MARGINS_LEFT, INDENT);
    const float before = indented.Free().y1;
    indented.Place(Child(REVERB), ROW);
    room.Inset(MARGINS_TOP, before - indented.Free().y1 + gap);
    room.Place(Child(DEFAULTS), CENTRED);
    room.Place(Child(SIGN), CENTRED);
}

constexpr FrRow<Page> ROWS[] = {
    FrOn<FrCreateMsg, &Page::Create>,
    FrHear<OptionsPageShown, &Page::Show>,
    FrOn<FrNotifyMsg, &Page::Hear>,
    FrFrom<IN_FRONT_ONLY, CtlChecked, &Page::ChangeFocus>,
    FrFrom<QUALITY, CtlChanged, &Page::ChangeQuality>,
    FrFrom<HARDWARE, CtlChecked, &Page::ChangeHardware>,
    FrFrom<REVERB, CtlChecked, &Page::ChangeReverb>,
    FrFrom<DEFAULTS, CtlClicked, &Page::Reset>,
    FrOn<FrLayoutMsg, &Page::Arrange>,
    FrOn<FrMeasureMsg, &Page::Arrange>,
};
}

constinit const FrClass DlgOptSoundProc = {.rows = ROWS};
