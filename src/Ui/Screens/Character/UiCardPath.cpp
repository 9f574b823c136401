#include "Ui/Screens/Character/UiCardPath.h"

#include "Base/Error/Check.h"
#include "Graphics/Core/GrMatrix.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;
constexpr float FACE = 0.875f;     // of a card's size: within the border
constexpr float FACE_DEPTH = -0.005f;
constexpr uint32_t FIRST_FRAMES = 2;
}

// --- The path ---

UiCardPath::UiCardPath(const UiCardSelectParams& params, float aspect)
{
    // Cards are never cut off above and below: in wide frames the view shows more than they need.
    constexpr float LEAST_WIDTH = 2, WIDE_ANGLE = 1.309f, ROOM = 1.2f;
    const float slope = std::tan(WIDE_ANGLE / 2) / 2;
    const bool isHighEnough = LEAST_WIDTH / aspect > ROOM * params.height;
    const float width = isHighEnough ? LEAST_WIDTH : aspect * ROOM * params.height;
    m_fieldOfView = isHighEnough ? WIDE_ANGLE : 2 * std::atan(slope * width);

    const uint32_t count = std::max(params.positions, 3u) - 1;
    const float half = (params.width + width) / 2;
    for (uint32_t i = 0; i < count; ++i)
    {
        const float angle = PI * static_cast<float>(i) / static_cast<float>(count - 1);
        m_points.push_back({-half * std::cos(angle), 0,
                            params.endDepth + std::sin(angle) * (params.centreDepth - params.endDepth) * half});
    }
}

// A curve through all points.
UiCardPlace UiCardPath::At(float way) const
{
    const float along = std::clamp(way, 0.0f, 1.0f) * static_cast<float>(m_points.size() - 1);
    const auto from = static_cast<size_t>(along);
    const size_t to = std::min(from + 1, m_points.size() - 1);
    const Vec3 &b = m_points[from], &c = m_points[to];
    const Vec3 &a = m_points[from ? from - 1 : 0], &d = m_points[std::min(to + 1, m_points.size() - 1)];
    const float t = along - static_cast<float>(from);
    const Vec3 c1 = 0.5f * (c - a), c2 = a - 2.5f * b + 2 * c - 0.5f * d, c3 = 0.5f * (3 * b - a - 3 * c + d);
    return {b + t * (c1 + t * (c2 + t * c3)), c1 + t * (2 * c2 + 3 * t * c3)};
}

// --- Where the cards are ---

float UiCardRow::Way(uint32_t card) const
{
    const float middle = (static_cast<float>(cards.size()) - 1) / 2;
    return 0.5f + (static_cast<float>(card) - middle) * Step() + m_scroll.current;
}

bool UiCardRow::IsOnPath(uint32_t card) const
{
    const float way = Way(card);
    return card < cards.size() && way >= 0 && way <= 1;
}

GrMatrix UiCardRow::Place(const UiCardPath& path, uint32_t card) const
{
    const UiCardPlace place = path.At(Way(card));
    const Vec3 t = Vec3LengthSquared(place.tangent) < 1e-8f ? Vec3{1, 0, 0} : Vec3Normalize(place.tangent);
    const Vec3 n = Vec3Normalize({-t.z, 0, t.x}), u = Vec3Cross(n, t);
    // Tilted back by what is missing of the deal.
    const float angle = (cards[card].deal.current - 1) * PI / 2, sine = std::sin(angle), cosine = std::cos(angle);
    const Vec3 up = cosine * u + sine * n, out = cosine * n - sine * u;
    const Vec3& p = place.position;
    return {{{t.x, up.x, out.x, p.x}, {t.y, up.y, out.y, p.y}, {t.z, up.z, out.z, p.z}}, GR_MATRIX_ROTATED};
}

Rect UiCardRow::Face() const
{
    const float x = FACE * m_params.width / 2, y = FACE * m_params.height / 2;
    return {-x, -y, x, y};
}

int32_t UiCardRow::Pick(const UiCardPath& path, const Vec3& origin, const Vec3& direction) const
{
    const Rect face = Face();
    for (uint32_t card = 0; card < cards.size(); ++card)
    {
        if (!IsOnPath(card) || cards[card].deal.current <= 0)
            continue;
        const GrMatrix place = Place(path, card);
        const float scale = cards[card].scale.current;
        const Vec3 from = GrMatrixInverseTransformPoint(place, origin) / scale;
        const Vec3 way = GrMatrixInverseTransformVector(place, direction) / scale;
        if (way.z == 0 || (FACE_DEPTH - from.z) / way.z < 0)
            continue;
        const Vec3 hit = from + way * ((FACE_DEPTH - from.z) / way.z);
        if (hit.x >= face.x0 && hit.x <= face.x1 && hit.y >= face.y0 && hit.y <= face.y1)
            return static_cast<int32_t>(card);
    }
    return -1;
}

// --- Dealing ---

// The cards follow each other within half a second.
uint32_t UiCardRow::Deal(float seconds)
{
    constexpr float ALL_SECONDS = 0.5f;
    if (m_frames < FIRST_FRAMES)
        ++m_frames;
    else
        m_seconds += seconds;
    uint32_t taken = 0;
    const float last = std::max(static_cast<float>(cards.size()) - 1, 1.0f);
    for (uint32_t i = 0; i < cards.size(); ++i)
    {
        UiCardMotion& card = cards[i];
        if (m_seconds <= ALL_SECONDS * static_cast<float>(i) / last)
            break;
        SmoothValueUpdate(card.deal, seconds);
        taken += !(card.flags & UI_CARD_DEALT);
        card.flags |= UI_CARD_DEALT;
    }
    return taken;
}

void UiCardRow::RestartDeal()
{
    m_frames = 0;
    m_seconds = 0;
    for (UiCardMotion& card : cards)
    {
        card.deal.current = 0;
        card.flags &= ~UI_CARD_DEALT;
    }
}

// --- Scrolling ---

void UiCardRow::Scroll(float seconds, std::optional<float> mouse)
{
    constexpr float EDGE = 0.75f, STILL = 0.001f, SPEED = 8;
    SmoothValueUpdate(m_scroll, seconds);
    if (mouse && std::abs(m_scroll.current - m_scroll.target) < STILL)
    {
        const float beyond = std::max(std::abs(*mouse) - EDGE, 0.0f) * 4;
        const float way = SPEED * seconds * beyond * beyond / static_cast<float>(m_params.positions);
        m_scroll.current += *mouse < 0 ? way : -way;
        m_scroll.target = m_scroll.current;
    }
    Clamp();
}

// Few cards stay in the middle; of many the first and the last one don't leave the edges.
void UiCardRow::Clamp()
{
    const auto count = static_cast<float>(cards.size()), positions = static_cast<float>(m_params.positions);
    const float most =
        cards.size() + 2 <= m_params.positions ? 0 : std::max(((count - 1) / 2 - (positions / 2 - 2)) * Step(), 0.0f);
    m_scroll.current = std::clamp(m_scroll.current, -most, most);
    m_scroll.target = std::clamp(m_scroll.target, -most, most);
}

void UiCardRow::ScrollToChosen()
{
    constexpr float EDGE = 0.1f;
    if (chosen < 0 || static_cast<size_t>(chosen) >= cards.size())
        return;
    const float way = Way(static_cast<uint32_t>(chosen));
    if (way >= EDGE && way <= 1 - EDGE)
        return;
    int32_t first = 0;
    while (static_cast<size_t>(first) < cards.size() && !IsOnPath(static_cast<uint32_t>(first)))
        ++first;
    const int32_t to = way > 0.5f ? first + static_cast<int32_t>(m_params.positions) - 3 : first + 1;
    const float wayTo = Way(0) + static_cast<float>(to) * Step();
    m_scroll.target = m_scroll.current - (way - wayTo);
}

int32_t UiCardRow::FindNext(bool isForward) const
{
    const auto count = static_cast<int32_t>(cards.size());
    if (!count)
        return -1;
    int32_t card = chosen < 0 ? (isForward ? count - 1 : 0) : chosen % count;
    for (int32_t i = 0; i < count; ++i)
    {
        card = (card + (isForward ? 1 : count - 1)) % count;
        if (cards[static_cast<size_t>(card)].flags & UI_CARD_ENABLED)
            return card;
    }
    return -1;
}
