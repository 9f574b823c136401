#include "Platform/Evt/EvtFile.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Path.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Platform/Evt/EvtInt.h"
#include "Platform/Os/OsAnsi.h"
#include "Platform/Os/OsPath.h"
#include "Win/Uncover.h"

#include <utility>

namespace
{
constexpr LONGLONG MAX_FILE_SIZE = 1 << 30;

bool ReadWhole(const char16_t* path, Array<uint8_t>& bytes)
{
    const HANDLE file = OsAnsiCreateFile(path, GENERIC_READ, FILE_SHARE_READ, nullptr, OPEN_EXISTING, 0, nullptr);
    if (file == INVALID_HANDLE_VALUE)
        return false;
    LARGE_INTEGER size = {};
    DWORD read = 0;
    bool ok = GetFileSizeEx(file, &size) && size.QuadPart <= MAX_FILE_SIZE;
    if (ok)
    {
        bytes.Resize(static_cast<size_t>(size.QuadPart));
        ok = ReadFile(file, bytes.Data(), static_cast<DWORD>(size.QuadPart), &read, nullptr) && read == size.QuadPart;
    }
    CloseHandle(file);
    return ok;
}

// Whoever asked for the playback would else see a program that ends without a word.
template <typename... Args>
std::nullptr_t Tell(StrFormatW<Args...> format, Args... args)
{
    char16_t text[PATH_SIZE + 100];
    StrPrintfW(text, std::size(text), format, args...);
    EvtTellUser(text);
    return nullptr;
}
}

void EvtTellUser(const char16_t* text)
{
    LogPrintW(LOG_FAILURE, u"%s", text);
    WinUncoverScreen();
    MessageBoxW(0, text, AppGetProductName(), MB_OK | MB_ICONERROR);
}

std::unique_ptr<EvtFile> EvtFile::Open(const char16_t* path)
{
    auto file = std::make_unique<EvtFile>();
    const bool isRead = ReadWhole(path, file->m_bytes);
    char16_t shown[PATH_SIZE];
    PathForUser(shown, path, PATH_SIZE);
    path = shown;
    if (!isRead)
        return Tell(u"Failed to open playback file '%s'", path);
    file->m_rest = {file->m_bytes.Data(), file->m_bytes.Count()};
    const EvtRecHeader header = EvtRecReadHeader(file->m_rest);
    if (!header.valid)
        return Tell(u"Invalid playback file '%s'", path);
    if (header.build != AppGetBuild())
        return Tell(u"Incorrect build id for playback file '%s': found %u, expected %u", path, header.build,
                    AppGetBuild());
    return file;
}

bool EvtFile::Feed(EvtContext& context)
{
    const size_t used = EvtFeedPlayback(context, m_rest);
    m_rest = m_rest.subspan(used);
    return used > 0;
}

size_t EvtFeedPlayback(EvtContext& context, std::span<const uint8_t> data)
{
    std::span<const uint8_t> rest = data;
    size_t used = 0;
    EvtRecord record;
    const auto queue = [&context](const EvtRecord& event)
    {
        // The recorded run's end is not this one's: that comes with the end of the file.
        return event.type == EvtType::QUIT ||
               context.playback.Post(event.type, event.live, event.payload.data(),
                                     static_cast<uint32_t>(event.payload.size()), nullptr, 0);
    };
    while (EvtRecRead(rest, record) == EvtRecResult::READ && queue(record))
        used = data.size() - rest.size();
    EvtMakeDue(context, TimeGetRealMs());
    return used;
}

// ------------------------------------------------------------------------------------------------ replay

namespace
{
// The clock and the handlers take a start event first, and only once.
bool IsInOrder(const EvtContext& context, const EvtQueued& event)
{
    if (event.Type() != EvtType::START)
        return context.hasStarted;
    return !context.hasStarted && static_cast<const EvtStart*>(event.Payload())->fileTime != 0;
}

// False when the recorded tick lies ahead of the real clock: the context then wants its next step when it is due.
bool IsTimeForTick(EvtContext& context, uint32_t tickMs)
{
    context.waitsForTime = false;
    if (context.isFastPlayback)
        return true;
    const uint32_t target = context.time - context.startTime + tickMs;
    const uint32_t actual = context.frame.lastStep - context.playbackStart;
    if (target <= actual)
        return true;
    context.frame.interval = target - actual;
    context.waitsForTime = true;
    return false;
}

bool IsSignalled(EvtContext& context, uint32_t id)
{
    std::lock_guard guard(context.signalLock);
    const bool signalled = context.signals.contains(id);
    if (std::exchange(context.waitsForSignal, !signalled) == signalled)
        context.lastSignal = TimeGetRealMs();
    context.awaitedSignal = id;
    return signalled;
}

// What the recorded run had may be gone from the servers, or this run goes another way and never asks for it.
bool HasWaitedTooLong(EvtContext& context)
{
    std::lock_guard guard(context.signalLock);
    return TimeDiff(TimeGetRealMs(), context.lastSignal) > static_cast<int32_t>(context.patienceMs);
}
}

bool EvtReplay(EvtContext& context)
{
    EvtReader reader(context.playback);
    while (const EvtQueued* event = reader.Next())
    {
        const EvtType type = event->Type();
        if (type == EvtType::START_DATA || type == EvtType::PLAYBACK_END || EvtIsAnswer(type, event->Payload()))
            continue;
        if (!IsInOrder(context, *event))
        {
            EvtRecReportInvalid();
            return false;
        }
        const uint32_t number = event->size >= sizeof(EvtNumber) ? *static_cast<const uint32_t*>(event->Payload()) : 0;
        bool goesOn = true;
        if (type == EvtType::TICK)
            goesOn = IsTimeForTick(context, number);
        else if (type == EvtType::SYNC_POINT)
        {
            goesOn = IsSignalled(context, number);
            if (!goesOn && HasWaitedTooLong(context))
            {
                Tell(u"The playback ends here: file %u, which the recorded run had, doesn't arrive.", number);
                EvtRecReportInvalid();
                return false;
            }
            // A quit was posted. It doesn't wait for the next frame, since what the replay waits for may never come.
            if (!goesOn && context.live.IsClosed())
                EvtDispatchQueued(context);
        }
        else if (type == EvtType::FRAME)
        {
            // What the window and other threads told during the playback.
            EvtDispatchQueued(context);
            goesOn = !context.hasQuit;
        }
        if (!goesOn)
        {
            reader.PutBack();
            return true;
        }
        context.replay = &reader;
        context.recalled = 0;
        EvtDispatchNow(context, type, event->Payload(), event->size, true, event->live);
        context.replay = nullptr;
        if (type == EvtType::FRAME)
            return true;
    }
    return true;
}
