// What one picture can show of the things on a map: files may tell of more than anybody could draw.
#pragma once

#include "Graphics/Core/GrModelList.h"

#include <span>
#include <vector>

class MapRoom
{
public:
    static constexpr size_t MOST_TRIANGLES = 1 << 20;     // twice what our fullest town shows

    bool HasFor(uint32_t work) const { return work <= m_left; }

    // Answers what a thing takes: the work of its model, and the triangles of what it shows, which begins at `first`. If
    // there is no room for that, it is left out again.
    uint32_t Take(uint32_t work, std::vector<HGrModel>& models, size_t first)
    {
        const uint32_t triangles = work + GrModelsCountTriangles(std::span(models).subspan(first));
        if (HasFor(triangles))
            m_left -= triangles;
        else
            models.resize(first);
        return triangles;
    }

private:
    size_t m_left = MOST_TRIANGLES;
};
