#include "Base/rtl/OwnFile.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Base/rtl/TypedText.h"
#include "Client/Chat/CtChat.h"
#include "Client/ClientModule.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcEvent.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Main/Param.h"
#include "Platform/Os/OsFile.h"
#include "Platform/Os/OsPath.h"
#include "Platform/Pref/PrApi.h"
#include "Sound/SndApi.h"
#include "Text/TextNames.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <memory>
#include <optional>

namespace
{
constexpr uint32_t LINES_KEPT = 256;
constexpr TimeMs SILENCE_MS = 180'000;     // before the same sender is heard again
constexpr size_t SENDERS_MOST = 256;
constexpr FileId WHISPER_SOUND{410240};
constexpr uint32_t MANY_MESSAGES = 30;     // the server keeps no more
constexpr uint32_t DUMPS_END = 1000;
constexpr float DUMP_SECONDS = 4;     // for texts that are still to come; some never do

struct Line
{
    uint32_t channel = CHAT_CHANNELS;
    std::u16string text;     // coded; empty where no line is
    TimeMs time = 0;
    bool wasSeen = false;
};

struct Whisperer
{
    std::u16string name;
    TimeMs last = 0;
};

struct ChatLog
{
    std::array<Line, LINES_KEPT> lines;     // a ring
    uint32_t next = 0;                      // to be written, and so the oldest
    std::vector<Whisperer> whisperers;      // who was silent for longest comes first
    std::vector<std::u16string> dump;       // lines that are to be written down, once all are decoded
    size_t undecoded = 0;                   // how many of them aren't yet
};
std::unique_ptr<ChatLog> s_log;

// --- What the authentication server tells ---

void NoticeWhisper(const char16_t* name)
{
    std::vector<Whisperer>& heard = s_log->whisperers;
    const TimeMs now = TimeGetMs();
    const auto young = std::ranges::find_if(heard, [&](const Whisperer& whisperer)
                                            { return TimeDiff(now, whisperer.last) < int32_t(SILENCE_MS); });
    heard.erase(heard.begin(), young);

    const auto found = std::ranges::find(heard, name, &Whisperer::name);
    if (found != heard.end())
        heard.erase(found);
    else
    {
        char16_t sound[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(WHISPER_SOUND, sound);
        SndPlay(sound, SND_CATEGORY_INTERFACE | SND_FORGET);
    }
    if (heard.size() == SENDERS_MOST)
        heard.erase(heard.begin());
    heard.push_back({name, now});
}

void OnText(const GcTextNotice& notice)
{
    NoticeWhisper(notice.name);
    CtWhisperPartnerAdd(notice.name);
    CommCliShowText(CHAT_WHISPER, {TEXT_CHAT_WHISPER, Lit1(notice.name), Lit2(notice.text)});
}

// How a message that the player sent fared. All of them go to the log-in server, so no other one says whether the login
// holds, nor to whom the player speaks.
void OnTexts(const GcTextsNotice& notice)
{
    const uint32_t code = notice.value1;
    const TextId text = CommCliResultText(code);
    if (text == TextId{})
        return;
    if (code == RESULT_LOG_IN_AGAIN)
    {
        // Once for all messages that came too early: the next log-in would end the connection of the one before it.
        if (!notice.isFromGame && !GcRequestIsUnderWay(static_cast<uint32_t>(GcKind::LOGIN)))
            GcRequestLogin(nullptr, nullptr, nullptr, nullptr, ParamGetSwitch(ParamSlot::NEWAUTH));
        return;
    }
    if (code == RESULT_OTHER_NAME)
        CommCliShowText(CHAT_GAME, {TEXT_HAS_OTHER_NAME, Lit1(notice.text)});
    if (!notice.isFromGame && (code == RESULT_OTHER_NAME || code == RESULT_NOT_ONLINE))
        CtWhisperPartnerAdd(notice.text);
    CommCliShowText(CHAT_GAME,
                    TextEncodeString(text, {Num1(notice.value2), Lit1(notice.text), Lit2(GcGetSecondText(notice))}));
}

void OnTold(const GcTold& told)
{
    const TextId text = told.result ? CommCliResultText(told.result) : TextId{TEXT_HAS_BEEN_TOLD};
    if (text != TextId{})
        CommCliShowText(CHAT_GAME, TextEncodeString(text, {Lit1(told.name)}));
}

void ShowCount(uint32_t count)
{
    CommCliShowText(CHAT_GAME, {TEXT_MESSAGES_WHILE_AWAY, Num1(count)});
    if (count >= MANY_MESSAGES)
        CommCliShowText(CHAT_GAME, TEXT_OLD_MESSAGES_DROPPED);
}

void CtChatLogOnAppEvent(const EvtInfo&, const void* event)
{
    if (!ED_CHECK(s_log))
        return;
    if (const auto* text = GcEventAs<GcTextNotice>(event))
        OnText(*text);
    else if (const auto* texts = GcEventAs<GcTextsNotice>(event))
        OnTexts(*texts);
    else if (const auto* away = GcEventAs<GcAwayNotice>(event))
    {
        if (away->isAway)
            CommCliShowText(CHAT_AWAY, TEXT_MARKED_AS_AWAY);
    }
    else if (const auto* entry = GcEventAs<GcEntryNotice>(event))
    {
        if (GcListEntry record; GcGetListEntry(entry->id, &record))
            CommCliShowText(CHAT_GAME, {TEXT_HAS_COME_ONLINE, Lit1(record.name)});
    }
    else if (const auto* told = GcEventAs<GcTold>(event))
        OnTold(*told);
    else if (const auto* login = GcEventAs<GcLoginReply>(event))
    {
        if (login->result != GC_CANCELLED || !GcRequestIsUnderWay(static_cast<uint32_t>(GcKind::LOGIN)))
            CommCliForwardAgain();     // else another one follows
    }
    else if (const auto* entries = GcEventAs<GcEntriesComplete>(event))
        ShowCount(entries->count);
}

// --- Dumps ---

// The three characters before the extension, or none.
uint32_t GetDumpNumber(const char16_t* path)
{
    constexpr size_t DIGITS = 3;
    char16_t stem[PATH_SIZE];
    PathRemoveExt(stem, path, std::size(stem));
    const size_t length = StrLenW(stem);
    return length > DIGITS ? StrToUintW(stem + length - DIGITS, nullptr, 10) : 0;
}

// After the highest that is there, so that they sort by age; then what is free below.
std::optional<uint32_t> PickDumpNumber(const char16_t* folder)
{
    char16_t pattern[PATH_SIZE];
    PathJoin(pattern, folder, u"ky???.txt", std::size(pattern));
    Array<PathFoundFile> files;
    PathFindFiles(files, pattern, PATH_FIND_FILES);

    std::bitset<DUMPS_END> used(1);
    uint32_t highest = 0;
    for (const PathFoundFile& file : files)
        if (const uint32_t number = GetDumpNumber(file.path); number < DUMPS_END)
        {
            used.set(number);
            highest = std::max(highest, number);
        }
    if (highest + 1 < DUMPS_END)
        return highest + 1;
    for (uint32_t number = 1; number < DUMPS_END; ++number)
        if (!used[number])
            return number;
    return {};
}

// A file of UTF-16 that ends with a zero and has no byte-order mark.
bool WriteDump(const char16_t* path, const char16_t* text)
{
    std::u16string lines;
    for (const char16_t character : TypedGetPlain(text))
        character == u'\n' ? void(lines += u"\r\n") : lines.push_back(character);
    OsFilePreparePrivate(path);     // others on the machine could read what was whispered
    Owned<HFile> file(FileOpenOwn(path, FILE_ACCESS_WRITE));
    const bool isWritten = file && FileWrite(file.get(), lines.c_str(), (lines.size() + 1) * sizeof(char16_t));
    file.reset();
    if (!isWritten)
        PathDeleteFile(path);
    return isWritten;
}

void CtChatDumpWrite(const char16_t* text)
{
    char16_t folder[PATH_SIZE];
    InGetUserDir(folder, std::size(folder));
    PathJoin(folder, folder, u"ChatDumps", std::size(folder));
    const bool isThere = PathCreateDirectory(folder, PATH_FOLDER_CHAIN) == PATH_FOLDER_OK;
    const std::optional<uint32_t> number = isThere ? PickDumpNumber(folder) : std::nullopt;
    char16_t name[16], path[PATH_SIZE], shown[PATH_SIZE];
    PathForUser(shown, folder, std::size(shown));
    StrPrintfW(name, std::size(name), u"ky%03u.txt", number.value_or(0));
    PathJoin(path, folder, name, std::size(path));
    if (!number || !WriteDump(path, text))
        return CommCliShowText(CHAT_GAME, {TEXT_CHAT_NOT_SAVED, Lit1(shown)});
    PathForUser(shown, path, std::size(shown));
    CommCliShowText(CHAT_GAME, {TEXT_CHAT_WAS_SAVED, Lit1(shown)});
}

void TakeDumped(uintptr_t line, const char16_t* text);
void WriteDumped(uintptr_t = 0, float = 0);

void GiveUpDump()
{
    if (!std::exchange(s_log->undecoded, 0))
        return;
    EvtTimerRemove(WriteDumped, 0);
    for (size_t line = 0; line < s_log->dump.size(); ++line)
        TextDecodeCancel(TakeDumped, line);
}

// What nobody has seen yet, since its text hasn't come, is left out.
void WriteDumped(uintptr_t, float)
{
    GiveUpDump();
    std::u16string all;
    for (const std::u16string& each : std::exchange(s_log->dump, {}))
        if (!each.empty())
            all.append(each).append(u"\n\n");
    CtChatDumpWrite(all.c_str());
}

void TakeDumped(uintptr_t line, const char16_t* text)
{
    s_log->dump[line] = text;
    if (s_log->undecoded == 1)
        WriteDumped();
    else
        --s_log->undecoded;
}
}

void CtChatInit()
{
    CtChatExit();
    s_log = std::make_unique<ChatLog>();
    CtChatEditInit();
    EvtRegisterHandler(EvtType::APPLICATION, CtChatLogOnAppEvent, 0);
}

void CtChatExit()
{
    if (!s_log)
        return;
    EvtUnregisterHandler(EvtType::APPLICATION, CtChatLogOnAppEvent);
    GiveUpDump();
    s_log = nullptr;
    CtChatEditExit();
}

void CtChatForget()
{
    if (s_log)
        CtChatInit();
}

void CtChatLogAdd(uint32_t channel, CodedText text)
{
    if (!s_log || !ED_CHECK(text && channel < CHAT_CHANNELS) || channel == CHAT_ERROR)
        return;
    s_log->lines[s_log->next] = {channel, std::u16string(text), TimeGetMs()};
    s_log->next = (s_log->next + 1) % LINES_KEPT;
}

bool CtChatLogHas(CodedText text)
{
    return s_log && std::ranges::any_of(s_log->lines, [&](const Line& line) { return line.text.compare(text) == 0; });
}

CtChatLine CtChatLogNext(uint32_t& cursor)
{
    while (s_log && cursor < LINES_KEPT)
    {
        const Line& line = s_log->lines[(s_log->next + cursor++) % LINES_KEPT];
        if (!line.text.empty())
            return {line.channel, CodedText(line.text.c_str()), line.wasSeen};
    }
    return {};
}

void CtChatLogLeave()
{
    constexpr int32_t MOMENTS_MS = 2000;
    if (!s_log)
        return;
    for (Line& line : s_log->lines)
        line.wasSeen = line.wasSeen || TimeDiff(TimeGetMs(), line.time) > MOMENTS_MS;
}

uint32_t CtChannelPreference(uint32_t channel)
{
    if (!ED_CHECK(channel < CHAT_CHANNELS))
        return PR_FLAG_NONE;
    switch (channel)
    {
    case CHAT_ALLIANCE:
        return PR_FLAG_HIDE_CHANNEL_0;
    case CHAT_PARTY_2:
    case CHAT_PARTY:
        return PR_FLAG_HIDE_CHANNELS_1_AND_11;
    case CHAT_ALL:
        return PR_FLAG_HIDE_CHANNEL_3;
    case CHAT_NOTICE:
        return PR_FLAG_HIDE_CHANNEL_6;
    case CHAT_GUILD:
        return PR_FLAG_HIDE_CHANNEL_9;
    case CHAT_TRADE:
        return PR_FLAG_HIDE_CHANNEL_12;
    default:
        return PR_FLAG_NONE;
    }
}

bool CtChannelHidden(uint32_t channel)
{
    const uint32_t flag = CtChannelPreference(channel);
    return flag != PR_FLAG_NONE && PrGetFlag(static_cast<PrFlag>(flag));
}

// Line after line: one text of all would be longer than any that may come of its parts.
void CtChatDump()
{
    if (!s_log)
        return;
    GiveUpDump();
    std::vector<std::u16string> lines;
    uint32_t cursor = 0;
    for (CtChatLine line = CtChatLogNext(cursor); line.text; line = CtChatLogNext(cursor))
        if (!CtChannelHidden(line.channel))
            lines.emplace_back(line.text);
    s_log->dump.assign(lines.size(), {});
    s_log->undecoded = lines.size();
    for (size_t line = 0; line < lines.size(); ++line)
        TextDecodeStart(lines[line].c_str(), TakeDumped, line);
    if (s_log->undecoded)
        EvtTimerAdd(WriteDumped, 0, DUMP_SECONDS);
}
