#include "Ui/Game/Tag/AtTag.h"

#include "AgentView/AvApi.h"
#include "Events/GameShow.h"
#include "Events/WindowEvents.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/Game/Shared/Window/GmChild.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace
{
std::vector<AtTag*> s_tags;     // in the order in which they were made

// --- All tags of a frame; the arrays keep their room ---

std::vector<Vec3> s_points;
std::vector<AtStanding> s_standing;
std::vector<uint64_t> s_order;     // from the lowest up: a height (OrderOf), below it the index
std::vector<Rect> s_placed;        // by their upper edges, so few are looked at for each

// Numbers in the order of their heights, since these are sorted much faster.
uint32_t OrderOf(float height)
{
    const auto bits = std::bit_cast<uint32_t>(height + 0.0f);     // -0 is 0
    constexpr uint32_t SIGN = 1u << 31;
    return bits & SIGN ? ~bits : bits | SIGN;
}

bool Overlap(const Rect& a, const Rect& b)
{
    return a.y0 < b.y1 && b.y0 < a.y1 && a.x0 < b.x1 && b.x0 < a.x1;     // most lie higher or lower
}

void Lift(Rect& rect, float by)
{
    rect.y0 += by;
    rect.y1 += by;
}

// Whole on the screen from left to right.
Rect KeepOnScreen(Rect rect, float width)
{
    const float move = rect.x1 > width - 1 ? width - 1 - rect.x1 : rect.x0 < 1 ? 1 - rect.x0 : 0;
    rect.x0 += move;
    rect.x1 += move;
    return rect;
}
}

// --- One tag ---

AtTag::AtTag()
{
    s_tags.push_back(this);
}

AtTag::~AtTag()
{
    std::erase(s_tags, this);
}

Vec3 AtTag::AnchorPoint() const
{
    constexpr float OVER = 12, UNDER = 2;
    Vec3 point = AvAgentGetPosition(m_agent);
    if (m_anchor == AtAnchor::FEET)
        point.z += UNDER;
    else
        point.z -= AvAgentGetHeight(m_agent) * (m_anchor == AtAnchor::HEAD ? 1 : 0.75f) + OVER;
    return point;
}

void AtTag::Show(bool isSeen)
{
    if (std::exchange(m_isSeen, isSeen) != isSeen)
        FrShow(Frame(), isSeen);
}

void AtTag::MoveTo(Vec2 position)
{
    position = FrSnapPointToPixel(position);
    if (position.x == m_position.x && position.y == m_position.y)
        return;
    m_position = position;
    FrSetPosition(Frame(), position);
}

Rect AtTag::Around(const Vec2& middle, const FrArea& size)
{
    return {middle.x - size.width / 2, middle.y - size.height / 2, middle.x + size.width / 2,
            middle.y + size.height / 2};
}

Rect AtTag::Place(const Vec2& anchor)
{
    return Around(anchor, FrGetSize(Frame()));
}

void AtTag::Press(const FrPressMsg& in)
{
    if (m_isClickable && in.button == OsMouseButton::LEFT && AvAgentIsValid(m_agent))
        GamePost(AgentChosen{CHOSEN_BY_CLICK | (in.isDouble ? CHOSEN_TWICE : 0u), m_agent});
}

// Everybody hears when the mouse leaves, also because the agent has gone. Tags come and stand as this machine shows them.
void AtTag::Hover(const FrHoverMsg& in)
{
    if (!in.isOver)
        GameShow(TagHovered{});
    else if (m_isClickable && AvAgentIsValid(m_agent))
        GameShow(TagHovered{m_agent});
}

static constexpr FrRow<AtTag> ROWS[] = {
    FrOn<FrPressMsg, &AtTag::Press>,
    FrOn<FrHoverMsg, &AtTag::Hover>,
};
constinit const FrRows AtTag::SHARED = ROWS;

// --- All of them ---

void AtLiftApart(std::span<AtStanding> tags)
{
    s_order.clear();
    for (uint32_t tag = 0; tag < tags.size(); ++tag)
        s_order.push_back(uint64_t{OrderOf(tags[tag].rect.y0 + tags[tag].rect.y1)} << 32 | tag);
    std::ranges::sort(s_order);

    s_placed.clear();
    for (const uint64_t tag : s_order)
    {
        Rect& rect = tags[static_cast<uint32_t>(tag)].rect;
        for (size_t below = s_placed.size(); below-- > 0 && s_placed[below].y1 > rect.y0;)
            if (Overlap(rect, s_placed[below]))
            {
                Lift(rect, s_placed[below].y1 - rect.y0);
                below = s_placed.size();     // rising, it may meet others
            }
        auto place = s_placed.end();     // hardly ever far from there
        while (place != s_placed.begin() && place[-1].y1 > rect.y1)
            --place;
        s_placed.insert(place, rect);
    }
}

bool AtIsNearAnchor(const AtStanding& tag)
{
    constexpr float MOST_LINES = 8;
    return tag.rect.y0 - tag.anchor.y < MOST_LINES * (tag.rect.y1 - tag.rect.y0);
}

void AtUpdate(float seconds)
{
    for (size_t i = 0; i < s_tags.size();)
    {
        AtTag* tag = s_tags[i];
        if (tag->Step(seconds))
        {
            ++i;
            continue;
        }
        s_tags.erase(s_tags.begin() + static_cast<ptrdiff_t>(i));
        FrDestroy(tag->Frame());
    }

    const FrArea view = FrGetSize(GmViewGetFrame());
    s_points.clear();
    for (const AtTag* tag : s_tags)
        s_points.push_back(AvAgentIsValid(tag->Agent()) ? tag->AnchorPoint() : Vec3{INFINITY, 0, 0});
    GrTransTransformPoints(GR_TRANS_VIEW, false, s_points);
    GrTransTransformPoints(GR_TRANS_PROJECTION, false, s_points);

    s_standing.clear();
    for (size_t i = 0; i < s_tags.size(); ++i)
    {
        AtTag& tag = *s_tags[i];
        const Vec3& point = s_points[i];     // the third is how far away it is
        const bool isSeen =
            point.z > 0 && std::abs(point.x) <= point.z && std::abs(point.y) <= point.z && tag.HasSize();
        if (!isSeen || tag.Floats())
            tag.Show(isSeen);
        if (!isSeen)
            continue;
        const Vec2 anchor = {(point.x / point.z + 1) / 2 * view.width, (point.y / point.z + 1) / 2 * view.height};
        const Rect place = KeepOnScreen(tag.Place(anchor), view.width);
        if (tag.Floats())
            tag.MoveTo({place.x0, place.y0});
        else
            s_standing.push_back({&tag, anchor, place});
    }
    AtLiftApart(s_standing);
    for (const AtStanding& standing : s_standing)
    {
        standing.tag->Show(AtIsNearAnchor(standing));
        standing.tag->MoveTo({standing.rect.x0, standing.rect.y0 - standing.tag->Below()});
        standing.tag->Placed(standing.anchor);
    }
}
