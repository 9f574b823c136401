#include "Graphics/Core/GrDev.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Graphics/Core/GrMatConst.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/grint.h"
#include "Graphics/Image/Font/FntColor.h"
#include "Graphics/Image/ImgBlt.h"
#include "Platform/Os/OsStr.h"
#include "Platform/Pref/PrApi.h"

#include <string>

namespace
{
constexpr ArrayStep BUFFER_STEP = ArrayStep(65536 / sizeof(uint64_t));

// By setting; what the layer reports itself needs no sending.
constexpr uint32_t SETTING_DIRTY[GR_SETTINGS] = {
    DDI_DIRTY_COLOR_BITS,    DDI_DIRTY_FORMAT,      DDI_DIRTY_LOCKABLE,     DDI_DIRTY_FRAME_RATE,
    DDI_DIRTY_GAMMA,         DDI_DIRTY_MULTISAMPLE, DDI_DIRTY_PLACE,        DDI_DIRTY_PLACE,
    DDI_DIRTY_REFRESH,       DDI_DIRTY_QUALITY,     DDI_DIRTY_SIZE,         DDI_DIRTY_SIZE,
    DDI_DIRTY_MATERIAL_MODE, DDI_DIRTY_TEXTURES,    DDI_DIRTY_STAGE_OPTION, DDI_DIRTY_REFRESH,
};

constexpr uint32_t RESERVED_SETTINGS[] = {21, 22};

struct SettingBank
{
    uint32_t values[GR_SETTINGS] = {};
    uint32_t isSet = 0;     // bit n: setting n has a value

    void Set(uint32_t kind, uint32_t value)
    {
        values[kind] = value;
        isSet |= 1u << kind;
    }
};

struct Fog
{
    uint32_t color;
    float start, end;
    float hazeA, hazeB;

    bool operator==(const Fog&) const = default;
};

class PacketBuffer
{
public:
    DdiPacket* Add(uint32_t size)
    {
        const size_t at = m_words.Count();
        m_words.Resize(at + size / sizeof(uint64_t), 0);
        auto* packet = reinterpret_cast<DdiPacket*>(m_words.Data() + at);
        packet->size = size;
        return packet;
    }

    // Room behind the packets, of which so much is kept as was used.
    uint8_t* Reserve(size_t mostBytes)
    {
        m_words.Reserve(m_words.Count() + (mostBytes + sizeof(uint64_t) - 1) / sizeof(uint64_t));
        return reinterpret_cast<uint8_t*>(m_words.end());
    }
    void Commit(const uint8_t* end)
    {
        m_words.Resize(static_cast<size_t>(end - reinterpret_cast<uint8_t*>(m_words.Data())) / sizeof(uint64_t));
    }
    const void* Packets() const { return m_words.Data(); }
    uint32_t Size() const { return static_cast<uint32_t>(m_words.Count() * sizeof(uint64_t)); }
    void Clear() { m_words.Clear(); }

private:
    Array<uint64_t> m_words{BUFFER_STEP};
};

constinit GrDevice* s_default = nullptr;
constinit uint32_t s_deviceCount = 0;
constinit GrApi s_chosenApi = GrApi::AUTOMATIC;

// What the preferences ask of the graphics, to suggest settings.
[[maybe_unused]] const bool s_isKnownBelow = []
{
    g_prServices.deviceSetting = [](uint32_t kind)
    { return GrDeviceExists() ? GrDeviceGetSetting(nullptr, static_cast<GrSetting>(kind)) : 0; };
    g_prServices.queryDevice = [](uint32_t* capabilities, uint32_t* videoMemory)
    {
        GrAdapterInfo info;
        GrDeviceQueryApi(GrApi::AUTOMATIC, 0, {}, &info);
        *capabilities = info.caps;
        *videoMemory = info.videoMemory;
    };
    return true;
}();

DdiResult Execute(GrApi api, uint32_t device, uint32_t size, const void* packets)
{
    if (!ED_CHECK(api == GrApi::DIRECT3D_8 || api == GrApi::DIRECT3D_9))
        return DdiResult::FAILED;
    const DdiExecuteProc layer = g_ddiLayers[static_cast<size_t>(api)];
    return layer ? layer(device, size, packets) : DdiResult::NO_RUNTIME;
}

// Packets that need their answer at once, or no device.
template <typename Packet>
DdiResult ExecuteOne(GrApi api, uint32_t device, Packet packet)
{
    alignas(DDI_PACKET_ALIGN) uint8_t bytes[DdiPacketSize(sizeof(Packet))] = {};
    packet.size = sizeof bytes;
    packet.op = Packet::OPCODE;
    std::memcpy(bytes, &packet, sizeof packet);
    return Execute(api, device, sizeof bytes, bytes);
}

uint32_t CountedTexture(HGrTexture texture)
{
    return texture ? GrTextureGetId(texture) : GR_ID_NONE;
}
}

class GrDevice final : public GrIdObject
{
public:
    explicit GrDevice(GrApi chosen);
    ~GrDevice() override;

    const SettingBank* ActiveBank() const { return bank == GrBank::NONE ? nullptr : &banks[static_cast<size_t>(bank)]; }
    uint32_t Setting(uint32_t kind) const
    {
        const SettingBank* active = ActiveBank();
        return active ? active->values[kind] : 0;
    }
    void StoreSetting(GrBank to, uint32_t kind, uint32_t value, bool markDirty);
    void SelectBank(GrBank wanted, bool markDirty);

    // Packets that must be refused while a batch is open.
    bool IsOutsideBatch() const { return !isBatchOpen; }

    DdiPacket* Alloc(uint32_t buffer, size_t size)
    {
        // The layer is reading the one that it executes: that must not move.
        return buffers[buffer == executing ? (buffer + 1) % GR_BUFFERS : buffer].Add(DdiPacketSize(size));
    }
    template <typename Packet>
    Packet* Queue(size_t extra = 0)
    {
        static_assert(alignof(Packet) <= DDI_PACKET_ALIGN);
        auto* packet = static_cast<Packet*>(Alloc(GR_BUFFER_DRAWS, sizeof(Packet) + extra));
        packet->op = Packet::OPCODE;
        return packet;
    }

    // Outside a frame the layer only stores some state; the next settings packet applies it.
    uint32_t FrameFlag(uint32_t dirtyBit)
    {
        if (!isFrameOpen)
            dirty |= dirtyBit;
        return isFrameOpen;
    }
    void TellFog();

    const GrApi api;
    HandleObject* debug = nullptr;
    uint32_t debugMode = 0;
    bool wasReset = false;     // since the last present
    uint32_t resetCount = 0;
    Array<Fog> fogs{Fog{}};     // the last one holds; never empty
    Fog toldFog{};              // to the layer
    bool isFrameOpen = false;
    bool isBatchOpen = false;
    Array<GrVector4> constants;     // by constant id
    SettingBank banks[GR_BANKS];
    GrBank bank = GrBank::NONE;
    PacketBuffer buffers[GR_BUFFERS];
    uint32_t executing = GR_BUFFERS;     // the buffer that the layer has, or GR_BUFFERS
    HGrTexture cursor = nullptr;
    HGrTexture target = nullptr;
    std::string title;
    uint32_t dirty = DDI_DIRTY_ALL;
    uint64_t lastPresent = 0;     // in 100 ns
    HGrPerfGraph frameTimes;
    FrameClock clock;
    float triangles[GR_MODEL_CATEGORIES] = {};
};

GrDevice::GrDevice(GrApi chosen) : GrIdObject(GR_ID_DEVICE), api(chosen)
{
    static constexpr const char16_t* SERIES[] = {u"Time", u"Smooth time"};
    static constexpr uint32_t COLORS[] = {0xFF4040FF, 0xFFFFFF00};     // bytes in memory order
    frameTimes = GrPerfGraphCreate({u"Frame Time (ms)", SERIES, COLORS, 0, 100, {}});
    for (SettingBank& settings : banks)
        settings.Set(GR_SET_SHADER_QUALITY, GR_DEFAULT_SHADER_QUALITY);
    ++s_deviceCount;
}

GrDevice::~GrDevice()
{
    GrModelQueueRelease(Id());
    GrFontFrameUpdate();
    Queue<DdiDestroyDevice>();
    GrDeviceSubmit(*this);
    GrIdForgetDevice(Id());

    if (debug)
        debug->Release();
    HandleCloseSafe(cursor);
    HandleCloseSafe(target);
    HandleClose(frameTimes);

    if (s_default == this)
        s_default = nullptr;
    if (--s_deviceCount == 0)
    {
        GrViewPurge();
        FntColorFlush(true);
    }
}

void GrDevice::StoreSetting(GrBank to, uint32_t kind, uint32_t value, bool markDirty)
{
    banks[static_cast<size_t>(to)].Set(kind, value);
    if (markDirty && to == bank)
        dirty |= SETTING_DIRTY[kind];
}

void GrDevice::SelectBank(GrBank wanted, bool markDirty)
{
    if (bank == wanted)
        return;
    bank = wanted;
    if (markDirty)
        dirty = DDI_DIRTY_ALL;
}

// Before something is drawn: many change it for a moment, and often one after the other to the same.
void GrDevice::TellFog()
{
    const Fog& fog = fogs.Last();
    if (fog == toldFog)
        return;
    toldFog = fog;
    auto* packet = Queue<DdiFog>();
    packet->color = fog.color;
    packet->start = fog.start;
    packet->end = fog.end;
    auto* haze = Queue<DdiHaze>();
    haze->a = fog.hazeA;
    haze->b = fog.hazeB;
}

// --- Packets ---

DdiPacket* GrDeviceAllocPacket(uint32_t device, uint32_t buffer, size_t size)
{
    auto* object = GrIdGetAs<GrDevice>(GR_ID_DEVICE, device);
    return object && ED_CHECK(buffer < GR_BUFFERS) ? object->Alloc(buffer, size) : nullptr;
}

bool GrDeviceSubmit(GrDevice& device)
{
    if (!ED_CHECK(device.executing == GR_BUFFERS))
        return false;
    GrIdSendTouched(device.Id());
    GrTextureFlushChanges();

    bool accepted = true;
    for (device.executing = 0; device.executing < GR_BUFFERS; ++device.executing)
    {
        PacketBuffer& buffer = device.buffers[device.executing];
        if (buffer.Size() == 0)
            continue;
        accepted = Execute(device.api, device.Id(), buffer.Size(), buffer.Packets()) == DdiResult::OK;
        buffer.Clear();
    }
    GrIdClearTouched(device.Id());
    return accepted;
}

bool GrDeviceSendSettings(GrDevice& device)
{
    if (device.dirty == 0)
        return true;
    device.Queue<DdiSettings>()->dirty = device.dirty;
    const bool accepted = GrDeviceSubmit(device);
    if (accepted)
        device.dirty = 0;
    return accepted;
}

GrDevice* GrDeviceGet(HGrDevice device)
{
    if (device)
        return GrIdFromHandle(GR_ID_DEVICE, device);
    return ED_CHECK(s_default) ? s_default : nullptr;
}

uint8_t* GrDeviceReserveDraws(GrDevice& device, size_t mostBytes)
{
    return device.buffers[GR_BUFFER_DRAWS].Reserve(mostBytes);
}

void GrDeviceCommitDraws(GrDevice& device, const uint8_t* end)
{
    device.buffers[GR_BUFFER_DRAWS].Commit(end);
}

float* GrDeviceGetTriangles(GrDevice& device)
{
    return device.triangles;
}

bool GrDeviceIsDebugged(GrDevice& device)
{
    return device.debug;
}

uint32_t GrDeviceGetObjectId(const GrDevice& device)
{
    return device.Id();
}

uint32_t GrDeviceGetCount()
{
    return s_deviceCount;
}

void GrDeviceBeginBatch(GrDevice& device)
{
    device.isFrameOpen = true;
    if (!device.isBatchOpen)
    {
        GrDeviceSendSettings(device);
        device.isBatchOpen = true;
    }
    device.TellFog();
}

bool GrDeviceEndBatch(GrDevice& device)
{
    if (!ED_CHECK(device.isBatchOpen))
        return false;
    const bool accepted = GrDeviceSubmit(device);
    GrModelQueueRelease(device.Id());
    GrLightEndBatch();
    device.isBatchOpen = false;
    return accepted;
}

// --- Creation and identity ---

HGrDevice GrDeviceCreate(GrApi api, uint32_t adapter, HGrDevice model)
{
    const GrDevice* source = model ? GrIdFromHandle(GR_ID_DEVICE, model) : nullptr;
    if ((model && !source) || !ED_CHECK(PropIsInteractive()))
        return nullptr;

    auto* device = new GrDevice(api == GrApi::AUTOMATIC ? GrDeviceChooseApi() : api);
    device->AddRef();
    if (source)
    {
        std::copy(std::begin(source->banks), std::end(source->banks), device->banks);
        device->bank = source->bank;
        device->title = source->title;
    }

    auto* packet = device->Queue<DdiCreateDevice>();
    packet->adapter = adapter;
    packet->callbacks = &DDI_CALLBACKS;
    HGrDevice handle = nullptr;
    if (GrDeviceSubmit(*device))
    {
        if (!s_default)
            s_default = device;
        handle = HandleCreate(device, "HGrDevice", GR_KEY_DEVICE);
    }
    device->Release();
    return handle;
}

void GrDeviceSetDefault(HGrDevice device)
{
    GrDevice* object = device ? GrIdFromHandle(GR_ID_DEVICE, device) : nullptr;
    if (object || !device)
        s_default = object;
}

bool GrDeviceExists()
{
    return s_default;
}

uint32_t GrDeviceGetDefaultId()
{
    return s_default ? s_default->Id() : GR_ID_NONE;
}

GrApi GrDeviceGetApi(HGrDevice device)
{
    const GrDevice* object = GrDeviceGet(device);
    return object ? object->api : GrApi::NONE;
}

GrApi GrDeviceChooseApi()
{
    if (s_chosenApi != GrApi::AUTOMATIC)
        return s_chosenApi;
    for (const GrApi api : {GrApi::DIRECT3D_9, GrApi::DIRECT3D_8})
    {
        const uint32_t needed = api == GrApi::DIRECT3D_9 ? DDI_CAP_VERTEX_SHADERS : 0u;
        GrAdapterInfo info;
        if (GrDeviceQueryApi(api, 0, {}, &info) && (info.caps & (DDI_CAP_REFERENCE | needed)) == needed)
            return s_chosenApi = api;
    }
    return s_chosenApi = GrApi::DIRECT3D_8;
}

bool GrDeviceQueryApi(GrApi api, uint32_t adapter, std::span<char16_t> text, GrAdapterInfo* info)
{
    DdiEnumerate packet = {};
    packet.adapter = adapter;
    packet.capacity = static_cast<uint32_t>(text.size());
    packet.text = text.data();
    packet.caps = info ? &info->caps : nullptr;
    packet.videoMemory = info ? &info->videoMemory : nullptr;
    return ExecuteOne(api == GrApi::AUTOMATIC ? GrDeviceChooseApi() : api, 0, packet) == DdiResult::OK;
}

bool GrDeviceEnumMode(GrApi api, uint32_t adapter, uint32_t mode, GrDisplayMode& answer)
{
    DdiDisplayMode packet = {};
    packet.adapter = adapter;
    packet.mode = mode;
    packet.width = &answer.width;
    packet.height = &answer.height;
    packet.colorBits = &answer.colorBits;
    packet.refreshRate = &answer.refreshRate;
    return ExecuteOne(api == GrApi::AUTOMATIC ? GrDeviceChooseApi() : api, 0, packet) == DdiResult::OK;
}

// --- Frames ---

void GrDeviceClear(HGrDevice device, uint32_t flags, uint32_t argb)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    GrDeviceBeginBatch(*object);
    if (object->debug)
        GrDebugClearHook(*object->debug, flags, argb);
    auto* packet = object->Queue<DdiClear>();
    packet->flags = flags;
    packet->color = argb;
}

bool GrDeviceFlush(HGrDevice device)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return false;
    GrDeviceBeginBatch(*object);
    return GrDeviceEndBatch(*object);
}

void GrDeviceEndFrame(HGrDevice device)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    GrDeviceBeginBatch(*object);

    const uint64_t now = TimeGetFileTime();
    const float ms = static_cast<float>(now - std::exchange(object->lastPresent, now)) * 0.0001f;
    const float times[] = {ms, object->clock.Smooth(ms * 0.001f) * 1000};
    GrPerfGraphShow(object->frameTimes, times);

    object->Queue<DdiPresent>()->wasReset = std::exchange(object->wasReset, false);
    GrDeviceEndBatch(*object);
    object->isFrameOpen = false;

    GrFontFrameUpdate();
    GrGeosetFrameUpdate();
    GrLightEndFrame();
    GrPerfEndFrame();
    GrTextureResetWork();
    GrMaterialFilesUpdate();
    GrTextureFrameUpdate();
    GrTextureCubeFrameUpdate();
    FntColorFlush(false);
}

void GrDeviceReset(HGrDevice device)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    GrDeviceSubmit(*object);
    const uint32_t before = object->resetCount;
    ExecuteOne(object->api, object->Id(), DdiReset());
    object->resetCount = before + 1;     // whether or not the layer told of it meanwhile
}

uint32_t GrDeviceGetResetCount(HGrDevice device)
{
    const GrDevice* object = GrDeviceGet(device);
    return object ? object->resetCount : 0;
}

// --- Settings ---

void GrDeviceSetSetting(HGrDevice device, GrBank bank, GrSetting kind, uint32_t value)
{
    const bool isReserved =
        std::find(std::begin(RESERVED_SETTINGS), std::end(RESERVED_SETTINGS), kind) != std::end(RESERVED_SETTINGS);
    if (!ED_CHECK(bank < GrBank::NONE) || !ED_CHECK(kind < GR_SETTINGS && !isReserved))
        return;
    if (GrDevice* object = GrDeviceGet(device))
        object->StoreSetting(bank, kind, value, true);
}

void GrDeviceSelectSettingBank(HGrDevice device, GrBank bank)
{
    if (!ED_CHECK(bank < GrBank::NONE))
        return;
    if (GrDevice* object = GrDeviceGet(device))
        object->SelectBank(bank, true);
}

namespace
{
// The layer may correct a setting when it applies it, so it has to know them before they are read.
GrDevice* DeviceWithSettings(HGrDevice device)
{
    GrDevice* object = GrDeviceGet(device);
    if (object && !object->isFrameOpen && object->executing == GR_BUFFERS)
        GrDeviceSendSettings(*object);
    return object;
}
}

uint32_t GrDeviceGetSetting(HGrDevice device, GrSetting kind)
{
    if (!ED_CHECK(kind < GR_SETTINGS))
        return 0;
    const GrDevice* object = DeviceWithSettings(device);
    return object ? object->Setting(kind) : 0;
}

uint32_t GrDeviceGetBankSetting(HGrDevice device, GrBank bank, GrSetting kind)
{
    if (!ED_CHECK(bank < GrBank::NONE) || !ED_CHECK(kind < GR_SETTINGS))
        return 0;
    const GrDevice* object = DeviceWithSettings(device);
    return object ? object->banks[static_cast<size_t>(bank)].values[kind] : 0;
}

GrBank GrDeviceGetSettingBank(HGrDevice device)
{
    const GrDevice* object = DeviceWithSettings(device);
    return object ? object->bank : GrBank::NONE;
}

bool GrDeviceApplySettings(HGrDevice device)
{
    GrDevice* object = GrDeviceGet(device);
    return object && ED_CHECK(object->IsOutsideBatch()) && GrDeviceSendSettings(*object);
}

void GrDeviceDisableCaps(HGrDevice device, uint32_t caps)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    object->Queue<DdiDisableCaps>()->caps = caps;
    GrDeviceSubmit(*object);
}

void GrDeviceSetDebugMode(HGrDevice device, uint32_t mode)
{
    constexpr uint32_t MODES = 6;
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(mode < MODES))
        return;
    if (HandleObject* old = std::exchange(object->debug, nullptr))
        old->Release();
    object->debug = GrDebugCreate(mode);
    object->debugMode = mode;
}

uint32_t GrDeviceGetDebugMode(HGrDevice device)
{
    const GrDevice* object = GrDeviceGet(device);
    return object ? object->debugMode : 0;
}

uint32_t GrDeviceGetShaderQuality(const GrDevice& device)
{
    const SettingBank* bank = device.ActiveBank();
    return bank ? bank->values[GR_SET_SHADER_QUALITY] : GR_DEFAULT_SHADER_QUALITY;
}

// --- State for the draws that follow ---

void GrDeviceSetFog(HGrDevice device, uint32_t argb, float start, float end)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    Fog& fog = object->fogs.Last();
    fog.color = argb;
    fog.start = start;
    fog.end = end;
}

void GrDeviceSetHaze(HGrDevice device, float a, float b)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    Fog& fog = object->fogs.Last();
    fog.hazeA = a;
    fog.hazeB = b;
}

uint32_t GrDevicePushFog(HGrDevice device)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return 0;
    object->fogs.Append(object->fogs.Last());
    return static_cast<uint32_t>(object->fogs.Count());
}

void GrDevicePopFog(HGrDevice device)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(object->fogs.Count() > 1))
        return;
    object->fogs.Pop();
}

void GrDeviceSetClipPlanes(HGrDevice device, std::span<const GrPlane> planes)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    auto* packet = object->Queue<DdiClipPlanes>(planes.size_bytes());
    packet->inFrame = object->FrameFlag(DDI_DIRTY_CLIP_PLANES);
    packet->count = static_cast<uint32_t>(planes.size());
    std::copy(planes.begin(), planes.end(), packet->Planes());
}

void GrDeviceSetViewport(HGrDevice device, const Rect& fractions)
{
    const auto& [x0, y0, x1, y1] = fractions;
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(x0 >= 0 && y0 >= 0 && x1 >= x0 && y1 >= y0 && x1 <= 1 && y1 <= 1))
        return;
    auto* packet = object->Queue<DdiViewport>();
    packet->x0 = x0;
    packet->y0 = y0;
    packet->x1 = x1;
    packet->y1 = y1;
    packet->inFrame = object->FrameFlag(DDI_DIRTY_VIEWPORT);
}

void GrDeviceSetRenderTarget(HGrDevice device, HGrTexture texture, uint32_t flags)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(texture || flags) || !ED_CHECK(!texture || object->IsOutsideBatch()))
        return;
    const uint32_t id = CountedTexture(texture);
    if (texture && id == GR_ID_NONE)
        return;

    GrDeviceSendSettings(*object);
    GrDeviceSubmit(*object);
    HandleCloseSafe(std::exchange(object->target, texture ? HandleDuplicate(texture) : nullptr));
    auto* packet = object->Queue<DdiRenderTarget>();
    packet->texture = id;
    packet->flags = flags;
    GrDeviceBeginBatch(*object);
    if (!texture)
        GrDeviceEndBatch(*object);
}

void GrDeviceSetConstant(HGrDevice device, GrMatConst constant, const GrVector4& value)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(*GrMatConstGetName(constant)))
        return;
    const size_t place = IdNumber(constant);
    if (place >= object->constants.Count())
        object->constants.Resize(place + 1, GrVector4{});
    object->constants[place] = value;
}

void GrDeviceTouchTextures(HGrDevice device, std::span<const HGrTexture> textures)
{
    constexpr uint32_t ALL = 0xFFFFFFFF;
    GrDevice* object = GrDeviceGet(device);
    if (!object)
        return;
    for (const HGrTexture texture : textures)
    {
        const uint32_t id = GrTextureGetId(texture);
        GrIdTouch(object->Id(), {&id, 1}, ALL, 0);
    }
    GrDeviceSubmit(*object);
}

bool GrDevicePrepareMaterial(HGrDevice device, HGrMaterial material)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(object->IsOutsideBatch()))
        return false;
    const uint32_t id = GrMaterialPrepare(material);
    if (id == GR_ID_NONE)
        return false;
    object->Queue<DdiPrepareMaterial>()->material = id;
    return GrDeviceSubmit(*object);
}

// --- The window ---

void GrDeviceSetCursor(HGrDevice device, HGrTexture texture, DdiPoint hotSpot)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(!texture || object->IsOutsideBatch()))
        return;
    GrDeviceSendSettings(*object);
    GrDeviceSubmit(*object);
    if (texture)
        GrTextureFinishPending(texture);
    const uint32_t id = CountedTexture(texture);
    if (texture && id == GR_ID_NONE)
        return;
    HandleCloseSafe(std::exchange(object->cursor, texture ? HandleDuplicate(texture) : nullptr));
    auto* packet = object->Queue<DdiCursor>();
    packet->texture = id;
    packet->hotSpotX = hotSpot.x;
    packet->hotSpotY = hotSpot.y;
}

void GrDeviceSetWindowTitle(HGrDevice device, const char16_t* title)
{
    constexpr size_t MOST_BYTES = 4;     // of a character in any code page
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(title))
        return;
    std::string text(StrLenW(title) * MOST_BYTES + 1, '\0');
    OsStrToAnsi(text.data(), title, text.size());
    object->title = text.c_str();
    object->dirty |= DDI_DIRTY_TITLE;
}

HWND GrDeviceGetWindow(HGrDevice device)
{
    HWND window = {};
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(object->IsOutsideBatch()))
        return window;
    GrDeviceSendSettings(*object);
    object->Queue<DdiGetWindow>()->window = &window;
    GrDeviceSubmit(*object);
    return window;
}

void GrDeviceImeCommand(HGrDevice device, DdiImeOperation operation, uint32_t candidate)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(object->IsOutsideBatch()))
        return;
    auto* packet = object->Queue<DdiInputMethod>();
    packet->operation = operation;
    packet->candidate = candidate;
    GrDeviceSubmit(*object);
}

// --- Pictures of what was drawn ---

bool GrDeviceCopyBackBuffer(HGrDevice device, HGrTexture texture)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(object->IsOutsideBatch()))
        return false;
    const uint32_t id = GrTextureGetId(texture);
    if (id == GR_ID_NONE)
        return false;
    object->Queue<DdiCopyBackBuffer>()->texture = id;
    return GrDeviceSubmit(*object);
}

namespace
{
void CopyCapture(const DdiCapture& packet, const void* bits, ImgPixelFormat format, uint32_t width, uint32_t height,
                 uint32_t pitch)
{
    if (!bits)
        return;
    const uint32_t row = ImgCalcPitch(packet.format, packet.width);
    const ImgSize common = {std::min(width, packet.width), std::min(height, packet.height)};
    auto* to = static_cast<uint8_t*>(packet.pixels);
    auto* from = const_cast<uint8_t*>(static_cast<const uint8_t*>(bits));
    ImgBltLevels({&to, nullptr, packet.format, common, 1, &row}, {&from, nullptr, format, common, 1, &pitch});
}
}

void GrDeviceCaptureBackBuffer(HGrDevice device, ImgPixelFormat format, const DdiSize& size, void* pixels)
{
    GrDevice* object = GrDeviceGet(device);
    if (!object || !ED_CHECK(pixels) || !ED_CHECK(!(ImgFmtGetFlags(format) & IMG_FMT_BLOCK)))
        return;
    std::memset(pixels, 0, size_t(ImgCalcPitch(format, size.width)) * size.height);
    if (object->isBatchOpen)
        GrDeviceEndBatch(*object);
    auto* packet = object->Queue<DdiCapture>();
    packet->proc = CopyCapture;
    packet->format = format;
    packet->width = size.width;
    packet->height = size.height;
    packet->pixels = pixels;
    GrDeviceSubmit(*object);
}

// --- What the layer asks ---

const GrVector4* DdiDeviceGetConstants(uint32_t device, uint32_t* count)
{
    const auto* object = GrIdGetAs<GrDevice>(GR_ID_DEVICE, device);
    *count = object ? static_cast<uint32_t>(object->constants.Count()) : 0;
    return object ? object->constants.Data() : nullptr;
}

bool DdiDeviceGetSetting(uint32_t device, uint32_t kind, uint32_t* value)
{
    const auto* object = GrIdGetAs<GrDevice>(GR_ID_DEVICE, device);
    if (!object || !ED_CHECK(kind < GR_SETTINGS) || !ED_CHECK(object->ActiveBank()))
        return false;
    const SettingBank& bank = *object->ActiveBank();
    if (!(bank.isSet >> kind & 1))
        return false;
    *value = bank.values[kind];
    return true;
}

bool DdiDeviceGetBank(uint32_t device, uint32_t* bank)
{
    const auto* object = GrIdGetAs<GrDevice>(GR_ID_DEVICE, device);
    if (!object || object->bank == GrBank::NONE)
        return false;
    *bank = static_cast<uint32_t>(object->bank);
    return true;
}

uint32_t DdiDeviceGetWindowMode(uint32_t)
{
    return 0;     // every device's window has the one mode
}

const char* DdiDeviceGetWindowTitle(uint32_t device)
{
    const auto* object = GrIdGetAs<GrDevice>(GR_ID_DEVICE, device);
    return object && !object->title.empty() ? object->title.c_str() : "Untitled";
}

void DdiDeviceSetSetting(uint32_t device, uint32_t bank, uint32_t kind, uint32_t value, bool markDirty)
{
    auto* object = GrIdGetAs<GrDevice>(GR_ID_DEVICE, device);
    if (object && ED_CHECK(bank < GR_BANKS && kind < GR_SETTINGS))
        object->StoreSetting(static_cast<GrBank>(bank), kind, value, markDirty);
}

void DdiDeviceSelectBank(uint32_t device, uint32_t bank, bool markAllDirty)
{
    auto* object = GrIdGetAs<GrDevice>(GR_ID_DEVICE, device);
    if (object && ED_CHECK(bank < GR_BANKS))
        object->SelectBank(static_cast<GrBank>(bank), markAllDirty);
}

void DdiDeviceNotifyReset(uint32_t device)
{
    if (auto* object = GrIdGetAs<GrDevice>(GR_ID_DEVICE, device))
    {
        object->wasReset = true;
        ++object->resetCount;
    }
}
