// The ids that servers, files and tables give to things, each a type of its own: two kinds never mix, and none is passed
// for a count. `AgentId{}` names nobody.
#pragma once

#include "Base/rtl/Types.h"

#include <type_traits>

enum class AgentId : uint32_t     // who or what stands on the map
{
};
enum class PlayerId : uint32_t     // who plays, by the number that the map gives
{
};
enum class ItemId : uint32_t
{
};
enum class SkillId : uint32_t
{
};
enum class HeroId : uint32_t
{
};
enum class MapId : uint32_t
{
};
enum class QuestId : uint32_t
{
};
enum class TextId : uint32_t     // a text in the string files
{
};
enum class PartyId : uint32_t     // of this map; 0 is the own one
{
};
enum class GuildId : uint32_t     // of this map; 0 is the own one
{
};
enum class BuffId : uint32_t     // one effect on one agent
{
};
enum class ContainerId : uint32_t     // what items lie in
{
};
enum class ProfessionId : uint32_t
{
};
enum class AttributeId : uint32_t     // what characters raise to make skills stronger
{
};
enum class TitleId : uint32_t     // a track of ranks; what each rank is called has numbers of its own
{
};
enum class EffectId : uint32_t     // what skills and servers let one see, by the table of effects
{
};
enum class FileId : uint32_t     // a file of the data archive
{
};
constexpr FileId FILE_ID_NONE{0};

// The number itself, for tables, messages and logs.
template <typename Id>
requires std::is_enum_v<Id>
constexpr uint32_t IdNumber(Id id)
{
    return static_cast<uint32_t>(id);
}

// The id behind a packed archive name, a number such as 0x0102AF57 that content uses for a file.
constexpr FileId FileIdFromPackedName(uint32_t name)
{
    return FileId{((name >> 16) - 256) * 65280 + ((name & 0xFFFF) - 256) + 1};
}
static_assert(FileIdFromPackedName(0x0102AF57) == FileId{175192});
