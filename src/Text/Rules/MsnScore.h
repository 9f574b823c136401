// The scores and timers of a mission that its windows show, by the index that the server gives them.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/Types.h"
#include "Messages/ScoreFlags.h"

#include <memory>
#include <string>

struct MsnScoreEntry
{
    uint32_t flags;     // ScoreFlags
    TimeMs limit;       // a timer counts down from it, or up when it is 0
    std::u16string text1;
    std::u16string text2;
    uint32_t values[4];
    TimeMs time;     // when it started; while it stands, what has passed
};

using MsnScoreTable = Array<std::unique_ptr<MsnScoreEntry>>;     // with gaps

// Replaces what the index had; a timer starts at once.
void MsnScoreSet(MsnScoreTable& table, uint32_t index, MsnScoreEntry entry);
void MsnScoreRemove(MsnScoreTable& table, uint32_t index);
const MsnScoreEntry* MsnScoreGet(const MsnScoreTable& table, uint32_t index);     // or null

// What a timer shows: the time passed, or what is left of the limit.
TimeMs MsnScoreGetTime(const MsnScoreTable& table, uint32_t index);

// Lets a timer go on where it stood, and answers the time that has passed.
TimeMs MsnScoreResume(MsnScoreTable& table, uint32_t index);
void MsnScoreStop(MsnScoreTable& table, uint32_t index, TimeMs elapsed);
void MsnScoreClear(MsnScoreTable& table);
