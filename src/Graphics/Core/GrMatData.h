// Material data: materials as content, in memory or in a material file.
//
// The data is outside data. Its parts ("chunks") are looked for anew each time and checked before use; one that is
// damaged counts as missing. Files may arrive late: until then their data is empty.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/List.h"
#include "Base/rtl/PendingFile.h"
#include "Graphics/Core/GrRef.h"
#include "Graphics/Core/GrStage.h"

#include <memory>
#include <optional>

constexpr uint32_t GR_MAT_DATA_LEVELS = 4;     // of shader quality

// What the data says of the whole material.
struct GrMaterialHeader
{
    uint32_t texArrayCount;
    uint32_t textureCount;
    uint32_t transformCount;
    uint32_t sortOrder;
    uint32_t flags;            // GrMaterialFlags
    uint32_t cubeTextures;     // bit i: texture i must be a cube
};

struct GrMaterialDataLayer
{
    uint32_t operation;
    uint32_t flags;     // GrLayerFlags
    int32_t texArray;
    int32_t texTransform;     // index into the list that the material's maker gave, -1 none
    int32_t texture;          // -1 none
};

class CIGrMaterialData final : public HandleObject
{
public:
    explicit CIGrMaterialData(std::span<const uint8_t> bytes = {});

    // With its 8-byte header; empty when the data lacks it.
    std::span<const uint8_t> FindChunk(uint32_t tag);

    // Nothing when the data has no valid header.
    std::optional<GrMaterialHeader> ReadHeader();

    // Empty when the data has no valid layers.
    Array<GrMaterialDataLayer> ReadLayers();

    // Bit i: the level needs texture i. None before the header was read.
    uint32_t GetMask(uint32_t level) const { return m_masks[level < GR_MAT_DATA_LEVELS ? level : 0]; }

    std::optional<FileRef> File() const;     // none for data from memory

private:
    friend class CIGrMaterialFile;
    friend GrRef<CIGrMaterialData> GrMaterialDataIntern(std::span<const uint8_t> bytes);
    friend GrRef<CIGrMaterialData> GrMaterialDataFromFile(const FileRef& file);

    ~CIGrMaterialData() override;
    void EnsureLoaded();

    Array<uint8_t> m_bytes;
    std::array<uint32_t, GR_MAT_DATA_LEVELS> m_masks = {};
    std::unique_ptr<class CIGrMaterialFile> m_file;
    HashLink m_interned;
};

// Equal bytes give one object.
GrRef<CIGrMaterialData> GrMaterialDataIntern(std::span<const uint8_t> bytes);

// And so does the same file. It is read when it is there, or when somebody needs it.
GrRef<CIGrMaterialData> GrMaterialDataFromFile(const FileRef& file);
