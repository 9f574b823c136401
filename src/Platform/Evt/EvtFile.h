// The source of a playback: a record file, read into the playback queue of its context.
#pragma once

#include "Base/rtl/Array.h"
#include "Platform/Evt/EvtApi.h"

#include <memory>
#include <span>

class EvtFile
{
public:
    // Null when the file can't be played back; the user is told why.
    static std::unique_ptr<EvtFile> Open(const char16_t* path);

    // False when there is nothing more to queue.
    bool Feed(EvtContext& context);

private:
    Array<uint8_t> m_bytes;
    std::span<const uint8_t> m_rest;
};

// Writes it into the log, too.
void EvtTellUser(const char16_t* text);

// Queues the records and answers how many bytes it used up: up to the first that is not whole or not valid.
size_t EvtFeedPlayback(EvtContext& context, std::span<const uint8_t> data);
