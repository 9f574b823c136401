#include "Base/rtl/Str.h"
#include "Client/Character/ChCli.h"
#include "Client/Chat/CtChat.h"
#include "Client/ClientModule.h"
#include "Client/Friend/Friend.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Events/ChatEvents.h"
#include "Net/Client/GcReply.h"
#include "Text/TextNames.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

namespace
{
constexpr size_t PARTNERS_MOST = 8;
constexpr size_t PARTNER_COMPARED = 20;     // characters of a name
constexpr size_t HISTORY_MOST = 50;

// Lines that were sent, the oldest first. Places count the lines before them: the line at a place stands just before it.
struct History
{
    std::vector<std::u16string> lines;
    size_t place = 0;          // behind the line that was recalled last; 0 while none is
    size_t remembered = 0;     // where recalling begins; 0 for the newest
};

struct ChatEdit
{
    std::vector<std::u16string> partners;     // the latest first
    History history;
    std::array<std::optional<CtDraft>, 2> drafts;
};
ChatEdit s_edit;

// Names to complete, each a coded string with its end. They are listed while the game is played, and anew once a frame: a
// server may tell of thousands of members.
std::vector<char16_t> s_names;
bool s_isListing = false;
bool s_areNamesOld = false;

void AppendName(std::vector<char16_t>& names, const std::u16string& own, const std::u16string& name)
{
    if (name == own)
        return;
    const char16_t* coded = CodedText(TEXT_STRING, Lit1(name.c_str()));
    names.insert(names.end(), coded, coded + StrLenW(coded) + 1);
}

std::vector<char16_t> ListNames()
{
    const char16_t* ownName = GuCliGetPlayerName();
    const std::u16string own = ownName ? ownName : u"";
    std::vector<char16_t> names;
    for (const std::u16string& partner : s_edit.partners)
        AppendName(names, own, partner);
    for (const PyCliPlayer& player : PyCliPartyGetPlayers({}))
        if (const char16_t* name = CharCliPlayerGetPlainName(player.player);
            name && player.isReachable && player.player != MsCliGetPlayerNumber())
            AppendName(names, own, CtParseToken(name));
    uint32_t cursor = 0;
    while (const FriendEntry* entry = FriendListEnum(cursor))
        if (entry->status != FriendStatus::OFFLINE)
            AppendName(names, own, entry->character);
    cursor = 0;
    while (const GuCliMember* member = GuCliMemberNext(cursor))
        if (member->isHere)
            AppendName(names, own, member->displayName);
    return names;
}

void CtOnAppEvent(const EvtInfo&, const void* event)
{
    if (GcEventAs<GcFriendReply>(event) || GcEventAs<GcNamesNotice>(event))
        CtNameListRebuild();
}

void OfferNames(const EvtInfo&, const void*)
{
    if (!s_isListing || !std::exchange(s_areNamesOld, false))
        return;
    std::vector<char16_t> names = ListNames();
    if (names == s_names)
        return;
    s_names = std::move(names);
    GamePost(NamesOffered{s_names});
}

// Recalling begins behind the line that it ended with.
bool EnterHistory(History& history)
{
    if (!history.place)
        history.place = history.remembered ? history.remembered : history.lines.size();
    return history.place;
}
}

void CtChatEditInit()
{
    CtChatEditExit();
    EvtRegisterHandler(EvtType::APPLICATION, CtOnAppEvent, 0);
    EvtRegisterHandler(EvtType::FRAME, OfferNames, 0);
    s_edit.drafts = {CtDraft{}, CtDraft{}};
}

void CtChatEditExit()
{
    s_edit = {};
    CtNameListRebuild();
    EvtUnregisterHandler(EvtType::APPLICATION, CtOnAppEvent);
    EvtUnregisterHandler(EvtType::FRAME, OfferNames);
}

void CtWhisperPartnerAdd(const char16_t* name)
{
    if (!ED_CHECK(name))
        return;
    std::vector<std::u16string>& partners = s_edit.partners;
    const std::u16string added = name;     // which may be one of them
    const auto found =
        std::ranges::find_if(partners, [&](const std::u16string& partner)
                             { return !partner.compare(0, PARTNER_COMPARED, added, 0, PARTNER_COMPARED); });
    if (found != partners.end())
    {
        std::rotate(partners.begin(), found, found + 1);
        return;
    }
    if (partners.size() == PARTNERS_MOST)
        partners.pop_back();
    partners.insert(partners.begin(), added);
    CtNameListRebuild();
}

const char16_t* CtWhisperPartnerLast()
{
    return s_edit.partners.empty() ? nullptr : s_edit.partners.front().c_str();
}

void CtHistoryAdd(const char16_t* line)
{
    History& history = s_edit.history;
    if (!ED_CHECK(line && *line))
        return;
    if (history.place && history.lines[history.place - 1] == line)
    {
        history.remembered = history.place;
        return;
    }
    history.lines.emplace_back(line);
    if (history.lines.size() > HISTORY_MOST)
    {
        history.lines.erase(history.lines.begin());
        history.place -= history.place > 0;
    }
    history.remembered = history.lines.size();
}

const char16_t* CtHistoryOlder()
{
    History& history = s_edit.history;
    const bool wasInside = history.place;
    if (!EnterHistory(history))
        return nullptr;
    if (wasInside && history.place > 1)
        --history.place;
    return history.lines[history.place - 1].c_str();
}

const char16_t* CtHistoryNewer()
{
    History& history = s_edit.history;
    if (!EnterHistory(history) || history.place == history.lines.size())
        return nullptr;
    return history.lines[history.place++].c_str();
}

void CtHistoryRewind()
{
    s_edit.history.place = 0;
}

void CtDraftSet(CtDraftBox box, const char16_t* text, bool hasFocus)
{
    if (ED_CHECK(text))
        s_edit.drafts[static_cast<size_t>(box)] = CtDraft{text, hasFocus};
}

CtDraft CtDraftGet(CtDraftBox box)
{
    const std::optional<CtDraft>& draft = s_edit.drafts[static_cast<size_t>(box)];
    return ED_CHECK(draft.has_value()) ? *draft : CtDraft{};
}

void CtNameListEnable()
{
    s_isListing = true;
    CtNameListRebuild();
}

void CtNameListDisable()
{
    s_isListing = false;
}

void CtNameListRebuild()
{
    s_areNamesOld = true;
}

std::vector<char16_t> CtNameListCopy()
{
    return s_isListing && s_areNamesOld ? ListNames() : s_names;
}

// As somebody met, a friend, a member of the guild, or whoever is on this map or was there.
bool CtNameIsKnown(const std::u16string& name)
{
    uint32_t cursor = 0;
    while (const FriendEntry* entry = FriendListEnum(cursor))
        if (name == entry->name || name == entry->character)
            return true;
    cursor = 0;
    while (const GuCliMember* member = GuCliMemberNext(cursor))
        if (name == member->name || name == member->displayName)
            return true;
    return CharCliPlayerIsKnown(name);
}

std::u16string CtParseToken(const char16_t* text)
{
    if (!ED_CHECK(text))
        return {};
    for (const char16_t* at = text; *at; ++at)
        if ((*at == u'(' || *at == u'[') && (at == text || at[-1] == u' '))
        {
            while (at != text && at[-1] == u' ')
                --at;
            return {text, at};
        }
    return text;
}
