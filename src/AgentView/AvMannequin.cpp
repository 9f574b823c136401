#include "AgentView/AvInt.h"

namespace
{
constexpr ModelSequenceId SEQUENCE{2307259448};
constexpr float SCALE = 2.5f;

struct Clothes
{
    uint32_t appearance;
    std::vector<AvMannequinItem> items;
    Vec3 position;
    Vec2 facing;
};
struct Mannequin
{
    Vec2 facing = {1, 0};
    Vec3 position;
    std::optional<Clothes> next;     // which it puts on for the next picture: a server may send thousands
    Owned<HComposite> composite;
    Owned<HModel> model;
};
std::array<Mannequin, AV_MANNEQUINS> s_mannequins;

void Dress(Mannequin& mannequin, const Clothes& clothes)
{
    auto made = CompositePlayerCreate(0, CompositeResolution::FULL, clothes.appearance, clothes.position);
    if (!made.composite)
        return;
    std::vector<uint32_t> ids;
    for (const AvMannequinItem& item : clothes.items)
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
    ModelSetPosition(mannequin.model.get(), clothes.position, {clothes.facing.x, clothes.facing.y, 0});
    ModelPlaySequence(mannequin.model.get(), SEQUENCE, 0);
    ModelSetScale(mannequin.model.get(), SCALE);
}
}

// Servers name the slots.
void AvMannequinDressEntry(uint32_t slot, uint32_t appearance, std::span<const AvMannequinItem> items)
{
    if (slot >= AV_MANNEQUINS)
        return;
    AvMannequinReleaseEntry(slot);
    Mannequin& mannequin = s_mannequins[slot];
    mannequin.next = {appearance, {items.begin(), items.end()}, mannequin.position, mannequin.facing};
}

void AvMannequinReleaseEntry(uint32_t slot)
{
    if (slot >= AV_MANNEQUINS)
        return;
    if (s_mannequins[slot].model)
        AvManagerReleaseLater(std::move(s_mannequins[slot].model));
    s_mannequins[slot].composite.reset();
    s_mannequins[slot].next.reset();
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
    for (Mannequin& mannequin : s_mannequins)
    {
        if (const std::optional<Clothes> next = std::exchange(mannequin.next, {}))
            Dress(mannequin, *next);
        if (mannequin.model && Vec3LengthSquared(mannequin.position - eye) < AV_RANGE * AV_RANGE)
            ModelAnimate(mannequin.model.get(), &models, 0);     // it stands still
    }
}

void AvMannequinShutdown()
{
    s_mannequins = {};
}
