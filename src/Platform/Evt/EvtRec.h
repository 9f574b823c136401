// Recordings of all that a context handled, to be played back later.
//
// A file is a header {EVT_REC_MAGIC, build} and then records back to back: a byte with the type and the live bit, for
// types of variable size a u16 size, and the payload. It comes from outside when it is played back.
#pragma once

#include "Base/rtl/Array.h"
#include "Platform/Evt/EvtApi.h"

#include <span>

constexpr uint32_t EVT_REC_MAGIC = FourCc("rtve");
constexpr uint32_t EVT_REC_MAX_SIZE = 5 << 20;

class EvtRec
{
public:
    // The secret lies in the start payload.
    explicit EvtRec(EvtSecretText secret) : m_secret(secret) {}

    // False when the recording can't go on: it is too long, or the event is.
    bool Append(EvtType type, const void* payload, uint32_t size, bool live);

    // Only the user may read the file. False when not all of it could be written.
    bool Save(const char16_t* path) const;

private:
    void HideSecret(std::span<uint8_t> start) const;

    const EvtSecretText m_secret;
    Array<uint8_t> m_bytes;
};

// While the user types a password into the current context, what he types stands as "x" in the recording. Other keys, such
// as Tab and Enter, stay, or a replay couldn't go on.
void EvtHideTyped(bool isHidden);

struct EvtRecord
{
    EvtType type;
    bool live;
    std::span<const uint8_t> payload;
};

enum class EvtRecResult
{
    READ,
    END,     // of the data, or of the last whole record
    INVALID
};

// Takes the next record off the data.
EvtRecResult EvtRecRead(std::span<const uint8_t>& data, EvtRecord& record);

struct EvtRecHeader
{
    bool valid;
    uint32_t build;
};
EvtRecHeader EvtRecReadHeader(std::span<const uint8_t>& data);

// Damage ends a playback early. It is logged and remembered, so that the run doesn't end as a success.
void EvtRecReportInvalid();
bool EvtRecTakeInvalid();     // whether that happened since the last call
