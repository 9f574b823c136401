#include "Ui/Screens/Options/DlgOptGr.h"

#include "Base/rtl/Str.h"
#include "Download/Alert/Alert.h"
#include "Events/ControlEvents.h"
#include "Graphics/Core/DdiCaps.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Pref/PrApi.h"
#include "Text/Const/ConstTxtEmb.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Options/DlgOptGrDetails.h"
#include "Ui/Screens/Options/UiSettings.h"
#include "Ui/Screens/UiDevice.h"
#include "Ui/Shell/DlgTimeout.h"
#include "Ui/Shell/UiWait.h"
#include "Win/Window.h"

#include <algorithm>
#include <array>
#include <tuple>
#include <utility>

namespace
{
enum : uint32_t
{
    KEEP_QUESTION,
    REFUSAL,
    ADVANCED,
    HEADER,
    MODE_LABEL,
    MODE,
    REFRESH_LABEL,
    REFRESH,
    SAMPLES_LABEL,
    SAMPLES,
    QUALITY_LABEL,
    QUALITY_LOW,
    QUALITY_HIGH,
    QUALITY,
    SCALE_LABEL,
    SCALE
};

constexpr FrChild CHILDREN[] = {
    {HEADER, u"TxtHeader", &CtlTextProc, 0, TEXT_GRAPHICS_OPTIONS},
    {MODE_LABEL, u"TxtResolution", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_RESOLUTION},
    {MODE, u"DropResolution", &UiCtlDropListProc},
    {REFRESH_LABEL, u"TxtRefresh", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_REFRESH_RATE},
    {REFRESH, u"DropRefresh", &UiCtlDropListProc},
    {SAMPLES_LABEL, u"TxtMultiSample", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_SMOOTH_EDGES},
    {SAMPLES, u"DropMultiSample", &UiCtlDropListProc},
    {SCALE_LABEL, u"TxtScale", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_SIZE_OF_INTERFACE},
    {SCALE, u"DropScale", &UiCtlDropListProc},
    {QUALITY_LABEL, u"TxtQualityLabel", &CtlTextProc, CTL_TEXT_MIDDLE, TEXT_PICTURE_QUALITY},
    {QUALITY_LOW, u"TxtQualityLow", &CtlTextProc, 0, TEXT_FAST},
    {QUALITY_HIGH, u"TxtQualityHigh", &CtlTextProc, CTL_TEXT_RIGHT, TEXT_BEAUTIFUL},
    {QUALITY, u"SliderQuality", &UiCtlSliderSkinProc},
    {ADVANCED, u"Advanced", &DlgOptGrDetailsProc},
};

struct SampleChoice
{
    uint32_t capability;     // that the device needs
    TextId text;
};
constexpr SampleChoice SAMPLE_CHOICES[] = {{0, TEXT_SMOOTHING_NONE},
                                           {DDI_CAP_SAMPLES_2, TEXT_SMOOTHING_2},
                                           {DDI_CAP_SAMPLES_3, TEXT_SMOOTHING_3},
                                           {DDI_CAP_SAMPLES_4, TEXT_SMOOTHING_4}};

struct ScaleChoice
{
    int32_t step;
    TextId text;
};
constexpr ScaleChoice SCALES[] = {
    {UI_SIZE_AUTOMATIC, TEXT_SIZE_AUTOMATIC}, {0, TEXT_SIZE_NORMAL}, {1, TEXT_SIZE_LARGE}, {2, TEXT_SIZE_VERY_LARGE}};

class Page : public CtlInstance
{
public:
    void Create();
    void Show();
    void ShowSamples() const;

    void ChooseMode()
    {
        ShowRefreshRates();
        Choose();
    }
    // Keys walk through an open list, and the one that ends this would answer the question, too.
    void Choose()
    {
        m_waitsForList = std::ranges::any_of(std::array{MODE, REFRESH, SAMPLES},
                                             [this](uint32_t list) { return CtlDropListIsOpen(Child(list)); });
        if (!m_waitsForList)
            Apply();
    }
    void CloseList()
    {
        if (std::exchange(m_waitsForList, false))
            Apply();
    }
    void Apply();
    void LoseQuestion()     // with the options, which somebody else has closed
    {
        if (m_isAsked)
            Revert();
    }
    void Answer(const DlgMsgAnswered& in)
    {
        if (in.button == DlgMsgButton::YES)
            Keep();
        else
            Revert();
    }

    void ChooseScale()
    {
        PrSetEnum(PR_ENUM_UI_SCALE, static_cast<int32_t>(CtlDropListGetChosenValue(Child(SCALE))));
        UiSettingsFitInterface();
    }
    void ShowScale();

    void ChooseQuality(const CtlChanged& in)
    {
        UiSettingsSetQuality(static_cast<uint32_t>(in.value));
        FrSendMessage(Child(ADVANCED), DlgOptGrDetailsShowMsg{});
    }
    void ShowQuality() { CtlSliderSetValue(Child(QUALITY), static_cast<int32_t>(UiSettingsGetQuality())); }

private:
    enum class Outcome
    {
        REFUSED,
        DONE,
        NEW_MODE     // that the player may not see
    };
    struct Choice
    {
        int32_t mode = 0, refresh = 0, samples = 0;
    };

    const DlgScreenMode& ChosenMode() const
    {
        const auto mode = static_cast<size_t>(CtlDropListGetChosen(Child(MODE)));
        return m_modes[mode < m_modes.size() ? mode : 0];
    }
    void AddMode(const DlgScreenMode& mode);
    void ShowRefreshRates() const;
    Outcome SetDevice() const;
    void Save()
    {
        for (size_t i = 0; i < std::size(FULL_SCREEN); ++i)
            m_savedFullScreen[i] = GrDeviceGetBankSetting(nullptr, GrBank::FULL_SCREEN, FULL_SCREEN[i]);
        m_saved = {CtlDropListGetChosen(Child(MODE)), CtlDropListGetChosen(Child(REFRESH)),
                   CtlDropListGetChosen(Child(SAMPLES))};
    }
    void Keep();
    bool Revert();

    std::vector<DlgScreenMode> m_modes;
    Choice m_saved;     // the last one that the player has seen
    static constexpr GrSetting FULL_SCREEN[] = {GR_SET_WIDTH, GR_SET_HEIGHT, GR_SET_REFRESH_RATE};
    std::array<uint32_t, std::size(FULL_SCREEN)> m_savedFullScreen{};     // which a key chooses while there is a window
    bool m_waitsForList = false;
    bool m_isAsked = false;     // whether to keep what is seen now
};

void Page::Create()
{
    FrCreateChildren(Frame(), CHILDREN);
    CtlTextSetLook(Child(HEADER), {TXT_HEADER_2});
    FrSendMessage(Child(QUALITY), CtlSliderRangeMsg{{0, UI_QUALITIES - 1}});
    FrFormApply(Frame(), u"Options-Graphics");

    for (const DlgScreenMode& each : DlgListScreenModes(UiDeviceListModes(GrDeviceGetApi(nullptr))))
        AddMode(each);
    const uint32_t capabilities = GrDeviceGetSetting(nullptr, GR_SET_CAPS);
    for (uint32_t i = 0; i < std::size(SAMPLE_CHOICES); ++i)
        if (const auto& [capability, text] = SAMPLE_CHOICES[i]; (capabilities & capability) == capability)
            CtlDropListAddItem(Child(SAMPLES), text, i);
    for (const auto& [step, text] : SCALES)
        CtlDropListAddItem(Child(SCALE), text, static_cast<uint32_t>(step));
    Show();
}

void Page::AddMode(const DlgScreenMode& mode)
{
    m_modes.push_back(mode);
    if (mode.bank == GrBank::WINDOWED)
        return CtlDropListAddItem(Child(MODE), TEXT_WINDOW);
    char16_t size[32];
    StrPrintfW(size, std::size(size), u"%u x %u", mode.width, mode.height);
    CtlDropListAddItem(Child(MODE), {TEXT_SCREEN_MODE, Lit1(size)});
}

// What the device really does.
void Page::Show()
{
    const GrBank bank = GrDeviceGetSettingBank(nullptr);
    const uint32_t width = GrDeviceGetSetting(nullptr, GR_SET_WIDTH),
                   height = GrDeviceGetSetting(nullptr, GR_SET_HEIGHT);
    const auto isShown = [=](const DlgScreenMode& mode)
    { return mode.bank == bank && (bank == GrBank::WINDOWED || (mode.width == width && mode.height == height)); };
    if (bank == GrBank::FULL_SCREEN &&
        std::ranges::none_of(m_modes, isShown))     // on another screen than the main one
        AddMode({bank, width, height, {GrDeviceGetSetting(nullptr, GR_SET_REFRESH_RATE)}});
    const auto mode = std::ranges::find_if(m_modes, isShown);
    CtlDropListChoose(Child(MODE), mode == m_modes.end() ? 0 : static_cast<int32_t>(mode - m_modes.begin()));
    ShowRefreshRates();
    CtlDropListChooseValue(Child(REFRESH), GrDeviceGetSetting(nullptr, GR_SET_REFRESH_RATE));
    ShowSamples();
    ShowScale();
    ShowQuality();
    FrSendMessage(Child(ADVANCED), DlgOptGrDetailsShowMsg{});
    if (Child(KEEP_QUESTION) == FrameId{})
        Save();
}

// --- The screen ---

void Page::ShowRefreshRates() const
{
    const FrameId list = Child(REFRESH);
    const DlgScreenMode& mode = ChosenMode();
    FrSendMessage(list, CtlDropListClearMsg{});
    for (const uint32_t rate : mode.refreshRates)
        CtlDropListAddItem(list, rate ? CodedText(TEXT_HERTZ, Num1(rate)) : CodedText(TEXT_DEFAULT), rate);
    CtlDropListChoose(list, 0);
    FrEnable(list, mode.bank == GrBank::FULL_SCREEN);
}

void Page::ShowSamples() const
{
    const FrameId list = Child(SAMPLES);
    if (!CtlDropListChooseValue(list, GrDeviceGetSetting(nullptr, GR_SET_MULTISAMPLE)))
        CtlDropListChoose(list, 0);
    // A picture that can be read has no samples.
    FrEnable(list, GrDeviceGetSettingBank(nullptr) != GrBank::FULL_SCREEN ||
                       !GrDeviceGetBankSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_LOCKABLE));
}

Page::Outcome Page::SetDevice() const
{
    const DlgScreenMode& mode = ChosenMode();
    bool isNew = false;
    if (mode.bank == GrBank::FULL_SCREEN)
    {
        const auto set = [&](GrSetting kind, uint32_t value)
        {
            if (GrDeviceGetBankSetting(nullptr, GrBank::FULL_SCREEN, kind) == value)
                return;
            GrDeviceSetSetting(nullptr, GrBank::FULL_SCREEN, kind, value);
            isNew = true;
        };
        set(GR_SET_WIDTH, mode.width);
        set(GR_SET_HEIGHT, mode.height);
        set(GR_SET_REFRESH_RATE, CtlDropListGetChosenValue(Child(REFRESH)));
    }
    if (GrDeviceGetSettingBank(nullptr) != mode.bank)
    {
        GrDeviceSelectSettingBank(nullptr, mode.bank);
        isNew |= mode.bank == GrBank::FULL_SCREEN;
    }

    const uint32_t samples = CtlDropListGetChosenValue(Child(SAMPLES));
    if (GrDeviceGetBankSetting(nullptr, mode.bank, GR_SET_MULTISAMPLE) != samples)
    {
        GrDeviceSetSetting(nullptr, GrBank::WINDOWED, GR_SET_MULTISAMPLE, samples);
        if (!GrDeviceGetBankSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_LOCKABLE))
            GrDeviceSetSetting(nullptr, GrBank::FULL_SCREEN, GR_SET_MULTISAMPLE, samples);
    }
    if (!GrDeviceApplySettings(nullptr))
        return Outcome::REFUSED;
    return isNew ? Outcome::NEW_MODE : Outcome::DONE;
}

void Page::Apply()
{
    constexpr uint32_t SECONDS = 15, NO_MODE_TEXT = 60, HELP_PAGE = 1;
    UiDeviceBeginTrial();
    switch (SetDevice())
    {
    case Outcome::DONE:
        return Keep();
    case Outcome::NEW_MODE:
    {
        m_isAsked = false;     // a former question counts no longer
        const FrameId box = DlgTimeoutAsk(Frame(), KEEP_QUESTION, TEXT_KEEP_SETTINGS_QUESTION, SECONDS);
        DlgMsgSetLabel(box, DlgMsgButton::YES, TEXT_KEEP);
        DlgMsgSetLabel(box, DlgMsgButton::NO, TEXT_REVERT);
        m_isAsked = true;
        return;
    }
    case Outcome::REFUSED:
        if (Revert())
        {
            UiTell(Frame(), REFUSAL, TEXT_SCREEN_CAN_NOT_SHOW, DLG_MSG_SIGN_0);
            return;
        }
        AlertShow(ConstTxtEmbGet(NO_MODE_TEXT), HELP_PAGE);
        EvtRequestQuit();
    }
}

void Page::Keep()
{
    const auto isAsBefore = [this](size_t i)
    { return GrDeviceGetBankSetting(nullptr, GrBank::FULL_SCREEN, FULL_SCREEN[i]) == m_savedFullScreen[i]; };
    if (!isAsBefore(0) || !isAsBefore(1))
        UiDeviceKeepScreenSize();
    m_isAsked = false;
    Save();
    UiDeviceEndTrial();
    UiDeviceKeepMode();
    if (ChosenMode().bank == GrBank::FULL_SCREEN)
        PrSetNumber(PR_NUMBER_REFRESH, CtlDropListGetChosenValue(Child(REFRESH)));
    PrSetEnum(PR_ENUM_MULTI_SAMPLE, static_cast<int32_t>(CtlDropListGetChosenValue(Child(SAMPLES))));
}

bool Page::Revert()
{
    m_isAsked = false;
    CtlDropListChoose(Child(MODE), m_saved.mode);
    ShowRefreshRates();
    CtlDropListChoose(Child(REFRESH), m_saved.refresh);
    CtlDropListChoose(Child(SAMPLES), m_saved.samples);
    for (size_t i = 0; i < std::size(FULL_SCREEN); ++i)
        GrDeviceSetSetting(nullptr, GrBank::FULL_SCREEN, FULL_SCREEN[i], m_savedFullScreen[i]);
    const bool isDone = SetDevice() != Outcome::REFUSED;
    UiDeviceEndTrial();
    return isDone;
}

// --- How large the interface is: in small windows that can't be chosen ---

void Page::ShowScale()
{
    const bool hasRoom =
        UiInterfaceSizeFor(GrDeviceGetSetting(nullptr, GR_SET_WIDTH), GrDeviceGetSetting(nullptr, GR_SET_HEIGHT)) >= 0;
    CtlDropListChooseValue(Child(SCALE),
                           static_cast<uint32_t>(hasRoom ? PrGetEnum(PR_ENUM_UI_SCALE) : UI_SIZE_AUTOMATIC));
    FrEnable(Child(SCALE), hasRoom);
}

constexpr FrRow<Page> ROWS[] = {
    FrOn<FrCreateMsg, &Page::Create>,
    FrHear<OptionsPageShown, &Page::Show>,
    FrHear<FrScreenSizeMsg, &Page::Show>,
    FrHear<FrImeModeMsg, &Page::ShowSamples>,     // some input methods allow none
    FrFrom<MODE, CtlChanged, &Page::ChooseMode>,
    FrFrom<REFRESH, CtlChanged, &Page::Choose>,
    FrFrom<SAMPLES, CtlChanged, &Page::Choose>,
    FrFrom<MODE, CtlDropListClosed, &Page::CloseList>,
    FrFrom<REFRESH, CtlDropListClosed, &Page::CloseList>,
    FrFrom<SAMPLES, CtlDropListClosed, &Page::CloseList>,
    FrFrom<KEEP_QUESTION, DlgMsgAnswered, &Page::Answer>,
    FrFrom<KEEP_QUESTION, FrDestroyedNote, &Page::LoseQuestion>,
    FrFrom<SCALE, CtlChanged, &Page::ChooseScale>,
    FrFrom<QUALITY, CtlChanged, &Page::ChooseQuality>,
    FrFrom<ADVANCED, DlgOptGrDetailsChanged, &Page::ShowQuality>,
};
}

std::vector<DlgScreenMode> DlgListScreenModes(std::span<const GrDisplayMode> modes)
{
    constexpr uint32_t LEAST_COLOR_BITS = 24, LEAST_WIDTH = 800, LEAST_HEIGHT = 600;
    std::vector<DlgScreenMode> list(1);     // the window
    for (const GrDisplayMode& mode : modes)
    {
        if (mode.colorBits < LEAST_COLOR_BITS || mode.width < LEAST_WIDTH || mode.height < LEAST_HEIGHT)
            continue;
        const auto hasSize = [&](const DlgScreenMode& each)
        { return each.width == mode.width && each.height == mode.height; };
        auto found = std::ranges::find_if(list, hasSize);
        if (found == list.end())
            found = list.insert(list.end(), {GrBank::FULL_SCREEN, mode.width, mode.height});
        found->refreshRates.push_back(mode.refreshRate);
    }
    std::sort(list.begin() + 1, list.end(),
              [](const DlgScreenMode& a, const DlgScreenMode& b)
              { return std::tie(a.width, a.height) < std::tie(b.width, b.height); });
    for (DlgScreenMode& mode : list)
        std::ranges::sort(mode.refreshRates);
    return list;
}

constinit const FrClass DlgOptGrProc = {.rows = ROWS};
