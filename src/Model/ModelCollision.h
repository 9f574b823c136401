// Reads collision files for a map. Those of our maps have some 20 KB together, but a map may name tens of thousands, each as
// large as files can be, or one by hundreds of names.
#pragma once

#include "Model/ModelApi.h"

class ModelCollisionReader
{
public:
    ModelFileInfo ReadFileInfo(const FileRef& file);
    std::vector<ModelObstacle> ReadObstacleShapes(const FileRef& file);

    // Then nothing more is read, and all others are empty.
    bool IsTooMuch() const { return m_bytes > MOST_BYTES; }

private:
    static constexpr size_t MOST_BYTES = 32 << 20;

    template <typename Read>
    auto ReadWith(Read&& read, const FileRef& file);

    size_t m_bytes = 0;
};
