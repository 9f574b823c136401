// Not built yet.
#include "Client/Chat/CtChat.h"

void CtWhisperPartnerAdd(const char16_t*)
{
}

const char16_t* CtWhisperPartnerLast()
{
    return {};
}

void CtHistoryAdd(const char16_t*)
{
}

const char16_t* CtHistoryOlder()
{
    return {};
}

const char16_t* CtHistoryNewer()
{
    return {};
}

void CtHistoryRewind()
{
}

void CtDraftSet(CtDraftBox, const char16_t*, bool)
{
}

CtDraft CtDraftGet(CtDraftBox)
{
    return {};
}

void CtNameListEnable()
{
}

void CtNameListDisable()
{
}

void CtNameListRebuild()
{
}

std::vector<char16_t> CtNameListCopy()
{
    return {};
}

std::u16string CtParseToken(const char16_t*)
{
    return {};
}
