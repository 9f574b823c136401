#include "Ui/Screens/Character/UiPregameCam.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;
constexpr float SMOOTH_SECONDS = 1, WIDE = 1.3089969f, NARROW = 0.87266463f, PITCH = 0.0190058f;
constexpr float NEAREST = 85, FARTHEST = 250;
constexpr Vec2 LOGIN_OFFSET = {-50, 75};

enum Allowed : uint32_t
{
    PITCHES = 0x1,
    TURNS = 0x2,
    ZOOMS = 0x4
};
constexpr uint32_t ALLOWED[] = {0, TURNS, PITCHES | TURNS | ZOOMS, PITCHES | TURNS | ZOOMS};

void Jump(SmoothValue& value, float to)
{
    value.current = value.target = to;
}
}

UiPregameCam::UiPregameCam()
{
    for (SmoothValue* value : {&m_pitch, &m_yaw, &m_distance, &m_angle, &m_side, &m_height})
        value->smoothTime = SMOOTH_SECONDS;
    Jump(m_side, LOGIN_OFFSET.x);
    Jump(m_height, LOGIN_OFFSET.y);
    Jump(m_distance, 100);
    Jump(m_angle, WIDE);
}

void UiPregameCam::Show(UiPregameCamera preset)
{
    const bool comesFromLogin = m_preset == UiPregameCamera::LOGIN;
    m_preset = preset;
    m_angle.target = preset == UiPregameCamera::FACE ? NARROW : WIDE;
    switch (preset)
    {
    case UiPregameCamera::LOGIN:
        m_pitch.target = 0;
        m_distance.target = 100;
        return;
    case UiPregameCamera::BODY:
        m_pitch.target = PITCH;
        m_distance.target = 120;
        return;
    case UiPregameCamera::FACE:
        m_pitch.target = PITCH;
        m_distance.target = 85;
        m_yaw.target = 0;
        return;
    case UiPregameCamera::CHOOSING:
        if (!comesFromLogin)
            return;
        m_pitch.target = PITCH;
        m_yaw.target = 0;
        m_isFitted = true;
    }
}

void UiPregameCam::Frame(const UiChHeights& figure, float aspect, float covered)
{
    if (m_preset == UiPregameCamera::LOGIN)
    {
        m_side.target = LOGIN_OFFSET.x;
        m_height.target = LOGIN_OFFSET.y;
        return;
    }
    const float half = std::atan(std::tan(m_angle.target / 2) / std::sqrt(aspect * aspect + 1));
    if (m_preset == UiPregameCamera::CHOOSING)
        return FrameWhole(figure, std::tan(half), covered);
    // What is seen of an upright line through the figure.
    const float seen = 2 * m_distance.target * std::sin(half) * std::cos(m_pitch.target);
    m_side.target = 0;
    if (m_preset == UiPregameCamera::BODY)
        m_height.target = 0.8f * seen >= figure.most ? figure.most / 2 : figure.most - 0.4f * seen;
    else
        m_height.target = figure.now > seen ? figure.now - seen / 2 : figure.now / 2;
}

// From head to foot between the title and what covers the lower part. Everybody is seen from as far as the tallest body
// needs, so that small ones look small. Who comes too near to see all sees the head.
void UiPregameCam::FrameWhole(const UiChHeights& figure, float slope, float covered)
{
    constexpr float ABOVE = 0.11f, BELOW = 0.03f;     // what stays free, as parts of the screen
    const float feet = covered + BELOW, head = 1 - ABOVE;
    if (m_isFitted)
        m_distance.target = std::clamp(figure.most / (head - feet) / (2 * slope), NEAREST, FARTHEST);
    const float seen = 2 * m_distance.target * slope;
    m_side.target = 0;
    m_height.target = std::max((0.5f - feet) * seen, figure.now - (head - 0.5f) * seen);
}

void UiPregameCam::Turn(float x, float y)
{
    constexpr float YAW_SPEED = 2.1048672f, PITCH_SPEED = -1.5707964f, LOWEST = -0.24504423f, HIGHEST = 0.9424779f;
    const uint32_t allowed = ALLOWED[static_cast<size_t>(m_preset)];
    if (allowed & TURNS)
        Jump(m_yaw, std::remainder(m_yaw.current + x * YAW_SPEED, 2 * PI));
    if (allowed & PITCHES)
        Jump(m_pitch, std::clamp(m_pitch.current + y * PITCH_SPEED, LOWEST, HIGHEST));
}

void UiPregameCam::Zoom(float distance)
{
    if (!(ALLOWED[static_cast<size_t>(m_preset)] & ZOOMS))
        return;
    m_isFitted = false;
    Jump(m_distance, std::clamp(m_distance.current + distance, NEAREST, FARTHEST));
}

void UiPregameCam::Update(float seconds)
{
    constexpr float LOGIN_TURN = 0.01f;     // radians a second
    if (m_preset == UiPregameCamera::LOGIN)
        Jump(m_yaw, std::remainder(m_yaw.current + LOGIN_TURN * seconds, 2 * PI));
    for (SmoothValue* value : {&m_pitch, &m_yaw, &m_distance, &m_angle, &m_side, &m_height})
        SmoothValueUpdate(*value, seconds);
}

// Before the figure, which looks at the camera when nobody has turned it. z grows downward.
UiPregameCam::View UiPregameCam::Look(const UiChPlace& stand, float SmoothValue::*when) const
{
    const float turn = std::atan2(stand.direction.y, stand.direction.x) + m_yaw.*when, pitch = m_pitch.*when;
    const Vec3 toEye = {std::cos(turn) * std::cos(pitch), std::sin(turn) * std::cos(pitch), -std::sin(pitch)};
    const Vec3 right = {-std::sin(turn), std::cos(turn), 0};
    const Vec3 target = stand.position + right * (m_side.*when) - Vec3{0, 0, m_height.*when};
    return {target + toEye * (m_distance.*when), target, m_angle.*when};
}

float UiPregameCam::View::HeightOnScreen(const Vec3& point, float aspect) const
{
    const Vec3 forward = Vec3Normalize(target - eye), right = Vec3Normalize(Vec3Cross({0, 0, -1}, forward));
    const Vec3 up = Vec3Cross(forward, right), way = point - eye;
    const float slope = std::tan(angle / 2) / std::sqrt(aspect * aspect + 1);
    return Vec3Dot(way, up) / (Vec3Dot(way, forward) * slope);
}
