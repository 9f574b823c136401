#include "AgentView/AvInt.h"

namespace
{
constexpr ModelSequenceId SEQUENCE{2307259448};
constexpr float SCALE = 2.5f;

struct Mannequin
{
    Vec2 facing = {1, 0};
    Vec3 position;
    Owned<HComposite> composite;
    Owned<HModel> model;
};
std::array<Mannequin, AV_MANNEQUINS> s_mannequins;
}

// Servers name the slots.
void AvMannequinDressEntry(uint32_t slot, uint32_t appearance, std::span<const AvMannequinItem> items)
{
    if (slot >= AV_MANNEQUINS)
        return;
    Mannequin& mannequin = s_mannequins[slot];
    AvMannequinReleaseEntry(slot);
    auto made = CompositePlayerCreate(0, CompositeResolution::FULL, appearance, mannequin.position);
    if (!made.composite)
        return;
    std::vector<uint32_t> ids;
    for (const AvMannequinItem& item : items)
    {
        if (!item.compositeId)
            continue;
        CompositePlayerSetItem(made.composite.get(), item.compositeId, item.color, item.dye);
        ids.push_back(item.compositeId);
    }
    std::vector<FileId> files;
    CompositeEnumManifestFiles(ids, files);
    for (const FileId file : files)
        ModelPreload(file);
    mannequin.composite = std::move(made.composite);
    mannequin.model = std::move(made.model);
    ModelSetPosition(mannequin.model.get(), mannequin.position, {mannequin.facing.x, mannequin.facing.y, 0});
    ModelPlaySequence(mannequin.model.get(), SEQUENCE, 0);
    ModelSetScale(mannequin.model.get(), SCALE);
}

void AvMannequinReleaseEntry(uint32_t slot)
{
    if (slot >= AV_MANNEQUINS)
        return;
    if (s_mannequins[slot].model)
        AvManagerReleaseLater(std::move(s_mannequins[slot].model));
    s_mannequins[slot].composite.reset();
}

void AvMannequinPlaceEntry(uint32_t slot, const Vec3& position, const Vec2& facing)
{
    if (slot >= AV_MANNEQUINS)
        return;
    s_mannequins[slot].position = position;
    s_mannequins[slot].facing = facing;
}

void AvMannequinCollect(std::vector<HGrModel>& models, float)
{
    const Vec3& eye = AvManagerGetCamera().eye;
    for (const Mannequin& mannequin : s_mannequins)
        if (mannequin.model && Vec3LengthSquared(mannequin.position - eye) < AV_RANGE * AV_RANGE)
            ModelAnimate(mannequin.model.get(), &models, 0);     // it stands still
}

void AvMannequinShutdown()
{
    s_mannequins = {};
}
