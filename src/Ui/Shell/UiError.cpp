#include "Ui/Shell/UiError.h"

#include "Base/rtl/Str.h"
#include "Client/Mission/MsCli.h"
#include "Download/Dn/DnApi.h"
#include "Events/ControlEvents.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcApi.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiUrl.h"
#include "Ui/Shell/UiApi.h"
#include "Ui/Shell/UiWait.h"

#include <cstring>
#include <optional>

UiFailure::UiFailure(const EvtApp* event)
    : event(static_cast<GcEvent>(event->code)), data(reinterpret_cast<const uint8_t*>(event + 1), event->size)
{
}

uint32_t UiFailure::Result() const
{
    uint32_t result = GC_PENDING;
    if (data.size() >= sizeof result)
        std::memcpy(&result, data.data(), sizeof result);
    return result;
}

// --- Words ---

namespace
{
struct BanText
{
    TextId hours, forGood;
};

#include "Tables/BanText.inc"
#include "Tables/ResultText.inc"
#include "Tables/StoreText.inc"

bool IsSet(const ExeAddress& address)
{
    constexpr ExeAddress NONE = {};
    return std::memcmp(&address, &NONE, sizeof address) != 0;
}

CodedText AddressText(const ExeAddress& address)
{
    char16_t text[32];
    ExeAddrToString(address, text, std::size(text), ExeAddrStyle::IP_AND_PORT);
    return {TEXT_STRING, Lit1(text)};
}

// What a request adds to the words of its result: some of its own, and the server that was asked.
struct Words
{
    CodedText text = nullptr;     // null: those of the result
    ExeAddress server = {};
};

CodedText BanWords(uint32_t minutes, uint32_t reason)
{
    constexpr uint32_t MINUTES = 60, YEAR = 8760, UNFAIR = 25;
    if (!minutes)
        return TEXT_ACCOUNT_IS_SUSPENDED;
    const uint64_t hours = std::max<uint64_t>(1, (uint64_t{minutes} + MINUTES - 1) / MINUTES);
    const BanText& row = BAN_TEXT[reason < std::size(BAN_TEXT) ? reason : 0];
    if (hours >= YEAR)
        return row.forGood;
    const auto count = static_cast<uint32_t>(hours);
    if (reason == UNFAIR)
        return {TEXT_SUSPENDED_FOR_REASON, Str1(TEXT_UNFAIR_PLAY), Num1(count)};
    return TextEncodeString(row.hours, {Num1(count)});
}

// The address stands in the text already.
Words RegionWords(uint32_t region, const ExeAddress& server)
{
    const CodedText name = UiRegionNameText(static_cast<int32_t>(region));
    if (IsSet(server))
        return {{TEXT_ACCOUNT_OF_REGION_AND_SERVER, Str1(name), Str2(AddressText(server)), Str3(TEXT_PAGE_SUPPORT)}};
    return {{TEXT_ACCOUNT_OF_REGION, Str1(name), Str2(TEXT_PAGE_SUPPORT)}};
}

Words Describe(const GcCreateAccountReply& reply)
{
    if (reply.result == RESULT_NAME_IN_USE)
        return {{TEXT_NAME_IN_USE, Lit1(reply.account)}, reply.address};
    return {nullptr, reply.address};
}

Words Describe(const GcLoginReply& reply)
{
    const auto say = [&](CodedText text) { return Words{text, reply.address}; };
    switch (reply.result)
    {
    case RESULT_OTHER_REGION:
        return RegionWords(reply.region, reply.address);
    case RESULT_NO_ACCESS:
        return say(TEXT_NO_ACCESS_TO_GAME);
    case RESULT_ACCOUNT_IN_USE:
        return say({TEXT_ACCOUNT_IN_USE, Lit1(reply.account)});
    case RESULT_NOT_ACTIVATED:
        return say(TEXT_ACCOUNT_NOT_ACTIVATED);
    case RESULT_SUSPENDED:
        return say(BanWords(reply.banMinutes, reply.banReason));
    case RESULT_CONFIRM_ON_WEB:
        return say(TEXT_CONFIRM_ACCOUNT_ON_WEB);
    case RESULT_CONFIRM_COMPUTER:
        return say({TEXT_CONFIRM_COMPUTER, Str1(TEXT_THE_ACCOUNT_PAGE)});
    case RESULT_SECURITY_CODE_WRONG:
        return say(TEXT_SECURITY_CODE_IS_WRONG);
    case RESULT_TOO_MANY_COMPUTERS:
        return say(TEXT_TOO_MANY_COMPUTERS);
    default:
        return say(nullptr);
    }
}

// To the values of the security card.
Words Describe(const GcLoginTextReply& reply)
{
    return {reply.result == RESULT_SECURITY_CODE_WRONG ? CodedText(TEXT_SECURITY_CODE_IS_WRONG) : CodedText(nullptr)};
}

Words Describe(const GcChangeAccountReply& reply)
{
    if (reply.result == RESULT_NAME_IN_USE)
        return {{TEXT_NAME_IN_USE, Lit1(reply.newName)}};
    if (reply.result == RESULT_ADDRESS_IN_USE)
        return {TEXT_EMAIL_IN_USE};
    return {};
}

Words Describe(const GcEditTextReply& reply)
{
    if (reply.result == RESULT_ACCOUNT_IN_USE)
        return {{TEXT_ACCOUNT_IN_USE, Lit1(reply.text)}};
    if (reply.result == RESULT_NO_SUCH_ACCOUNT)
        return {{TEXT_NO_SUCH_ACCOUNT, Lit1(reply.text)}};
    if (reply.result == RESULT_OLD_PASSWORD_WRONG)
        return {TEXT_OLD_PASSWORD_IS_WRONG};
    return {};
}

Words Describe(const GcTransferReply& reply)
{
    if (reply.result == RESULT_NO_DISTRICT)
        return {reply.value ? CodedText(TEXT_DISTRICT_IS_FULL) : CodedText(TEXT_NO_DISTRICT_IS_FREE), reply.address};
    if (reply.result == RESULT_DISTRICT_ELSEWHERE)
        return {TEXT_DISTRICT_IS_ELSEWHERE, reply.address};
    return {nullptr, reply.address};
}

Words Describe(const GcGameConnectReply& reply)
{
    return {nullptr, reply.address};
}

Words Describe(const GcSelectCharacterReply& reply)
{
    if (reply.result == RESULT_OTHER_REGION)
        return RegionWords(GcGetAccountRegion(), reply.address);
    return {nullptr, reply.address};
}

CodedText RefusedName(uint32_t result, const char16_t* name)
{
    switch (result)
    {
    case RESULT_CHARACTER_NAME_IN_USE:
        return {TEXT_NAME_IN_USE_2, Lit1(name)};
    case RESULT_NAME_IS_RESERVED:
        return {TEXT_NAME_IS_RESERVED, Lit1(name)};
    case RESULT_NAME_IS_FORBIDDEN:
        return {TEXT_NAME_NOT_ALLOWED_2, Lit1(name)};
    default:
        return nullptr;
    }
}

Words Describe(const GcRenameReply& reply)
{
    return {RefusedName(reply.result, reply.newName)};
}

Words Describe(const GcRenameReply2& reply)
{
    if (reply.result == RESULT_NAME_WAS_TAKEN)
        return {{TEXT_NAME_WAS_TAKEN, Lit1(reply.newName)}};
    if (reply.result == RESULT_NEW_NAME_NOT_USED)
        return {{TEXT_NEW_NAME_NOT_USED, Lit1(reply.newName)}};
    return {RefusedName(reply.result, reply.newName)};
}

template <typename... Replies>
Words DescribeAny(const UiFailure& failure)
{
    Words words;
    const auto describe = [&]<typename Reply>(const Reply* reply) { return reply && (words = Describe(*reply), true); };
    (describe(failure.As<Replies>()) || ...);
    return words;
}

// The store has codes of its own behind two results.
std::optional<UiErrorWords> StoreWords(const UiFailure& failure)
{
    constexpr uint32_t FIRST = 1000, PLACE = 10000;
    if (failure.event != GcEvent::STORE_VALUE && failure.event != GcEvent::STORE_PURCHASE &&
        failure.event != GcEvent::STORE_ITEMS)
        return {};
    const uint32_t result = failure.Result();
    if (result == RESULT_STORE_CLOSED)
        return UiErrorWords{TEXT_STORE_IS_CLOSED, result};
    if (result == RESULT_STORE_NOT_THERE)
        return UiErrorWords{TEXT_STORE_NOT_IN_COUNTRY, result};
    if (result != RESULT_STORE_REFUSED && result != RESULT_STORE_REFUSED_2)
        return {};
    uint32_t reason = 0;
    if (failure.data.size() >= 2 * sizeof reason)
        std::memcpy(&reason, failure.data.data() + sizeof reason, sizeof reason);
    const uint32_t row = reason - FIRST;
    const TextId text = row < std::size(STORE_TEXT) ? STORE_TEXT[row] : TEXT_NONE;
    return UiErrorWords{text == TEXT_NONE ? UiErrorResultText(result) : CodedText(text), result * PLACE + reason};
}

// The server that was asked, and for a lost connection the one that the player comes from.
CodedText AddServers(CodedText text, uint32_t result, const ExeAddress& server)
{
    const ExeAddress saved = result == GC_CONNECTION_LOST ? MsCliGetSavedAddress() : ExeAddress{};
    if (IsSet(saved) && ExeAddrCompare(saved, server) != 0)
    {
        if (!IsSet(server))
            return {TEXT_ERROR_WITH_SERVER, Str1(text), Str2(AddressText(saved))};
        return {TEXT_ERROR_WITH_SERVERS, Str1(text), Str2(AddressText(server)), Str3(AddressText(saved))};
    }
    return IsSet(server) ? CodedText{TEXT_ERROR_WITH_SERVER, Str1(text), Str2(AddressText(server))} : text;
}

CodedText WithCode(const UiErrorWords& words)
{
    char16_t code[16];
    StrPrintfW(code, std::size(code), u"%03u", words.code);
    return {TEXT_ERROR_WITH_CODE, Str1(words.text), Str2({TEXT_STRING, Lit1(code)})};
}
}

CodedText UiErrorResultText(uint32_t result)
{
    if (result == RESULT_LOCKED)
        return {TEXT_LOCKED_FOR_SAFETY, Str1(TEXT_THE_SUPPORT_SITE)};
    if (result == RESULT_SEE_NETWORK)
        return {TEXT_SEE_NETWORK_STATUS, Str1(TEXT_PAGE_NETWORK_STATUS)};
    return result < std::size(RESULT_TEXT) ? RESULT_TEXT[result] : TEXT_SOMETHING_WENT_WRONG;
}

UiErrorWords UiErrorRequestText(const UiFailure& failure)
{
    if (const auto words = StoreWords(failure))
        return *words;
    const uint32_t result = failure.Result();
    const Words words =
        DescribeAny<GcCreateAccountReply, GcLoginReply, GcLoginTextReply, GcChangeAccountReply, GcEditTextReply,
                    GcTransferReply, GcGameConnectReply, GcSelectCharacterReply, GcRenameReply, GcRenameReply2>(
            failure);
    return {AddServers(words.text ? words.text : UiErrorResultText(result), result, words.server), result};
}

// --- Dialogs ---

namespace
{
constexpr uint32_t BOX = 0;

// What all have in common: they fill the window that they belong to, and tell it what the player said before they go.
class ErrorDlg : public CtlInstance
{
public:
    static const FrRows SHARED;

    void Activate(const FrActivateMsg& in)
    {
        if (in.isActive)
            FrActivate(Child(BOX));
    }
    void FollowLink(const CtlLinkClicked& in)
    {
        constexpr uint32_t LINKS[] = {17, 8, 37, 13, 14, 16, 18, 11, 12};
        if (in.link - 1 < std::size(LINKS))
            UiOpenUrlById(LINKS[in.link - 1]);
    }

protected:
    template <typename Note>
    void Finish(const Note& note)
    {
        FrNotifyParent(Frame(), note);
        FrDestroy(Frame());
    }
    void Finish(bool wantsAgain) { wantsAgain ? Finish(UiErrorRetried{}) : Finish(UiErrorClosed{}); }
};
constexpr FrRow<ErrorDlg> SHARED_ROWS[] = {FrOn<FrActivateMsg, &ErrorDlg::Activate>,
                                           FrFrom<BOX, CtlLinkClicked, &ErrorDlg::FollowLink>};
constinit const FrRows ErrorDlg::SHARED = SHARED_ROWS;

class PlainError : public ErrorDlg
{
public:
    void Create(const FrCreateMsg& in)
    {
        uint32_t style = FrTestStyle(Frame(), UI_ERROR_NO_SIGN) ? 0 : uint32_t{DLG_MSG_SIGN_0};
        if (FrTestStyle(Frame(), UI_ERROR_WIDE))
            style |= DLG_MSG_WIDE;
        UiTell(Frame(), BOX, in.Text(), style);
    }
    void Close() { Finish(false); }
};
constexpr FrRow<PlainError> PLAIN_ROWS[] = {
    FrOn<FrCreateMsg, &PlainError::Create>,
    FrFrom<BOX, UiAnswered, &PlainError::Close>,
};

class RetryError : public ErrorDlg
{
public:
    void Create(const FrCreateMsg& in) { UiAsk(Frame(), BOX, in.Text(), {.yes = TEXT_OK, .no = TEXT_CANCEL}); }
    void Answer(const UiAnswered& in) { Finish(in.yes); }
};
constexpr FrRow<RetryError> RETRY_ROWS[] = {
    FrOn<FrCreateMsg, &RetryError::Create>,
    FrFrom<BOX, UiAnswered, &RetryError::Answer>,
};

class ReauthError : public ErrorDlg
{
public:
    void Create()
    {
        char16_t account[GC_ACCOUNT_NAME_SIZE];
        GcGetAccountName(account, std::size(account));
        if (*account)     // which can't be typed there
            GamePost(LogInWanted{});
        else
            UiTell(Frame(), BOX, UiErrorResultText(GC_CONNECTION_ENDS));
    }
    void Answer(const LogInEnded& in) { Finish(in.isLoggedIn); }
    void Close() { Finish(false); }
};
constexpr FrRow<ReauthError> REAUTH_ROWS[] = {
    FrOn<FrCreateMsg, &ReauthError::Create>,
    FrHear<LogInEnded, &ReauthError::Answer>,
    FrFrom<BOX, UiAnswered, &ReauthError::Close>,
};

constexpr uint32_t STYLE = FR_STYLE_FILL | FR_STYLE_WINDOW;
constinit const FrClass UiErrorDlgProc = {.rows = PLAIN_ROWS, .style = STYLE};
constinit const FrClass UiErrorRetryDlgProc = {.rows = RETRY_ROWS, .style = STYLE};
constinit const FrClass UiErrorReauthProc = {.rows = REAUTH_ROWS, .style = STYLE};

// In place of the last one: servers may refuse something without end.
FrameId Show(FrameId parent, uint32_t child, const FrClass& proc, CodedText text = nullptr, uint32_t flags = 0)
{
    FrDestroy(FrGetChild(parent, child));
    return FrCreate(parent, {.id = child, .proc = &proc, .style = flags, .parameter = text});
}
}

FrameId UiErrorCreateDialog(FrameId parent, uint32_t child, CodedText text, uint32_t flags)
{
    return Show(parent, child, UiErrorDlgProc, text, flags);
}

FrameId UiErrorCreateRequestDialog(FrameId parent, uint32_t child, const UiFailure& failure)
{
    if (failure.Result() == RESULT_CLIENT_IS_OLD)
        DnLeaveOldServer();
    return UiErrorCreateResultDialog(parent, child, UiErrorRequestText(failure));
}

FrameId UiErrorCreateCodeDialog(FrameId parent, uint32_t child, uint32_t result)
{
    return UiErrorCreateResultDialog(parent, child, {UiErrorResultText(result), result});
}

FrameId UiErrorCreateResultDialog(FrameId parent, uint32_t child, const UiErrorWords& words)
{
    switch (words.code)
    {
    case GC_CONNECTION_ENDS:
        return UiErrorCreateReauthDialog(parent, child);
    case RESULT_GOES_ON_AFTER_ALL:
        return Show(parent, child, UiErrorRetryDlgProc, words.text);
    default:
        return UiErrorCreateDialog(parent, child, WithCode(words),
                                   words.code == RESULT_TOO_MANY_COMPUTERS ? uint32_t{UI_ERROR_WIDE} : 0);
    }
}

FrameId UiErrorCreateNameDialog(FrameId parent, uint32_t child, uint32_t result, const char16_t* name)
{
    const CodedText refused = RefusedName(result, name);
    const CodedText text = WithCode({refused ? refused : UiErrorResultText(result), result});
    return Show(parent, child, result == RESULT_GOES_ON_AFTER_ALL ? UiErrorRetryDlgProc : UiErrorDlgProc, text);
}

FrameId UiErrorCreateReauthDialog(FrameId parent, uint32_t child)
{
    return Show(parent, child, UiErrorReauthProc);
}
