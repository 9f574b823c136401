#include "Base/rtl/Lasting.h"
#include "Platform/Exe/ExeLock.h"
#include "Platform/Exe/ExeThread.h"
#include "Platform/Exe/ExeTime.h"
#include "Sound/Mp3Api.h"
#include "Sound/SndInt.h"
#include "Win/Com.h"

#include <atomic>

namespace
{
// A piece of work. The game thread makes and deletes it, the decode thread steps it in between.
//
// QUEUED      in the list of work                 it is stepped when it is due
// FINISHED    in the other list                   SndThreadReap deletes it once nobody holds it
class Task
{
public:
    virtual ~Task()
    {
        if (SndTaskHandle* handle = owner)
            Forget(*handle);
        if (filter)
            SndFilterRelease(filter);
    }

    // Answers whether there is more to do, after that many milliseconds.
    virtual bool Step(TimeMs now) = 0;
    virtual uint32_t Interval() const = 0;

    bool IsAbandoned() const { return !owner || ended; }

    ListLink link;
    TimeMs due = 0;
    std::atomic<SndTaskHandle*> owner = nullptr;
    std::atomic<void (*)(uintptr_t)> ended = nullptr;     // told when it is deleted
    uintptr_t parameter = 0;

    // Results, which are there for the game thread once it is done.
    SndDecoded decoded;
    bool isStream = false;
    std::atomic<bool> isDone = false;

    SndFilter* filter = nullptr;

private:
    static void Forget(SndTaskHandle& handle);
};

struct State
{
    List<Task, &Task::link> queued;
    List<Task, &Task::link> finished;
    HANDLE thread = nullptr;
    HANDLE event = nullptr;
    bool usesNone = false;
};
constinit Lasting<State> s_state;
constinit ExeLock s_lock{LockRank::SOUND};     // of both lists
constinit std::atomic<bool> s_isRunning = false;
constinit std::atomic<uint32_t> s_pendingDecodes = 0;
constinit std::atomic<size_t> s_decodingBytes = 0;     // that these hold: their files, and what they have made so far

void Wake()
{
    if (s_state->event)
        SetEvent(s_state->event);
}
}

// What a handle leads to: the task as long as it lasts. Without it a stream ends.
class SndTaskHandle final : public HandleObject
{
public:
    Task* task = nullptr;

private:
    ~SndTaskHandle() override
    {
        if (!task)
            return;
        task->owner = nullptr;
        Wake();
    }
};

namespace
{
constexpr uint32_t TASK_KEY = HandleKey("sdec");

void Task::Forget(SndTaskHandle& handle)
{
    handle.task = nullptr;
}

void Queue(Task* task)
{
    task->due = ExeTimeGetMs();
    const std::lock_guard lock(s_lock);
    s_state->queued.Append(*task);
    Wake();
}

Owned<HDecodeTask> QueueOwned(Task* task)
{
    auto* object = new SndTaskHandle;
    Owned<HDecodeTask> handle(HandleCreate(object, "HDecodeTask", TASK_KEY));
    object->task = task;
    task->owner = object;
    Queue(task);
    return handle;
}

// The loudness of a sound, one value for each of its milliseconds. The reader begins ahead of the writer.
void ConfigureFilter(SndFilter* filter, const WAVEFORMATEX& format, uint32_t bytes)
{
    constexpr uint32_t BEHIND_THE_END = 256;
    const uint32_t values = bytes / sizeof(int16_t);
    if (filter)
        SndFilterConfigure(filter, format,
                           values / std::max<uint32_t>(format.nSamplesPerSec / 1000, 1) + BEHIND_THE_END);
}

void ProcessFilter(SndFilter* filter, std::span<const uint8_t> bytes)
{
    if (filter)
        SndFilterProcessChain(filter, {reinterpret_cast<const int16_t*>(bytes.data()), bytes.size() / sizeof(int16_t)});
}

// ---- Fading out -----------------------------------------------------------------------------------------------------

class FadeOutTask final : public Task
{
public:
    FadeOutTask(const SndBufferRef& buffer, uint32_t ms, SndAttenuation from)
        : m_buffer(buffer), m_from(from), m_fade{1, 0, ExeTimeGetMs(), ms}
    {
    }

    uint32_t Interval() const override { return 50; }
    bool Step(TimeMs now) override
    {
        const SndAttenuation volume = SndVolumeToAttenuation(m_fade.At(now)) + m_from;
        SndGetDevice()->SetVolume(m_buffer.Get(), std::max(volume, SND_SILENT));
        return !m_fade.IsOver(now);
    }

private:
    const SndBufferRef m_buffer;
    const SndAttenuation m_from;
    const SndFade m_fade;
};

// ---- Decoding a whole file ------------------------------------------------------------------------------------------

constexpr uint32_t MOST_FRAME_BYTES = 4608;

class DecodeTask final : public Task
{
public:
    DecodeTask(SndContent content, uint32_t flags)
        : m_content(std::move(content)), m_flags(flags), m_held(m_content->Bytes().size())
    {
        ++s_pendingDecodes;
        s_decodingBytes += m_held;
    }
    ~DecodeTask() override
    {
        --s_pendingDecodes;
        s_decodingBytes -= m_held;
    }

    uint32_t Interval() const override { return 0; }     // the others have their turn between its steps
    bool Step(TimeMs) override
    {
        if (IsAbandoned())
            return false;
        if (!std::exchange(m_isOpen, true) && !Open())
            return Finish();
        for (uint32_t i = SndGetQualityLevel().decodeSteps; i > 0; --i)
            if (!DecodeFrame())
            {
                Cut();
                return Finish();
            }
        return true;
    }

private:
    static constexpr uint32_t OUTPUT_STEP = 64 << 10;     // of many frames, or each would copy all before it

    bool Open()
    {
        std::span<const uint8_t> data = m_content->Bytes();
        m_trim = SndReadTrimHeader(data);
        m_output.Reserve(data.size());
        return Mp3Open(m_stream, data, &decoded.format);
    }

    bool DecodeFrame()
    {
        const size_t size = m_output.Count();
        if (s_decodingBytes + SndCacheGetBytes() > SND_MOST_BYTES)
            return false;
        m_output.Resize(size + MOST_FRAME_BYTES);
        std::span<uint8_t> room(m_output.Data() + size, MOST_FRAME_BYTES);
        const Mp3Result result = Mp3Decode(m_stream, room);
        m_output.Truncate(m_output.Count() - room.size());
        m_held += m_output.Count() - size;
        s_decodingBytes += m_output.Count() - size;
        return result == Mp3Result::FRAME;
    }

    // Takes away what the encoder added, so that loops have no gap.
    void Cut()
    {
        const auto bytes = [&](uint32_t values)
        {
            const size_t wanted = std::min<size_t>(size_t{values} * sizeof(int16_t), m_output.Count());
            return wanted / decoded.format.nBlockAlign * decoded.format.nBlockAlign;
        };
        m_output.Remove(0, bytes(m_trim.skip));
        m_output.Truncate(m_output.Count() - bytes(m_trim.pad));
    }

    bool Finish()
    {
        decoded.bytes = static_cast<uint32_t>(m_output.Count());
        if (decoded.bytes)
        {
            decoded.buffer =
                SndBufferRef(SndGetDevice()->CreateSound(m_flags, decoded.format, decoded.bytes, m_output.Data()));
            ConfigureFilter(filter, decoded.format, decoded.bytes);
            ProcessFilter(filter, m_output);
        }
        m_output.Free();
        isDone = true;
        return false;
    }

    const SndContent m_content;
    const uint32_t m_flags;
    bool m_isOpen = false;
    SndTrim m_trim;
    Mp3Stream m_stream;
    Array<uint8_t> m_output{ArrayStep(OUTPUT_STEP)};
    size_t m_held;     // bytes, also what was cut since
};

// ---- Streams --------------------------------------------------------------------------------------------------------

// Keeps a ring filled, a whole number of chunks at a time.
class StreamTask : public Task
{
public:
    explicit StreamTask(uint32_t flags) : m_flags(flags | SND_OWN_DATA) { isStream = true; }

    uint32_t Interval() const override { return 166; }
    bool Step(TimeMs) override
    {
        const bool goesOn = !isDone ? Open() && MakeBuffer() : !IsAbandoned() && Refill();
        isDone = true;
        return goesOn;
    }

protected:
    virtual bool Open() = 0;                               // sets the format and both sizes
    virtual size_t Read(std::span<uint8_t> range) = 0;     // less than the range only at the end

    uint32_t m_flags;
    uint32_t m_chunk = 0;

private:
    static constexpr uint32_t GAP = 32;     // what the device is about to play stays untouched

    // With silence where the source has ended. Answers whether there was more of it.
    bool Fill(std::span<uint8_t> range)
    {
        const size_t filled = m_hasEnded ? 0 : Read(range);
        m_hasEnded |= filled < range.size();
        std::fill(range.begin() + static_cast<ptrdiff_t>(filled), range.end(), uint8_t{0});
        ProcessFilter(filter, range);
        return filled > 0;
    }

    bool MakeBuffer()
    {
        SndDevice& device = *SndGetDevice();
        SndBufferRef buffer(device.CreateSound(m_flags, decoded.format, decoded.bytes, nullptr));
        if (!buffer)
            return false;
        ConfigureFilter(filter, decoded.format, decoded.bytes);
        const SndLockedRange range = device.DsLock(buffer.Get(), 0, decoded.bytes);
        if (!range)
            return false;
        const bool hasSound = Fill(range.first);
        device.DsUnlock(buffer.Get(), range);
        if (hasSound)
            decoded.buffer = std::move(buffer);
        return hasSound;
    }

    bool Refill()
    {
        SndDevice& device = *SndGetDevice();
        SndDeviceBuffer* buffer = decoded.buffer.Get();
        const std::optional<uint32_t> played = device.GetPlayCursor(buffer);
        if (!played)
            return true;
        const uint32_t free = (*played + decoded.bytes - m_written) % decoded.bytes;
        if (free <= m_chunk + GAP)
            return true;
        const uint32_t wanted = (free - GAP) / m_chunk * m_chunk;
        const SndLockedRange range = device.DsLock(buffer, m_written, wanted);
        if (!range)
        {
            device.EndLoop(buffer);     // or it would repeat what it has for ever
            return false;
        }
        Fill(range.first);

        // It plays on to the ring's end, where it stops. What was written behind that needs another round.
        const bool isLast = m_hasEnded && m_written + range.first.size() == decoded.bytes;
        if (!isLast)
            Fill(range.second);
        device.DsUnlock(buffer, range);
        m_written = (m_written + wanted) % decoded.bytes;
        if (isLast)
            device.EndLoop(buffer);
        return !isLast;
    }

    uint32_t m_written = 0;
    bool m_hasEnded = false;
};

class FileStreamTask final : public StreamTask
{
public:
    FileStreamTask(SndContent content, uint32_t flags) : StreamTask(flags), m_content(std::move(content)) {}

private:
    bool Open() override
    {
        constexpr uint32_t CHUNKS = 152;
        m_data = m_content->Bytes();
        SndReadTrimHeader(m_data);
        if (!Mp3Open(m_stream, m_data, &decoded.format))
            return false;
        m_chunk = Mp3GetFrameSize(decoded.format.nSamplesPerSec, decoded.format.nChannels, sizeof(int16_t));
        decoded.bytes = CHUNKS * m_chunk;
        return true;
    }

    size_t Read(std::span<uint8_t> range) override
    {
        std::span<uint8_t> room = range;
        while (!room.empty())
        {
            const Mp3Result result = Mp3Decode(m_stream, room);
            m_hasPlayed |= result == Mp3Result::FRAME;
            if (result == Mp3Result::FRAME)
                continue;
            // A frame that doesn't fit is lost, and silence takes its place.
            if (result == Mp3Result::NO_ROOM)
            {
                std::fill(room.begin(), room.end(), uint8_t{0});
                return range.size();
            }
            // A round without any sound would be followed by others like it.
            if (!(m_flags & SND_LOOPS) || !std::exchange(m_hasPlayed, false) || !Mp3Open(m_stream, m_data, nullptr))
                break;
        }
        return range.size() - room.size();
    }

    const SndContent m_content;
    std::span<const uint8_t> m_data;
    bool m_hasPlayed = false;     // in this round
    Mp3Stream m_stream;
};

class PluginStreamTask final : public StreamTask
{
public:
    explicit PluginStreamTask(uint32_t stream) : StreamTask(0), m_stream(stream) {}
    ~PluginStreamTask() override { SndMusicPluginStop(m_stream); }

private:
    bool Open() override
    {
        constexpr uint32_t SECONDS = 4, CHUNKS = 100;
        WAVEFORMATEX& format = decoded.format;
        if (!SndMusicPluginGetFormat(m_stream, format) || format.nBlockAlign == 0)
            return false;
        const auto wholeBlocks = [&](uint32_t bytes) { return bytes / format.nBlockAlign * format.nBlockAlign; };
        m_chunk = wholeBlocks(format.nAvgBytesPerSec * SECONDS / CHUNKS);
        decoded.bytes = m_chunk * CHUNKS;
        return m_chunk > 0;
    }

    size_t Read(std::span<uint8_t> range) override
    {
        const uint32_t filled = SndMusicPluginGetData(m_stream, range);
        if (filled == 0)
            return 0;
        std::fill(range.begin() + filled, range.end(), uint8_t{0});
        return range.size();
    }

    const uint32_t m_stream;
};

// ---- The thread -----------------------------------------------------------------------------------------------------

uint32_t Run(ExeThreadRecord*)
{
    CoInitialize(nullptr);
    uint32_t wait = INFINITE;
    for (;;)
    {
        if (wait)
            WaitForSingleObject(s_state->event, wait);
        if (!s_isRunning)
            break;
        wait = SndThreadPass();
        if (SndGetDevice()->HasFailed())
            break;
    }
    CoUninitialize();
    return 0;
}

// Whoever waits for the end of a task is told, unless everything ends.
void Delete(Task* task)
{
    const auto ended = task->ended.load();
    const uintptr_t parameter = task->parameter;
    delete task;
    if (ended && s_isRunning)
        ended(parameter);
}
}

bool SndThreadStart()
{
    if (!ED_CHECK(!s_state->event && !s_state->thread))
        return false;
    Mp3Init();
    SndMusicPluginLoad();
    s_isRunning = true;
    if (s_state->usesNone)
        return true;
    s_state->event = CreateEventW(nullptr, FALSE, FALSE, nullptr);
    if (s_state->event)
        s_state->thread = ExeThreadCreate(Run, nullptr, u"DsDecodeThread");
    if (!s_state->thread)
        return false;
    constexpr int ABOVE_NORMAL = 1;
    SetThreadPriority(s_state->thread, ABOVE_NORMAL);
    return true;
}

void SndThreadStop()
{
    s_isRunning = false;
    Wake();
    if (HANDLE thread = std::exchange(s_state->thread, nullptr))
    {
        WaitForSingleObject(thread, INFINITE);
        CloseHandle(thread);
    }
    if (HANDLE event = std::exchange(s_state->event, nullptr))
        CloseHandle(event);
    while (Task* task = s_state->queued.PopFirst())
        Delete(task);
    while (Task* task = s_state->finished.PopFirst())
        Delete(task);
    SndMusicPluginUnload();
}

void SndThreadReap()
{
    List<Task, &Task::link> unwanted;
    {
        const std::lock_guard lock(s_lock);
        for (Task& task : s_state->finished)
            if (task.IsAbandoned())
                unwanted.Append(task);
    }
    while (Task* task = unwanted.PopFirst())
        Delete(task);
}

uint32_t SndThreadGetPendingDecodes()
{
    return s_pendingDecodes;
}

size_t SndThreadGetDecodingBytes()
{
    return s_decodingBytes;
}

uint32_t SndThreadPass()
{
    uint32_t wait = INFINITE;
    std::unique_lock lock(s_lock);

    // Only this function takes tasks out, so the one at hand keeps its place while the lock is free.
    for (Task *task = s_state->queued.First(), *next; task; task = next)
    {
        const TimeMs now = ExeTimeGetMs();
        const bool isDue = TimeDiff(now, task->due) >= 0 || (task->isStream && task->isDone && task->IsAbandoned());
        bool goesOn = true;
        if (isDue)
        {
            lock.unlock();
            goesOn = task->Step(now);
            lock.lock();
            task->due = now + task->Interval();
        }
        next = s_state->queued.Next(*task);
        if (goesOn)
            wait = std::min(wait, static_cast<uint32_t>(std::max(TimeDiff(task->due, now), 0)));
        else
            s_state->finished.Append(*task);
    }
    return wait;
}

void SndThreadUseNone(bool none)
{
    s_state->usesNone = none;
}

// ---- Tasks ----------------------------------------------------------------------------------------------------------

Owned<HDecodeTask> SndDecodeTaskCreate(SndContent content, uint32_t flags, SndFilter* filter)
{
    if (!ED_CHECK(content))
        return nullptr;
    Task* task = flags & SND_OWN_DATA ? static_cast<Task*>(new FileStreamTask(std::move(content), flags))
                                      : new DecodeTask(std::move(content), flags);
    task->filter = filter;
    if (filter)
        SndFilterAddRef(filter);
    return QueueOwned(task);
}

Owned<HDecodeTask> SndDecodeTaskCreatePlugin(uint32_t stream)
{
    return ED_CHECK(stream) ? QueueOwned(new PluginStreamTask(stream)) : nullptr;
}

bool SndDecodeTaskPoll(Owned<HDecodeTask>& handle, SndDecoded& decoded)
{
    const SndTaskHandle* object = HandleGetObject(handle.get(), TASK_KEY);
    const Task* task = object ? object->task : nullptr;
    decoded = {};
    if (task && !task->isDone)
        return false;
    if (task)
        decoded = task->decoded;
    if (!task || !task->isStream || !decoded.buffer)
        handle.reset();
    return true;
}

void SndDecodeTaskSetCallback(HDecodeTask handle, void (*ended)(uintptr_t), uintptr_t parameter)
{
    const SndTaskHandle* object = HandleGetObject(handle, TASK_KEY);
    if (!object || !object->task)
        return ended(parameter);
    object->task->parameter = parameter;
    object->task->ended = ended;
    Wake();
}

void SndFadeOutTaskCreate(const SndBufferRef& buffer, uint32_t ms, SndAttenuation from)
{
    if (ED_CHECK(buffer) && ms > 0)
        Queue(new FadeOutTask(buffer, ms, from));
}

bool SndShouldStream(std::span<const uint8_t> data, uint32_t flags)
{
    constexpr size_t MOST_DECODED = 256 << 10;
    if (data.size() <= MOST_DECODED)
        return false;
    const SndTrim trim = SndReadTrimHeader(data);
    return !(flags & SND_LOOPS) || (trim.skip == 0 && trim.pad == 0);
}

SndTrim SndReadTrimHeader(std::span<const uint8_t>& data)
{
    constexpr uint8_t MARK[] = {'A', 'M', 'P'};
    SndTrim trim;
    constexpr size_t SIZE = sizeof MARK + sizeof trim;
    if (data.size() < SIZE || !std::equal(std::begin(MARK), std::end(MARK), data.begin()))
        return trim;
    std::memcpy(&trim, data.data() + sizeof MARK, sizeof trim);
    data = data.subspan(SIZE);
    return trim;
}
