// What stands on a world, as data/models describes it: its file, and how it keeps the sun away.
#pragma once

#include "Base/rtl/Ids.h"
#include "Base/rtl/RtlMath.h"

#include <filesystem>
#include <string>
#include <vector>

// A round or square part of a model, in its own space: x to the right, y forward, z up.
struct Solid
{
    Vec3 centre, half;
    bool isBox = false;
};

struct ModelEntry
{
    std::string name;
    FileId file{};
    float radius = 0;
    std::vector<Solid> solids;
};

class Catalog
{
public:
    // False when the folder has no models.
    bool Load(const std::filesystem::path& folder);

    const ModelEntry* Find(const std::string& name) const;     // null: there is none
    const ModelEntry* Find(FileId file) const;

private:
    std::vector<ModelEntry> m_models;
};
