// The device interface: command packets from the graphics core to a device layer, and what a layer asks of the core.
//
// Packets lie back to back in a buffer; each starts with its size, a multiple of 8 bytes. They never leave the
// process: pointers in them are valid while the buffer is executed. Layers know core objects by id only.
#pragma once

#include "Graphics/Core/GrFvfFormat.h"
#include "Graphics/Core/GrIdType.h"
#include "Graphics/Core/GrMatStage.h"
#include "Graphics/Core/GrMath.h"
#include "Graphics/Image/ImgFmt.h"
#include "Win/Types.h"

#include <cstring>

enum class DdiOp : uint32_t
{
    CLEAR = 0,
    CLIP_PLANES = 1,
    DESTROY_WINDOW = 2,
    COPY_BACK_BUFFER = 3,
    CURSOR = 4,
    DESTROY_DEVICE = 5,
    DISABLE_CAPS = 6,
    ADAPTER_TEXT = 7,
    GET_WINDOW = 8,
    FOG = 9,
    HAZE = 10,
    INPUT_METHOD = 11,
    CREATE_DEVICE = 12,
    RESET = 13,
    OVERLAY_MODE = 14,
    PRESENT = 15,
    CAPTURE = 16,
    SETTINGS = 17,
    RENDER_TARGET = 18,
    VIEWPORT = 20,
    DRAW_BATCH = 21,
    TEXTURE_SET = 22,
    DRAW_DYNASET = 23,
    DRAW_GEOSET = 24,
    MATERIAL = 25,
    ENUMERATE = 26,
    DISPLAY_MODE = 27,
    RELEASE_RESOURCE = 28,
    LIGHT = 29,
    PERF_GRAPH = 30,
    PREPARE_MATERIAL = 32,
    TOUCHED_TEXTURES = 33,
    TEXTURE_CHANGED = 34,
};

// What a layer answers for a packet. BUSY and DRIVER_ERROR are no failures for the core: the entry answers OK.
enum class DdiResult : int32_t
{
    OK = 0,
    SETTINGS_REFUSED = 1,
    BUSY = 2,             // device lost: nothing reached it, try again later
    DRIVER_ERROR = 3,     // the game is told with the next present
    NO_DEVICE = 4,
    NO_RUNTIME = 5,
    NO_SUCH_MODE = 6,
    FAILED = 7,
    OUT_OF_VIDEO_MEMORY = 8,
    UNKNOWN_PACKET = 9,
};

struct DdiPacket
{
    uint32_t size;     // whole packet in bytes, this header included
    DdiOp op;
};

constexpr size_t DDI_PACKET_ALIGN = 8;

constexpr uint32_t DdiPacketSize(size_t bytes)
{
    return static_cast<uint32_t>((bytes + DDI_PACKET_ALIGN - 1) & ~(DDI_PACKET_ALIGN - 1));
}

// Each packet names its opcode, so that a writer can't pair the two wrongly.
template <DdiOp OP>
struct DdiPacketOf : DdiPacket
{
    static constexpr DdiOp OPCODE = OP;
};

enum DdiClearFlags : uint32_t
{
    DDI_CLEAR_TARGET = 1,
    DDI_CLEAR_DEPTH = 2,
    DDI_CLEAR_STENCIL = 4
};

struct DdiPoint
{
    int32_t x, y;
};

struct DdiRect
{
    int32_t x0, y0, x1, y1;
};

// The frame flag of several packets is 1 when they were queued while a frame was open: the layer applies them at
// once. With 0 it only stores them, and the next settings packet applies them.

struct DdiClear : DdiPacketOf<DdiOp::CLEAR>
{
    uint32_t flags;     // DdiClearFlags
    uint32_t color;
};

struct DdiClipPlanes : DdiPacketOf<DdiOp::CLIP_PLANES>
{
    uint32_t inFrame;
    uint32_t count;
    // count GrPlane records follow.
    const GrPlane* Planes() const { return reinterpret_cast<const GrPlane*>(this + 1); }
    GrPlane* Planes() { return reinterpret_cast<GrPlane*>(this + 1); }
};

struct DdiDestroyWindow : DdiPacketOf<DdiOp::DESTROY_WINDOW>
{
};

struct DdiCopyBackBuffer : DdiPacketOf<DdiOp::COPY_BACK_BUFFER>
{
    uint32_t texture;
};

struct DdiCursor : DdiPacketOf<DdiOp::CURSOR>
{
    uint32_t texture;     // GR_ID_NONE: no cursor image
    int32_t hotSpotX;
    int32_t hotSpotY;
};

struct DdiDestroyDevice : DdiPacketOf<DdiOp::DESTROY_DEVICE>
{
};

struct DdiDisableCaps : DdiPacketOf<DdiOp::DISABLE_CAPS>
{
    uint32_t caps;
};

struct DdiAdapterText : DdiPacketOf<DdiOp::ADAPTER_TEXT>
{
    uint32_t capacity;     // in characters
    uint32_t* flag;
    char16_t* text;
};

struct DdiGetWindow : DdiPacketOf<DdiOp::GET_WINDOW>
{
    HWND* window;
};

struct DdiFog : DdiPacketOf<DdiOp::FOG>
{
    uint32_t color;
    float start;
    float end;
};

struct DdiHaze : DdiPacketOf<DdiOp::HAZE>
{
    float a;
    float b;
};

enum class DdiImeOperation : uint32_t
{
    TURN_OFF,
    TURN_ON,
    CLOSE_CANDIDATES,
    SELECT_CANDIDATE,
    SELECT_PAGE,     // the candidate begins it
    CANCEL,
    COMPLETE
};
struct DdiInputMethod : DdiPacketOf<DdiOp::INPUT_METHOD>
{
    DdiImeOperation operation;
    uint32_t candidate;
};

struct DdiCallbacks;

struct DdiCreateDevice : DdiPacketOf<DdiOp::CREATE_DEVICE>
{
    uint32_t adapter;
    const DdiCallbacks* callbacks;
};

struct DdiReset : DdiPacketOf<DdiOp::RESET>
{
};

struct DdiOverlayMode : DdiPacketOf<DdiOp::OVERLAY_MODE>
{
    uint32_t mode;
};

struct DdiPresent : DdiPacketOf<DdiOp::PRESENT>
{
    uint32_t wasReset;     // 1 when the layer reported a reset since the last present
};

struct DdiCapture;

// Called once with the frame read back; bits are null when nothing could be read. A lost device doesn't call it.
using DdiCaptureProc = void (*)(const DdiCapture& packet, const void* bits, ImgPixelFormat format, uint32_t width,
                                uint32_t height, uint32_t pitch);

struct DdiCapture : DdiPacketOf<DdiOp::CAPTURE>
{
    DdiCaptureProc proc;
    ImgPixelFormat format;     // of the destination
    uint32_t width;
    uint32_t height;
    void* pixels;
};

// What changed since the last settings packet.
enum DdiDirty : uint32_t
{
    DDI_DIRTY_COLOR_BITS = 0x1,
    DDI_DIRTY_CLIP_PLANES = 0x2,
    DDI_DIRTY_FORMAT = 0x4,
    DDI_DIRTY_LOCKABLE = 0x8,
    DDI_DIRTY_FRAME_RATE = 0x10,
    DDI_DIRTY_GAMMA = 0x20,
    DDI_DIRTY_DEVICE = 0x80,     // makes or resets the device, whatever changed
    DDI_DIRTY_MULTISAMPLE = 0x100,
    DDI_DIRTY_SPARE = 0x200,     // no setting has it
    DDI_DIRTY_PLACE = 0x400,
    DDI_DIRTY_REFRESH = 0x800,     // the rate, or whether frames wait for it
    DDI_DIRTY_QUALITY = 0x1000,
    DDI_DIRTY_SIZE = 0x2000,
    DDI_DIRTY_MATERIAL_MODE = 0x4000,
    DDI_DIRTY_TEXTURES = 0x8000,
    DDI_DIRTY_TITLE = 0x10000,
    DDI_DIRTY_STAGE_OPTION = 0x20000,
    DDI_DIRTY_VIEWPORT = 0x40000,
    DDI_DIRTY_ALL = 0xFFFFFFFF
};

struct DdiSettings : DdiPacketOf<DdiOp::SETTINGS>
{
    uint32_t dirty;     // DdiDirty
};

struct DdiRenderTarget : DdiPacketOf<DdiOp::RENDER_TARGET>
{
    uint32_t texture;     // GR_ID_NONE: the back buffer
    uint32_t flags;
};

struct DdiViewport : DdiPacketOf<DdiOp::VIEWPORT>
{
    float x0, y0, x1, y1;     // fractions of the target, 0 <= x0 <= x1 <= 1
    uint32_t inFrame;
};

// Opens a batch: the packets TEXTURE_SET, DRAW_DYNASET, DRAW_GEOSET and MATERIAL follow inside the counted bytes.
struct DdiDrawBatch : DdiPacketOf<DdiOp::DRAW_BATCH>
{
    uint32_t lights;        // always 0
    uint32_t totalSize;     // of the batch, this packet and all that belong to it
};

struct DdiTextureSet : DdiPacketOf<DdiOp::TEXTURE_SET>
{
    uint32_t textureSet;     // of the parts that follow
    float nearestDepth;      // among them
};

// A value for a named shader constant.
struct DdiConstant
{
    uint32_t id;
    GrVector4 value;
};

struct DdiDrawPart : DdiPacket
{
    uint32_t model;
    uint32_t part;
    uint32_t geometry;     // GR_ID_DYNAMIC_GEOSET or GR_ID_GEOSET, as the opcode says
    uint32_t vertices;     // GR_ID_VERTICES; GR_ID_NONE for a dynaset
    uint32_t view;         // GR_ID_VIEW the model was bound to, or GR_ID_NONE
    uint32_t flags;        // GrMaterialCreateFlags
    uint32_t color;        // ARGB
    uint32_t group;
    uint32_t lights;     // mask of light slots
    uint32_t constantCount;
    // constantCount DdiConstant records follow, by rising id. They are copies: the part may change meanwhile.
    const DdiConstant* Constants() const { return reinterpret_cast<const DdiConstant*>(this + 1); }
    DdiConstant* Constants() { return reinterpret_cast<DdiConstant*>(this + 1); }
};

struct DdiMaterial : DdiPacketOf<DdiOp::MATERIAL>
{
    uint32_t material;     // description of the parts that follow
    uint32_t flags;        // GrMaterialFlags
};

struct DdiEnumerate : DdiPacketOf<DdiOp::ENUMERATE>
{
    uint32_t adapter;
    uint32_t capacity;     // of the text, in characters
    char16_t* text;        // each of these may be null
    uint32_t* caps;
    uint32_t* videoMemory;
};

struct DdiDisplayMode : DdiPacketOf<DdiOp::DISPLAY_MODE>
{
    uint32_t adapter;
    uint32_t mode;
    uint32_t* width;
    uint32_t* height;
    uint32_t* colorBits;
    uint32_t* refreshRate;
};

struct DdiReleaseResource : DdiPacketOf<DdiOp::RELEASE_RESOURCE>
{
    GrIdType type;
    uint32_t id;
};

// The device has 32 light slots. Colours are stored blue first, as the bytes of an ARGB word lie in memory.
constexpr uint32_t DDI_LIGHT_SLOTS = 32;

enum class DdiLightKind : uint32_t
{
    DIRECTIONAL = 0,
    POINT = 1
};

struct DdiLight : DdiPacketOf<DdiOp::LIGHT>
{
    uint32_t slot;
    DdiLightKind kind;
    float color[3];
    float color2[3];
    float position[3];     // or the unit direction
    float rangeStart;      // infinite: reaches everything
    float rangeEnd;
};

struct DdiPerfGraph : DdiPacketOf<DdiOp::PERF_GRAPH>
{
    uint32_t graph;     // the layer asks for its values, as it may be closed meanwhile
};

struct DdiPrepareMaterial : DdiPacketOf<DdiOp::PREPARE_MATERIAL>
{
    uint32_t material;
};

struct DdiTouchedTextures : DdiPacketOf<DdiOp::TOUCHED_TEXTURES>
{
    uint32_t wordCount;
    uint32_t pad;
    // wordCount words follow: bit i of word w stands for texture 32 w + i.
    const uint32_t* Words() const { return reinterpret_cast<const uint32_t*>(this + 1); }
    uint32_t* Words() { return reinterpret_cast<uint32_t*>(this + 1); }
};

struct DdiTextureChanged : DdiPacketOf<DdiOp::TEXTURE_CHANGED>
{
    uint32_t texture;
    DdiRect rect;
};

// A layer's entry: executes the packets of a buffer for one device. Always on the game thread.
using DdiExecuteProc = DdiResult (*)(uint32_t device, uint32_t byteCount, const void* packets);

struct DdiSize
{
    uint32_t width;
    uint32_t height;
};

// One texture level in device memory, to be filled.
struct DdiLevelTarget
{
    ImgPixelFormat format;
    uint32_t pitch;
    uint32_t level;
};

enum class GrTextureKind : uint32_t
{
    FLAT = 0,
    CUBE = 2
};

struct DdiTextureInfo
{
    DdiSize size;
    uint32_t levelCount;
    uint32_t flags;
};

struct DdiGeosetIndices
{
    const uint16_t* indices;
    uint32_t indexCount;
    uint32_t vertexCount;     // that the indices use
};

struct DdiGeosetVertices
{
    const uint8_t* vertices;
    uint32_t vertexCount;
    GrFvf format;
};

// Where a dynamic geoset writes itself.
struct DdiDynamicOutput
{
    uint32_t vertexCount;
    void* vertices;
    GrFvf format;     // wanted
    uint32_t indexCount;
    uint16_t* indices;
    const GrMatrix* matrices;     // for vertices that carry a matrix index
    uint32_t drawFlags;
    bool matricesApplied;     // out: the vertices were transformed on the way
};

struct DdiProgram
{
    const uint8_t* bytes;
    uint32_t byteCount;
    const char* const* constantNames;
    uint32_t constantCount;
};

struct DdiMaterialChunk
{
    const uint8_t* chunk;     // with its 8-byte header; null when the material lacks it
    uint32_t size;            // header and body; checked to lie inside the material's data
    uint32_t materialFlags;
    const uint32_t* transforms;
    uint32_t transformCount;
    bool isOfFile;     // not the client's own
};

struct DdiPerfGraphData
{
    const char16_t* title;
    uint32_t seriesCount;     // 0 when the id names no graph
    const char16_t* const* seriesNames;
    const uint32_t* colors;
    const float* values;     // the current ones, one a series
    float rangeLow;
    float rangeHigh;
    uint32_t labelCount;
    const char16_t* const* labels;
    uint32_t toggles;
};

struct DdiViewMatrices
{
    float eye[3];
    GrMatrix4x4 view;
    GrMatrix4x4 projection;
};

// What a device layer may ask of the core while it executes packets. Ids name objects of the type told.
struct DdiCallbacks
{
    // Materials
    const uint32_t* (*materialGetTextures)(uint32_t textureSet, uint32_t* count);     // GR_ID_TEXTURE ids
    // Writes the stage records of one pass: counts[pass] says how many fit, and then how many there are. True when
    // the material wrote the pass; else it is the default pass.
    bool (*materialGetPass)(uint32_t material, uint32_t pass, uint32_t* counts, GrMatStage* stages,
                            uint32_t* materialFlags, bool* isLast);
    DdiMaterialChunk (*materialGetChunk)(uint32_t material, uint32_t tag);
    DdiProgram (*materialGetProgram)(uint32_t pixelProgram);
    DdiProgram (*materialGetProgram2)(uint32_t vertexProgram);
    bool (*materialIsDataBased)(uint32_t material);
    uint32_t (*constantDefine)(const char* name, uint32_t registerCount);     // answers the constant's id
    const char* (*constantGetName)(uint32_t constant);

    // The device
    const GrVector4* (*deviceGetConstants)(uint32_t device, uint32_t* count);      // indexed by constant id
    bool (*deviceGetSetting)(uint32_t device, uint32_t kind, uint32_t* value);     // false: not set, value untouched
    bool (*deviceGetBank)(uint32_t device, uint32_t* bank);
    uint32_t (*deviceGetWindowMode)(uint32_t device);
    const char* (*deviceGetWindowTitle)(uint32_t device);
    void (*deviceSetSetting)(uint32_t device, uint32_t bank, uint32_t kind, uint32_t value, bool markDirty);
    void (*deviceSelectBank)(uint32_t device, uint32_t bank, bool markAllDirty);
    void (*deviceNotifyReset)(uint32_t device);
    void (*idMarkResident)(uint32_t device, GrIdType type, uint32_t id);

    // Whether an object still lives; any number may be asked. A model may have ended since its parts were queued: skip
    // those.
    bool (*idExists)(GrIdType type, uint32_t id);

    // Geometry
    GrFvf (*dynamicGetVertexFormat)(uint32_t dynamicGeoset);
    uint32_t (*dynamicGetIndexCount)(uint32_t dynamicGeoset);
    uint32_t (*dynamicGetVertexCount)(uint32_t dynamicGeoset);
    void (*dynamicOutputVertices)(uint32_t dynamicGeoset, uint32_t view, DdiDynamicOutput& output);
    void (*fvfPlaneDistances)(float* distances, const void* vertices, GrFvf format, uint32_t count,
                              const GrPlane* planes);
    void (*convertFvf)(void* destination, GrFvf destinationFormat, const void* source, GrFvf sourceFormat,
                       uint32_t count, const GrMatrix* matrices);
    DdiGeosetIndices (*geosetGetIndices)(uint32_t geoset);
    DdiGeosetVertices (*geosetGetVertices)(uint32_t vertices);

    // Models and views
    uint32_t (*modelGetId)(uint32_t model);     // the id that its maker chose
    void (*viewGetMatrices)(uint32_t view, DdiViewMatrices& matrices);
    const GrPlane* (*modelGetDepthPlanes)(uint32_t view, uint32_t model, uint32_t part);
    const GrMatrix* (*modelGetTransforms)(uint32_t model, uint32_t part);
    const GrMatrix4x4* (*modelGetTransforms4x4)(uint32_t model, uint32_t part, uint32_t* count);
    const GrVector4* (*modelGetTransforms3x4)(uint32_t model, uint32_t part,
                                              uint32_t* count);     // three rows a matrix
    const GrVector4* (*modelGetBumpMatrices)(uint32_t model, uint32_t stageCount, const int32_t* selectors);
    const GrMatrix4x4* (*modelGetTextureTransforms)(uint32_t model, uint32_t stageCount, const int32_t* selectors,
                                                    const bool* full);

    // Textures
    void (*textureReleaseSource)(uint32_t texture);
    void (*textureBlt)(uint32_t texture, void* pixels, const DdiLevelTarget& target);
    void (*textureBltRect)(uint32_t texture, void* const* levels, ImgPixelFormat format, DdiPoint position,
                           const DdiSize& size, const uint32_t* pitches, const DdiRect& source, uint32_t levelCount);
    void (*textureCubeBlt)(uint32_t texture, uint32_t face, void* pixels, const DdiLevelTarget& target);
    DdiTextureInfo (*textureGetInfo)(uint32_t texture);
    // Candidate n of the formats that the texture may be uploaded as; false past the last one.
    bool (*textureGetDeviceFormat)(uint32_t texture, uint32_t n, ImgPixelFormat* format, uint32_t* bitsPerPixel);
    GrTextureKind (*textureGetKind)(uint32_t texture);
    bool (*textureExists)(uint32_t texture);     // any number may be asked

    // Performance
    uint32_t (*perfAddCounter)(uint32_t counter, uint32_t amount);     // answers the new value
    DdiPerfGraphData (*perfGraphGetData)(uint32_t graph);
    void (*perfGraphSetToggles)(uint32_t graph, uint32_t toggles);
};

// The packet at an address, as the type that its opcode names.
template <typename Packet>
const Packet& DdiAs(const DdiPacket& packet)
{
    return static_cast<const Packet&>(packet);
}
