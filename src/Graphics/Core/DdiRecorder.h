// A device layer that draws nothing and remembers what it was sent: for tests and fuzzers.
//
// It checks that packets are well formed, and asks the core for everything that a real layer would need to draw them,
// so that packets that name dead objects, or data that can't be read, show up as failed checks.
#pragma once

#include "Graphics/Core/DdiLayer.h"

#include <functional>
#include <vector>

// Stands as the layer of an API for as long as it lives. One at a time.
class DdiRecorder
{
public:
    explicit DdiRecorder(GrApi api = GrApi::DIRECT3D_9);
    ~DdiRecorder();
    DdiRecorder(const DdiRecorder&) = delete;
    DdiRecorder& operator=(const DdiRecorder&) = delete;

    struct Packet
    {
        uint32_t device;
        uint32_t submission;     // packets of one buffer share it
        std::vector<uint64_t> words;

        DdiOp Op() const { return Header().op; }
        const DdiPacket& Header() const { return *reinterpret_cast<const DdiPacket*>(words.data()); }

        // Null when it is another packet.
        template <typename T>
        const T* As() const
        {
            return Op() == T::OPCODE ? reinterpret_cast<const T*>(words.data()) : nullptr;
        }
        // For DRAW_DYNASET and DRAW_GEOSET.
        const DdiDrawPart& Draw() const { return *reinterpret_cast<const DdiDrawPart*>(words.data()); }
    };

    // What came since the last call. Packets of a batch stand behind its DRAW_BATCH.
    std::vector<Packet> Take() { return std::exchange(m_packets, {}); }

    // Only packets of one kind; the others are forgotten.
    std::vector<Packet> Take(DdiOp op);

    // The answer to a packet, decided by the test; it may call back into the core. Without it all is well.
    std::function<DdiResult(uint32_t device, const DdiPacket& packet)> answer;

    // Off for measurements: packets are walked and answered, but not kept.
    bool keepsPackets = true;

    const DdiCallbacks* Callbacks() const { return m_callbacks; }

private:
    static DdiResult Execute(uint32_t device, uint32_t byteCount, const void* packets);
    DdiResult Run(uint32_t device, const DdiPacket& packet);
    void ReadDraw(const DdiPacket& packet);

    GrApi m_api;
    DdiExecuteProc m_former;
    const DdiCallbacks* m_callbacks = nullptr;
    std::vector<Packet> m_packets;
    uint32_t m_submissions = 0;
    size_t m_batchEnd = 0;     // where the open batch ends in the buffer; 0 outside
};
