// The graphics device: one device layer with its window, settings and frame.
//
// Drawing calls collect packets; they reach the layer when the batch ends: at GrDeviceFlush and GrDeviceEndFrame at the
// latest. Calls that need the layer's answer at once are refused while a batch is open; they are marked so. A null
// handle means the default device. Game thread only.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/DdiLayer.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Core/GrMatConst.h"

#include <span>

enum class GrBank : uint32_t
{
    FULL_SCREEN = 0,
    IMAGE = 1,     // pictures that are not shown
    WINDOWED = 2,
    NONE = 3
};
constexpr size_t GR_BANKS = 3;

enum GrSetting : uint32_t
{
    GR_SET_COLOR_BITS = 0,
    GR_SET_LOCKABLE = 2,       // the back buffer can be read
    GR_SET_FRAME_RATE = 3,     // most frames a second, 0: no limit
    GR_SET_GAMMA = 4,          // 16.16 fixed point, 0: 1.0
    GR_SET_MULTISAMPLE = 5,
    GR_SET_WINDOW_X = 6,
    GR_SET_WINDOW_Y = 7,
    GR_SET_REFRESH_RATE = 8,
    GR_SET_SHADER_QUALITY = 9,     // 0 to 3
    GR_SET_WIDTH = 10,
    GR_SET_HEIGHT = 11,
    GR_SET_MATERIAL_MODE = 12,      // 1: all textures are filtered as well as the adapter can
    GR_SET_TEXTURE_OPTION = 13,     // how many of their largest levels textures leave out
    GR_SET_STAGE_OPTION = 14,       // not 0: materials without shaders filter between levels
    GR_SET_VERTICAL_SYNC = 15,
    GR_SET_ADAPTER_16 = 16,     // 16 to 20 and 23 are reported by the layer
    GR_SET_ADAPTER_17 = 17,
    GR_SET_CAPS = 18,
    GR_SET_ADAPTER_19 = 19,
    GR_SET_ADAPTER_20 = 20,
    GR_SET_VIDEO_MEMORY = 23,
    GR_SETTINGS = 24
};
constexpr uint32_t GR_DEFAULT_SHADER_QUALITY = 3;

// --- Creation and identity ---

// Null when the layer can't. The first device becomes the default one. Settings and title are taken from a model
// device, if one is given.
HGrDevice GrDeviceCreate(GrApi api, uint32_t adapter, HGrDevice model = nullptr);
void GrDeviceSetDefault(HGrDevice device);
bool GrDeviceExists();
uint32_t GrDeviceGetDefaultId();     // GR_ID_NONE without one
GrApi GrDeviceGetApi(HGrDevice device);

// These need no device.
GrApi GrDeviceChooseApi();
struct GrAdapterInfo
{
    uint32_t caps = 0;
    uint32_t videoMemory = 0;
};
// The adapter's name goes to the text, if there is one. False when there is no such adapter.
bool GrDeviceQueryApi(GrApi api, uint32_t adapter, std::span<char16_t> text, GrAdapterInfo* info);
struct GrDisplayMode
{
    uint32_t width = 0, height = 0, colorBits = 0, refreshRate = 0;
    bool operator==(const GrDisplayMode&) const = default;
};
bool GrDeviceEnumMode(GrApi api, uint32_t adapter, uint32_t mode, GrDisplayMode& answer);

// --- Frames ---

void GrDeviceClear(HGrDevice device, uint32_t flags, uint32_t argb);     // DdiClearFlags
enum GrRenderFlags : uint32_t
{
    GR_RENDER_KEEP_DEPTHS = 1,     // groups keep the order that earlier calls gave them
    GR_RENDER_LAST_BUCKET = 2,     // only the parts that other calls leave out: those of sort order 16
};
void GrDeviceRenderModels(HGrDevice device, std::span<const HGrModel> models, uint32_t flags = 0);
bool GrDeviceFlush(HGrDevice device);     // false when the layer refused what was drawn
void GrDeviceEndFrame(HGrDevice device);
void GrDeviceReset(HGrDevice device);

// Changes whenever textures that only the device held are lost.
uint32_t GrDeviceGetResetCount(HGrDevice device);

// --- Settings ---

void GrDeviceSetSetting(HGrDevice device, GrBank bank, GrSetting kind, uint32_t value);
void GrDeviceSelectSettingBank(HGrDevice device, GrBank bank);
uint32_t GrDeviceGetSetting(HGrDevice device, GrSetting kind);     // of the active bank; 0 when it is not set
uint32_t GrDeviceGetBankSetting(HGrDevice device, GrBank bank, GrSetting kind);
GrBank GrDeviceGetSettingBank(HGrDevice device);
bool GrDeviceApplySettings(HGrDevice device);     // not inside a batch
void GrDeviceDisableCaps(HGrDevice device, uint32_t caps);
void GrDeviceSetDebugMode(HGrDevice device, uint32_t mode);
uint32_t GrDeviceGetDebugMode(HGrDevice device);

// --- State for the draws that follow ---

void GrDeviceSetFog(HGrDevice device, uint32_t argb, float start, float end);
void GrDeviceSetHaze(HGrDevice device, float a, float b);
uint32_t GrDevicePushFog(HGrDevice device);     // fog and haze; answers how many are kept
void GrDevicePopFog(HGrDevice device);
void GrDeviceSetClipPlanes(HGrDevice device, std::span<const GrPlane> planes);
void GrDeviceSetViewport(HGrDevice device, const Rect& fractions);
void GrDeviceSetRenderTarget(HGrDevice device, HGrTexture texture, uint32_t flags);     // with a texture not in a batch
void GrDeviceSetConstant(HGrDevice device, GrMatConst constant, const GrVector4& value);
void GrDeviceTouchTextures(HGrDevice device, std::span<const HGrTexture> textures);     // keeps them on the device
bool GrDevicePrepareMaterial(HGrDevice device, HGrMaterial material);                   // not inside a batch

// --- The window ---

void GrDeviceSetCursor(HGrDevice device, HGrTexture texture, DdiPoint hotSpot);     // with a texture not in a batch
void GrDeviceSetWindowTitle(HGrDevice device, const char16_t* title);
HWND GrDeviceGetWindow(HGrDevice device);                                                         // not in a batch
void GrDeviceImeCommand(HGrDevice device, DdiImeOperation operation, uint32_t candidate = 0);     // not in a batch

// --- Pictures of what was drawn ---

bool GrDeviceCopyBackBuffer(HGrDevice device, HGrTexture texture);     // not inside a batch

// Fills width * height pixels of any format but the block ones. What can't be read, as from a lost device, is black.
void GrDeviceCaptureBackBuffer(HGrDevice device, ImgPixelFormat format, const DdiSize& size, void* pixels);
