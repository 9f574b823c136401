// The Direct3D 9 layer's device record and what its modules call of each other.
//
// Each module keeps what it knows in one member of Dx9Device, which all may read. Everything runs on the thread that
// the entry accepted, the game thread.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Graphics/Core/Ddi.h"
#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Device/Dx8/Dx8Probe.h"
#include "Graphics/Device/Dx9/Dx9Batch.h"
#include "Graphics/Device/Dx9/Dx9PerfHud.h"
#include "Graphics/Device/Dx9/Dx9Program.h"
#include "Graphics/Device/Dx9/Dx9State.h"
#include "Win/Direct3D9.h"
#include "Win/Window.h"

#include <optional>

struct Dx9Device;

// What the core answers the layer: the table of the last device that was created.
extern DdiCallbacks g_dx9Core;

// --- Versions (Dx9Bind) ---

// The layer works with Direct3D 9 and 8, which have the same objects here. This is where they differ by value.
struct Dx9Version
{
    uint32_t number;
    const char* library;
    const char* create;     // the function that makes the root object
    UINT sdkVersion;
    uint32_t caps;                 // what all its adapters are told to have
    uint32_t sharedBufferSize;     // bytes
    bool hasPrograms;              // runs those of version 1.1 that materials name in their passes
    uint32_t unknownValue;         // of chips that the tables lack
};
extern const Dx9Version DX9_VERSION_9;
extern const Dx9Version DX9_VERSION_8;

// That of the device whose packets or messages are handled.
extern const Dx9Version* g_dx9Version;

// --- The runtime (Dx9Bind) ---

// The root object; binds the runtime when that is still to do. Null where there is none.
IDirect3D9* Dx9BindGetInterface();

// A device holds the binding from its creation to its end, also when this failed.
bool Dx9BindAcquire();
void Dx9BindRelease();

// Reports a failed call as a failed check of the caller's line.
void Dx9CheckResult(HRESULT result, const char* file, int line);

// The same only when the call failed; true when it did not.
inline bool Dx9Check(HRESULT result, const char* file = __builtin_FILE(), int line = __builtin_LINE())
{
    if (SUCCEEDED(result))
        return true;
    Dx9CheckResult(result, file, line);
    return false;
}

// Empties the field first: what Release sets off must not find the interface there.
template <typename T>
void Dx9ReleaseInterface(T*& field)
{
    if (T* object = std::exchange(field, nullptr))
        object->Release();
}

// --- Adapters (Dx9Enum, Dx9Compat) ---

// Workarounds for drivers. Bits without a name here are known, but nothing acts on them.
enum Dx9Compat : uint32_t
{
    DX9_CLIP_IN_PROJECTION = 0x1,     // the clip plane is folded into the projection
    DX9_KEEP_CURSOR = 0x2,            // the system leaves the window's cursor alone
    DX9_NO_16_BIT_TARGETS = 0x4,      // unless the display has 16 bits too
    DX9_NO_HAZE = 0x8,
    DX9_NO_ANISOTROPY = 0x10,
    DX9_SOFTWARE_VERTICES = 0x40,
    DX9_NO_PROBE = 0x80,
    DX9_PLAIN_LOCKS = 0x100,     // buffers are locked without flags
    DX9_NO_MULTISAMPLE = 0x200,
    DX9_NO_BUMP = 0x400,     // no texture stage that moves the next one's coordinates
    DX9_NO_PIXEL_SHADERS = 0x800,
    DX9_NO_TARGET_FORMATS = 0x1000,
    DX9_NO_RESET_AT_END = 0x2000,     // DdiReset only ends the scene
    DX9_WINDOW_DEPTH_16 = 0x4000,
    DX9_NO_TRUE_COLOR_TEXTURES = 0x8000,
    DX9_NO_VERTEX_SHADERS = 0x10000,
    DX9_SOFTWARE_SKINNING = 0x20000,
    DX9_FULL_SCREEN_ONLY = 0x40000,
    DX9_CLEAR_TARGET = 0x80000,     // every clear of the back buffer clears its colours
    DX9_NO_DXT1 = 0x200000,         // for textures that say so
    DX9_OLD_DRIVER = 0x400000,
    DX9_DEPTH_FOR_TARGETS = 0x800000,     // no render target without a depth buffer
    DX9_IDENTITY_VIEW = 0x1000000,
    DX9_FORCE_VERTEX_SHADERS = 0x4000000,
    DX9_MEMORY_16_MB = 0x8000000,
    DX9_MEMORY_64_MB = 0x10000000,
};

constexpr size_t DX9_VENDOR_NAME_SIZE = 32;

struct Dx9Adapter
{
    uint32_t ordinal = 0;     // the runtime's number
    uint32_t compat = 0;      // Dx9Compat
    D3DDEVTYPE type = D3DDEVTYPE_HAL;
    uint32_t caps = 0;     // DdiCaps
    uint32_t deviceId = 0;
    uint32_t vendorId = 0;
    uint32_t clipPlanes = 0;
    uint32_t vertexConstants = 0;     // registers; 0 without vertex shaders
    uint32_t vertexInstructions = 0;
    const uint32_t* sampleQuality = nullptr;     // by GR_SET_MULTISAMPLE, where levels are qualities; else null
    uint32_t value19 = 0;                        // reported as the settings of these numbers
    uint32_t value20 = 0;
    uint32_t pixelShaderVersion = 0;
    uint32_t vertexShaderVersion = 0;
    uint32_t textureStages = 0;
    uint32_t videoMemory = 0;                        // bytes
    bool wantsUnpacked = false;                      // textures, for it would unpack them at each texel that it reads
    char16_t vendor[DX9_VENDOR_NAME_SIZE] = u"";     // empty for makers that the tables lack
};

void Dx9EnumBuildAdapters(IDirect3D9* root);
bool Dx9EnumCopyAdapter(uint32_t index, Dx9Adapter& adapter);     // false past the last one
void Dx9EnumFreeAdapters();
uint32_t Dx9ClampVideoMemory(uint64_t bytes);     // as records hold it; 0 bytes: the adapter shares main memory
DdiResult Dx9EnumAdapterInfo(const DdiEnumerate& packet);
DdiResult Dx9EnumDisplayMode(const DdiDisplayMode& packet);

// Fills in what the tables of chips and drivers know of an adapter.
void Dx9CompatDetect(IDirect3D9* root, Dx9Adapter& adapter);

// --- Vertex formats (Dx9Fvf) ---

// Extends Direct3D's vertex formats by what only declarations can express.
enum Dx9Fvf : uint32_t
{
    DX9_FVF_TANGENT = 0x10000,
    DX9_FVF_BINORMAL = 0x20000,
    DX9_FVF_PACKED_FRAME = 0x40000,
    DX9_FVF_DECLARED = DX9_FVF_TANGENT | DX9_FVF_BINORMAL | DX9_FVF_PACKED_FRAME,
};

struct Dx9Declaration
{
    uint32_t format;
    IDirect3DVertexDeclaration9* declaration;
    HashLink byFormat;
};

struct Dx9Declarations
{
    Hash<Dx9Declaration, &Dx9Declaration::byFormat, &Dx9Declaration::format> cache;
};

uint32_t Dx9FvfFromCore(GrFvf format);
void Dx9FvfSetVertexFormat(Dx9Device& device, uint32_t format);
void Dx9FvfReleaseDeclarations(Dx9Device& device);

// --- The device's life (Dx9Dev) ---

//     state       what holds                                                      which function leaves it
//     none        d3d is null, not lost: the window has had no size yet           Dx9DeviceApplySettings
//     ready       d3d works; textures and buffers are made as draws want them     Dx9DeviceBeginScene
//     in scene    inScene: draws reach the device                                 Dx9DeviceEndScene
//     lost        lost: the device takes nothing, or could not be made; what      the same two, which bring it back
//                 lives on it is released before it is made or reset
//
// A present finds out that a device is lost, and so does a reset that fails.
struct Dx9Life
{
    uint32_t ordinal = 0;     // of the adapter on which d3d was made
    bool lost = false;
    bool isBroken = false;        // lost, and only a new device can help
    bool isOutdated = false;      // settings that make the device wait until its window isn't minimised any more
    bool driverError = false;     // the game is told with the next present, and ends
    bool inScene = false;
    bool softwareVertices = false;
    bool hasStencil = false;
    D3DFORMAT depthFormat = D3DFMT_UNKNOWN;
    D3DMULTISAMPLE_TYPE samples = D3DMULTISAMPLE_NONE;
    uint32_t sampleQuality = 0;
    D3DDISPLAYMODE displayMode = {};
    D3DSURFACE_DESC backBuffer = {};
    uint32_t videoMemory = 0;     // bytes

    uint32_t frame = 1;           // never 0
    uint32_t frameBytes = 0;      // of the resources that this frame used
    uint64_t lastPresent = 0;     // file time
    uint32_t framePeriod = 0;     // milliseconds, 0: no limit
    uint32_t shaderQuality = GR_DEFAULT_SHADER_QUALITY;
    bool stageOption = false;      // GR_SET_STAGE_OPTION, where the adapter can
    uint32_t boneMatrices = 0;     // that fit into the shader constants
};

// Called after each change of state: fails a check when what is known of the device doesn't fit together.
void Dx9DeviceValidate(const Dx9Device& device);

DdiResult Dx9DeviceCreate(Dx9Device& device, const DdiCreateDevice& packet);
DdiResult Dx9DeviceDestroy(Dx9Device& device);
DdiResult Dx9DeviceDestroyWindow(Dx9Device& device);
DdiResult Dx9DeviceSettings(Dx9Device& device, const DdiSettings& packet);
DdiResult Dx9DeviceReset(Dx9Device& device);
DdiResult Dx9DevicePresent(Dx9Device& device, const DdiPresent& packet);

// Everything that a mask of DdiDirty names. False when there is no window, or the device could not be made.
bool Dx9DeviceApplySettings(Dx9Device& device, uint32_t dirty);

// Opens the scene unless it is open. Tries to bring a lost device back first.
DdiResult Dx9DeviceBeginScene(Dx9Device& device);
void Dx9DeviceEndScene(Dx9Device& device);

// After D3DERR_DRIVERINTERNALERROR.
void Dx9DeviceSetDriverError(Dx9Device& device);

constexpr bool Dx9FormatIs32Bit(D3DFORMAT format)
{
    return format == D3DFMT_R8G8B8 || format == D3DFMT_A8R8G8B8 || format == D3DFMT_X8R8G8B8;
}

// A setting of the active bank, or the default when it has none.
uint32_t Dx9GetSetting(const Dx9Device& device, GrSetting kind, uint32_t otherwise = 0);

// --- The window (Dx9Window) ---

struct Dx9Window
{
    HWND handle = 0;
    GrBank bank = GrBank::IMAGE;     // IMAGE: nothing is shown
    RECT client = {};                // on the screen
    RECT margins = {};               // from the client area to the window's edges
    RECT wished = {};                // left, top, width and height that the screen had no room for
    RECT fitted = {};                // the client area that became of it
    D3DDISPLAYMODE desktop = {};
    D3DDISPLAYMODE filled = {};     // the desktop of the last full screen, or else of the start
    bool isMinimized = false;       // until a message tells its next size: it may be moved before
    bool holdsCursor = false;
    bool isHeld = false;            // by its frame: somebody moves or sizes it, or its menu is open
    uint32_t heldDirty = 0;         // DdiDirty that waits for his end
    STICKYKEYS stickyKeys = {};     // as they were while the game was inactive
};

bool Dx9DeviceCreateWindow(Dx9Device& device);
void Dx9DeviceReadDesktopMode(Dx9Device& device);
void Dx9DeviceChooseScreen(Dx9Device& device);      // for a full screen: that where the window is
void Dx9DeviceTakeNewScreen(Dx9Device& device);     // that refuses the full screen's size: another one, or the window
void Dx9DevicePlaceWindow(Dx9Device& device);
void Dx9DeviceSetWindowStyle(Dx9Device& device);
void Dx9DeviceMoveWindow(Dx9Device& device);

// Changes the bank, and with it the number of devices that are in use.
void Dx9DeviceSetBank(Dx9Device& device, GrBank bank);

// True while settings are applied: the window's messages then come from that very application.
extern bool g_dx9ApplyingSettings;

// --- The frame (Dx9Frame) ---

struct Dx9Frame
{
    uint32_t cursorTexture = GR_ID_NONE;
    int32_t cursorX = 0;
    int32_t cursorY = 0;
    HCURSOR cursor = nullptr;

    uint32_t target = GR_ID_NONE;                // texture; GR_ID_NONE: the back buffer
    bool noDepth = false;                        // the target has no depth buffer
    IDirect3DSurface9* backBuffer = nullptr;     // these two from a change of target to the present
    IDirect3DSurface9* depth = nullptr;
    IDirect3DSurface9* extraDepth = nullptr;     // for targets that the device's own depth buffer can't serve
    DdiSize extraDepthSize = {};
    IDirect3DSurface9* readBack = nullptr;
    DdiSize readBackSize = {};
    D3DFORMAT readBackFormat = D3DFMT_UNKNOWN;

    float x0 = 0, y0 = 0, x1 = 1, y1 = 1;     // viewport: fractions of the target, y from its bottom

    Array<GrPlane> clipPlanes = Array<GrPlane>(ArrayStep(16));
    std::optional<GrMatrix4x4> clipTransform;     // that the device's planes went through

    // Fog grows from start to end; a height is (end - distance) * scale.
    struct Fog
    {
        bool enabled = false;
        uint32_t argb = 0;
        GrVector4 color = {};     // red, green, blue, 1
        float start = 0;
        float end = 0;
        float scale = 0;      // 1 / (end - start)
        float offset = 0;     // end / (end - start)
    } fog;
    // When there is none, it changes nothing for shaders that reckon with it.
    struct Haze
    {
        bool enabled = false;
        float start = 0;
        float halfScale = 1;     // 1 / (2 (end - start))
        float scale = 0;
        float offset = 1;
    } haze;
};

DdiResult Dx9DeviceClear(Dx9Device& device, const DdiClear& packet);
DdiResult Dx9DeviceSetClipPlanes(Dx9Device& device, const DdiClipPlanes& packet);
DdiResult Dx9DeviceCopyBackBuffer(Dx9Device& device, const DdiCopyBackBuffer& packet);
DdiResult Dx9DeviceSetCursor(Dx9Device& device, const DdiCursor& packet);
DdiResult Dx9DeviceClearCaps(Dx9Device& device, const DdiDisableCaps& packet);
DdiResult Dx9DeviceGetAdapterText(Dx9Device& device, const DdiAdapterText& packet);
DdiResult Dx9DeviceGetWindow(Dx9Device& device, const DdiGetWindow& packet);
DdiResult Dx9DeviceSetFog(Dx9Device& device, const DdiFog& packet);
DdiResult Dx9DeviceSetHaze(Dx9Device& device, const DdiHaze& packet);
DdiResult Dx9DeviceImeCommand(Dx9Device& device, const DdiInputMethod& packet);
DdiResult Dx9DeviceCapture(Dx9Device& device, const DdiCapture& packet);
DdiResult Dx9DeviceSetRenderTarget(Dx9Device& device, const DdiRenderTarget& packet);
void Dx9DeviceHoldBackBuffer(Dx9Device& device);     // with its depth, so that they can be the target again
DdiResult Dx9DeviceSetViewport(Dx9Device& device, const DdiViewport& packet);

// With a matrix the planes go through it on their way to the device. OK or FAILED.
DdiResult Dx9DeviceApplyClipPlanes(Dx9Device& device, const GrMatrix4x4* matrix);

// The same, unless they went through that matrix already.
DdiResult Dx9DeviceSetClipTransform(Dx9Device& device, const GrMatrix4x4& matrix);
DdiResult Dx9DeviceApplyViewport(Dx9Device& device);
void Dx9DeviceBuildCursor(Dx9Device& device);
void Dx9DeviceApplyGamma(Dx9Device& device);
void Dx9DeviceReportCaps(Dx9Device& device);

// --- Textures (Dx9Tex) ---

// The device's copy of one texture of the core.
struct Dx9Texture
{
    uint32_t id = 0;
    bool isCube = false;
    bool isTarget = false;                        // lives in the default pool, so a reset takes its pixels
    IDirect3DBaseTexture9* texture = nullptr;     // null while a reset has taken it, or when there was no memory
    IDirect3DTexture9* staging = nullptr;         // system memory: for reading back, and for changes of targets
    DdiSize size = {};
    uint32_t levelCount = 0;
    uint32_t skippedLevels = 0;
    uint32_t flags = 0;     // of the core's texture
    ImgPixelFormat format = IMG_FORMAT_NONE;
    uint32_t bitsPerPixel = 0;
    uint32_t bytes = 0;     // without the skipped levels
    uint32_t usedFrame = 0;
    float priority = 0;     // the nearest depth that it was drawn at, in the last frame that drew it
    uint32_t drawnFrame = 0;
    ListLink byUse;
};

struct Dx9Textures
{
    Array<Dx9Texture*> byId;
    List<Dx9Texture, &Dx9Texture::byUse> byUse;     // the least recently used one first
    uint32_t levelReduction = 0;                    // levels that every texture leaves out, GR_SET_TEXTURE_OPTION
    uint32_t reducedFurther = 0;                    // how many textures leave out more than that
    uint32_t lastReduction = 0;                     // frame in which memory was last short
    uint32_t stages[DX9_STAGES] = {};               // bound texture ids
    uint32_t stageCount = 0;                        // stages in use; those behind hold no texture
    uint32_t formats = 0;                           // bit n: ImgPixelFormat n can be a texture
    uint32_t targetFormats = 0;                     // bit n: and a render target
};

struct Dx9TextureSurface
{
    IDirect3DSurface9* surface = nullptr;     // the caller's to release
    ImgPixelFormat format = IMG_FORMAT_NONE;
    DdiSize size = {};
};
enum class Dx9TextureUse
{
    COPY,          // its first level
    TARGET,        // must be a render target
    READ_BACK,     // a render target's pixels, in memory that can be locked
};
DdiResult Dx9TextureGet(Dx9Device& device, uint32_t texture, Dx9TextureUse use, Dx9TextureSurface& answer);
DdiSize Dx9TextureGetSize(const Dx9Device& device, uint32_t texture);     // zeros without a device copy

// Binds textures to the first stages and clears the others. GR_ID_NONE leaves a stage empty. A texture's priority is
// the nearest depth that it is drawn at: those far away lose detail first.
void Dx9TextureBindStages(Dx9Device& device, std::span<const uint32_t> textures, float priority);
void Dx9TextureUnbindAll(Dx9Device& device);

void Dx9TextureTouchBits(Dx9Device& device, const DdiTouchedTextures& packet);
void Dx9TextureUpdateRect(Dx9Device& device, const DdiTextureChanged& packet);
void Dx9TextureRelease(Dx9Device& device, uint32_t texture);
void Dx9TextureSetLevelReduction(Dx9Device& device, uint32_t levels);
void Dx9TextureReleaseAll(Dx9Device& device, bool all);     // else only what a reset doesn't survive
void Dx9TextureRestore(Dx9Device& device);
void Dx9TextureManageMemory(Dx9Device& device, uint64_t surfaceBytes);
uint64_t Dx9SurfaceBytes(const D3DSURFACE_DESC& surface);

// --- Vertex and index buffers (Dx9Buffer) ---

struct Dx9BufferAlloc;
struct Dx9BufferBlock;
struct Dx9BufferPool;

struct Dx9Buffers
{
    struct Indices
    {
        Dx9BufferAlloc* alloc;
        uint32_t vertexSpan;
    };
    Dx9BufferPool* pool = nullptr;
    Array<Indices> indices = Array<Indices>(ArrayStep(32));                      // by GR_ID_GEOSET
    Array<Dx9BufferAlloc*> vertices = Array<Dx9BufferAlloc*>(ArrayStep(21));     // by GR_ID_VERTICES
    const Dx9BufferBlock* boundIndices = nullptr;
    const Dx9BufferBlock* boundStream = nullptr;
    uint32_t boundStride = 0;
};

// What a draw needs of its geometry. It holds to the end of the batch.
struct Dx9Geometry
{
    Dx9BufferAlloc* vertices = nullptr;     // null: nothing to draw
    Dx9BufferAlloc* indices = nullptr;      // null: the vertices are drawn in their order
    uint32_t format = 0;                    // see Dx9FvfFromCore
    uint32_t vertexSpan = 0;                // how many vertices the indices use
    bool transformed = false;               // the vertices are in world space already
};
Dx9Geometry Dx9BufferGetGeoset(Dx9Device& device, uint32_t materialFlags, const DdiDrawPart& part);
Dx9Geometry Dx9BufferGetDynaset(Dx9Device& device, const DdiDrawPart& part);

// Writes a geoset's triangles with the farthest first, as the part's flags measure it. Equal ones have a fixed order.
void Dx9BufferSortTriangles(const DdiDrawPart& part, const DdiGeosetIndices& source, uint16_t* indices);

// Each is sent only when it is not bound already.
void Dx9BufferSetIndices(Dx9Device& device, Dx9BufferAlloc* indices);
void Dx9BufferSetStream(Dx9Device& device, Dx9BufferAlloc* vertices);
void Dx9BufferUnbind(Dx9Device& device);

struct Dx9BufferRange
{
    uint32_t first;     // vertex or index in the bound buffer
    uint32_t count;
};
Dx9BufferRange Dx9BufferGetRange(const Dx9BufferAlloc* alloc);

// Drivers make room for all buffers with the first one, which may take them a while. So they begin with the device, and the
// client goes on meanwhile.
void Dx9BufferPrepare(Dx9Device& device);
void Dx9BufferBeginFrame(Dx9Device& device);
void Dx9BufferReleaseAll(Dx9Device& device);     // not while a batch is drawn
void Dx9BufferReleaseIndices(Dx9Device& device, uint32_t geoset);
void Dx9BufferReleaseVertices(Dx9Device& device, uint32_t vertices);

// --- The record ---

struct Dx9Device
{
    uint32_t id = 0;
    const Dx9Version* version = g_dx9Version;
    IDirect3DDevice9* d3d = nullptr;     // null until the first settings packet, and while it can't be made
    Dx9Adapter adapter;
    Dx9Life life;
    Dx9Window window;
    Dx9Frame frame;
    Dx9Textures textures;
    Dx9Buffers buffers;
    Dx9Declarations declarations;
    Dx9State state;
    Dx9Batch batch;
    Dx8Probe probe;
    std::unique_ptr<Dx9PerfHud> hud;     // null until it was shown once

    bool IsMade() const { return d3d || life.lost; }     // though nothing of a lost one may be left
};
