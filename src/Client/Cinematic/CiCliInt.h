// What the parts of the cinematic client share: the script, as CiCliScript reads it, and the player that carries it out.
#pragma once

#include "Base/rtl/SortedArray.h"
#include "Client/Cinematic/CiCli.h"
#include "Client/ClientModule.h"
#include "Engine/Agent/Agent.h"
#include "Events/CinematicEvents.h"
#include "Messages/CinematicMsg.h"
#include "Messages/SceneCommand.h"
#include "Sound/SndApi.h"

#include <array>
#include <bit>
#include <deque>
#include <memory>
#include <optional>
#include <vector>

// --- The script ---

// A parameter holds a number, or a text's place among those of the script.
struct CiWord
{
    uint32_t number = 0;
    float Float() const { return std::bit_cast<float>(number); }
};
struct CiScriptCommand
{
    SceneCommand command{};
    uint32_t channel = 0;     // of what AGAIN repeats
    uint32_t scene = 0;
    float time = 0;                     // within the scene; all times are seconds
    std::array<CiWord, 4> values{};     // called A to D
};

// What a server says of people and places, by the numbers that the script uses.
struct CiActor
{
    uint32_t token = 0;
    AgentId agent{};
    std::u16string name;     // coded
};
struct CiPlace
{
    uint32_t token = 0;
    Vec3 place;
};
struct CiScript
{
    std::vector<CiScriptCommand> commands;
    std::vector<std::u16string> texts;
    SortedArray<CiPlace, &CiPlace::token> places;
};
CiScript CiScriptRead(std::span<const uint8_t> bytes);     // as far as it makes sense

// --- Keys. A value steps from one to the next, or moves there. ---

enum CiKeyFlags : uint32_t
{
    CI_EASES_IN = 0x01,
    CI_TURNS_DOWN = 0x02,     // the yaw
    CI_TURNS_UP = 0x04,
    CI_EASES_OUT = 0x08,
    CI_MOVES = 0x20     // there from the key before
};
struct CiOrbit
{
    float distance = 1, yaw = 0, pitch = 0;     // of the eye, as seen from its target
};
struct CiOrbitKey
{
    float time = 0;
    uint32_t flags = 0;
    bool isBase = false;     // as the game's camera was
    CiOrbit orbit;
};
struct CiAngleKey
{
    float time = 0;
    uint32_t flags = 0;
    bool isBase = false;
    float angle = 0;
};
struct CiTargetKey
{
    enum class Kind
    {
        POINT,
        ACTOR,
        PLACE,
        OVER_PLACE,     // by the height of an actor
        BASE
    };
    float time = 0;
    uint32_t flags = 0;
    Kind kind = Kind::POINT;
    bool follows = false;     // also while it is the current one
    uint32_t token = 0, actor = 0;
    std::optional<Vec3> point;     // once it is known
};
template <typename Key>
struct CiTimeline
{
    std::deque<Key> keys;     // the first one is current

    // The key that holds at the time, or null before the first one.
    Key* Advance(float time)
    {
        if (keys.empty() || keys.front().time > time)
            return nullptr;
        while (keys.size() > 1 && keys[1].time <= time)
            keys.pop_front();
        return &keys.front();
    }
    // Where it moves to, or null.
    Key* Next() { return keys.size() > 1 && keys[1].flags & CI_MOVES ? &keys[1] : nullptr; }
};

struct CiAction
{
    float time = 0;
    SceneCommand command{};
    uint32_t channel = 0;
    std::array<CiWord, 3> values{};
};

// --- The player ---

class CiPlayer
{
public:
    explicit CiPlayer(CiScript script) : m_script(std::move(script)) {}

    void Start();     // once
    bool IsPlaying() const { return m_isPlaying; }
    void StartScene(uint32_t scene);
    void AddActor(uint32_t token, AgentId agent, const char16_t* name);
    void MayEnd() { m_mayEnd = true; }
    void Skip();
    void End();     // gives everything back that the scene has taken

    CiCliCamera Advance(float seconds);

private:
    struct Camera
    {
        CiOrbit orbit;
        Vec3 target;
        float angle = 0;
    };
    static Camera AskCamera();

    void Schedule(const CiScriptCommand& command);
    bool HasRoom();
    void EndRepetition();
    void MoveOrbit();
    void MoveAngle();
    bool MoveTarget();
    void Find(CiTargetKey& key) const;
    float Part(float from, float to, uint32_t flags) const;
    void LogNoDistance(bool isMoving) const;

    void Do(const CiAction& action);
    void Repeat(const CiAction& action);
    void FadeSounds(const CiAction& action);
    HSound PlaySound(CiWord file, uint32_t flags, CiWord volume, const Vec3* place);
    void PlaySoundOfActor(const CiAction& action);
    void Say(const CiAction& action);
    CodedText Text(CiWord word) const;
    AgentId Actor(CiWord token) const;     // nobody when it isn't there

    CiScript m_script;
    SortedArray<CiActor, &CiActor::token> m_actors;
    std::vector<AgentId> m_speakers;
    std::vector<Owned<HSound>> m_sounds;

    float m_time = 0;     // since the first scene began
    Camera m_base, m_camera;
    float m_rise = 0;     // of the eye, while it looks over somebody
    CiTimeline<CiOrbitKey> m_orbits;
    CiTimeline<CiAngleKey> m_angles;
    CiTimeline<CiTargetKey> m_targets;
    std::deque<CiAction> m_actions;

    bool m_isPlaying = false;
    bool m_fadedSounds = false;
    bool m_mayEnd = false;
};

struct CiContext
{
    AgentId actor{};     // the last one that stands for nobody else
    std::unique_ptr<CiPlayer> player;
    std::vector<uint8_t> received;     // of a script that isn't whole
    bool isHeld = false;
    uint32_t unseen = 0;     // scenes that have begun since the last picture

    ~CiContext()
    {
        if (player)
            player->End();
    }
    static void Begin();
};
inline const ClientModule<CiContext, PropSlot::CINEMATIC> s_cinematic;
