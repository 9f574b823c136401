#include "Graphics/Core/grint.h"

#include "Base/rtl/Array.h"
#include "Base/rtl/Log.h"

#include <array>

namespace
{
constexpr uint32_t WORD_BITS = 32;

struct IdTable
{
    Array<GrIdObject*> items{nullptr};     // id 0 never names an object
    Array<uint32_t> free;                  // the last one is given out first
};

class Bitmap
{
public:
    // True when the bit was clear.
    bool Set(uint32_t bit)
    {
        const uint32_t word = bit / WORD_BITS;
        if (word >= m_words.Count())
            m_words.Resize(word + size_t(1), 0);
        return Toggle(bit, true);
    }
    bool Clear(uint32_t bit) { return bit / WORD_BITS < m_words.Count() && Toggle(bit, false); }
    bool Has(uint32_t bit) const
    {
        const uint32_t word = bit / WORD_BITS;
        return word < m_words.Count() && m_words[word] >> bit % WORD_BITS & 1;
    }
    void ClearAll() { std::fill(m_words.begin(), m_words.end(), 0); }
    void Free() { m_words.Free(); }
    std::span<const uint32_t> Words() const { return m_words; }

private:
    // True when it changed.
    bool Toggle(uint32_t bit, bool value)
    {
        uint32_t& word = m_words[bit / WORD_BITS];
        const uint32_t mask = 1u << bit % WORD_BITS;
        if (!(word & mask) != value)
            return false;
        word ^= mask;
        return true;
    }

    Array<uint32_t> m_words;
};

// What one device holds.
struct Residency
{
    std::array<Bitmap, GR_ID_TYPES> resident;
    Bitmap touched;     // textures of this submission
};

// Objects of other files are made before the program starts and end after it, so these are never destroyed.
std::array<IdTable, GR_ID_TYPES>& Tables()
{
    static auto& tables = *new std::array<IdTable, GR_ID_TYPES>;
    return tables;
}

Array<Residency>& Devices()
{
    static auto& devices = *new Array<Residency>;     // by device id; row 0 stays unused
    return devices;
}

constinit std::array<bool, GR_ID_TYPES> s_everResident = {};

Residency& DeviceRow(uint32_t device)
{
    Array<Residency>& devices = Devices();
    while (devices.Count() <= device)
        devices.Add();
    return devices[device];
}

Residency* FindDevice(uint32_t device)
{
    Array<Residency>& devices = Devices();
    return device < devices.Count() ? &devices[device] : nullptr;
}

// Calls visit(device) for the devices that hold the object, the newest first.
template <typename Visit>
void ForEachHolder(GrIdType type, uint32_t id, Visit&& visit)
{
    if (!s_everResident[type])
        return;
    for (size_t device = Devices().Count(); device-- > 1;)
        if (Devices()[device].resident[type].Has(id))
            visit(static_cast<uint32_t>(device));
}
}

void GrIdObject::TakeId(GrIdType type)
{
    if (!ED_CHECK(type < GR_ID_TYPES && m_id == GR_ID_NONE))
        return;
    m_id = GrIdTableAlloc(type, this);
    m_type = type;
}

void GrIdObject::LeaveId()
{
    if (m_id == GR_ID_NONE)
        return;
    GrIdReleaseResources(m_type, m_id);
    GrIdTableFree(m_type, m_id);
    m_id = GR_ID_NONE;
    m_type = GR_ID_TYPES;
}

void GrIdObject::RetireId()
{
    GrIdReleaseResources(m_type, m_id);
    Tables()[m_type].items[m_id] = nullptr;
    m_id = GR_ID_NONE;
    m_type = GR_ID_TYPES;
}

uint32_t GrIdTableAlloc(GrIdType type, GrIdObject* object)
{
    if (!ED_CHECK(type < GR_ID_TYPES && object))
        return GR_ID_NONE;
    IdTable& table = Tables()[type];
    if (table.free.IsEmpty())
    {
        table.items.Append(object);
        return static_cast<uint32_t>(table.items.Count() - 1);
    }
    const uint32_t id = table.free.Pop();
    table.items[id] = object;
    return id;
}

void GrIdTableFree(GrIdType type, uint32_t id)
{
    if (!ED_CHECK(GrIdExists(type, id)))
        return;
    IdTable& table = Tables()[type];
    table.items[id] = nullptr;
    table.free.Append(id);
}

bool GrIdExists(GrIdType type, uint32_t id)
{
    return type < GR_ID_TYPES && id < Tables()[type].items.Count() && Tables()[type].items[id];
}

GrIdObject* GrIdGet(GrIdType type, uint32_t id)
{
    if (!ED_CHECK(type < GR_ID_TYPES && id < Tables()[type].items.Count()))
        return nullptr;
    GrIdObject* object = Tables()[type].items[id];
    if (!object)
    {
        LogPrint(LOG_FAILURE, "Dereferenced id object of type %u is null.\n", static_cast<uint32_t>(type));
        ED_FAIL("Dereferenced id object is null");
    }
    return object;
}

GrIdObject* GrIdCheckHandle(GrIdType type, HandleObject* object)
{
    if (!ED_CHECK(type < GR_ID_TYPES) || !ED_CHECK(object))
        return nullptr;
    auto* idObject = static_cast<GrIdObject*>(object);
    if (idObject->Type() == type)
        return idObject;
    LogPrint(LOG_FAILURE, "Unexpected type on id object.  Expected %u, got %u.\n", static_cast<uint32_t>(type),
             static_cast<uint32_t>(idObject->Type()));
    ED_FAIL("Unexpected type on id object");
    return nullptr;
}

void GrIdMarkResident(uint32_t device, GrIdType type, uint32_t id)
{
    if (!ED_CHECK(type < GR_ID_TYPES) || !ED_CHECK(GrIdExists(GR_ID_DEVICE, device)) || !ED_CHECK(GrIdExists(type, id)))
        return;
    DeviceRow(device).resident[type].Set(id);
    s_everResident[type] = true;
}

void GrIdReleaseResources(GrIdType type, uint32_t id)
{
    if (!ED_CHECK(type < GR_ID_TYPES))
        return;
    ForEachHolder(type, id,
                  [&](uint32_t device)
                  {
                      Devices()[device].resident[type].Clear(id);
                      auto* packet = GrDeviceAlloc<DdiReleaseResource>(device, GR_BUFFER_RELEASES);
                      if (!packet)
                          return;
                      packet->type = type;
                      packet->id = id;
                  });
}

void GrIdTouch(uint32_t device, std::span<const uint32_t> textures, uint32_t mask, float priority)
{
    if (!ED_CHECK(priority >= 0) || !ED_CHECK(GrIdExists(GR_ID_DEVICE, device)))
        return;
    Bitmap& touched = DeviceRow(device).touched;
    const bool masked = textures.size() < WORD_BITS;
    for (size_t i = 0; i < textures.size(); ++i)
        if (textures[i] != GR_ID_NONE && (!masked || mask >> i & 1) && ED_CHECK(GrIdExists(GR_ID_TEXTURE, textures[i])))
            touched.Set(textures[i]);
}

void GrIdSendTouched(uint32_t device)
{
    const Residency* row = FindDevice(device);
    if (!row || row->touched.Words().empty())
        return;
    const std::span<const uint32_t> words = row->touched.Words();
    auto* packet = GrDeviceAlloc<DdiTouchedTextures>(device, GR_BUFFER_RESIDENCY, words.size_bytes());
    if (!packet)
        return;
    packet->wordCount = static_cast<uint32_t>(words.size());
    std::copy(words.begin(), words.end(), packet->Words());
}

void GrIdClearTouched(uint32_t device)
{
    if (Residency* row = FindDevice(device))
        row->touched.ClearAll();
}

void GrIdTextureChanged(uint32_t texture, const DdiRect& rect)
{
    ForEachHolder(GR_ID_TEXTURE, texture,
                  [&](uint32_t device)
                  {
                      auto* packet = GrDeviceAlloc<DdiTextureChanged>(device, GR_BUFFER_RESIDENCY);
                      if (!packet)
                          return;
                      packet->texture = texture;
                      packet->rect = rect;
                  });
}

void GrIdForgetDevice(uint32_t device)
{
    if (Residency* row = FindDevice(device))
    {
        for (Bitmap& resident : row->resident)
            resident.Free();
        row->touched.Free();
    }
}
