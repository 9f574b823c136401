// Sends a crash report by mail, in plain SMTP.
#pragma once

#include "Base/rtl/Types.h"

#include <span>
#include <string>
#include <string_view>

// From the product settings; without a host there is no mail.
struct EdMailSettings
{
    std::string host;     // with ":port" when that isn't 25
    std::string sender;
    std::string recipients;     // separated by ";"
    std::string domain;         // how this machine introduces itself

    static EdMailSettings Load();
    bool IsComplete() const { return !host.empty() && !sender.empty() && !recipients.empty() && !domain.empty(); }
};

struct EdMail
{
    std::string subject;
    std::string replyAddress;
    std::string notes;     // UTF-8; may be empty
    std::string_view report;
};

// What the mail says it is about. The file is named without its folder.
std::string EdMailSubject(std::string_view kind, std::string_view program, std::string_view file, uint32_t line,
                          bool hasNotes);

// Waits until the server took the mail or refused it.
bool EdMailSend(const EdMailSettings& settings, const EdMail& mail);
