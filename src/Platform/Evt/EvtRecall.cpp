// An answer stands in the recording behind the event that asked for it, as an application event that no handler sees.
#include "Platform/Evt/EvtRecall.h"

#include "Platform/Evt/EvtInt.h"

namespace
{
constexpr uint32_t ANSWER = FourCc("answ");     // the key of such events; their code is the question
}

bool EvtIsAnswer(EvtType type, const void* payload)
{
    return type == EvtType::APPLICATION && static_cast<const EvtApp*>(payload)->key == ANSWER;
}

void EvtRecallBytes(uint32_t question, void* answer, uint32_t size)
{
    EvtContext* context = PropGetContext() ? EvtGetContext() : nullptr;     // tests and tools have none
    if (!context)
        return;
    const uint32_t whole = sizeof(EvtApp) + size;
    const EvtQueued* next = context->replay ? context->replay->LookAhead(context->recalled) : nullptr;
    if (next && EvtIsAnswer(next->Type(), next->Payload()))
    {
        const auto* recorded = static_cast<const EvtApp*>(next->Payload());
        if (recorded->code == question && next->size == whole)
        {
            MemCopy(answer, recorded + 1, size);
            ++context->recalled;
        }
        else
            EvtTellOutOfStep(*context, {recorded->code, question}, false);
    }
    if (!context->recording)
        return;
    const EvtApp header{ANSWER, question, size};
    Array<uint8_t> record;
    record.Append(std::span(reinterpret_cast<const uint8_t*>(&header), sizeof header));
    record.Append(std::span(static_cast<const uint8_t*>(answer), size));
    EvtRecordNow(*context, EvtType::APPLICATION, record.Data(), whole, !context->isPlayback);
}
