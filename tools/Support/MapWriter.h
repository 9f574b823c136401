// Writes map files, chunk by chunk.
#pragma once

#include "Base/rtl/Riff.h"
#include "Engine/Map/MapRecord.h"

#include <vector>

using MapBytes = std::vector<uint8_t>;

// Packed records one after the other.
template <typename... Records>
MapBytes MapJoin(const Records&... records)
{
    MapBytes bytes;
    ByteWriter out(bytes);
    (out.Write(records), ...);
    return bytes;
}

class MapFileMaker
{
public:
    explicit MapFileMaker(MsMode mode = MsMode::BLOATED) : m_mode(mode), m_riff(RiffCreate(MAP_FILE_TYPE_CLIENT))
    {
        Put(MapKindId::HEADER, MapJoin(MAP_HEADER));
    }

    MapFileMaker& Put(MapKindId kind, const MapBytes& data) { return PutChunk(MapDataChunk(kind, m_mode), data); }
    MapFileMaker& PutNames(MapKindId kind, std::initializer_list<const char16_t*> list)
    {
        MsNames names;
        for (const char16_t* name : list)
            names.Add(name);
        return PutNames(kind, names);
    }
    MapFileMaker& PutNames(MapKindId kind, std::span<const FileId> files)
    {
        MsNames names;
        for (const FileId file : files)
        {
            char16_t name[FILE_ID_NAME_SIZE];
            FileIdToNameNoStream(file, name);
            names.Add(name);
        }
        return PutNames(kind, names);
    }
    MapFileMaker& PutNames(MapKindId kind, const MsNames& names)
    {
        MapBytes bytes;
        ByteWriter out(bytes);
        MapPathWrite(names, out);
        return PutChunk(MapNamesChunk(kind, m_mode), bytes);
    }

    MapBytes Save() const
    {
        Array<uint8_t> bytes;
        RiffSave(m_riff.get(), bytes);
        return {bytes.begin(), bytes.end()};
    }

private:
    MapFileMaker& PutChunk(uint32_t id, const MapBytes& data)
    {
        Array<uint8_t>* chunk = RiffBeginChunk(m_riff.get(), id);
        chunk->Clear();
        chunk->Append(std::span<const uint8_t>(data));
        RiffEndChunk(m_riff.get(), id);
        return *this;
    }

    MsMode m_mode;
    Owned<HRiff> m_riff;
};
