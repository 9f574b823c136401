// What materials are put together from: texture sets, programs and descriptions.
//
// All of them are interned: an equal one that lives already is used instead, so that equal means the same id. Devices
// prepare themselves once for each description.
#pragma once

#include "Graphics/Core/GrMatData.h"
#include "Graphics/Core/GrMatInt.h"

#include <string>
#include <vector>

class CIGrMaterialTextures final : public GrIdObject
{
public:
    explicit CIGrMaterialTextures(std::vector<GrRef<CIGrTexture>> textures);

    void Register() { TakeId(GR_ID_TEXTURE_SET); }
    uint32_t Hash() const;
    bool Equals(const CIGrMaterialTextures& other) const { return m_textures == other.m_textures; }

    std::span<const uint32_t> Ids();     // GR_ID_TEXTURE
    uint32_t Count() const { return static_cast<uint32_t>(m_textures.size()); }
    uint32_t CubeMask() const;
    bool AreReady();

    HashLink interned;

private:
    ~CIGrMaterialTextures() override = default;

    const std::vector<GrRef<CIGrTexture>> m_textures;
    std::vector<uint32_t> m_ids;
    uint32_t m_generation;       // clone count when the ids were taken
    bool m_areReady = false;     // and then for good
};

class CIGrMaterialConstNames final : public HandleObject
{
public:
    explicit CIGrMaterialConstNames(std::span<const char* const> names);

    void Register() {}
    uint32_t Hash() const;
    bool Equals(const CIGrMaterialConstNames& other) const { return m_names == other.m_names; }
    std::span<const char* const> Names() const { return m_pointers; }

    HashLink interned;

private:
    ~CIGrMaterialConstNames() override = default;

    const std::vector<std::string> m_names;
    std::vector<const char*> m_pointers;
};

class CIGrMaterialProgram final : public GrIdObject
{
public:
    CIGrMaterialProgram(GrProgramKind kind, std::span<const uint8_t> code, GrRef<CIGrMaterialConstNames> names);

    void Register() { TakeId(m_kind == GrProgramKind::PIXEL ? GR_ID_PIXEL_PROGRAM : GR_ID_VERTEX_PROGRAM); }
    uint32_t Hash() const;
    bool Equals(const CIGrMaterialProgram& other) const { return m_kind == other.m_kind && m_code == other.m_code; }
    DdiProgram Program() const;

    HashLink interned;

private:
    ~CIGrMaterialProgram() override = default;

    const GrProgramKind m_kind;
    const std::vector<uint8_t> m_code;
    const GrRef<CIGrMaterialConstNames> m_names;     // may be null
};

// Everything that a device needs to draw with a material, but its textures.
class CIGrMaterialDesc : public GrIdObject
{
public:
    void Register() { TakeId(GR_ID_MATERIAL); }
    uint32_t Hash() const;
    bool Equals(const CIGrMaterialDesc& other) const;

    virtual GrStagePass GetPass(uint32_t pass, uint32_t* counts, GrMatStage* stages) = 0;
    virtual uint32_t GetTextureMask(uint32_t) { return ~0u; }
    virtual CIGrMaterialData* Data() { return nullptr; }     // what the description comes from, if it is content
    bool IsDataBased() { return Data(); }

    uint32_t materialFlags = 0;     // GrMaterialFlags
    uint32_t texArrayCount = 0;
    uint32_t transformCount = 0;
    HashLink interned;

protected:
    // Descriptions with equal keys are one. It ends with the kind and the flags.
    using Key = std::vector<uint32_t>;
    explicit CIGrMaterialDesc(uint32_t flags) : materialFlags(flags) {}
    void SetKey(uint32_t kind, uint32_t flags, Key rest);
    void UseTexArray(int32_t texArray);
    void UseTransform(int32_t transform);

private:
    Key m_key;
};

// A layer without its texture: layer i samples texture i of the set.
struct GrMatDescLayer
{
    uint32_t operation;
    uint32_t flags;
    int32_t texArray;
    int32_t texTransform;
};
GrRef<CIGrMaterialDesc> GrMaterialDescOfLayers(std::span<const GrMatDescLayer> layers, uint32_t flags);

// The records of all passes, each with its terminator. Null, and a failed check, when the coordinate sets have gaps.
GrRef<CIGrMaterialDesc> GrMaterialDescOfStages(std::span<const GrMatStage> records, uint32_t flags);

struct GrMatDescProgram
{
    GrRef<CIGrMaterialProgram> pixel;
    GrRef<CIGrMaterialProgram> vertex;     // may be null
};
GrRef<CIGrMaterialDesc> GrMaterialDescOfPrograms(std::span<const GrMatStage> records,
                                                 std::span<const GrMatDescProgram> programs, uint32_t flags);

GrRef<CIGrMaterialDesc> GrMaterialDescOfData(CIGrMaterialData& data, std::span<const uint32_t> transforms,
                                             uint32_t flags);
std::span<const uint32_t> GrMaterialDescGetTransforms(CIGrMaterialDesc& dataBased);

// The object itself, or the one that was there before it.
template <typename T>
GrRef<T> GrIntern(GrRef<T> object)
{
    static constexpr auto HASH = [](const T& entry) { return entry.Hash(); };
    constexpr size_t MOST_BUCKETS = 16384;
    static auto& table = *new Hash<T, &T::interned, HASH>(HashTable::LEAST_BUCKETS, MOST_BUCKETS);
    const uint32_t hash = object->Hash();
    if (T* found = table.FindHashed(hash, [&](const T& entry) { return entry.Equals(*object); }))
        return GrRef(found);
    object->Register();
    table.InsertHashed(*object, hash);
    return object;
}
