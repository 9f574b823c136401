// What the character client makes of messages that say a thing in several ways, and its requests that take more than
// filling in a record.
#pragma once

#include "Messages/CharacterMsg.h"

// --- From the server ---

struct CharAttributeLists
{
    std::span<const uint32_t> attributes, ranks, effectiveRanks;
};
// What is left over after three lists of equal length is not used.
CharAttributeLists CharReadAttributes(const In::AttributeRanks& in);

// What a character is.
struct CharDefinition
{
    FileId modelFile = FILE_ID_NONE;
    FileId skinFile = FILE_ID_NONE;
    uint32_t color = 0;
    uint32_t appearance = 0;
    uint32_t flags = 0;
    uint32_t profession = 0;
    uint32_t secondaryProfession = 0;
    uint32_t level = 0;
};
CharDefinition CharReadDefinition(const In::NpcDefine& in);
CharDefinition CharReadDefinition(const In::PlayerJoin& in);

enum CharHeroFlags : uint32_t
{
    CHAR_HERO_DISABLED = 1,
    CHAR_HERO_OFFER_FLAG = 2,     // of those that are offered
};

struct CharHero
{
    HeroId hero;
    uint32_t level;
    uint32_t a, b, c, d, e;
    uint32_t flags;
    // Of a mercenary, who looks like a player; else there is no appearance.
    uint32_t appearance;
    std::array<uint32_t, 5> components, colors;
    MsgText<32> name;
};
CharHero CharReadHero(const In::HeroDataAdd& in);
CharHero CharReadHero(const In::MercenaryDataAdd& in);
CharHero CharReadHero(const In::HeroOffer::Entry& in);

// There are as many copies as skills, whatever the message says.
std::span<const uint32_t> CharReadSkillCopies(const In::SkillBarLoad& in);

// The second of the two lists that vendor windows get.
constexpr bool CharIsVendorListB(const In::VendorListAdd& in)
{
    return in.list == 2;
}

// --- To the server. Lists that are too long send nothing, unless it says otherwise. ---

// Of more than 16, the first 16.
void CharMsgSend16(AgentId agent, std::span<const uint32_t> attributes, std::span<const uint32_t> ranks);

void CharMsgSend47(uint32_t stroke, std::span<const MsgCell> points);
void CharMsgSend56(uint32_t kind, uint32_t value, std::span<const uint32_t> values);

// A trade with a vendor. Quantities may be null: then there is one of each item.
void CharMsgSend78(uint32_t kind, uint32_t value, std::span<const ItemId> given, const uint8_t* givenQuantities,
                   uint32_t gold, std::span<const ItemId> wanted, const uint8_t* wantedQuantities);
void CharMsgSend80(uint32_t kind, bool flag, uint32_t givenValue, std::span<const ItemId> given, uint32_t wantedValue,
                   std::span<const ItemId> wanted);

// Of more than 8, the first 8.
void CharMsgSend96(AgentId agent, std::span<const SkillId> skills);
