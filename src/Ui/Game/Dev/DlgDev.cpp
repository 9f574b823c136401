#include "Ui/Game/Dev/DlgDev.h"

#include "Base/rtl/Str.h"
#include "Graphics/Image/Font/FntConv.h"
#include "Sound/SndApi.h"
#include "Text/Const/ConstTxtStyle.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

#include <array>
#include <cstdio>
#include <string>

// These windows are for us alone, so their words aren't texts of the game.
namespace
{
std::u16string Widen(const std::string& text)
{
    return {text.begin(), text.end()};
}
template <typename... Args>
std::string Format(const char* format, Args... args)
{
    std::array<char, 128> text{};
    std::snprintf(text.data(), text.size(), format, args...);
    return text.data();
}

// --- Styles of text ---

constexpr const char* STYLES[] = {
    "BODY",     "BODY_EMPHASIS", "BODY_DEEMPHASIS", "CONTROL",    "CONTROL_DISABLED", "CONTROL_HIGHLIGHT",
    "TITLEBAR", "HEADER_1",      "HEADER_2",        "BANNER_SUB", "BANNER",           "CINECAPTION"};
constexpr const char* FONTS[] = {"BODY",     "BODY_EMPHASIS", "TITLEBAR",   "HEADER_1",
                                 "HEADER_2", "CINECAPTION",   "BANNER_SUB", "BANNER"};
constexpr const char* EFFECTS[] = {"Bold",           "Hotkey",      "Inverse",   "Outline",  "Shadow",
                                   "Shadow Inverse", "Shadow Soft", "Strikeout", "Underline"};
constexpr const char16_t* TAGS[] = {u"@CinName",    u"@ItemCommon",   u"@ItemEnhance", u"@ItemUncommon", u"@ItemRare",
                                    u"@ItemUnique", u"@ItemDull",     u"@ItemBasic",   u"@ItemBonus",    u"@ItemAssign",
                                    u"@ItemCustom", u"@ItemRestrict", u"@Label",       u"@Quest",        u"@Warning"};

template <size_t COUNT>
const char* NameOf(const char* const (&names)[COUNT], uint32_t index)
{
    return index < COUNT ? names[index] : "?";
}

std::string DescribeEffects(uint32_t flags)
{
    std::string text = Format("    * Effects: %#x", flags);
    if (!flags)
        return text + "\n";
    text += " (";
    for (uint32_t i = 0; flags && i < std::size(EFFECTS); ++i)
        if (flags >> i & 1)
        {
            flags &= ~(1u << i);
            text += EFFECTS[i];
            text += flags ? ", " : ")";
        }
    return text + (flags ? "?)\n" : "\n");
}

std::string Describe(uint32_t style)
{
    const ConstTxtStyle& look = ConstTxtStyleGet(style);
    return Format("    * Style: %s (%u)\n    * Font: %s (%u)\n", NameOf(STYLES, style), style, NameOf(FONTS, look.font),
                  look.font) +
           DescribeEffects(look.flags) +
           Format("    * Color (RGB): 0x%X%X%X (%u, %u, %u)\n", look.red, look.green, look.blue, look.red, look.green,
                  look.blue) +
           Format("    * Height: %.1f\n\n", FrFontGetHeight(style));
}

class DevText : public CtlInstance
{
public:
    void Create()
    {
        constexpr uint32_t PALE_BLUE = 0xFFC7F0FE;
        const FrameId view = FrCreate(Frame(), {.id = VIEW,
                                                .proc = &UiCtlViewProc,
                                                .style = CTL_VIEW_BAR_RIGHT | FR_STYLE_FILL | FR_STYLE_MEASURES,
                                                .parameter = CtlViewContent{&CtlFrameListProc}});
        const FrameId list = CtlViewGetContent(view);
        uint32_t id = 0;
        for (uint32_t style = 0; style < TXT_STYLES; ++style)
        {
            const FrameId sample =
                CtlFrameListAddItem(list, {.id = id++, .proc = &CtlTextProc, .parameter = TEXT_SAMPLE});
            CtlTextSetLook(sample, {.style = style});
            const FrameId about = CtlFrameListAddItem(list, {.id = id++, .proc = &CtlTextProc});
            CtlTextSetTextMarked(about, Widen(Describe(style)).c_str());
            CtlTextSetLook(about, {.color = PALE_BLUE});
        }
        for (const char16_t* tag : TAGS)
            FrSetFont(
                CtlFrameListAddItem(
                    list, {.id = id++, .proc = &CtlTextMlProc, .parameter = CodedText(TEXT_COLOR_OF_NAME, Lit1(tag))}),
                TXT_BANNER_SUB);
    }
    void Dress() { UiCtlDlgDress(Frame(), {TEXT_STRING, Lit1(u"DlgDevText")}); }

private:
    static constexpr uint32_t VIEW = 0;
};
constexpr FrRow<DevText> TEXT_ROWS[] = {FrOn<FrCreateMsg, &DevText::Create>, FrOn<FrReadyMsg, &DevText::Dress>};

// --- Sounds in the world ---

struct SoundSetting
{
    const char* name;
    int32_t least, most;
    int32_t value;
    const char* format;
    double factor = 1;
};
enum : uint32_t
{
    FALLOFF,
    LEAST,
    MOST,
    USUAL,
    CATEGORIES
};

// They stay as they were set while the client runs.
SoundSetting s_sounds[] = {{"FallOff", 0, 1000, 100, "%.2f", 0.01},
                           {"MinDist", 0, 100, 30, "%.0f%%"},
                           {"MaxDist", 1, 10000, 1200, "%.0f%%"},
                           {"DefDist", 1, 500, 90, "%.0f'"},
                           {"default"},
                           {"fires"},
                           {"watfall"},
                           {"shrine"},
                           {"skillb"},
                           {"skills"},
                           {"skillw"},
                           {"axehit"},
                           {"hamhit"},
                           {"swohit"},
                           {"arrhit"},
                           {"maghit"},
                           {"woosh"},
                           {"plyvoc"},
                           {"monvoc"},
                           {"ambloop"},
                           {"ambone"},
                           {"feet"},
                           {"chamhit"},
                           {"caxehit"},
                           {"cmaghit"},
                           {"carrhit"},
                           {"speech"}};
constexpr uint32_t SOUNDS = std::size(s_sounds);
static_assert(SOUNDS == CATEGORIES + 23);

class DevSound : public CtlInstance
{
public:
    void Create()
    {
        for (uint32_t i = 0; i < SOUNDS; ++i)
        {
            const SoundSetting& sound = s_sounds[i];
            constexpr int32_t SILENT = -4000;
            const CtlSliderRange range = {i < CATEGORIES ? sound.least : SILENT, i < CATEGORIES ? sound.most : 0};
            AddText(NameOf(i), {LEFT, Row(i), 64, HEIGHT}, sound.name);
            const FrameId slider = FrCreate(Frame(), {.id = SliderOf(i), .proc = &CtlSliderProc, .parameter = range});
            FrHandlerPush(slider, &UiCtlSliderSkinProc);
            FrSetPlacement(slider, PlaceOf({84, Row(i), 256, HEIGHT}));
            CtlSliderSetValue(slider, sound.value);
            AddText(ValueOf(i), {340, Row(i), 64, HEIGHT}, "");
        }
        AddText(LEAST_DISTANCE, {LEFT, 4, 192, HEIGHT}, "");
        AddText(MOST_DISTANCE, {212, 4, 192, HEIGHT}, "");
        ShowAll();
    }
    void Dress() { UiCtlDlgDress(Frame(), {TEXT_STRING, Lit1(u"DlgDevSound")}, UI_CTL_DLG_CLOSE | UI_CTL_DLG_CAPTION); }
    void Measure(FrMeasureMsg& in) { in.needed = SIZE; }
    void Change(const FrNotifyMsg& in)
    {
        const auto* changed = in.As<CtlChanged>();
        const uint32_t sound = in.child / 3;
        if (!changed || sound >= SOUNDS)
            return;
        s_sounds[sound].value = changed->value;
        ShowAll();
        if (sound < CATEGORIES)
            SndSet3dParams(Part(FALLOFF), Part(LEAST), Part(MOST), static_cast<float>(s_sounds[USUAL].value) * 12);
    }

private:
    struct Cell     // the row counts from above
    {
        float x, row, width, height;
    };
    static constexpr FrArea SIZE = {404, 720};
    static constexpr float LEFT = 20, HEIGHT = 24;
    static constexpr uint32_t LEAST_DISTANCE = 3 * SOUNDS, MOST_DISTANCE = LEAST_DISTANCE + 1;

    static constexpr uint32_t NameOf(uint32_t sound) { return 3 * sound; }
    static constexpr uint32_t SliderOf(uint32_t sound) { return 3 * sound + 1; }
    static constexpr uint32_t ValueOf(uint32_t sound) { return 3 * sound + 2; }
    static float Row(uint32_t sound) { return static_cast<float>(sound < CATEGORIES ? sound : sound + 1); }
    static float Part(uint32_t sound) { return static_cast<float>(s_sounds[sound].value) * 0.01f; }
    static Rect PlaceOf(const Cell& cell)
    {
        const float top = SIZE.height - HEIGHT * (cell.row + 1);
        return {cell.x, top - cell.height, cell.x + cell.width, top};
    }
    void AddText(uint32_t id, const Cell& cell, const char* text) const
    {
        const FrameId frame = FrCreate(Frame(), {.id = id, .proc = &CtlTextProc, .style = CTL_TEXT_MIDDLE});
        FrSetPlacement(frame, PlaceOf(cell));
        Say(id, text);
    }
    void Say(uint32_t id, const std::string& text) const { CtlTextSetTextMarked(Child(id), Widen(text).c_str()); }
    void ShowAll() const
    {
        for (uint32_t i = 0; i < SOUNDS; ++i)
            Say(ValueOf(i), i < CATEGORIES ? Format(s_sounds[i].format, s_sounds[i].value * s_sounds[i].factor)
                                           : std::to_string(s_sounds[i].value));
        const double usual = s_sounds[USUAL].value * 0.01;
        Say(LEAST_DISTANCE, Format("DefMinDist: %.2f'", usual * s_sounds[LEAST].value));
        Say(MOST_DISTANCE, Format("DefMaxDist: %.2f'", usual * s_sounds[MOST].value));
    }
};
constexpr FrRow<DevSound> SOUND_ROWS[] = {
    FrOn<FrCreateMsg, &DevSound::Create>,
    FrOn<FrReadyMsg, &DevSound::Dress>,
    FrOn<FrMeasureMsg, &DevSound::Measure>,
    FrOn<FrNotifyMsg, &DevSound::Change>,
};
}

constinit const FrClass DlgDevTextProc = {.rows = TEXT_ROWS, .style = FR_STYLE_WINDOW};
constinit const FrClass DlgDevSoundProc = {.rows = SOUND_ROWS, .style = FR_STYLE_WINDOW};
