// A disk in memory for archives: it knows which writes were brought to the platter, and loses power when asked to.
#pragma once

#include "Platform/Exe/ExeArchive.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <functional>
#include <random>
#include <utility>
#include <vector>

class ArchiveDisk
{
public:
    using Image = std::vector<uint8_t>;

    ArchiveDisk() = default;
    explicit ArchiveDisk(Image image) : m_seen(image), m_stable(std::move(image)) {}

    // Called when a commit begins, so that a test can note what the archive holds then.
    std::function<void()> onCommit;
    bool readsFail = false;
    bool writesFail = false;

    ExeArchive* Open(bool writable, bool canWrite = true)
    {
        ExeArchiveIo io{};
        io.context = this;
        io.read = [](void* disk, void* buffer, uint64_t offset, uint32_t size)
        { static_cast<ArchiveDisk*>(disk)->Read(buffer, offset, size); };
        io.readNow = [](void* disk, void* buffer, uint64_t offset, uint32_t size)
        { return static_cast<ArchiveDisk*>(disk)->Read(buffer, offset, size); };
        if (canWrite)
        {
            io.flush = [](void* disk) { static_cast<ArchiveDisk*>(disk)->QueueFlush(); };
            io.marker = [](void* disk) { static_cast<ArchiveDisk*>(disk)->QueueMarker(); };
            io.write = [](void* disk, const void* buffer, uint64_t offset, uint32_t size)
            { static_cast<ArchiveDisk*>(disk)->QueueWrite(buffer, offset, size); };
            io.writeNow = [](void* disk, const void* buffer, uint64_t offset, uint32_t size)
            { return static_cast<ArchiveDisk*>(disk)->WriteNow(buffer, offset, size); };
        }
        archive = ExeArchiveOpen(writable, io, m_seen.size());
        return archive;
    }

    // Carries out the next queued request. False when there is none.
    bool Step()
    {
        if (m_queue.empty())
            return false;
        Request request = std::move(m_queue.front());
        m_queue.pop_front();
        switch (request.kind)
        {
        case Kind::WRITE:
            m_failed |= writesFail;
            if (!writesFail)
                Write(std::move(request.write));
            break;
        case Kind::FLUSH:
        {
            const bool ok = !std::exchange(m_failed, false);
            if (ok)
                Settle();
            if (ok && ++m_flushesOfCommit == 2)
            {
                ++committed;
                m_flushesOfCommit = 0;
            }
            ExeArchiveIoDone(archive, ExeArchiveRequest::FLUSH, ok);
            break;
        }
        case Kind::MARKER:
            ExeArchiveIoDone(archive, ExeArchiveRequest::MARKER, true);
            break;
        }
        return true;
    }

    void Run()
    {
        while (Step())
        {
        }
    }

    void Close(bool truncate = true)
    {
        Run();
        const uint64_t end = ExeArchiveClose(std::exchange(archive, nullptr));
        Settle();
        if (truncate)
            m_stable.resize(end);
        m_seen = m_stable;
    }

    // What the platter may hold if the power fails now: each write since the last flush is there, missing, or torn at
    // any byte, and they arrived in any order.
    Image CutPower(std::mt19937& random) const
    {
        Image image = m_stable;
        std::vector<const WriteOp*> order;
        for (const WriteOp& write : m_unflushed)
            order.push_back(&write);
        std::shuffle(order.begin(), order.end(), random);
        for (const WriteOp* write : order)
        {
            const size_t size = write->bytes.size();
            const size_t first = random() % 3 ? 0 : random() % (size + 1);
            const size_t last = random() % 3 ? size : first + random() % (size - first + 1);
            if (random() % 2)
                Apply(image, *write, first, last);
        }
        return image;
    }

    // True while the disk may hold the tables of the commit after the last one that is sure.
    bool IsSwitching() const { return m_flushesOfCommit == 1; }

    const Image& Stable() const { return m_stable; }
    size_t WritesSeen() const { return m_writes; }

    ExeArchive* archive = nullptr;
    size_t committed = 0;     // commits that are wholly on the platter

private:
    enum class Kind
    {
        WRITE,
        FLUSH,
        MARKER
    };
    struct WriteOp
    {
        uint64_t offset;
        std::vector<uint8_t> bytes;
    };
    struct Request
    {
        Kind kind;
        WriteOp write;
    };

    static void Apply(Image& image, const WriteOp& write, size_t first, size_t last)
    {
        if (first == last)
            return;
        if (image.size() < write.offset + last)
            image.resize(write.offset + last);
        std::memcpy(&image[write.offset + first], &write.bytes[first], last - first);
    }

    void Write(WriteOp&& write)
    {
        ++m_writes;
        Apply(m_seen, write, 0, write.bytes.size());
        m_unflushed.push_back(std::move(write));
    }

    void Settle()
    {
        for (const WriteOp& write : m_unflushed)
            Apply(m_stable, write, 0, write.bytes.size());
        m_unflushed.clear();
    }

    bool Read(void* buffer, uint64_t offset, uint32_t size)
    {
        if (readsFail)
            return false;
        const size_t there = offset < m_seen.size() ? std::min<size_t>(size, m_seen.size() - offset) : 0;
        std::memset(buffer, 0, size);
        if (there != 0)
            std::memcpy(buffer, &m_seen[offset], there);
        return true;
    }

    void QueueWrite(const void* buffer, uint64_t offset, uint32_t size)
    {
        const auto* bytes = static_cast<const uint8_t*>(buffer);
        m_queue.push_back({Kind::WRITE, {offset, {bytes, bytes + size}}});
    }

    bool WriteNow(const void* buffer, uint64_t offset, uint32_t size)
    {
        if (writesFail)
            return false;
        const auto* bytes = static_cast<const uint8_t*>(buffer);
        Write({offset, {bytes, bytes + size}});
        return true;
    }

    // A commit asks for two flushes and then a marker.
    void QueueFlush()
    {
        if (!std::exchange(m_inCommit, true) && onCommit)
            onCommit();
        m_queue.push_back({Kind::FLUSH, {}});
    }

    void QueueMarker()
    {
        m_inCommit = false;
        m_queue.push_back({Kind::MARKER, {}});
    }

    Image m_seen;       // what a read finds
    Image m_stable;     // what is on the platter for sure
    std::vector<WriteOp> m_unflushed;
    std::deque<Request> m_queue;
    bool m_failed = false;
    bool m_inCommit = false;
    int m_flushesOfCommit = 0;
    size_t m_writes = 0;
};
