// The chunks of a model's file.
#pragma once

#include "Base/rtl/Riff.h"
#include "Model/MdlFormat.h"

#include <vector>

// The chunks of a file, which must stay as long as this. Missing ones are empty, as are all of what is no chunked file, or
// is cut off.
class MdlChunks
{
public:
    explicit MdlChunks(std::span<const uint8_t> file)
        : m_file(file.empty() ? nullptr : RiffOpen(RIFF_IN_PLACE | RIFF_WHOLE, file))
    {
    }
    MdlChunks(const MdlChunks&) = delete;
    MdlChunks& operator=(const MdlChunks&) = delete;
    ~MdlChunks()
    {
        for (const MdlChunk id : m_taken)
            RiffReleaseChunk(m_file.get(), id);
    }

    bool IsOpen() const { return m_file != nullptr; }
    std::span<const uint8_t> Get(MdlChunk id)
    {
        const std::span<const uint8_t> chunk = m_file ? RiffGetChunk(m_file.get(), id) : std::span<const uint8_t>();
        if (!chunk.empty())
            m_taken.push_back(id);
        return chunk;
    }

private:
    Owned<HRiff> m_file;
    std::vector<MdlChunk> m_taken;
};
