#include "Ui/Screens/UiStart.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Mem.h"
#include "Base/rtl/Path.h"
#include "Client/Chat/CtChat.h"
#include "Client/Mission/MsCli.h"
#include "Download/Alert/Alert.h"
#include "Download/Dn/DnApi.h"
#include "Download/Dn/DnArchive.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/PostProc.h"
#include "Model/CpsApi.h"
#include "Model/ModelApi.h"
#include "Platform/Evt/EvtApi.h"
#include "Platform/Main/MainCli.h"
#include "Platform/Main/MainInst.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsWindow.h"
#include "Platform/Pref/PrApi.h"
#include "Sound/SndApi.h"
#include "Text/Const/ConstFont.h"
#include "Text/Const/ConstText.h"
#include "Text/Const/ConstTxtEmb.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Frame/FrLoop.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Screens/Options/UiSettings.h"
#include "Ui/Screens/UiDevice.h"
#include "Ui/Screens/UiRoot.h"
#include "Ui/Shell/UiContext.h"
#include "Ui/Shell/UiLanguage.h"
#include "Win/Window.h"

#include <utility>
#include <vector>

namespace
{
constexpr FileId MODEL_EFFECTS{206255}, FORMS{96337};

[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_mainServices.startInterface = UiStartup;
    g_mainServices.createRootFrame = UiCreateRoot;
    g_mainServices.stopInterface = UiShutdown;
    return true;
}();

// --- What can happen at any time ---

void OnDriverError(const EvtInfo&, const void*)
{
    constexpr uint32_t DRIVER_ERROR_TEXT = 58, DRIVER_PAGE = 6;
    OsWindowMinimize(GrDeviceGetWindow(nullptr));     // which may fill the screen
    AlertShow(ConstTxtEmbGet(DRIVER_ERROR_TEXT), DRIVER_PAGE);
    LogPrint(LOG_FAILURE, "Driver internal error encountered.");
    EvtPostQuit();
}

// Once: what follows differs as well.
void OnOutOfStep(const EvtInfo& info, const void*)
{
    EvtUnregisterHandler(info.type, OnOutOfStep);
    MessageBoxW(0, u"From here on, the playback differs from what was recorded.", AppGetProductName(),
                MB_OK | MB_ICONERROR);
}

// --- Steps of the start ---

// A damaged file is there, but empty.
bool IsWhole(const FileRef& file)
{
    return !FileContent(file).Bytes().empty();
}

bool LoadForms()
{
    char16_t forms[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(FORMS, forms);
    return FrFormLoad(forms);
}

// What is missing of all that the first screens need, or is of no use. Without composites nobody has a body; then there are
// letters, and what is said. The text of another language than the usual one may still be fetched.
std::vector<FileId> FindLack()
{
    constexpr uint32_t WESTERN = 0, USUAL_SIZE = 0;
    std::vector<FileRef> needed = {ConstTextGetLanguageFiles(LANGUAGE_ENGLISH)[0]};
    for (uint32_t row = 0; row < FONT_COUNT; ++row)
        if (const ConstFont& font = ConstFontGet(row); font.languageSet == WESTERN && font.sizeSetting == USUAL_SIZE)
            needed.push_back(font.glyphs[0]);
    const FileRef own = ConstTextGetLanguageFiles(PrGetNumber(PR_NUMBER_LANGUAGE))[0];
    if (FileContent(own))
        needed.push_back(own);

    std::vector<FileId> lack, ofComposites;
    CompositeEnumAllManifestFiles(ofComposites);
    if (ofComposites.empty())
        lack.push_back(MAIN_COMPOSITES_FILE);
    for (const FileRef& file : needed)
        if (!IsWhole(file))
            lack.push_back(file.id);
    return lack;
}

bool CheckContent()
{
    std::vector<FileId> lack = FindLack();
    if (!LoadForms())     // without them nothing has a place on the screen
        lack.push_back(FORMS);
    if (lack.empty())
        return true;
    DnForget(lack);
    DnArchiveTellLack();
    return false;
}

// The language that the player chose, or the first one that is offered where he is.
void ChooseLanguage(uint32_t wanted, UiLanguageSlot slot)
{
    if (UiLanguageTrySet(wanted, slot))
        return;
    for (uint32_t language = 0; language <= LANGUAGE_RUSSIAN; ++language)
        if (UiLanguageTrySet(language, slot))
            return;
}

void StartTexts()
{
    constexpr CtlMarkupBullet BULLET = {{16, 16}, {0, 0}, {16, 16}, {0, 3}};
    UiLanguageInitTextGroups();
    FrFontDefineTables();
    const uint32_t language = PrGetNumber(PR_NUMBER_LANGUAGE);
    ChooseLanguage(language, UiLanguageSlot::TEXT);
    ChooseLanguage(PrGetFlag(PR_FLAG_AUDIO_MATCHES_TEXT) ? language : PrGetNumber(PR_NUMBER_LANGUAGE_AUDIO),
                   UiLanguageSlot::VOICE);
    UiSettingsFitInterface();
    const Owned<HGrTexture> bullet(GrTextureLoad(ART_TEXT_BULLET.name, GR_TEX_FULL_DETAIL));
    CtlTextMlSetBullet(bullet.get(), BULLET);
}

// The volumes of the options are in percent. The reverb comes behind the hardware, which turns it off.
void ApplySound(const MainStartRecord& start)
{
    const std::pair<SndVolume, uint32_t> VOLUMES[] = {{SndVolume::BACKGROUND, start.volumeBackground},
                                                      {SndVolume::EFFECTS, start.volumeEffect},
                                                      {SndVolume::INTERFACE, start.volumeUi},
                                                      {SndVolume::MUSIC, start.volumeMusic},
                                                      {SndVolume::DIALOG, start.volumeDialog}};
    for (const auto& [category, percent] : VOLUMES)
        SndSetCategoryVolume(category, static_cast<float>(percent) * 0.01f);
    SndSetQuality(static_cast<int32_t>(start.soundQuality));
    SndSetHardware3d(start.soundHardware3d);
    SndSetReverbEnabled(start.soundEax);
    SndSetGlobalFocus(start.soundGlobalFocus);
}

void HideInterface(bool isHidden)
{
    if (ParamGetSwitch(ParamSlot::NOUI))
        FrShowInterface(!isHidden);
}
}

bool UiStartup(const MainStartRecord& start)
{
    constexpr uint32_t NO_DEVICE_TEXT = 59, NO_DEVICE_PAGE = 1, SHADER_CAPS = 0x181000;
    UiContextCreate();
    *UiGetStartRecord() = start;
    if (!CheckContent())
    {
        EvtPostQuit();
        return false;
    }
    Owned<HGrDevice> device = UiDeviceCreate();
    const bool hasDevice = device != nullptr;
    if (!hasDevice)
        AlertShow(ConstTxtEmbGet(NO_DEVICE_TEXT), NO_DEVICE_PAGE);
    if (!hasDevice || !UiDeviceCheckDriver(device.get()))
    {
        device.reset();
        EvtPostQuit();
        return false;
    }
    EvtRegisterHandler(EvtType::DRIVER_ERROR, OnDriverError, 0);
    EvtRegisterHandler(EvtType::OUT_OF_STEP, OnOutOfStep, 0);
    if (ParamGetSwitch(ParamSlot::NOSHADERS))
        GrDeviceDisableCaps(device.get(), SHADER_CAPS);
    FrInit(device.get());
    SndSetWindow(GrDeviceGetWindow(device.get()));

    ModelImpostorsCreate();
    ModelEffectsInitialize(MODEL_EFFECTS);
    StartTexts();
    HideInterface(true);
    FrKeyMapSet(FrKeyMap(PrGetKeyMap(), KEY_CODES));
    UiSettingsStart(start);
    ApplySound(start);
    MsCliRegisterEvents();
    CtChatInit();
    return true;
}

void UiCreateRoot()
{
    FrCreate(FR_ROOT, {.proc = &UiRootProc, .style = FR_STYLE_FILL, .name = u"Root"});
    FrFormApply(FR_ROOT, u"SCREEN");
}

void UiShutdown()
{
    FrDestroyChildren(FR_ROOT);
    CtChatExit();
    MsCliUnregisterEvents();
    CtlTextMlSetBullet(nullptr);
    EvtUnregisterHandler(EvtType::DRIVER_ERROR, OnDriverError);
    EvtUnregisterHandler(EvtType::OUT_OF_STEP, OnOutOfStep);
    SndSetWindow(0);
    if (PostProcIsEnabled())
        PostProcDisable();
    ModelImpostorsRelease();
    HideInterface(false);
    FrShutdown();
    UiContextDestroy();
}
