// What went wrong, in words, and the dialogs that say it.
#pragma once

#include "Net/Client/GcEvent.h"
#include "Ui/Frame/FrMsg.h"

// The reply to a request that has failed:  UiErrorRequestText(GcRenameReply{.result = 25, ...})
class UiFailure
{
public:
    UiFailure(const EvtApp* event);     // lasts as long as the event
    template <typename Reply>
    requires requires { Reply::EVENT; }
    UiFailure(const Reply& reply) : event(Reply::EVENT), data(reinterpret_cast<const uint8_t*>(&reply), sizeof reply) {}

    uint32_t Result() const;

    // Null when it is another reply.
    template <typename Reply>
    const Reply* As() const
    {
        return event == Reply::EVENT ? GcDataAs<Reply>(data) : nullptr;
    }

    GcEvent event;
    std::span<const uint8_t> data;
};

// A text with the code under which support knows it.
struct UiErrorWords
{
    CodedText text;
    uint32_t code = 0;
};
CodedText UiErrorResultText(uint32_t result);
UiErrorWords UiErrorRequestText(const UiFailure& failure);

// --- Dialogs, as children of the window ---

FR_MESSAGE(6, UiErrorClosed);
FR_MESSAGE(7, UiErrorRetried);     // the player wants to go on, or has logged in again

enum UiErrorFlags : uint32_t
{
    UI_ERROR_NO_SIGN = 0x400,
    UI_ERROR_WIDE = 0x800
};
FrameId UiErrorCreateDialog(FrameId parent, uint32_t child, CodedText text, uint32_t flags = 0);
// Also leaves the file server, if the failure is that the client is out of date and this server knows of no new version.
FrameId UiErrorCreateRequestDialog(FrameId parent, uint32_t child, const UiFailure& failure);
FrameId UiErrorCreateCodeDialog(FrameId parent, uint32_t child, uint32_t result);
FrameId UiErrorCreateResultDialog(FrameId parent, uint32_t child, const UiErrorWords& words);
FrameId UiErrorCreateNameDialog(FrameId parent, uint32_t child, uint32_t result, const char16_t* name);
FrameId UiErrorCreateReauthDialog(FrameId parent, uint32_t child);     // the player logs in again
