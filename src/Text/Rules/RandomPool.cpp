#include "Text/Rules/RandomPool.h"

#include "Base/Crypt/CptApi.h"
#include "Platform/Exe/ExeApi.h"
#include "Platform/Exe/ExeTime.h"
#include "Win/Com.h"
#include "Win/Lock.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <mutex>

namespace
{
class RandomPool
{
public:
    void Fill(std::span<uint8_t> buffer)
    {
        const std::lock_guard lock(m_lock);
        StirInSystem();
        // A buffer shorter than the pool goes around several times.
        const size_t rounds = std::max(buffer.size(), m_bytes.size());
        for (size_t i = 0; i < rounds; ++i)
            m_bytes[i % m_bytes.size()] ^= buffer[i % buffer.size()];
        StirInClocks();

        const CptDigest digest = CptHash(CptAlgorithm::SHA1, m_bytes);
        for (size_t i = 0; i < rounds; ++i)
            buffer[i % buffer.size()] ^= digest[i % digest.size()];
        for (size_t i = 0; i < m_bytes.size(); ++i)
            m_bytes[i] ^= digest[i];
    }

private:
    // Clocks alone can be guessed. New GUIDs are made of the system's own random bytes; two reach the whole pool.
    void StirInSystem()
    {
        GUID guids[2] = {};
        for (GUID& guid : guids)
            CoCreateGuid(&guid);
        uint8_t random[sizeof(guids)];
        std::memcpy(random, guids, sizeof(guids));
        for (size_t i = 0; i < sizeof(random); ++i)
            m_bytes[i % m_bytes.size()] ^= random[i];
    }

    void StirInClocks()
    {
        std::array<uint32_t, 5> words;
        std::memcpy(words.data(), m_bytes.data(), sizeof(words));
        constexpr uint32_t FIRST_COUNTER = 5, SECOND_COUNTER = 4;
        const auto stir = [&](size_t word, uint32_t value)
        {
            words[word] ^= value;
            words[word + 1] ^= std::rotl(words[0], 1);
        };
        stir(0, ExeTimeGetMs());
        stir(2, static_cast<uint32_t>(ExeTimeGetFileTime()));
        stir(0, ExeGetStat(FIRST_COUNTER));
        stir(2, ExeGetStat(SECOND_COUNTER));
        std::memcpy(m_bytes.data(), words.data(), sizeof(words));
    }

    WinLock m_lock;
    std::array<uint8_t, 20> m_bytes{};
};

constinit RandomPool s_pool;
}

void RandomPoolFill(std::span<uint8_t> buffer)
{
    if (!buffer.empty())
        s_pool.Fill(buffer);
}

uint32_t RandomPoolGet32()
{
    std::array<uint8_t, sizeof(uint32_t)> bytes{};
    RandomPoolFill(bytes);
    return std::bit_cast<uint32_t>(bytes);
}
