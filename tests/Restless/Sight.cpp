#include "Sight.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Graphics/Core/GrTrans.h"
#include "Messages/ItemType.h"
#include "Ui/BareControls/CtlList.h"
#include "Ui/Frame/FrInt.h"
#include "Ui/Game/Shared/Camera/GmCam.h"
#include "Ui/Game/Shared/Item/GmCtlItemImage.h"
#include "Ui/Game/View/GmView.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cxxabi.h>
#include <memory>

namespace
{
constexpr const char* WINDOWS[] = {
#define GM_WINDOW(name, ...) #name,
#include "Ui/Game/Shared/Window/GmWindowRows.inc"
};
constexpr uint32_t FIRST_LISTED = 1000;     // ids from here on are those of entries, of which there can be many

std::string NameOf(const CtlInstance& object)
{
    const std::unique_ptr<char, decltype(&std::free)> text(
        abi::__cxa_demangle(typeid(object).name(), nullptr, nullptr, nullptr), &std::free);
    std::string name = text ? text.get() : "?";
    name.erase(std::min(name.find('<'), name.size()));
    return name.substr(name.rfind(':') + 1);
}

template <typename Fits>
const FrHandler* FindHandler(const FrFrame& frame, const Fits& fits)
{
    for (const FrHandler* handler = frame.top; handler; handler = handler->below)
        if (fits(*handler))
            return handler;
    return nullptr;
}
template <typename Message>
bool Hears(const FrFrame& frame)
{
    return FindHandler(frame,
                       [](const FrHandler& handler) {
                           return std::ranges::any_of(handler.proc.rows, [](const FrRowData& row)
                                                      { return row.type == &FR_TYPE<Message>; });
                       });
}

const char* GroupOf(ItemId item)
{
    if (ItCliItemGetEquipSlot(item) != ITEM_SLOT_NONE)
        return "worn";
    if (ItCliItemIsEquippable(item))
        return "gear";
    switch (ItCliItemGetData(item).type)
    {
    case ITEM_TYPE_BAG:
        return "bag";
    case ITEM_TYPE_BOOK:
        return "book";
    case ITEM_TYPE_DYE:
        return "dye";
    case ITEM_TYPE_KIT:
        return "kit";
    case ITEM_TYPE_MATERIAL:
        return "material";
    case ITEM_TYPE_TOME:
        return "tome";
    case ITEM_TYPE_UPGRADE:
        return "upgrade";
    case ITEM_TYPE_USABLE:
        return "usable";
    default:
        return "thing";
    }
}

bool IsWithItem(const FrFrame& frame)
{
    return FindHandler(frame, [](const FrHandler& handler) { return &handler.proc == &GmCtlItemImageProc; });
}
ItemId ItemIn(const FrFrame& frame)
{
    GmItemImageGetMsg get = {};
    FrSendMessage(frame.id, get);
    return ItemId{get.item};
}

std::string KindOf(const FrFrame& frame)
{
    if (frame.id == GmViewGetFrame())
        return "World";
    const FrHandler* handler = FindHandler(frame, [](const FrHandler& each) { return each.object != nullptr; });
    std::string kind = handler ? NameOf(*handler->object) : "frame";
    if (!IsWithItem(frame))
        return kind;
    const ItemId item = ItemIn(frame);
    return kind + ' ' + (ItCliItemExists(item) ? GroupOf(item) : "empty");
}

std::string PlaceOf(const FrFrame& frame)
{
    if (!frame.parent)
        return "screen";
    constexpr uint32_t FIRST = GmChildId(GmWindow{});
    if (frame.parent->id == GmViewGetFrame() && frame.childId - FIRST < std::size(WINDOWS))
        return WINDOWS[frame.childId - FIRST];
    return PlaceOf(*frame.parent) + '.' + std::to_string(frame.childId);
}

// Where it isn't hidden by the borders of what it lies in.
Rect SeenPartOf(const FrFrame& frame)
{
    return {std::max(frame.outer.x0, frame.clip.x0), std::max(frame.outer.y0, frame.clip.y0),
            std::min(frame.outer.x1, frame.clip.x1), std::min(frame.outer.y1, frame.clip.y1)};
}

void Collect(FrFrame& frame, std::vector<Thing>& things, FrFrame** modal)
{
    constexpr float LEAST = 3;     // units that one can still hit
    if (frame.hasEnded || frame.state & (FR_STATE_UNSEEN | FR_STATE_DESTROYING) || !(frame.state & FR_STATE_ALIVE))
        return;
    if (modal && frame.style & FR_STYLE_MODAL)
        *modal = &frame;
    const FrArea size = FrAreaOf(SeenPartOf(frame));
    if (size.width >= LEAST && size.height >= LEAST && frame.mouseMask & (FR_MOUSE_LEFT | FR_MOUSE_DROP) &&
        !(frame.state & FR_STATE_DISABLED))
    {
        Thing thing = {.frame = frame.id, .place = PlaceOf(frame), .kind = KindOf(frame)};
        thing.canBeTaken = Hears<FrDragEndMsg>(frame) && !thing.kind.ends_with(" empty");
        thing.takesThings = frame.mouseMask & FR_MOUSE_DROP;
        thing.takesText = Hears<FrCharMsg>(frame);
        thing.hasRows = Hears<CtlListHitMsg>(frame);
        if (!thing.canBeTaken && !thing.takesThings && frame.childId < FIRST_LISTED && frame.parent)
            thing.kind += '#' + std::to_string(frame.childId) + " in " + KindOf(*frame.parent);
        things.push_back(std::move(thing));
    }
    for (FrFrame& child : FrWalk(frame.children))
        Collect(child, things, modal);
}
}

// --- Who and what stands on the map ---

namespace
{
const char* KindOf(AgentId agent)
{
    if (AvAgentGetKind(agent) != AV_KIND_CHARACTER)
        return AvAgentGetKind(agent) == AV_KIND_GADGET ? "gadget" : "lying";
    switch (AvCharGetAllegiance(agent))
    {
    case Allegiance::FRIEND:
        return "friend";
    case Allegiance::ENEMY:
        return "foe";
    default:
        return "other";
    }
}

// In one word: "@Storage_Keeper".
std::string PlaceOf(AgentId agent)
{
    std::string name;
    const auto take = [](uintptr_t param, const char16_t* text)
    {
        char utf8[200];
        StrToUtf8(utf8, text, sizeof utf8);
        *reinterpret_cast<std::string*>(param) = utf8;
    };
    const CodedText coded = AvAgentGetKind(agent) == AV_KIND_CHARACTER ? CharCliAgentFindName(agent) : CodedText();
    if (coded)
    {
        TextDecodeStart(coded, take, reinterpret_cast<uintptr_t>(&name));
        TextDecodeCancel(take, reinterpret_cast<uintptr_t>(&name));     // its texts aren't there yet
    }
    std::ranges::replace_if(
        name, [](char letter) { return letter == ' ' || letter == '.'; }, '_');
    return '@' + (name.empty() ? KindOf(agent) : name);
}

std::vector<AgentId> NearestFirst()
{
    std::vector<AgentId> agents = AvEnumAgents(FILTER_UNDER_MOUSE | FILTER_NOT_VIEW_AGENT);
    const Vec3 here = AvAgentIsValid(AvGetViewAgent()) ? AvAgentGetPosition(AvGetViewAgent()) : Vec3{};
    std::ranges::sort(agents, {}, [&](AgentId agent) { return Vec3LengthSquared(AvAgentGetPosition(agent) - here); });
    return agents;
}

// The middle of its body; none when that isn't on the screen.
std::optional<Spot> SpotOf(AgentId agent)
{
    Vec3 point = AvAgentGetPosition(agent);
    point.z -= AvAgentGetHeight(agent) / 2;
    GmCamAim();
    GrTransTransformPoints(GR_TRANS_VIEW, false, {&point, 1});
    GrTransTransformPoints(GR_TRANS_PROJECTION, false, {&point, 1});
    if (point.z <= 0 || std::abs(point.x) >= point.z || std::abs(point.y) >= point.z)
        return {};
    return Spot{(point.x / point.z + 1) / 2, (point.y / point.z + 1) / 2};
}

void CollectAgents(std::vector<Thing>& things)
{
    if (GmViewGetFrame() == FrameId{})
        return;
    for (const AgentId agent : NearestFirst())
        if (const std::optional<Spot> spot = SpotOf(agent))
        {
            Thing thing = {.frame = GmViewGetFrame(), .place = PlaceOf(agent), .kind = KindOf(agent), .spot = spot};
            thing.takesThings = AvAgentGetKind(agent) == AV_KIND_GADGET;
            things.push_back(std::move(thing));
        }
}
}

std::optional<Spot> SightSpotOf(const std::string& place)
{
    for (const AgentId agent : NearestFirst())
        if (PlaceOf(agent) == place)
            if (const std::optional<Spot> spot = SpotOf(agent))
                return spot;
    return {};
}

Sight SightNow()
{
    Sight sight;
    FrFrame* modal = nullptr;
    if (FrFrame* root = FrGetRoot())
        Collect(*root, sight.things, &modal);
    CollectAgents(sight.things);
    if (modal)
        sight = {SightOf(modal->id), true};
    return sight;
}

std::vector<Thing> SightOf(FrameId window)
{
    std::vector<Thing> things;
    if (FrFrame* frame = FrFind(window))
        Collect(*frame, things, nullptr);
    return things;
}

FrameId SightFind(const std::string& place)
{
    size_t end = std::min(place.find('.'), place.size());
    FrameId frame = FR_ROOT;
    if (place.starts_with('@'))
        return SightSpotOf(place) ? GmViewGetFrame() : FrameId{};
    const auto* window = std::ranges::find(WINDOWS, place.substr(0, end));
    if (window != std::end(WINDOWS))
        frame = GmWindowFind(GmWindow(window - WINDOWS));
    while (end < place.size() && frame != FrameId{})
    {
        uint32_t child = 0;
        end = size_t(std::from_chars(place.data() + end + 1, place.data() + place.size(), child).ptr - place.data());
        frame = FrGetChild(frame, child);
    }
    return frame;
}

std::string SightDescribe(FrameId frame)
{
    const FrFrame* found = FrFind(frame);
    return found ? KindOf(*found) : "nothing";
}

std::vector<Spot> SightRows(FrameId list)
{
    constexpr int32_t NONE = -1;
    const FrFrame* frame = FrFind(list);
    if (!frame)
        return {};
    const int32_t first = FrTestStyle(list, CTL_LIST_HEADER) ? 1 : 0;
    const Rect client = frame->client, seen = SeenPartOf(*frame);
    const FrArea size = FrAreaOf(client);
    std::vector<Spot> rows;
    int32_t last = NONE;
    float top = 0;
    for (float y = size.height; y >= 0; --y)
    {
        const int32_t row = y > 0 ? FrSendMessage(list, CtlListHitMsg{{size.width / 2, y}}).row : NONE;
        if (row == last)
            continue;
        if (last >= first)
            rows.push_back({0.5f, (client.y0 + (top + y) / 2 - seen.y0) / (seen.y1 - seen.y0)});
        last = row;
        top = y;
    }
    return rows;
}

Pixel SightPixel(FrameId frame, Spot spot)
{
    const FrFrame* found = FrFind(frame);
    if (!found)
        return {};
    const Rect seen = SeenPartOf(*found);
    const float x = seen.x0 + (seen.x1 - seen.x0) * spot.x, y = seen.y0 + (seen.y1 - seen.y0) * spot.y;
    return {int(x / FrGetPixelSize()), int((FrGetScreenSize().height - y) / FrGetPixelSize())};
}

namespace
{
const FrFrame* FindAt(FrameId frame, Spot spot, bool forThings)
{
    const Pixel pixel = SightPixel(frame, spot);
    const FrArea screen = FrGetScreenSize();
    EvtMouse event = {};
    event.x = (float(pixel.x) + 0.5f) * FrGetPixelSize() / screen.width;
    event.y = 1 - (float(pixel.y) + 0.5f) * FrGetPixelSize() / screen.height;
    return FrMouseFind(event, forThings ? FR_MOUSE_DROP : FR_MOUSE_LEFT).frame;
}
}

bool SightIsFree(FrameId frame, Spot spot, bool forThings)
{
    const FrFrame* hit = FindAt(frame, spot, forThings);
    return hit && hit->id == frame;
}

std::string SightWindowBefore(FrameId frame)
{
    const FrFrame* hit = FindAt(frame, {}, false);
    const std::string place = hit ? PlaceOf(*hit) : "", window = place.substr(0, place.find('.'));
    const FrFrame* own = FrFind(frame);
    const bool isOther = own && !PlaceOf(*own).starts_with(window);
    return isOther && std::ranges::find(WINDOWS, window) != std::end(WINDOWS) ? window : "";
}

const char* SightWindowName(uint32_t window)
{
    return WINDOWS[window];
}
