// A request as most of them are: one message, a record that the replies fill, and an event that carries it.
//
// What happens on the way are plain procedures, given when it is made.
#pragma once

#include "Base/rtl/Mem.h"
#include "Base/rtl/Str.h"
#include "Net/Client/GcApi.h"
#include "Net/Client/GcAuthCmd.h"

#include <type_traits>

struct GcNoData
{
};

// Reply: what the event carries. Data: what else the request must remember.
template <typename Reply, typename Data = GcNoData>
class GcCall final : public GcRequest
{
public:
    struct Steps
    {
        void (*send)(GcCall& call);
        void (*receive)(GcCall& call, const uint32_t* record) = nullptr;
        void (*succeed)(GcCall& call) = nullptr;
        void (*end)(GcCall& call) = nullptr;     // whatever the result
    };

    GcCall(GcKind kind, const Steps& steps, uint32_t kindBits = 0)
        : GcRequest(static_cast<uint32_t>(kind) | kindBits), m_steps(steps)
    {
    }
    // The data may hold passwords.
    ~GcCall() override { MemWipe(&data, sizeof data); }

    void Send() override { m_steps.send(*this); }

    void Receive(const uint32_t* record) override
    {
        if (m_steps.receive)
            m_steps.receive(*this, record);
    }

    void Complete() override
    {
        reply.result = result;
        if (!result && m_steps.succeed)
            m_steps.succeed(*this);
        if (m_steps.end)
            m_steps.end(*this);
        GcPost(reply);
    }

    Reply reply{};
    Data data{};

private:
    static_assert(std::is_trivially_destructible_v<Data>);
    const Steps m_steps;
};

template <size_t SIZE>
void GcCopyText(char16_t (&dest)[SIZE], const char16_t* source)
{
    StrCopyW(dest, source ? source : u"", SIZE);
}
