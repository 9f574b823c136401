#include "AgentView/AvCharInt.h"

#include "AgentView/AvFiles.h"
#include "AgentView/AvGhost.h"
#include "Model/ModelLocation.h"
#include "Text/Const/ConstEffect.h"
#include "Text/Const/ConstMission.h"

#include <algorithm>

namespace
{
constexpr ModelLocationId OWN{0};     // the one that the linked model names

// Where each kind of link hangs. Those with a second place have two models.
struct LinkPlaces
{
    ModelLocationId first, second = MODEL_LOCATION_NONE;
};
constexpr LinkPlaces PLACES[] = {{MODEL_RIGHT_HAND},
                                 {OWN},
                                 {MODEL_HEAD},
                                 {MODEL_GROUND},
                                 {MODEL_LEFT_HAND, MODEL_RIGHT_HAND},
                                 {MODEL_LEFT_HAND, MODEL_RIGHT_HAND},
                                 {OWN},
                                 {MODEL_LEFT_HAND, MODEL_RIGHT_HAND},
                                 {MODEL_LEFT_HAND},
                                 {MODEL_RIGHT_HAND},
                                 {MODEL_SHIELD_ARM}};
static_assert(std::size(PLACES) == LINK_KINDS);

constexpr uint32_t RENDER_GROUP = 2;
constexpr uint32_t GESTURE_WEAPON = UINT32_MAX;     // no number of an aura
constexpr ModelSequenceId SPIRIT_SEQUENCE{0x43394F1D};
constexpr uint32_t MAP_TYPES_WITH_LINK[] = {MISSION_TEAM_ARENA, MISSION_MARKET};
}

ModelLocationId CharView::LinkLocation(LinkKind kind, HModel linked, uint32_t index) const
{
    const LinkPlaces& places = PLACES[kind];
    ModelLocationId location = index ? places.second : places.first;
    if (location == OWN)
        location = ModelGetLinkLocation(linked);
    const CharAnimTable* table = AnimTable();
    return location != MODEL_LOCATION_NONE && table && table->HasLinkLocation(location) ? location : MODEL_GROUND;
}

bool CharView::AttachLink(LinkKind kind, uint32_t key, FileId file, float linkScale, uint32_t linkFlags)
{
    const auto isSame = [&](const CharLink& link) { return link.kind == kind && link.key == key && !link.isFading; };
    if (isDead || !ED_CHECK(kind < LINK_KINDS) || (!(linkFlags & LINK_UNLOADED) && !ModelPreload(file)) ||
        (linkFlags & LINK_ONCE && std::ranges::any_of(m_links, isSame)))
        return false;
    if (const float own = ModelGetDefaultScale(model.get()); own != 1)
        linkScale = own;
    CharLink link{.kind = kind, .key = key};
    for (uint32_t i = 0; i < (PLACES[kind].second == MODEL_LOCATION_NONE ? 1 : 2); ++i)
    {
        Owned<HModel>& linked = link.models[i];
        linked.reset(ModelCreate(file, {}, MODEL_NO_IMPOSTOR));
        if (linkScale > 0 && linkScale < MODEL_SCALE_END && linkScale != 1)     // a body may be of any size
            ModelSetScale(linked.get(), linkScale);
        ModelSetRenderGroup(linked.get(), RENDER_GROUP);
        ModelLink(model.get(), LinkLocation(kind, linked.get(), i), linked.get(), MODEL_LINK_OWN_OPACITY);
    }
    m_links.push_back(std::move(link));
    return true;
}

void CharView::Unlink(const CharLink& link)
{
    for (uint32_t i = 0; i < std::size(link.models); ++i)
        if (const HModel linked = link.models[i].get())
            ModelUnlink(model.get(), LinkLocation(link.kind, linked, i), linked);
}

// What still has particles in the air stays until they are gone.
bool CharView::Retire(CharLink& link)
{
    float seconds = 0;
    for (const Owned<HModel>& linked : link.models)
        if (linked)
            seconds = std::max(seconds, ModelRetire(linked.get(), true));
    if (!(seconds > 0))
        return true;
    link.isFading = true;
    ScheduleTrigger(seconds, AtLinkGone{{}, link.kind, link.key});
    return false;
}

template <typename Test>
void CharView::RemoveLinksIf(Test test)
{
    std::erase_if(m_links,
                  [&](CharLink& link)
                  {
                      const bool isGone = test(link);
                      if (isGone)
                          Unlink(link);
                      return isGone;
                  });
}

void CharView::RemoveLink(LinkKind kind, uint32_t key)
{
    RemoveLinksIf([&](CharLink& link)
                  { return link.kind == kind && link.key == key && !link.isFading && Retire(link); });
}

void CharView::RemoveLinks(bool isImmediate, LinkKind kept)
{
    RemoveLinksIf([&](CharLink& link)
                  { return link.kind != kept && (isImmediate || (!link.isFading && Retire(link))); });
}

void CharView::FinishLinkRemoval(uint32_t kind, uint32_t key)
{
    RemoveLinksIf([&](const CharLink& link) { return link.isFading && link.kind == kind && link.key == key; });
}

// --- What hangs there by itself ---

void CharView::LinkMapType()
{
    if (player != PlayerId{} && std::ranges::count(MAP_TYPES_WITH_LINK, AvMapGetType()))
        AttachLink(LINK_MAP_TYPE, 0, FILE_MAP_TYPE_LINK, 1, LINK_ONCE | LINK_UNLOADED);
}

void CharView::LinkState()
{
    AttachLink(LINK_STATE, 0, FILE_STATE_LINK, 1, LINK_ONCE | LINK_UNLOADED);
}

void CharView::LinkAnew()
{
    LinkMapType();
    if (data.stateFlags & CHAR_LINKED)
        LinkState();
    if (bang)
        ShowBang(*bang);
}

void CharView::ShowBang(uint32_t number)
{
    if (number >= NPC_MARK_COUNT)
        return;
    const ConstNpcBang& mark = ConstNpcBangGet(number);
    const uint32_t is = Definition().flags;
    RemoveLinksIf([&](CharLink& link)
                  { return link.kind == LINK_BANG && link.key != number && !link.isFading && Retire(link); });
    AttachLink(LINK_BANG, number,
               is & CHAR_BANG_A   ? mark.fileFlag40
               : is & CHAR_BANG_B ? mark.fileFlag80
                                  : mark.file,
               1, LINK_ONCE | LINK_UNLOADED);
    bang = number;
    Refilter();
}

void CharView::HideBangs()
{
    RemoveLinksIf([&](CharLink& link) { return link.kind == LINK_BANG && !link.isFading && Retire(link); });
    bang.reset();
    Refilter();
}

// --- Gestures ---

void CharView::LinkGestureAura()
{
    if (formComposite || hasGestureLinks)
        return;
    const uint32_t profession = IdNumber(Definition().profession);
    AttachLink(LINK_GESTURE, 0, FILE_GESTURE_AURAS[profession < std::size(FILE_GESTURE_AURAS) ? profession : 0], 1,
               LINK_ONCE | LINK_UNLOADED);
    hasGestureLinks = true;
}

bool CharView::LinkGestureWeapon()
{
    constexpr uint32_t FIRST = 9;
    const uint32_t number = IdNumber(Definition().profession) - FIRST;
    if (formComposite || hasGestureLinks || number >= std::size(FILE_GESTURE_WEAPONS))
        return false;
    AttachLink(LINK_AURA, GESTURE_WEAPON, FILE_GESTURE_WEAPONS[number], 1, LINK_ONCE | LINK_UNLOADED);
    hasGestureLinks = true;
    return true;
}

bool CharView::SpawnSpirit()
{
    constexpr uint32_t FIRST = 7;
    const uint32_t number = IdNumber(Definition().profession) - FIRST;
    if (formComposite || hasGestureLinks || number >= std::size(FILE_SPIRITS))
        return false;
    if (m_spirit != AvGhostId{})
        return true;
    m_spirit =
        AvGhostCreateFromFile(FILE_SPIRITS[number][Sex() ? 1 : 0], position, SPIRIT_SEQUENCE, INFINITY, GHOST_IS_THERE);
    AvGhostSetDirection(m_spirit, facing);
    return m_spirit != AvGhostId{};
}

void CharView::EndSpirit()
{
    if (m_spirit != AvGhostId{})
        AvGhostEnd(std::exchange(m_spirit, {}));
}

void CharView::EndGesture()
{
    EndSpirit();
    if (!std::exchange(hasGestureLinks, false))
        return;
    RemoveLink(LINK_GESTURE);
    RemoveLink(LINK_AURA, GESTURE_WEAPON);
}
