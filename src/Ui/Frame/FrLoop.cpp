#include "Ui/Frame/FrInt.h"

#include "Base/rtl/Crc.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Time.h"
#include "Events/GameShow.h"
#include "Graphics/Core/EvtGr.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Image/GrImage.h"
#include "Platform/Evt/EvtOs.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Os/OsPath.h"

// --- Pictures of a playback ---

namespace
{
// Each frame becomes a file, where the current folder has one with this name.
constexpr char16_t CAPTURE_FOLDER[] = u"Capture";
constexpr ImgSize CAPTURE_SIZE = {640, 480};

class Capture
{
public:
    void Start(HGrDevice device)
    {
        Array<PathFoundFile> found;
        PathFindFiles(found, CAPTURE_FOLDER, PATH_FIND_FOLDERS);
        if (found.IsEmpty())
            return;
        GrDeviceSetSetting(device, GrBank::IMAGE, GR_SET_WIDTH, CAPTURE_SIZE.width);
        GrDeviceSetSetting(device, GrBank::IMAGE, GR_SET_HEIGHT, CAPTURE_SIZE.height);
        GrDeviceSelectSettingBank(device, GrBank::IMAGE);
        m_pixels.Resize(CAPTURE_SIZE.width * CAPTURE_SIZE.height * 3);
    }

    bool IsOn() const { return !m_pixels.IsEmpty(); }

    void Take()
    {
        if (!IsOn())
            return;
        char16_t name[16], path[64];
        StrPrintfW(name, std::size(name), u"%08u.bmp", m_count++);
        PathJoin(path, CAPTURE_FOLDER, name, std::size(path));
        uint8_t* pixels = m_pixels.Data();
        GrDeviceCaptureBackBuffer(nullptr, IMG_RGB_888, {CAPTURE_SIZE.width, CAPTURE_SIZE.height}, pixels);
        GrImageSaveFile(path, {&pixels, nullptr, IMG_RGB_888, CAPTURE_SIZE, 1});
    }

private:
    Array<uint8_t> m_pixels;     // empty: nothing is captured
    uint32_t m_count = 0;
};

// --- Events ---

struct
{
    bool hasStarted = false;     // between FrInit and FrShutdown
    bool isPlayback = false;
    uint32_t checksum = 0;     // of the game events that were broadcast

    // Of the last tick, in seconds.
    FrameClock clock;
    float realStep = 0, step = 0;

    bool hasWindow = false;      // one with a size
    bool wasResized = false;     // since the last picture
    float unseen = 0;            // seconds that went by without a picture
    float toShow = 0;            // seconds, of the steps since the last picture
    float sincePicture = 0;      // seconds that really went by: smooth steps may be longer
    float period = 0;            // of pictures, at least

    Capture capture;
} s_loop;

template <typename Payload>
const Payload& As(const void* payload)
{
    return *static_cast<const Payload*>(payload);
}

void OnTick(const EvtInfo&, const void* payload)
{
    s_loop.realStep = static_cast<float>(As<EvtNumber>(payload).value) * 0.001f;
    s_loop.step = s_loop.clock.Smooth(s_loop.realStep);
    s_loop.sincePicture += s_loop.realStep;
    if (s_loop.step > 0)
        FrBroadcast(FrTickMsg{s_loop.step, s_loop.realStep});
}

// Else steps would follow each other as fast as the processor can.
void RestWithoutPicture()
{
    constexpr uint32_t STEP_MS = 1;
    if (!s_loop.isPlayback)
        ExeSleep(STEP_MS);
}

void OnFrame(const EvtInfo& info, const void*)
{
    // A playback notices here when it goes another way. Those who hear of the update may add what they know.
    if (info.frame)
        info.frame->check = uint64_t{RandomNext()} << 32 | s_loop.checksum;
    if (s_loop.step <= 0)
        return;
    FrBroadcast(FrUpdateMsg{s_loop.step, s_loop.realStep, info.frame});
    FrMouseAdvance(s_loop.realStep);
    FrKeyAdvance(s_loop.realStep);
    FrTimerAdvance(s_loop.realStep);
    if (!s_loop.hasWindow)
    {
        s_loop.unseen += s_loop.step;
        GrDeviceEndFrame(nullptr);     // keeps the pace, if there is one, and frees what was released
        return RestWithoutPicture();
    }
    s_loop.toShow += s_loop.step;
    if (s_loop.sincePicture < s_loop.period)
        return RestWithoutPicture();
    s_loop.sincePicture = 0;
    const float seconds = std::exchange(s_loop.toShow, 0.0f);
    FrRender(s_loop.unseen > 0 ? std::exchange(s_loop.unseen, 0.0f) : seconds);
}

// What the mouse points at depends on the picture's shape, so a playback draws in the size that was recorded.
void ShowPlaybackIn(const ImgSize& size)
{
    GrDeviceSetSetting(nullptr, GrBank::WINDOWED, GR_SET_WIDTH, size.width);
    GrDeviceSetSetting(nullptr, GrBank::WINDOWED, GR_SET_HEIGHT, size.height);
    GrDeviceSelectSettingBank(nullptr, GrBank::WINDOWED);
}

void OnWindowSize(const EvtInfo&, const void* payload)
{
    const ImgSize size = {As<EvtPair>(payload).a, As<EvtPair>(payload).b};
    const bool hadWindow = std::exchange(s_loop.hasWindow, size.width && size.height);
    if (hadWindow && !s_loop.hasWindow)
        s_loop.unseen = 0;
    if (!s_loop.hasWindow)
        return;
    if (s_loop.isPlayback && !s_loop.capture.IsOn())
        ShowPlaybackIn(size);
    FrSetScreenSize(size);
    FrRectResetAll();
    s_loop.wasResized = true;
}

void OnMouse(const EvtInfo& info, const void* payload)
{
    FrMouseEvent(info.type, info.size ? As<EvtMouse>(payload) : EvtMouse());
}

void OnMouseLook(const EvtInfo&, const void* payload)
{
    FrCursorShow(As<EvtNumber>(payload).value);
}

void OnApplication(const EvtInfo&, const void* payload)
{
    FrBroadcast(FrAppMsg{static_cast<const EvtApp*>(payload)});
}

void OnPlaybackEnd(const EvtInfo&, const void*)
{
    s_loop.isPlayback = false;
}

// Another program has come to the front: that is no place to let go of something.
void OnFocusLost(const EvtInfo&, const void*)
{
    const FrHold hold;
    if (FrDragIsOn())
        FrDragCancel();
}

struct Route
{
    EvtType type;
    uint32_t leastSize;     // of the payload
    EvtHandler handler;
    bool isFromUser = false;
};
constexpr Route ROUTES[] = {
    {EvtType::TICK, sizeof(EvtNumber), OnTick},
    {EvtType::FRAME, 0, OnFrame},
    {EvtType::CHARACTER, sizeof(EvtChar), FrKeyEvent, true},
    {EvtType::MOUSE_LOOK, sizeof(EvtNumber), OnMouseLook},
    {EvtType::IME_CANDIDATES_CHANGED, 0, FrImeEvent, true},
    {EvtType::IME_CANDIDATES_CLOSED, 0, FrImeEvent, true},
    {EvtType::IME_CANDIDATES_OPENED, 0, FrImeEvent, true},
    {EvtType::IME_CHARACTER, 0, FrImeEvent, true},
    {EvtType::IME_STATE, 0, FrImeEvent, true},
    {EvtType::IME_READING, 0, FrImeEvent, true},
    {EvtType::IME_READING_CLOSED, 0, FrImeEvent, true},
    {EvtType::IME_SELECTION, 0, FrImeEvent, true},
    {EvtType::IME_COMPOSITION, 0, FrImeEvent, true},
    {EvtType::KEY_DOWN, sizeof(EvtKey), FrKeyEvent, true},
    {EvtType::KEY_UP, sizeof(EvtKey), FrKeyEvent, true},
    {EvtType::FOCUS_LOST, 0, OnFocusLost, true},
    {EvtType::MOUSE_LOOK_MOVE, sizeof(EvtMouse), OnMouse, true},
    {EvtType::MOUSE_DOWN, sizeof(EvtMouse), OnMouse, true},
    {EvtType::MOUSE_LEFT_WINDOW, 0, OnMouse, true},
    {EvtType::MOUSE_MOVE, sizeof(EvtMouse), OnMouse, true},
    {EvtType::MOUSE_UP, sizeof(EvtMouse), OnMouse, true},
    {EvtType::MOUSE_WHEEL, sizeof(EvtMouse), OnMouse, true},
    {EvtType::APPLICATION, sizeof(EvtApp), OnApplication},
    {EvtType::WINDOW_SIZE, sizeof(EvtPair), OnWindowSize, true},
    {EvtType::PLAYBACK_END, 0, OnPlaybackEnd},
};

void PostGameEvent(const FrType& type, void* event)
{
    if (!GameIsShowing())
        s_loop.checksum = CrcCompute(s_loop.checksum, &type.code, sizeof type.code);
    FrDispatchAll(type, event);
}
}

void FrHandleEvent(const EvtInfo& info, const void* payload)
{
    const auto* route = std::ranges::find(ROUTES, info.type, &Route::type);
    if (!ED_CHECK(route != std::end(ROUTES) && info.size >= route->leastSize))
        return;
    // What the user does during a playback isn't part of it.
    if (route->isFromUser && s_loop.isPlayback && !info.replayed)
        return;
    route->handler(info, payload);
}

void FrSetCovered(FrameId id, bool isCovered)
{
    constexpr uint32_t COVERED = FR_STATE_COVERED;
    const FrHold hold;
    if (FrFrame* frame = FrFind(id))
        FrStateChange(*frame, isCovered ? COVERED : 0, isCovered ? 0 : COVERED);
}

// --- Start and end ---

void FrInit(HGrDevice device)
{
    if (!ED_CHECK(device && !s_loop.hasStarted))
        return;
    s_loop = {};
    s_loop.hasStarted = true;
    const bool hasContext = PropGetContext();     // tests have none
    if (hasContext && EvtIsPlayback())
    {
        s_loop.isPlayback = true;
        s_loop.capture.Start(device);
    }
    EvtGrValidateDevice(hasContext ? EvtGetContext() : nullptr, device);
    if (hasContext)
        for (const Route& route : ROUTES)
            EvtRegisterHandler(route.type, FrHandleEvent, 0);

    const EvtPair window = EvtOsGetWindowSize();
    s_loop.hasWindow = window.a && window.b;
    FrSetScreenSize(s_loop.hasWindow ? ImgSize{window.a, window.b} : ImgSize{1024, 768});
    FrCursorInit();
    if (s_loop.isPlayback)
        FrCursorShow(false);
    FrCreateRoot();
    GameSetPostProc(PostGameEvent);
}

void FrShutdown()
{
    if (!s_loop.hasStarted)
        return;
    if (PropGetContext())
        for (const Route& route : ROUTES)
            EvtUnregisterHandler(route.type, FrHandleEvent);
    FrDestroyRoot();
    FrModelFlushTextureCache();
    FrFontRelease();
    FrFormRelease();
    FrCursorRelease();
    s_loop = {};
}

// --- One picture ---

void FrLimitPictures(uint32_t perSecond)
{
    s_loop.period = perSecond ? 1 / static_cast<float>(perSecond) : 0;
}

void FrRender(float seconds)
{
    constexpr float LONGEST_STEP = 60;
    if (!ED_CHECK(seconds >= 0))
        return;
    seconds = std::min(seconds, LONGEST_STEP);

    FrLayoutPending();
    FrMouseDeferredMove();
    GrDeviceApplySettings(nullptr);
    FrCursorApplyHardware();     // before anything is drawn: the device takes it only then
    if (std::exchange(s_loop.wasResized, false))
    {
        GrDeviceClear(nullptr, DDI_CLEAR_TARGET, 0);
        GrDeviceFlush(nullptr);
    }

    FrBroadcast(FrRenderMsg{seconds});
    FrContentUpdate(seconds);
    FrCacheRender(seconds);
    FrCursorDrawSoftware();
    s_loop.capture.Take();
    FrBroadcast(FrRenderEndMsg{});
    GrDeviceEndFrame(nullptr);
}
