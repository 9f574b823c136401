// How characters find the movements that their models have.
//
// Views play kinds of animation. Each names a sequence or two, and the id that is played depends on what the character
// holds, its stance. Not every model has a sequence for each stance, so others are tried in an order of their own. Tables
// remember what was found, for all characters with the same model file.
#pragma once

#include "Model/ModelApi.h"

// Rows of data/tables/AnimKind.txt. Those that stand with a number of their own here are named by code.
enum AnimKind : uint32_t
{
    ANIM_IDLE_3 = 0,     // three ways to stand, as the character's state says
    ANIM_IDLE_2 = 1,
    ANIM_IDLE = 2,
    ANIM_READY = 3,     // to fight
    ANIM_VARIATION_3 = 4,
    ANIM_VARIATION_2 = 5,
    ANIM_VARIATION = 6,
    ANIM_READY_VARIATION = 7,
    ANIM_ENTER_3 = 8,
    ANIM_LEAVE_3 = 9,
    ANIM_ENTER_2 = 10,
    ANIM_LEAVE_2 = 11,
    ANIM_NAMED = 12,     // a sequence that somebody names
    ANIM_NAMED_LOOP = 13,
    ANIM_ENTER_POSE = 14,
    ANIM_TRANSFORM = 15,
    ANIM_POSE = 16,
    ANIM_MOVE_FIRST = 17,
    ANIM_MOVE_LAST = 30,
    ANIM_TURN_LEFT = 31,
    ANIM_TURN_RIGHT = 32,
    ANIM_USE = 33,
    ANIM_RISE = 34,
    ANIM_ATTACK_HOLD = 35,
    ANIM_CAST = 36,           // on oneself; the next one on somebody else
    ANIM_CAST_FORM = 38,      // skills of type 22
    ANIM_CAST_OTHER = 39,     // skills with flag 0x100
    ANIM_ACTION_20 = 40,
    ANIM_ATTACK = 41,
    ANIM_ATTACK_SECOND = 42,     // with the other hand
    ANIM_ATTACK_VARIANT = 43,
    ANIM_ATTACK_AGAIN = 44,
    ANIM_ATTACK_SKILL = 45,
    ANIM_ACTIVATE_FORM = 46,
    ANIM_ACTIVATE_OTHER = 47,
    ANIM_ACTIVATE_LONG = 48,     // on oneself; the next one on somebody else
    ANIM_ACTIVATE = 50,
    ANIM_ACTIVATE_SHORT = 52,
    ANIM_FLINCH = 53,
    ANIM_FLINCH_3 = 54,
    ANIM_FALL = 56,
    ANIM_LIE = 57,
    ANIM_GET_UP = 58,
    ANIM_SCRIPT = 59,
    ANIM_SCRIPT_LOOP = 60,
    ANIM_DEAD = 61,
    ANIM_DYING = 62,
    ANIM_KINDS = 63,
    ANIM_NONE = ANIM_KINDS
};

enum AnimFlags : uint32_t
{
    ANIM_CASTS = 0x1,
    ANIM_IS_NAMED = 0x2,
    ANIM_MOVES = 0x8,
    ANIM_IS_DOWN = 0x10,
    ANIM_WAS_ATTACK = 0x20,     // the last kind, too, until another begins
    ANIM_WAITS = 0x400          // what else the character is to do waits for its end
};
struct AnimKindRow
{
    uint32_t bases[2];          // sequences without their stance, or SEQUENCE_NONE
    uint32_t priority;          // what has a lower one doesn't interrupt it
    uint32_t ownStanceOnly;     // for the first base itself; its variants may have any
    uint32_t heldFlags;         // while it plays
    uint32_t startFlags;        // from when it begins
    uint32_t keepsAttack;       // ANIM_WAS_ATTACK stays
    uint32_t playFlags;         // ModelPlayFlags
};
const AnimKindRow& AnimKindGet(AnimKind kind);
constexpr bool AnimKindIsStep(AnimKind kind)
{
    return kind >= ANIM_MOVE_FIRST && kind <= ANIM_MOVE_LAST;
}

constexpr uint32_t SEQUENCE_NONE = UINT32_MAX;

// A sequence of a model. One that isn't found is the model's first.
struct AnimSequence
{
    uint32_t id = SEQUENCE_NONE;
    int32_t index = 0;     // -1: the model goes on with what it plays
    bool isFound = false;
};

// --- Stances: how one stands with a weapon ---

enum AvStance : uint32_t
{
    STANCE_NONE = 0,     // bare hands
    STANCE_SHIELD = 1,
    STANCE_BOW = 4,
    STANCE_STAFF = 7,
    STANCE_WAND = 8,
    STANCES = 12
};
uint32_t AvSeqGetId(uint32_t base, uint32_t stance);     // as models name it

// --- Sequences (AvSeq.cpp). Times are seconds. ---

void AvSeqRegisterFallbacks();                                             // once in a run
uint32_t AvSeqGetVariant(uint32_t base, uint32_t variant);                 // of 0 to 2, or SEQUENCE_NONE
int32_t AvSeqPickSequence(HModel model, uint32_t id, uint32_t number);     // 0: any of those with the id; -1: none
float AvSeqGetDuration(HModel model, int32_t index);                       // 1 without one
float AvSeqGetEventTime(HModel model, int32_t index, uint32_t event);      // infinity without one

// --- What the models of a file have ---

class CharAnimTable
{
public:
    explicit CharAnimTable(HModel model);

    AnimSequence Lookup(uint32_t stance, AnimKind kind);     // one of those with the same id
    std::optional<AnimSequence> FindSkillSequence(uint32_t stance, uint32_t base) const;
    uint32_t RandomIdleVariant() const;     // or SEQUENCE_NONE
    bool HasLinkLocation(ModelLocationId location) const;

private:
    struct Group
    {
        uint32_t id, first, count;
    };
    const Group* Find(uint32_t stance, uint32_t base) const;
    const Group* Search(uint32_t stance, const AnimKindRow& kind) const;

    std::vector<Group> m_groups;     // by id
    std::vector<ModelLocationId> m_locations;
    std::vector<uint32_t> m_idleVariants;
    std::vector<uint16_t> m_known;     // for each kind and stance
};

struct CharAnimTableRelease
{
    void operator()(CharAnimTable* table) const;
};
using CharAnimTableRef = std::unique_ptr<CharAnimTable, CharAnimTableRelease>;
CharAnimTableRef AvCharAnimGetTable(HModel model);
void AvCharAnimShutdown();
