#include "Graphics/Device/Dx9/Dx9Ddi.h"

#include "Graphics/Core/DdiLayer.h"
#include "Graphics/Device/Dx9/Dx9Int.h"
#include "Platform/Os/OsFpu.h"
#include "Win/Kernel.h"

DdiCallbacks g_dx9Core = {};

namespace
{
const DdiLayer s_layer9(GrApi::DIRECT3D_9, Dx9DdiExecute);
const DdiLayer s_layer8(GrApi::DIRECT3D_8, Dx8DdiExecute);

Array<Dx9Device*> s_devices;     // by id
DWORD s_owner = 0;               // thread; 0 while there is no device

// Drops the empty places at the table's end. Without a device any thread may call.
void TrimDevices()
{
    while (!s_devices.IsEmpty() && !s_devices.Last())
        s_devices.Pop();
    if (s_devices.IsEmpty())
        s_owner = 0;
}

DdiResult CreateDevice(uint32_t id, const DdiCreateDevice& packet)
{
    if (!ED_CHECK(!s_devices[id]))
        return DdiResult::FAILED;
    g_dx9Core = *packet.callbacks;
    auto* device = new Dx9Device;
    device->id = id;
    s_devices[id] = device;
    return Dx9DeviceCreate(*device, packet);
}

DdiResult DestroyDevice(uint32_t id)
{
    const DdiResult result = Dx9DeviceDestroy(*s_devices[id]);
    delete std::exchange(s_devices[id], nullptr);
    TrimDevices();
    return result;
}

DdiResult Dx9DdiReleaseResource(Dx9Device& device, const DdiReleaseResource& packet)
{
    switch (packet.type)
    {
    case GR_ID_GEOSET:
        Dx9BufferReleaseIndices(device, packet.id);
        break;
    case GR_ID_VERTICES:
        Dx9BufferReleaseVertices(device, packet.id);
        break;
    case GR_ID_PERF_GRAPH:
        Dx9PerfHudRelease(device, packet.id);
        break;
    case GR_ID_MATERIAL:
        Dx9MaterialProgramDestroy(device, packet.id);
        break;
    case GR_ID_TEXTURE:
        Dx9TextureRelease(device, packet.id);
        break;
    default:
        ED_FAIL("This type has no resources on a device");
    }
    return DdiResult::OK;
}

DdiResult PrepareMaterial(Dx9Device& device, const DdiPrepareMaterial& packet)
{
    if (!device.IsMade())
        return DdiResult::NO_DEVICE;
    if (device.life.lost)
        return DdiResult::BUSY;
    return Dx9MaterialPrepare(device, packet.material);
}

DdiResult DrawBatch(Dx9Device& device, const DdiDrawBatch& packet)
{
    if (device.life.inScene && (device.life.lost || device.life.driverError))
        return DdiResult::OK;
    return Dx9DrawBatch(device, packet);
}

DdiResult ChangeTexture(Dx9Device& device, const DdiTextureChanged& packet)
{
    // A lost device can't take the change: the texture is made anew when it is next used.
    if (device.life.lost)
        Dx9TextureRelease(device, packet.texture);
    else
        Dx9TextureUpdateRect(device, packet);
    return DdiResult::OK;
}

// Packets for a device that exists.
DdiResult DispatchTo(Dx9Device& device, const DdiPacket& packet)
{
    switch (packet.op)
    {
    case DdiOp::CLEAR:
        return Dx9DeviceClear(device, DdiAs<DdiClear>(packet));
    case DdiOp::CLIP_PLANES:
        return Dx9DeviceSetClipPlanes(device, DdiAs<DdiClipPlanes>(packet));
    case DdiOp::DESTROY_WINDOW:
        return Dx9DeviceDestroyWindow(device);
    case DdiOp::COPY_BACK_BUFFER:
        return Dx9DeviceCopyBackBuffer(device, DdiAs<DdiCopyBackBuffer>(packet));
    case DdiOp::CURSOR:
        return Dx9DeviceSetCursor(device, DdiAs<DdiCursor>(packet));
    case DdiOp::DESTROY_DEVICE:
        return DestroyDevice(device.id);
    case DdiOp::DISABLE_CAPS:
        return Dx9DeviceClearCaps(device, DdiAs<DdiDisableCaps>(packet));
    case DdiOp::ADAPTER_TEXT:
        return Dx9DeviceGetAdapterText(device, DdiAs<DdiAdapterText>(packet));
    case DdiOp::GET_WINDOW:
        return Dx9DeviceGetWindow(device, DdiAs<DdiGetWindow>(packet));
    case DdiOp::FOG:
        return Dx9DeviceSetFog(device, DdiAs<DdiFog>(packet));
    case DdiOp::HAZE:
        return Dx9DeviceSetHaze(device, DdiAs<DdiHaze>(packet));
    case DdiOp::INPUT_METHOD:
        return Dx9DeviceImeCommand(device, DdiAs<DdiInputMethod>(packet));
    case DdiOp::RESET:
        return Dx9DeviceReset(device);
    case DdiOp::PRESENT:
        return Dx9DevicePresent(device, DdiAs<DdiPresent>(packet));
    case DdiOp::CAPTURE:
        return Dx9DeviceCapture(device, DdiAs<DdiCapture>(packet));
    case DdiOp::SETTINGS:
        return Dx9DeviceSettings(device, DdiAs<DdiSettings>(packet));
    case DdiOp::RENDER_TARGET:
        return Dx9DeviceSetRenderTarget(device, DdiAs<DdiRenderTarget>(packet));
    case DdiOp::VIEWPORT:
        return Dx9DeviceSetViewport(device, DdiAs<DdiViewport>(packet));
    case DdiOp::DRAW_BATCH:
        return DrawBatch(device, DdiAs<DdiDrawBatch>(packet));
    case DdiOp::RELEASE_RESOURCE:
        return Dx9DdiReleaseResource(device, DdiAs<DdiReleaseResource>(packet));
    case DdiOp::LIGHT:
        return Dx9SetLight(device, DdiAs<DdiLight>(packet));
    case DdiOp::PREPARE_MATERIAL:
        return PrepareMaterial(device, DdiAs<DdiPrepareMaterial>(packet));
    case DdiOp::TOUCHED_TEXTURES:
        if (device.d3d && !device.life.lost)
            Dx9TextureTouchBits(device, DdiAs<DdiTouchedTextures>(packet));
        return DdiResult::OK;
    case DdiOp::TEXTURE_CHANGED:
        return ChangeTexture(device, DdiAs<DdiTextureChanged>(packet));
    case DdiOp::OVERLAY_MODE:
        return Dx9PerfHudShow(device, DdiAs<DdiOverlayMode>(packet));
    case DdiOp::PERF_GRAPH:
        Dx9PerfHudAddValues(device, DdiAs<DdiPerfGraph>(packet).graph);
        return DdiResult::OK;
    default:
        return DdiResult::UNKNOWN_PACKET;
    }
}

DdiResult Dx9DdiDispatch(uint32_t id, const DdiPacket& packet)
{
    switch (packet.op)
    {
    case DdiOp::CREATE_DEVICE:
        return CreateDevice(id, DdiAs<DdiCreateDevice>(packet));
    case DdiOp::ENUMERATE:
    {
        const DdiResult result = Dx9EnumAdapterInfo(DdiAs<DdiEnumerate>(packet));
        TrimDevices();
        return result;
    }
    case DdiOp::DISPLAY_MODE:
        return Dx9EnumDisplayMode(DdiAs<DdiDisplayMode>(packet));
    case DdiOp::TEXTURE_SET:
    case DdiOp::DRAW_DYNASET:
    case DdiOp::DRAW_GEOSET:
        ED_FAIL("Encountered draw command outside of draw batch");
        return DdiResult::OK;
    default:
        break;
    }
    Dx9Device* device = id < s_devices.Count() ? s_devices[id] : nullptr;
    return ED_CHECK(device) ? DispatchTo(*device, packet) : DdiResult::NO_DEVICE;
}

// The bytes that a packet takes, or 0 when it can't be one that lies in the buffer whole.
uint32_t PacketBytes(const DdiPacket& packet, uint32_t left)
{
    if (left < sizeof packet || packet.size < sizeof packet || packet.size > left)
        return 0;
    uint32_t bytes = packet.size;
    if (packet.op == DdiOp::DRAW_BATCH)
        bytes = bytes >= sizeof(DdiDrawBatch) ? std::max(bytes, DdiAs<DdiDrawBatch>(packet).totalSize) : 0;
    return bytes <= left && bytes % DDI_PACKET_ALIGN == 0 ? bytes : 0;
}

DdiResult Execute(const Dx9Version& version, uint32_t device, uint32_t byteCount, const void* packets)
{
    g_dx9Version = &version;
    const DWORD caller = GetCurrentThreadId();
    if (!s_owner)
        s_owner = caller;
    ED_CHECK(s_owner == caller);
    if (device >= s_devices.Count())
        s_devices.Resize(device + size_t(1), nullptr);

    const uint32_t precision = OsFpuSetPrecision(OS_FPU_SINGLE);
    DdiResult result = DdiResult::OK;
    for (const auto* at = static_cast<const uint8_t*>(packets); byteCount > 0;)
    {
        const auto& packet = *reinterpret_cast<const DdiPacket*>(at);
        const uint32_t bytes = PacketBytes(packet, byteCount);
        if (!ED_CHECK(bytes > 0))
        {
            result = DdiResult::FAILED;
            break;
        }
        result = Dx9DdiDispatch(device, packet);
        if (result == DdiResult::BUSY || result == DdiResult::DRIVER_ERROR)
            result = DdiResult::OK;
        at += bytes;
        byteCount -= bytes;
    }
    OsFpuSetPrecision(precision);
    return result;
}
}

DdiResult Dx9DdiExecute(uint32_t device, uint32_t byteCount, const void* packets)
{
    return Execute(DX9_VERSION_9, device, byteCount, packets);
}

DdiResult Dx8DdiExecute(uint32_t device, uint32_t byteCount, const void* packets)
{
    return Execute(DX9_VERSION_8, device, byteCount, packets);
}
