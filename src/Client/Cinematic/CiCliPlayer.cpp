#include "Client/Cinematic/CiCliInt.h"

#include "AgentView/AvApi.h"
#include "Base/rtl/File.h"
#include "Engine/Map/Map.h"
#include "Events/CharEvents.h"
#include "Graphics/Core/PostProc.h"
#include "Messages/SceneWay.h"
#include "Text/TextNames.h"

#include <numbers>

namespace
{
constexpr float PI = std::numbers::pi_v<float>;

// Angles of view. One that makes no sense is the usual one.
constexpr float USUAL_ANGLE = PI * 75 / 180;
constexpr float NARROWEST = PI / 6, WIDEST_KEY = PI, WIDEST = PI * 3 / 4;

constexpr float EYE_HEIGHT = 0.75f;     // of an actor
constexpr float USUAL_HEIGHT = 80;
constexpr size_t ACTORS_MOST = 1024;
constexpr size_t WAITING_MOST = 4096;     // keys and actions
constexpr uint32_t LINE_MS = 10000;
constexpr uint32_t SOUND_FADE_MS = 500, VOLUME_FADE_MS = 250;

// What sound scripts know of scenes by name.
constexpr uint32_t IS_SCENE = 0x302FD00D, SAY_LAST_LINE = 0x9F04894D;

// What the last actor has to say, for when the voice gets there.
std::u16string s_lastLine;

void SayLastLine(uintptr_t)
{
    if (!s_lastLine.empty())
        GamePost(CinematicLine{s_lastLine.c_str(), LINE_MS});
}

struct Tint
{
    uint32_t argb, mode;
};
Tint GetTint(uint32_t index, Tint otherwise)
{
    static constexpr Tint TINTS[] = {{0xFF000000, 7}, {0x8C001803, 7}, {0x55000000, 7}, {0x23288CFF, 4},
                                     {0x4600051E, 7}, {0x14FF5500, 4}, {0x5AF00050, 4}, {0xFF5E2612, 7},
                                     {0xF0FFFFFF, 4}, {0xFFFFFFFF, 4}};
    return index < std::size(TINTS) ? TINTS[index] : otherwise;
}
constexpr Tint OPAQUE_BLACK = {0xFF000000, 7};

float Seconds(CiWord milliseconds)
{
    return static_cast<float>(milliseconds.number) * 0.001f;
}

float Percent(CiWord value)
{
    return static_cast<float>(value.number) * 0.01f;
}

float Mix(float a, float b, float part)
{
    return a + part * (b - a);
}

float Wrap(float angle)
{
    return std::remainder(angle, 2 * PI);
}

float WithinSight(float angle, float widest)
{
    return angle >= NARROWEST && angle <= widest ? angle : USUAL_ANGLE;
}

// How keys are told to move. Only some have a yaw.
uint32_t GetKeyFlags(uint32_t value, bool turns)
{
    if (!value)
        return 0;
    const uint32_t turn = turns ? value & (SCENE_WAY_TURNS_DOWN | SCENE_WAY_TURNS_UP) : 0,
                   ease = value & (SCENE_WAY_EASES_IN | SCENE_WAY_EASES_OUT);
    return CI_MOVES |
           (turn == SCENE_WAY_TURNS_DOWN ? CI_TURNS_DOWN
            : turn                       ? CI_TURNS_UP
                                         : 0u) |
           (ease == SCENE_WAY_EASES_IN ? CI_EASES_IN
            : ease                     ? CI_EASES_OUT
                                       : 0u);
}

// Which actions a repeated channel does again.
bool IsRepeatable(SceneCommand command)
{
    using enum SceneCommand;
    constexpr SceneCommand REPEATABLE[] = {WAIT, CLEAR, BLACK,      TINT,     LINE,       SAYS,  SAYS_LATER, PLAY, LOOP,
                                           STOP, LAYER, LAYER_ENDS, LAYER_AT, LAYER_ONCE, TITLE, TERRAIN,    AGAIN};
    return std::ranges::find(REPEATABLE, command) != std::end(REPEATABLE);
}

// The volumes that the player has set stay as they are.
void EndFades(uint32_t ms)
{
    for (size_t i = 0; i < static_cast<size_t>(SndVolume::COUNT); ++i)
        SndFadeCategoryVolume(static_cast<SndVolume>(i), ms, 1);
}
}

// --- Beginning and end ---

void CiPlayer::Start()
{
    m_isPlaying = true;
    EndFades(0);
    SndScriptRegisterFunction(SayLastLine, SAY_LAST_LINE, 0);
    SndSetGlobalVariable(IS_SCENE, 1);
    m_camera = m_base = AskCamera();
    MapBeginCinematic();
    AvCinematicBegin();
}

void CiPlayer::End()
{
    for (const AgentId speaker : m_speakers)
        AvCharStopSpeech(speaker);
    for (const Owned<HSound>& sound : m_sounds)
        SndClose(sound.get(), SOUND_FADE_MS);
    for (const CiActor& actor : m_actors)
        AvCharFadeTo(actor.agent, 0, 1);
    s_lastLine.clear();
    if (!m_isPlaying)
        return;

    EndFades(VOLUME_FADE_MS);
    SndSetGlobalVariable(IS_SCENE, 0);
    SndScriptUnregisterFunction(SAY_LAST_LINE);
    MapEndCinematic();
    AvCinematicEnd();
    PostProcFadeOut(0);
}

void CiPlayer::AddActor(uint32_t token, AgentId agent, const char16_t* name)
{
    if (m_actors.Has(token) || m_actors.Count() < ACTORS_MOST)
        m_actors.Put(token) = {token, agent, ClientKeepText(name)};
}

void CiPlayer::Skip()
{
    m_orbits.keys.clear();
    m_angles.keys.clear();
    m_targets.keys.clear();
    m_actions.clear();
    m_camera = m_base;
    m_mayEnd = true;
}

// Where the game's camera is. It may look straight down; while a map loads there is none.
CiPlayer::Camera CiPlayer::AskCamera()
{
    const CameraAsked asked =
        GamePost(CameraAsked{{INFINITY, INFINITY, INFINITY}, {INFINITY, INFINITY, INFINITY}, INFINITY});
    const Vec3 way = asked.eye - asked.target;
    const float distance = std::sqrt(Vec3Dot(way, way));
    if (!std::isfinite(distance) || distance == 0)
        return {};
    return {.orbit = {distance, std::atan2(way.y, way.x), std::asin(std::clamp(-way.z / distance, -1.0f, 1.0f))},
            .target = asked.target,
            .angle = USUAL_ANGLE};
}

// --- Scenes ---

void CiPlayer::StartScene(uint32_t scene)
{
    const auto reaches = [&](const CiScriptCommand& command) { return command.scene >= scene; };
    if (std::ranges::none_of(m_script.commands, reaches) || !HasRoom())
        return;
    if (scene == 1)
    {
        m_time = 0;
        m_camera = m_base = AskCamera();
    }
    if (scene >= 1)
    {
        // What comes next moves on from here.
        m_orbits.keys.push_back({.time = m_time, .orbit = m_camera.orbit});
        m_angles.keys.push_back({.time = m_time, .angle = m_camera.angle});
        m_targets.keys.push_back({.time = m_time, .point = m_camera.target});
    }
    for (const CiScriptCommand& command : m_script.commands)
        if (command.scene == scene)
        {
            if (!HasRoom())
                return;
            Schedule(command);
        }
}

void CiPlayer::Schedule(const CiScriptCommand& command)
{
    using enum SceneCommand;
    const float time = m_time + command.time;
    const auto& [a, b, c, d] = command.values;
    switch (command.command)
    {
    case ORBIT:
    case ORBIT_BACK:
        m_orbits.keys.push_back(
            {time, GetKeyFlags(d.number, true), command.command == ORBIT_BACK, {a.Float(), b.Float(), c.Float()}});
        return;
    case ANGLE:
    case ANGLE_BACK:
        m_angles.keys.push_back({time, GetKeyFlags(b.number, false), command.command == ANGLE_BACK, a.Float()});
        return;
    case LOOK_AT:
        m_targets.keys.push_back({time, GetKeyFlags(b.number, false), CiTargetKey::Kind::ACTOR, false, a.number});
        return;
    case LOOK_PLACE:
        m_targets.keys.push_back({time, GetKeyFlags(b.number, false), CiTargetKey::Kind::PLACE, false, a.number});
        return;
    case LOOK_OVER:
        m_targets.keys.push_back(
            {time, GetKeyFlags(b.number, false), CiTargetKey::Kind::OVER_PLACE, false, a.number, c.number});
        return;
    case LOOK_BACK:
        m_targets.keys.push_back({time, GetKeyFlags(b.number, false), CiTargetKey::Kind::BASE});
        return;
    case FOLLOW:
        m_targets.keys.push_back({time, 0, CiTargetKey::Kind::ACTOR, true, a.number});
        return;
    default:
        m_actions.push_back({time, command.command, command.channel, {a, b, c}});
    }
}

// Whoever has too much to do ends.
bool CiPlayer::HasRoom()
{
    if (m_orbits.keys.size() + m_angles.keys.size() + m_targets.keys.size() + m_actions.size() < WAITING_MOST)
        return true;
    EndRepetition();
    return false;
}

void CiPlayer::EndRepetition()
{
    LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "A cinematic repeats itself without an end");
    Skip();
}

// --- Each frame ---

CiCliCamera CiPlayer::Advance(float seconds)
{
    m_time += seconds;
    MoveOrbit();
    MoveAngle();
    const bool isMoving = MoveTarget();
    for (size_t done = 0; !m_actions.empty() && m_actions.front().time <= m_time; ++done)
    {
        if (done == WAITING_MOST)     // what repeats itself at once holds up the picture
        {
            EndRepetition();
            break;
        }
        const CiAction action = m_actions.front();
        m_actions.pop_front();
        Do(action);
    }

    CiCliCamera camera{.target = m_camera.target, .isMoving = isMoving};
    if (m_camera.angle > 0)     // else no scene has begun
        camera.angle = WithinSight(m_camera.angle, WIDEST);
    const auto& [distance, yaw, pitch] = m_camera.orbit;
    if (distance == 0 && !m_orbits.keys.empty())
        LogNoDistance(isMoving);
    const float radius = std::max(distance, 1.0f);     // at 0 there would be no direction to look
    camera.eye = camera.target + Vec3{radius * std::cos(pitch) * std::cos(yaw),
                                      radius * std::cos(pitch) * std::sin(yaw), -radius * std::sin(pitch) - m_rise};
    camera.hasEnded = m_mayEnd && m_actions.empty();
    return camera;
}

void CiPlayer::LogNoDistance(bool isMoving) const
{
    const Vec3 &now = m_camera.target, &start = m_base.target;
    const uint32_t flags = uint32_t{isMoving} << 1 | uint32_t{m_fadedSounds} << 2 | uint32_t{m_mayEnd} << 4;
    LogPrintOnce(
        LOG_FAILURE, __FILE__, __LINE__,
        "Cinematic Camera: mission=%d, t=%g, lookAt=(%g,%g,%g) cam=(%g,%g,%d) lookAtStart=(%g,%g,%g), flags=%x",
        IdNumber(MapGetId()), m_time, now.x, now.y, now.z, m_camera.orbit.distance, m_camera.orbit.yaw,
        m_orbits.keys.front().flags, start.x, start.y, start.z, flags);
}

float CiPlayer::Part(float from, float to, uint32_t flags) const
{
    const float part = to == from ? 1 : (m_time - from) / (to - from);
    return flags & CI_EASES_IN ? part * part * part : flags & CI_EASES_OUT ? std::pow(part, 0.333f) : part;
}

void CiPlayer::MoveOrbit()
{
    CiOrbitKey* key = m_orbits.Advance(m_time);
    if (!key)
        return;
    CiOrbitKey* next = m_orbits.Next();
    for (CiOrbitKey* used : {key, next})
        if (used)
        {
            if (std::exchange(used->isBase, false))
                used->orbit = m_base.orbit;
            used->orbit.yaw = Wrap(used->orbit.yaw);
        }
    m_camera.orbit = key->orbit;
    if (!next)
        return;

    const CiOrbit &from = key->orbit, &to = next->orbit;
    if (!(next->flags & (CI_TURNS_UP | CI_TURNS_DOWN)))
        next->flags |= Wrap(to.yaw - from.yaw) >= 0 ? CI_TURNS_UP : CI_TURNS_DOWN;     // the shorter way
    float yaw = to.yaw;
    if (next->flags & CI_TURNS_UP && yaw < from.yaw)
        yaw += 2 * PI;
    if (next->flags & CI_TURNS_DOWN && yaw > from.yaw)
        yaw -= 2 * PI;
    const float part = Part(key->time, next->time, next->flags);
    m_camera.orbit = {Mix(from.distance, to.distance, part), Mix(from.yaw, yaw, part), Mix(from.pitch, to.pitch, part)};
}

void CiPlayer::MoveAngle()
{
    const CiAngleKey* key = m_angles.Advance(m_time);
    if (!key)
        return;
    const auto get = [&](const CiAngleKey& of) { return of.isBase ? m_base.angle : of.angle; };
    m_camera.angle = get(*key);
    if (const CiAngleKey* next = m_angles.Next())
        m_camera.angle = Mix(get(*key), get(*next), Part(key->time, next->time, next->flags));
    m_camera.angle = WithinSight(m_camera.angle, WIDEST_KEY);
}

// Answers whether it moves.
bool CiPlayer::MoveTarget()
{
    CiTargetKey* key = m_targets.Advance(m_time);
    if (!key)
        return false;
    if (!key->point || key->follows)
        Find(*key);
    if (key->point)
        m_camera.target = *key->point;
    CiTargetKey* next = m_targets.Next();
    if (!next || key->follows)
        return next;
    if (!next->point || next->kind == CiTargetKey::Kind::ACTOR)
        Find(*next);
    if (next->point && key->point)
        m_camera.target = *key->point + (*next->point - *key->point) * Part(key->time, next->time, next->flags);
    return true;
}

// Somebody who isn't there yet is found later.
void CiPlayer::Find(CiTargetKey& key) const
{
    using Kind = CiTargetKey::Kind;
    if (key.kind == Kind::BASE)
        key.point = m_base.target;
    if (key.kind == Kind::ACTOR)
    {
        const AgentId actor = Actor({key.token});
        if (actor != AgentId{})
            key.point = AvAgentGetPosition(actor) - Vec3{0, 0, EYE_HEIGHT * AvAgentGetHeight(actor)};
    }
    if (key.kind != Kind::PLACE && key.kind != Kind::OVER_PLACE)
        return;
    const CiPlace* place = m_script.places.Find(key.token);
    if (!place)
        return LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Position token %d unavailable for resolution", key.token);
    key.point = place->place;
    if (key.kind == Kind::PLACE)
        return;
    if (!m_actors.Has(key.actor))
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Relative token %d unavailable for resolution", key.actor);
    else if (const AgentId actor = Actor({key.actor}); actor != AgentId{})
        key.point->z -= AvAgentGetHeight(actor);
}

// --- Actions ---

AgentId CiPlayer::Actor(CiWord token) const
{
    const CiActor* actor = m_actors.Find(token.number);
    if (!actor)
        LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Character token %d unavailable for resolution", token.number);
    return actor && AvAgentIsValid(actor->agent) ? actor->agent : AgentId{};
}

CodedText CiPlayer::Text(CiWord word) const
{
    return word.number < m_script.texts.size() ? ClientCheckText(m_script.texts[word.number].c_str()) : CodedText();
}

void CiPlayer::Do(const CiAction& action)
{
    using enum SceneCommand;
    const auto& [a, b, c] = action.values;
    switch (action.command)
    {
    // --- The screen ---
    case CLEAR:
        return (void)GamePost(CinematicFadeOut{Seconds(a)});
    case BLACK:
        return (void)GamePost(ScreenFade{Seconds(a), OPAQUE_BLACK.argb, OPAQUE_BLACK.mode});
    case TINT:
    {
        const Tint tint = GetTint(b.number, OPAQUE_BLACK);
        return (void)GamePost(ScreenFade{Seconds(a), tint.argb, tint.mode});
    }
    case AIR:
        return MapEnvFade(a.number, b.number, Seconds(c));
    case SHAKE:
        return (void)GamePost(CameraShake{static_cast<float>(a.number) * 0.32f, Seconds(b)});
    case SWAY:
        return (void)GamePost(CameraSway{static_cast<float>(a.number), Percent(b), Seconds(c)});
    case RISE_TO:
        if (const AgentId actor = Actor(a); actor != AgentId{})
            m_rise = AvAgentGetHeight(actor) - USUAL_HEIGHT;
        else
            LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__, "Character token %d invalid agent", a.number);
        return;
    case RISE_BACK:
        m_rise = 0;
        return;
    case EFFECTS_IN:
        return PostProcFadeIn(Seconds(a));
    case GLOW:
        return PostProcSetLevelTarget(Percent(a));
    case TRAILS:
        return PostProcSetPairTarget(Percent(a), Percent(b));
    case EFFECTS_OUT:
        return PostProcFadeOut(Seconds(a));
    case COLOR:
        return PostProcSetTintTarget(GetTint(c.number, {}).argb, Percent(a), Percent(b));
    case TERRAIN:
        return MapSetTerrainOption(a.number);

    // --- Sounds ---
    case VOLUME:
        return FadeSounds(action);
    case SOUND:
        return (void)PlaySound(a, SND_CATEGORY_EFFECT, b, nullptr);
    case MUSIC:
        return (void)PlaySound(a, SND_CATEGORY_MUSIC, b, nullptr);
    case VOICE:
        return (void)PlaySound(a, SND_CATEGORY_DIALOG, b, nullptr);
    case SOUND_OF:
    case VOICE_OF:
        return PlaySoundOfActor(action);
    case SOUND_FROM:
    {
        const CiPlace* place = m_script.places.Find(a.number);
        return (void)PlaySound(b, SND_CATEGORY_EFFECT, c, place ? &place->place : nullptr);
    }

    // --- Texts ---
    case LINE:
        if (const CodedText text = Text(a))
            GamePost(CinematicLine{text, b.number * 1000});
        return;
    case SAYS:
    case SAYS_LATER:
        return Say(action);
    case TITLE:
        return (void)GamePost(CinematicTitle{Text(a), Text(b), c.number});

    // --- Actors ---
    case FADE_ACTOR:
        return AvCharFadeTo(Actor(a), c.number, std::min(Percent(b), 1.0f));
    case WEAPONS:
        return AvCharSyncWeapons(Actor(a), b.number != 0);
    case PLAY_VARIANT:
        if (!c.number)
            LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__,
                         "CharacterAnimateOffset will choose a random animation if offset is 0!");
        [[fallthrough]];
    case PLAY:
        return AvCharPlayScriptSequence(Actor(a), b.number, false, c.number);
    case LOOP_VARIANT:
        if (!c.number)
            LogPrintOnce(LOG_FAILURE, __FILE__, __LINE__,
                         "CharacterAnimateLoopBeginOffset will choose a random animation if offset is 0!");
        [[fallthrough]];
    case LOOP:
        return AvCharPlayScriptSequence(Actor(a), b.number, true, c.number);
    case STOP:
        return AvCharStopScriptSequence(Actor(a));
    case LAYER:
    case LAYER_ONCE:
        return AvCharAddLayer(Actor(a), b.number, action.command == LAYER_ONCE);
    case LAYER_ENDS:
        return AvCharRemoveLayer(Actor(a), b.number);
    case LAYER_AT:
        return AvCharSetLayerPosition(Actor(a), b.number, Percent(c));

    case AGAIN:
        return Repeat(action);
    default:
        return;     // what only keeps the scene alive until then
    }
}

// All of its channel once more, so many times.
void CiPlayer::Repeat(const CiAction& action)
{
    if (!action.values[0].number)
        return;
    const auto before = static_cast<ptrdiff_t>(m_actions.size());
    for (const CiScriptCommand& command : m_script.commands)
    {
        if (command.channel != action.channel || !IsRepeatable(command.command))
            continue;
        if (!HasRoom())
            return;
        CiAction again{action.time + command.time,
                       command.command,
                       command.channel,
                       {command.values[0], command.values[1], command.values[2]}};
        if (command.command == action.command)
            again.values = {CiWord{action.values[0].number - 1}};
        m_actions.push_back(again);
    }
    const auto added = m_actions.begin() + before;
    std::ranges::stable_sort(added, m_actions.end(), {}, &CiAction::time);
    std::ranges::inplace_merge(m_actions, added, {}, &CiAction::time);
}

void CiPlayer::FadeSounds(const CiAction& action)
{
    constexpr SndVolume VOLUMES[] = {SndVolume::BACKGROUND, SndVolume::EFFECTS, SndVolume::MUSIC, SndVolume::DIALOG};
    const auto& [kind, volume, milliseconds] = action.values;
    if (kind.number >= std::size(VOLUMES))
        return;
    SndFadeCategoryVolume(VOLUMES[kind.number], milliseconds.number, std::min(Percent(volume), 1.0f));
    m_fadedSounds = true;
}

// Null when there is none. The player keeps it.
HSound CiPlayer::PlaySound(CiWord file, uint32_t flags, CiWord volume, const Vec3* place)
{
    if (FileId{file.number} == FILE_ID_NONE)
        return nullptr;
    char16_t name[FILE_ID_NAME_SIZE];
    FileIdToNameNoStream(FileId{file.number}, name);
    flags |= SND_OF_PLAYER;
    Owned<HSound> sound(place ? SndPlay3d(name, flags, *place) : SndPlay(name, flags));
    if (!sound)
        return nullptr;
    if (volume.number < 100)
        SndSetVolume(sound.get(), Percent(volume));
    std::erase_if(m_sounds, [](const Owned<HSound>& played) { return !SndIsActive(played.get()); });
    return m_sounds.emplace_back(std::move(sound)).get();
}

// Lips move with a voice.
void CiPlayer::PlaySoundOfActor(const CiAction& action)
{
    const auto& [token, file, volume] = action.values;
    const bool isVoice = action.command == SceneCommand::VOICE_OF;
    const AgentId actor = Actor(token);
    const Vec3 place = AvAgentGetPosition(actor);
    HSound sound = PlaySound(file, isVoice ? SND_CATEGORY_DIALOG | SND_LEVEL : uint32_t{SND_CATEGORY_EFFECT}, volume,
                             actor == AgentId{} ? nullptr : &place);
    if (!isVoice || !sound || actor == AgentId{})
        return;
    AvCharStartSpeech(actor, sound);
    m_speakers.push_back(actor);
}

void CiPlayer::Say(const CiAction& action)
{
    const auto& [token, text, last] = action.values;
    const CiActor* actor = m_actors.Find(token.number);
    const auto line = [&](CodedText said) -> CodedText
    {
        const CodedText name = actor ? ClientText(actor->name) : CodedText();
        return said && name ? CodedText(TEXT_MAP_SIGN, Str1(name), Str2(said)) : said;
    };
    if (const CodedText said = line(Text(text)))
        GamePost(CinematicLine{said, LINE_MS});
    if (action.command != SceneCommand::SAYS_LATER)
        return;
    const CodedText kept = line(Text(last));
    s_lastLine = kept ? kept : u"";
}
