// What the chat keeps: its last lines, what the player has typed, names to complete, and words that aren't shown. Game
// thread only.
#pragma once

#include "Client/Chat/CommCli.h"

#include <string>
#include <vector>

void CtChatInit();     // while the interface runs
void CtChatExit();
void CtChatForget();       // all that was said and typed, since somebody else plays
void CtChatEditInit();     // the part of them that is about typing
void CtChatEditExit();

// --- The last lines ---

void CtChatLogAdd(uint32_t channel, CodedText text);
bool CtChatLogHas(CodedText text);
struct CtChatLine
{
    uint32_t channel = CHAT_CHANNELS;
    CodedText text;     // none at the end
    bool wasSeen = false;
};
CtChatLine CtChatLogNext(uint32_t& cursor);         // from the oldest on; the cursor starts at 0
void CtChatLogLeave();                              // whoever shows it ends: all but the last moments were seen
uint32_t CtChannelPreference(uint32_t channel);     // the flag that hides it
bool CtChannelHidden(uint32_t channel);
void CtChatDump();     // writes them to a file of the player's

// --- What was typed ---

void CtWhisperPartnerAdd(const char16_t* name);
const char16_t* CtWhisperPartnerLast();     // or null
void CtHistoryAdd(const char16_t* line);
const char16_t* CtHistoryOlder();     // or null
const char16_t* CtHistoryNewer();
void CtHistoryRewind();

struct CtDraft
{
    std::u16string text;
    bool hasFocus = false;
};
enum class CtDraftBox : uint32_t
{
    MESSAGE = 0,
    NAME = 1
};
void CtDraftSet(CtDraftBox box, const char16_t* text, bool hasFocus);
CtDraft CtDraftGet(CtDraftBox box);

void CtNameListEnable();
void CtNameListDisable();
void CtNameListRebuild();
std::vector<char16_t> CtNameListCopy();                // each with its zero
bool CtNameIsKnown(const std::u16string& name);        // also of those who aren't listed
std::u16string CtParseToken(const char16_t* text);     // the name before what stands in brackets

void CtFilterText(char16_t* text, uint32_t level);     // in place
