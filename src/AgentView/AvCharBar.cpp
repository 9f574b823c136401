#include "AgentView/AvCharInt.h"

#include "AgentView/AvFiles.h"
#include "Base/rtl/Math.h"
#include "Graphics/Core/GrDyn.h"
#include "Graphics/Core/GrGeo.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrMatrix.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Text/Const/ConstColor.h"
#include "Text/Const/ConstSkill.h"
#include "Text/TextNames.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace
{
// --- Bars. They lie in the plane of y and z, and turn to the eye. ---

struct BarVertex
{
    Vec3 position;
    Vec2 texture[2];     // how full it is, and the frame over it
};
constexpr GrFvf BAR_FORMAT = GR_FVF_POSITION | GR_FVF_TEXCOORD0 | GR_FVF_TEXCOORD0 << 1;
constexpr float BAR_WIDTH = 27, BAR_HEIGHT = 3;
constexpr float TEXTURE_WIDTH = 256, TEXTURE_HEIGHT = 128, BAR_PIXELS = 252, ROW_PIXELS = 28, ROW_STEP = 32, BORDER = 2;
constexpr float CAP = 1.0f / 63;     // the rounded ends, as a part of the bar
constexpr uint32_t ROW_FULL = 2, ROW_EMPTY = 3;
constexpr size_t QUADS = 4;
constexpr uint16_t QUAD[] = {0, 2, 1, 1, 2, 3};

constexpr float LIFT = 16, MARKER_LIFT = 29, MARKER_SWAY = 2.5f;     // over the head
constexpr float CHOSEN_SCALE = 2.25f, MARKER_SCALE = 1.5f;
constexpr float NEAREST_BAR = 100, FARTHEST_BAR = 3000;
constexpr float LARGEST_AT = 150;     // from there on, bars and markers no longer grow on the screen
constexpr float SWAY_SPEED = 8;       // radians a second

struct State
{
    Owned<HGrMaterial> material;     // of bars
    Owned<HGrModel> marker;
    float sway = 0;     // an angle
};
State s_state;

Owned<HGrMaterial> MakeMaterial(FileId file)
{
    constexpr uint32_t CLAMP = GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V;
    const Owned<HGrTexture> texture(GrTextureLoad(file, GR_TEX_FULL_DETAIL));
    const GrMatLayer layers[] = {
        {texture.get(), GR_OP_BLEND, CLAMP | GR_LAYER_INPUT_MULTIPLIED | GR_LAYER_PART_COLOR, 0},
        {texture.get(), GR_OP_BLEND, CLAMP, 1}};
    return Owned<HGrMaterial>(GrMaterialCreate(layers, GR_MATERIAL_TWO_SIDED));
}

Owned<HGrModel> MakeModel(HGrGeoset geoset, HGrMaterial material)
{
    return Owned<HGrModel>(GrModelCreate(std::span(&geoset, 1), std::span(&material, 1)));
}

Owned<HGrModel> MakeMarker()
{
    constexpr float SIZE = 4;
    BarVertex vertices[4];
    for (size_t i = 0; i < std::size(vertices); ++i)
    {
        const float right = static_cast<float>(i & 1), down = static_cast<float>(i >> 1);
        vertices[i] = {{0, SIZE * (2 * right - 1), SIZE * (1 - 2 * down)},
                       {{0.5f + right / 2, down}, {right / 2, down}}};
    }
    const Owned<HGrGeoset> geoset(GrGeosetCreate(std::size(vertices), BAR_FORMAT, vertices, std::size(QUAD), QUAD));
    const Owned<HGrMaterial> material = MakeMaterial(FILE_TARGET_MARKER);
    return MakeModel(geoset.get(), material.get());
}

// Upright, and facing the eye.
GrMatrix FacingEye(const Vec3& at, float scale)
{
    const AvCamera& camera = AvManagerGetCamera();
    scale *= std::min(std::sqrt(Vec3LengthSquared(at - camera.eye)) / LARGEST_AT, 1.0f);
    const Vec2 heading = camera.heading * scale;
    return GrMatrixFromRows({-heading.x, heading.y, 0, at.x}, {-heading.y, -heading.x, 0, at.y}, {0, 0, -scale, at.z});
}

// --- Colours, as 0xAARRGGBB ---

constexpr uint32_t DEAD = 0xFFA0A0A0, HOSTILE = 0xFFFF0000, PEACEFUL = 0xFFA0FF00, FRIENDLY = 0xFF00FF00;
constexpr uint32_t OWN_NAME = 0xFF40FF40, PLAYER_NAME = 0xFF9BBEFF, GROUPED_NAME = 0xFF6060FF;
constexpr uint32_t DAMAGE_SPECIAL = 0xFF00FFFF, DAMAGE_TAKEN = 0xFFFF8080, DAMAGE_DEALT = 0xFFFFFF00;

constexpr uint32_t Darker(uint32_t argb)     // by a quarter
{
    const uint32_t rgb = argb & 0xFFFFFF;
    return (argb & 0xFF000000) | ((rgb >> 1 & 0x7F7F7F) + (rgb >> 2 & 0x3F3F3F));
}

constexpr uint32_t WithAlpha(uint32_t argb, uint32_t alpha)
{
    return (argb & 0xFFFFFF) | alpha << 24;
}
}

// --- The bar ---

CharHealthBar::CharHealthBar()
    : m_quads(GrDynasetCreate(BAR_FORMAT, 0)), m_bar(MakeModel(m_quads.get(), s_state.material.get())),
      m_marker(s_state.marker ? GrModelClone(s_state.marker.get()) : nullptr)
{
    uint16_t* indices = GrDynasetLockIndices(m_quads.get(), QUADS * std::size(QUAD));
    for (size_t i = 0; indices && i < QUADS * std::size(QUAD); ++i)
        indices[i] = static_cast<uint16_t>(i / std::size(QUAD) * 4 + QUAD[i % std::size(QUAD)]);
    GrDynasetUnlockIndices(m_quads.get());
    Fill();
}

void CharHealthBar::Fill()
{
    struct Piece
    {
        float start, texture, width;
        uint32_t row;
    };
    const float cap = m_fraction >= 2 * CAP ? CAP : m_fraction / 2;
    const Piece pieces[QUADS] = {{0, 0, cap, ROW_FULL},
                                 {cap, cap, m_fraction - 2 * cap, ROW_FULL},
                                 {m_fraction - cap, 1 - cap, cap, ROW_FULL},
                                 {m_fraction, m_fraction, 1 - m_fraction, ROW_EMPTY}};
    auto* vertex = static_cast<BarVertex*>(GrDynasetLockVertices(m_quads.get(), QUADS * 4));
    if (!vertex)
        return;
    const auto textureAt = [](float along, float down, uint32_t row)
    {
        return Vec2{(along * BAR_PIXELS + BORDER) / TEXTURE_WIDTH,
                    (static_cast<float>(row) * ROW_STEP + BORDER + down * ROW_PIXELS) / TEXTURE_HEIGHT};
    };
    for (const Piece& piece : pieces)
        for (const Vec2& corner : {Vec2{0, 0}, Vec2{1, 0}, Vec2{0, 1}, Vec2{1, 1}})
        {
            const float along = corner.x * piece.width;
            *vertex++ = {{0, (piece.start + along - 0.5f) * BAR_WIDTH, (0.5f - corner.y) * BAR_HEIGHT},
                         {textureAt(piece.texture + along, corner.y, piece.row),
                          textureAt(piece.start + along, corner.y, m_mode)}};
        }
    GrDynasetUnlockVertices(m_quads.get(), {0, -BAR_WIDTH / 2, -BAR_HEIGHT / 2}, {0, BAR_WIDTH / 2, BAR_HEIGHT / 2});
}

void CharHealthBar::SetFraction(float newFraction)
{
    constexpr float LEAST_CHANGE = 0.005f;
    newFraction = std::clamp(newFraction, 0.0f, 1.0f);
    if (std::abs(newFraction - m_fraction) < LEAST_CHANGE && !(newFraction == 0 && m_fraction != 0))
        return;
    m_fraction = newFraction;
    Fill();
}

void CharHealthBar::SetMode(uint32_t newMode)
{
    if (std::exchange(m_mode, newMode) != newMode)
        Fill();
}

void CharHealthBar::SetColour(uint32_t color)
{
    for (const HGrModel model : {m_bar.get(), m_marker.get()})
        if (model)
            GrModelSetPartColor(model, 0, color);
}

void CharHealthBar::Draw(const Vec3& top, bool isChosen, bool isTarget, std::vector<HGrModel>& models)
{
    SetMode(isChosen);
    if (m_bar)
    {
        GrModelSetTransform(m_bar.get(), 0, FacingEye(top - Vec3{0, 0, LIFT}, isChosen ? CHOSEN_SCALE : 1));
        models.push_back(m_bar.get());
    }
    if (!isTarget || !m_marker)
        return;
    const float lift = MARKER_LIFT - MARKER_SWAY * std::sin(s_state.sway);
    GrModelSetTransform(m_marker.get(), 0, FacingEye(top - Vec3{0, 0, lift}, MARKER_SCALE));
    models.push_back(m_marker.get());
}

void CharView::DrawBar(std::vector<HGrModel>& models)
{
    const bool isChosen = HasFlag(AV_HIGHLIGHTED | AV_SELECTED | AV_SECONDARY);
    if (isOwn || isDead || AvMapIsTown() || !AvManagerAgentsShown() || !(isChosen || Health() < 1))
        return;
    const float squared = Vec3LengthSquared(position - AvManagerGetCamera().eye);
    if (squared >= NEAREST_BAR * NEAREST_BAR && squared <= FARTHEST_BAR * FARTHEST_BAR)
        m_bar.Draw(position - Vec3{0, 0, Height()}, isChosen, HasFlag(AV_SELECTED), models);
}

void AvCharBarStartup()
{
    s_state = {.material = MakeMaterial(FILE_HEALTH_BAR), .marker = MakeMarker()};
}

void AvCharBarShutdown()
{
    s_state = {};
}

void AvCharAdvanceBob(float seconds)
{
    s_state.sway = std::fmod(s_state.sway + SWAY_SPEED * seconds, 2 * std::numbers::pi_v<float>);
}

// --- Names and rings ---

uint32_t CharView::GetNameColour(bool isDetail) const
{
    const uint32_t usual = isDead                            ? DEAD
                           : allegiance == Allegiance::ENEMY ? HOSTILE
                           : allegiance == Allegiance::NPC   ? PEACEFUL
                                                             : FRIENDLY;
    if (player != PlayerId{} && AvMapIsTown())
    {
        const uint32_t group = g_avServices.getPlayerGroupValue ? g_avServices.getPlayerGroupValue(player) : 0;
        return isOwn ? OWN_NAME : group < 2 ? PLAYER_NAME : GROUPED_NAME;
    }
    if (AvMapIsTown() || !AvMapHasTeams())
        return usual;
    if (data.teamColour)
    {
        const uint32_t color =
            isDetail ? ConstColorGetTeamLightColor(data.teamColour) : ConstColorGetTeamColor(data.teamColour);
        return isDead ? Darker(color) : color;
    }
    const bool isOneOfMany = g_avServices.getMatchPartyCount && g_avServices.getMatchPartyCount() > 1;
    return isOneOfMany && allegiance == Allegiance::ENEMY ? DEAD : usual;
}

void CharView::UpdateName()
{
    m_bar.SetColour(GetNameColour(false));
    RefreshTag();
    AvSelectRefreshAgent(agent);
}

AvRing CharView::GetSelectionRing(bool isPrimary) const
{
    const bool isOfTeam = AvMapHasTeams() && allegiance == Allegiance::ENEMY;
    return {WithAlpha(GetNameColour(false), isPrimary ? 192 : 96),
            isOfTeam ? AvRingStyle::TURNING : AvRingStyle::DOUBLE};
}

CodedText CharView::Name() const
{
    return g_avServices.getName ? g_avServices.getName(agent) : CodedText();
}

CodedText CharView::GetNameText() const
{
    const CodedText name = Name();
    if (!name)
        return name;
    if (player == PlayerId{})
        return isDead ? CodedText(TEXT_CORPSE_OF, Str1(name)) : name;
    const bool isHidden = isOwn && g_avServices.hidesOwnGuildTag && g_avServices.hidesOwnGuildTag();
    const char16_t* tag = data.guild != GuildId{} && !isHidden && g_avServices.getGuildTag
                              ? g_avServices.getGuildTag(data.guild)
                              : nullptr;
    if (!tag)
        return name;
    if (AvMapIsTown())
    {
        if (g_avServices.getOwnGuild && g_avServices.getOwnGuild() == data.guild)
            return {TEXT_NAME_WITH_GUILD, Str1(name), Lit2(tag)};
        if (g_avServices.isGuildAllied && g_avServices.isGuildAllied(data.guild))
            return {TEXT_NAME_WITH_RANK, Str1(name), Lit2(tag)};
    }
    return {TEXT_NAME_WITH_TITLE, Str1(name), Lit2(tag)};
}

AvTag CharView::GetTagInfo(AvTagDetail* detail) const
{
    const uint32_t color = GetNameColour(true);
    if (detail && player != PlayerId{} && AvMapIsTown() && g_avServices.getPlayerTitle && g_avServices.getTitleName)
        if (const uint32_t title = g_avServices.getPlayerTitle(player))
            *detail = {g_avServices.getTitleName(title, Sex(), true), Darker(color), 0};
    return {.name = GetNameText(), .color = color, .nearColor = WithAlpha(color, 192)};
}

bool CharView::HitTest(const Vec3& origin, const Vec3& direction, float& distance) const
{
    constexpr float LOW = 0.2f, HIGH = 0.8f;     // of the height
    const float top = position.z - (isDead ? LOW : HIGH) * Height();
    const float bottom = position.z - (isDead ? 0 : LOW) * Height();
    return HitCylinder(origin, direction, {Radius(), top, bottom}, distance);
}

// --- Damage ---

void CharView::ShowDamage(AgentId source, float change, float applied, uint32_t cause, bool heals)
{
    const SkillId skill{cause < SKILL_COUNT ? cause : 0};     // servers name others, too
    const CharView* from = AvManagerFindCharView(source);
    const bool isObserved = isViewAgent && !isOwn && g_avServices.isObserving && g_avServices.isObserving();
    if (isOwn || isObserved || (from && from->isOwn))
    {
        const float exact = static_cast<float>(data.meters[METER_HEALTH].maximum) * change;     // the server's, both
        const int32_t points = MathRoundToInt(std::clamp(exact, -MATH_MAX_INT, MATH_MAX_INT));
        const uint32_t color = heals                                           ? DAMAGE_SPECIAL
                               : isObserved || allegiance != Allegiance::ENEMY ? DAMAGE_TAKEN
                                                                               : DAMAGE_DEALT;
        const bool isLoss = points < 0 || (points == 0 && !heals);
        if ((isObserved || isOwn) && isLoss)
            GameShow(HealthLost{static_cast<uint32_t>(-points), skill});
        if (Opacity())
            skill != SkillId{} ? FloatSkill(0, skill, source, points) : FloatValue(0, source, points);
        else if (!isObserved && color == DAMAGE_TAKEN)
            GameShow(DamageFlash{color, 1});
    }
    if (data.stateFlags & CHAR_DEAD)
        return;
    CharMeter& health = data.meters[METER_HEALTH];
    health.adjusted = std::min(health.adjusted, health.value);
    health.Adjust(applied);
}
