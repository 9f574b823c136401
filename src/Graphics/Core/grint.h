// What the modules of the graphics core share with each other, and with nobody else.
//
// Device layers know id objects by (type, id) only, and packets never carry pointers to them. An id may name another
// object as soon as its first one is gone; the devices are told of that before anything else.
#pragma once

#include "Graphics/Core/Ddi.h"
#include "Graphics/Core/GrBound.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Core/GrPerf.h"

#include <array>
#include <span>

class GrView;

// --- Id objects ---

class GrIdObject : public HandleObject
{
public:
    uint32_t Id() const { return m_id; }     // GR_ID_NONE without one
    GrIdType Type() const { return m_type; }

protected:
    GrIdObject() = default;     // gets its id later
    explicit GrIdObject(GrIdType type) { TakeId(type); }
    ~GrIdObject() override { LeaveId(); }

    void TakeId(GrIdType type);
    void LeaveId();     // devices drop what they made from it

    // The same, but no other object gets the id: packets on their way still name it.
    void RetireId();

private:
    uint32_t m_id = GR_ID_NONE;
    GrIdType m_type = GR_ID_TYPES;
};

// What stands behind an HGrGeoset: GR_ID_GEOSET or GR_ID_DYNAMIC_GEOSET.
class GrGeometry : public GrIdObject
{
protected:
    using GrIdObject::GrIdObject;
};

uint32_t GrIdTableAlloc(GrIdType type, GrIdObject* object);
void GrIdTableFree(GrIdType type, uint32_t id);

// Whether the id names an object; any number may be asked.
bool GrIdExists(GrIdType type, uint32_t id);

// The object, or null and a failed check.
GrIdObject* GrIdGet(GrIdType type, uint32_t id);
GrIdObject* GrIdCheckHandle(GrIdType type, HandleObject* object);

template <typename Object>
Object* GrIdGetAs(GrIdType type, uint32_t id)
{
    return static_cast<Object*>(GrIdGet(type, id));
}

// The object behind a handle, which must be of that type; else null and a failed check.
constexpr uint32_t GrIdAccessKey(GrIdType type)
{
    constexpr uint32_t KEYS[GR_ID_TYPES] = {
        0, GR_KEY_DEVICE,           GR_KEY_GEOSET,           0, GR_KEY_GEOSET, 0, GR_KEY_MODEL, GR_KEY_PERF_GRAPH,
        0, GR_KEY_MATERIAL_PROGRAM, GR_KEY_MATERIAL_PROGRAM, 0};
    return type < GR_ID_TYPES ? KEYS[type] : 0;
}

template <typename Object>
Object* GrIdFromHandle(GrIdType type, HandleTo<Object>* handle)
{
    return static_cast<Object*>(GrIdCheckHandle(type, HandleGetRecObject(HandleToRec(handle), GrIdAccessKey(type))));
}

// --- What devices hold of the objects ---

void GrIdMarkResident(uint32_t device, GrIdType type, uint32_t id);

// Has every device drop what it made from the object. Call it whenever that has changed.
void GrIdReleaseResources(GrIdType type, uint32_t id);

// Textures that the device uses in this submission. Bit i of the mask stands for the i-th of up to 31 ids; of longer
// lists all count.
void GrIdTouch(uint32_t device, std::span<const uint32_t> textures, uint32_t mask, float priority);
void GrIdSendTouched(uint32_t device);
void GrIdClearTouched(uint32_t device);
void GrIdTextureChanged(uint32_t texture, const DdiRect& rect);
void GrIdForgetDevice(uint32_t device);

// --- Packets ---

enum GrBuffer : uint32_t
{
    GR_BUFFER_RELEASES = 0,     // executed first
    GR_BUFFER_RESIDENCY = 1,
    GR_BUFFER_DRAWS = 2,
    GR_BUFFERS = 3
};

// A new packet of a device, with its size written and the rest zero; null and a failed check without the device. While
// a buffer is executed, its packets go to the next one. The pointer holds until the next packet.
DdiPacket* GrDeviceAllocPacket(uint32_t device, uint32_t buffer, size_t size);

// The same by type, with its opcode. `extra` bytes follow the packet.
template <typename Packet>
Packet* GrDeviceAlloc(uint32_t device, uint32_t buffer, size_t extra = 0)
{
    static_assert(alignof(Packet) <= DDI_PACKET_ALIGN);
    DdiPacket* packet = GrDeviceAllocPacket(device, buffer, sizeof(Packet) + extra);
    if (packet)
        packet->op = Packet::OPCODE;
    return static_cast<Packet*>(packet);
}

// --- The device, for the other modules ---

GrDevice* GrDeviceGet(HGrDevice device);     // null: the default device; null and a failed check without one
void GrDeviceBeginBatch(GrDevice& device);
bool GrDeviceEndBatch(GrDevice& device);
bool GrDeviceSubmit(GrDevice& device);           // the answer is that of the last buffer
bool GrDeviceSendSettings(GrDevice& device);     // true when there was nothing to send
uint32_t GrDeviceGetShaderQuality(const GrDevice& device);
uint32_t GrDeviceGetCount();
uint32_t GrDeviceGetObjectId(const GrDevice& device);

// Room for the packets of a batch of draws, which then are counted up to their end.
uint8_t* GrDeviceReserveDraws(GrDevice& device, size_t mostBytes);
void GrDeviceCommitDraws(GrDevice& device, const uint8_t* end);

// Triangles drawn so far in each model category.
float* GrDeviceGetTriangles(GrDevice& device);
bool GrDeviceIsDebugged(GrDevice& device);     // then everything is lit

// --- What the device asks of the other modules ---

uint32_t GrTextureGetId(HGrTexture texture);     // GR_ID_NONE and a failed check for a dead handle
void GrTextureFinishPending(HGrTexture texture);
void GrTextureFlushChanges();     // at each submission

// Makes the material ready to draw. Answers the description that the layer has programs to prepare for, or GR_ID_NONE.
uint32_t GrMaterialPrepare(HGrMaterial material);

// The object of a debug mode, with one reference, or null.
HandleObject* GrDebugCreate(uint32_t mode);
void GrDebugClearHook(HandleObject& debug, uint32_t& clearFlags, uint32_t& argb);

// At the end of each frame, in this order; lights and counters follow the geosets.
void GrFontFrameUpdate();
void GrGeosetFrameUpdate();
void GrTextureResetWork();
void GrMaterialFilesUpdate();
void GrTextureFrameUpdate();
void GrTextureCubeFrameUpdate();

// --- Performance ---

void GrPerfEndFrame();
extern std::array<uint32_t, GR_PERF_COUNTERS> g_perfCounters;
inline void GrPerfCount(GrPerfCounter counter, uint32_t amount)     // for the core's own counters
{
    g_perfCounters[counter] += amount;
}

// --- Views and models ---

void GrViewPurge();                                  // when the last device ends
GrPlane GrViewGetDepthPlane(const GrView* view);     // whose distance is the depth, 1 on the far plane
const GrMatrix& GrViewGetProjectionMatrix(const GrView* view);
const GrView* GrViewGetById(uint32_t view);     // null and a failed check without one

// A model without a handle, with one reference.
GrModel* GrModelCreateFromParts(std::span<GrGeometry* const> geosets, std::span<CIGrMaterial* const> materials,
                                std::span<const uint32_t> visible = {}, std::span<const uint32_t> colors = {});
void GrModelSetCategory(GrModel& model, uint32_t category);
void GrModelResetTransform(GrModel& model, uint32_t bone);

// The matrices of the part's vertex ranges, one a range. These answers hold until the model changes.
std::span<const GrMatrix> GrModelGetTransformSet(GrModel& model, uint32_t part);
const GrMatrix* GrModelGetBoneMatrix(GrModel& model, uint32_t bone);     // null past the last bone
std::span<const GrSphere> GrModelGetSpheres(GrModel& model);             // in the world, one a range
std::span<const GrMatrix> GrModelGetTextureTransforms(GrModel& model);
std::span<const GrMatrix> GrModelGetBumpTransforms(GrModel& model);
GrGeometry* GrModelGetPartGeoset(GrModel& model, uint32_t part);
uint32_t GrModelGetId(GrModel& model);

// A model is in a device's queue until its batch ends.
void GrModelQueueRelease(uint32_t device);
void GrLightEndBatch();
void GrLightEndFrame();

// --- What device layers may ask; DdiCallbacks names them. Each stands in the module that its name tells. ---

extern const DdiCallbacks DDI_CALLBACKS;

const uint32_t* DdiMaterialGetTextures(uint32_t textureSet, uint32_t* count);
bool DdiMaterialGetPass(uint32_t material, uint32_t pass, uint32_t* counts, GrMatStage* stages, uint32_t* materialFlags,
                        bool* isLast);
DdiMaterialChunk DdiMaterialGetChunk(uint32_t material, uint32_t tag);
DdiProgram DdiMaterialGetProgram(uint32_t pixelProgram);
DdiProgram DdiMaterialGetProgram2(uint32_t vertexProgram);
bool DdiMaterialIsDataBased(uint32_t material);

const GrVector4* DdiDeviceGetConstants(uint32_t device, uint32_t* count);
bool DdiDeviceGetSetting(uint32_t device, uint32_t kind, uint32_t* value);
bool DdiDeviceGetBank(uint32_t device, uint32_t* bank);
uint32_t DdiDeviceGetWindowMode(uint32_t device);
const char* DdiDeviceGetWindowTitle(uint32_t device);
void DdiDeviceSetSetting(uint32_t device, uint32_t bank, uint32_t kind, uint32_t value, bool markDirty);
void DdiDeviceSelectBank(uint32_t device, uint32_t bank, bool markAllDirty);
void DdiDeviceNotifyReset(uint32_t device);

GrFvf DdiDynamicGetVertexFormat(uint32_t dynamicGeoset);
uint32_t DdiDynamicGetIndexCount(uint32_t dynamicGeoset);
uint32_t DdiDynamicGetVertexCount(uint32_t dynamicGeoset);
void DdiDynasetOutputVertices(uint32_t dynamicGeoset, uint32_t view, DdiDynamicOutput& output);
DdiGeosetIndices DdiGeosetGetIndices(uint32_t geoset);
DdiGeosetVertices DdiGeosetGetVertices(uint32_t vertices);

uint32_t DdiModelGetId(uint32_t model);
void DdiViewGetMatrices(uint32_t view, DdiViewMatrices& matrices);
const GrPlane* DdiModelGetDepthPlanes(uint32_t view, uint32_t model, uint32_t part);
const GrMatrix* DdiModelGetTransforms(uint32_t model, uint32_t part);
const GrMatrix4x4* DdiModelGetTransforms4x4(uint32_t model, uint32_t part, uint32_t* count);
const GrVector4* DdiModelGetTransforms3x4(uint32_t model, uint32_t part, uint32_t* count);
const GrVector4* DdiModelGetBumpMatrices(uint32_t model, uint32_t stageCount, const int32_t* selectors);
const GrMatrix4x4* DdiModelGetTextureTransforms(uint32_t model, uint32_t stageCount, const int32_t* selectors,
                                                const bool* full);

void DdiTextureReleaseSource(uint32_t texture);
void DdiTextureBlt(uint32_t texture, void* pixels, const DdiLevelTarget& target);
void DdiTextureBltRect(uint32_t texture, void* const* levels, ImgPixelFormat format, DdiPoint position,
                       const DdiSize& size, const uint32_t* pitches, const DdiRect& source, uint32_t levelCount);
void DdiTextureCubeBlt(uint32_t texture, uint32_t face, void* pixels, const DdiLevelTarget& target);
DdiTextureInfo DdiTextureGetInfo(uint32_t texture);
bool DdiTextureGetDeviceFormat(uint32_t texture, uint32_t n, ImgPixelFormat* format, uint32_t* bitsPerPixel);
GrTextureKind DdiTextureGetKind(uint32_t texture);
bool DdiTextureExists(uint32_t texture);

DdiPerfGraphData DdiPerfGraphGetData(uint32_t graph);
void DdiPerfGraphSetToggles(uint32_t graph, uint32_t toggles);
