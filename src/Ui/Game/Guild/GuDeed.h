// What members of a guild can do, each beside what it is about. The server answers with GuildAnswered and the deed's number.
#pragma once

#include "Text/TextApi.h"

#include <span>
#include <string>

enum class GuPage : uint32_t     // of the guild's window
{
    MEMBERS,
    INVITATIONS,
    ALLIANCE,
    NEWS,
    ALL
};

enum class GuNeeds : uint8_t
{
    NOTHING,
    ROW,      // that is chosen
    TEXT,     // that is written down
    ANY_TEXT
};

// Whom or what the player means.
struct GuSubject
{
    std::u16string member, text;
    uint32_t invitation = 0;     // its slot
};

struct GuDeed
{
    GuPage page;
    const char16_t* name;     // of its button
    TextId label;
    uint32_t rank;     // that it takes
    GuNeeds needs;
    void (*request)(const GuSubject& subject, uint32_t deed);
    TextId question = TEXT_NONE;     // before what can't be taken back
    int32_t step = 0;                // by which it changes the member's rank
    TextId done = TEXT_NONE;         // said afterwards, where nothing in the window shows it
};
std::span<const GuDeed> GuDeedGetAll();

// In words, or nothing where the window shows it.
CodedText GuDeedGetAnswer(uint32_t deed, uint32_t result);
