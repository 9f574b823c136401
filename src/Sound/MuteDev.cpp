// Plays nothing, but keeps time: each buffer has a position that moves on with the game, so whatever waits for a sound
// to end goes on as if it were heard.
#include "Platform/Exe/ExeLock.h"
#include "Sound/SndInt.h"

namespace
{
constexpr size_t FIRST_SCRATCH = 4'410'000;     // 25 seconds of stereo
constexpr size_t SCRATCH_MARGIN = 4096;
constexpr uint32_t SCRATCH_STEP = 256;

class MuteBuffer final : public HandleObject
{
public:
    MuteBuffer(const WAVEFORMATEX& format, uint32_t bytes);
    void Advance(uint32_t ms);

    ListLink link;
    bool isPlaying = false;
    bool isLooping = false;
    uint32_t position = 0;     // in bytes

private:
    ~MuteBuffer() override;

    const WAVEFORMATEX m_format;
    const uint32_t m_bytes;
};

// The decode thread comes here too.
struct State
{
    List<MuteBuffer, &MuteBuffer::link> buffers;
    Array<uint8_t> scratch =
        Array<uint8_t>(ArrayStep{SCRATCH_STEP});     // what is written into all of them; nobody reads it
    bool isLocked = false;
};
constinit State s_state;
constinit ExeLock s_lock(LockRank::SOUND_DEVICE);

MuteBuffer::MuteBuffer(const WAVEFORMATEX& format, uint32_t bytes) : m_format(format), m_bytes(bytes)
{
    const std::lock_guard lock(s_lock);
    s_state.buffers.Append(*this);
}

MuteBuffer::~MuteBuffer()
{
    const std::lock_guard lock(s_lock);
    link.Unlink();
}

void MuteBuffer::Advance(uint32_t ms)
{
    if (!isPlaying)
        return;
    const uint64_t reached = position + uint64_t(ms) * m_format.nAvgBytesPerSec / 1000;
    if (reached < m_bytes)
        position = static_cast<uint32_t>(reached);
    else if (isLooping)
        position = static_cast<uint32_t>(reached % m_bytes);
    else
    {
        isPlaying = false;
        position = m_bytes - 1;
    }
}

MuteBuffer* Real(SndDeviceBuffer* buffer)
{
    return reinterpret_cast<MuteBuffer*>(buffer);
}

constinit class MuteDevice final : public SndDevice
{
public:
    void AddRef(SndDeviceBuffer* buffer) override { Real(buffer)->AddRef(); }
    void Release(SndDeviceBuffer* buffer) override { Real(buffer)->Release(); }

    SndDeviceBuffer* CreateSound(uint32_t, const WAVEFORMATEX& format, uint32_t bytes, const void*) override
    {
        if (!ED_CHECK(bytes))
            return nullptr;
        auto* buffer = new MuteBuffer(format, bytes);
        buffer->AddRef();
        return reinterpret_cast<SndDeviceBuffer*>(buffer);
    }

    // Both are one buffer: whoever plays it last moves it to its start.
    SndDeviceBuffer* DsDup(SndDeviceBuffer* buffer) override
    {
        AddRef(buffer);
        return buffer;
    }

    bool Init() override
    {
        const std::lock_guard lock(s_lock);
        s_state.scratch.Reserve(FIRST_SCRATCH);
        return true;
    }

    void Shutdown() override
    {
        const std::lock_guard lock(s_lock);
        s_state.scratch.Free();
    }

    SndLockedRange DsLock(SndDeviceBuffer*, uint32_t, uint32_t bytes) override
    {
        const std::lock_guard lock(s_lock);
        if (!ED_CHECK(!s_state.isLocked))
            return {};
        s_state.isLocked = true;
        s_state.scratch.Reserve(bytes + SCRATCH_MARGIN);
        return {{s_state.scratch.Data(), bytes}, {}};
    }

    void DsUnlock(SndDeviceBuffer*, const SndLockedRange&) override
    {
        const std::lock_guard lock(s_lock);
        if (ED_CHECK(s_state.isLocked))
            s_state.isLocked = false;
    }

    void DsPlay(const SndPlayParams& params, const WAVEFORMATEX&, SndDeviceBuffer* buffer) override
    {
        const std::lock_guard lock(s_lock);
        Real(buffer)->isPlaying = true;
        Real(buffer)->isLooping = params.flags & (SND_LOOPS | SND_OWN_DATA);
        Real(buffer)->position = 0;
    }

    bool IsPlaying(SndDeviceBuffer* buffer) override
    {
        const std::lock_guard lock(s_lock);
        return Real(buffer)->isPlaying;
    }

    std::optional<uint32_t> GetPlayCursor(SndDeviceBuffer* buffer) override
    {
        const std::lock_guard lock(s_lock);
        return Real(buffer)->position;
    }

    void EndLoop(SndDeviceBuffer* buffer) override
    {
        const std::lock_guard lock(s_lock);
        Real(buffer)->isLooping = false;
    }

    // Comes with every frame, and the time with it.
    void UpdateListener(const Vec3&, const Vec3&) override
    {
        const std::lock_guard lock(s_lock);
        for (MuteBuffer& buffer : s_state.buffers)
            buffer.Advance(SndGetDeltaMs());
    }
} s_device;
}

constinit SndDevice& g_sndMuteDevice = s_device;
