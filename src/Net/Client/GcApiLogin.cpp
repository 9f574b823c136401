// Requests about the account: logging in, and changing what the server keeps of it.

#include "Net/Client/GcCall.h"
#include "Text/Rules/GmDigest.h"
#include "Text/Rules/RandomPool.h"

#include <utility>

namespace
{
constexpr size_t MOST_SETTINGS = 1024;
constexpr size_t SETTINGS_PART = 512;

// Kinds of account names that still have to be confirmed.
constexpr uint32_t NAME_KINDS_UNCONFIRMED[] = {2, 3};

// What proves to the server that the player knows the password, for one message.
struct Challenge
{
    uint32_t clientValue = RandomPoolGet32();
    CptDigest digest;

    explicit Challenge(const CptDigest& credential)
        : digest(GmChallengeDigest(clientValue, GcAuthGetServerValue(), credential))
    {
    }
};

// A password that a request needs until it is done.
struct Password
{
    char16_t text[GC_PASSWORD_SIZE] = {};

    ~Password() { MemWipe(text, sizeof(text)); }
};

void CloseWhenCancelled(uint32_t result)
{
    // The server may still be about to let the player in.
    if (result == GC_CANCELLED)
        GcAuthClose();
}

// The account of the game that the player chose among those of the portal.
char16_t s_gameAccount[GC_ACCOUNT_NAME_SIZE] = {};

// --- Logging in ---

struct LoginData
{
    Password password;
    CptDigest credential;
    bool hasToken = false;     // of the portal
    GcBlock userId;
    GcBlock token;
    AuthLogin account;
    bool hasAccount = false;
};
using LoginCall = GcCall<GcLoginReply, LoginData>;

void SendLogin(LoginCall& call)
{
    GcAccountReset();
    call.kind |= GC_KIND_LOGIN;
    const auto& reply = call.reply;
    if (call.data.hasToken)
        return GcAuthSend(AuthOut::LOGIN_TOKEN, call.id, call.data.userId.data(), call.data.token.data(),
                          reply.character, reply.secondName);
    const Challenge challenge(call.data.credential);
    if (GcAuthUsesPortal())
        GcAuthSend(AuthOut::LOGIN_TYPED, call.id, challenge.clientValue, challenge.digest.data(), reply.account,
                   call.data.password.text, reply.character, reply.secondName);
    else
        GcAuthSend(AuthOut::LOGIN, call.id, challenge.clientValue, challenge.digest.data(), reply.account,
                   reply.character, reply.secondName);
}

void OnLoginReply(LoginCall& call, const uint32_t* record)
{
    auto& reply = call.reply;
    if (const auto* login = AuthAs<AuthLogin>(record))
    {
        call.data.account = *login;
        call.data.hasAccount = true;
        reply.region = login->region;
        reply.accountBlock = login->accountBlock;
        reply.characterBlock = login->characterBlock;
        reply.accountKind = login->accountKind;
        reply.agreementVersion = login->eventValue;
        reply.counter = login->counter;
    }
    else if (const auto* address = AuthAs<AuthAddress>(record))
    {
        reply.address = address->address;
        reply.region = address->value;
    }
    else if (const auto* ban = AuthAs<AuthLoginAddress>(record))
    {
        reply.banMinutes = ban->value1;
        reply.banReason = ban->value2;
    }
    else if (const auto* matrix = AuthAs<AuthMatrix>(record))
    {
        std::copy(std::begin(matrix->cells), std::end(matrix->cells), reply.matrixCells);
        reply.asksMatrix = 1;
    }
}

void TakeAccount(LoginCall& call)
{
    GcAccount& account = GcGetAccount();
    const auto& reply = call.reply;
    if (call.data.hasAccount)
    {
        const AuthLogin& login = call.data.account;
        account.kind = login.accountKind;
        account.accountBlock = login.accountBlock;
        account.characterBlock = login.characterBlock;
        account.counter = login.counter;
        GcAccountSetMasks(AuthMasksOf(login));
        GcAccountSetFeatures({login.features, login.featureBytes});
        account.region = account.districtRegion = reply.region;
    }
    GcCopyText(account.name, reply.account);
    GcCopyText(account.characterName, reply.character);
    GcCopyText(account.secondName, reply.secondName);
    account.credential = call.data.credential;
    if (!account.characterName[0] && !account.characters.IsEmpty())
        GcCopyText(account.characterName, account.characters[0].name);
    if (reply.wantsStatus)
        GcSetPlayerStatus(1);
}

std::unique_ptr<LoginCall> MakeLogin()
{
    return std::make_unique<LoginCall>(
        GcKind::LOGIN, GcEvent::LOGIN,
        LoginCall::Steps{
            .send = SendLogin, .receive = OnLoginReply, .succeed = TakeAccount, .end = [](LoginCall& call) {
                CloseWhenCancelled(call.result);
            }});
}

bool IsGiven(const char16_t* text)
{
    return text && *text;
}

// The plug-in tells with GcLoginWithToken or GcPostPortalFailure what came of it.
void LoginThroughPortal(const char16_t* accountName, const char16_t* password, const char16_t* character,
                        const char16_t* secondName)
{
    GcAccount& account = GcGetAccount();
    account.loginHadNoCharacter = !IsGiven(character);
    if (IsGiven(character))
        GcCopyText(account.characterName, character);
    if (!IsGiven(accountName) || !IsGiven(password))
        return g_gcPortalServices.requestToken(s_gameAccount);
    GcCopyText(account.name, accountName);
    GcCopyText(account.password, password);
    GcCopyText(account.secondName, secondName);
    g_gcPortalServices.login(account.name, account.password);
}
}

void GcRequestLogin(const char16_t* accountName, const char16_t* password, const char16_t* character,
                    const char16_t* secondName, bool usePortal)
{
    GcRequestCancel(GC_KIND_REQUEST, GC_KIND_GAME_CONNECT);
    if (usePortal && g_gcPortalServices.login)
    {
        LoginThroughPortal(accountName, password, character, secondName);
        return GcProcessRequests();
    }

    GcAccount& account = GcGetAccount();
    auto call = MakeLogin();
    if (IsGiven(accountName) || IsGiven(password) || IsGiven(secondName))
    {
        GcCopyText(call->reply.account, accountName);
        GcCopyText(call->reply.secondName, secondName);
        GcCopyText(call->data.password.text, password);
        GcCopyText(account.password, call->data.password.text);
        call->data.credential = GmCredentialDigest(call->reply.account, call->data.password.text);
    }
    else
    {
        GcCopyText(call->reply.account, account.name);
        GcCopyText(call->reply.secondName, account.secondName);
        call->data.credential = account.credential;
    }
    GcCopyText(call->reply.character, IsGiven(character) ? character : account.characterName);
    account.loginHadNoCharacter = !IsGiven(character);
    call->reply.wantsStatus = account.loginHadNoCharacter;
    GcRequestAdd(std::move(call));
}

void GcRequestRelogin()
{
    const GcAccount& account = GcGetAccount();
    GcRequestLogin(account.name, account.password, account.characterName, account.secondName, false);
}

void GcLoginWithToken(const GcBlock& userId, const GcBlock& token)
{
    const GcAccount& account = GcGetAccount();
    auto call = MakeLogin();
    GcCopyText(call->reply.account, account.name);
    GcCopyText(call->reply.character, account.characterName);
    GcCopyText(call->reply.secondName, account.secondName);
    call->reply.wantsStatus = account.loginHadNoCharacter;
    call->reply.wasPortal = 1;
    call->data.credential = account.credential;
    call->data.hasToken = true;
    call->data.userId = userId;
    call->data.token = token;
    GcRequestAdd(std::move(call));
}

void GcPostPortalFailure(uint32_t result)
{
    GcPost(GcEvent::LOGIN, GcLoginReply{.result = result, .wasPortal = 1});
}

uint32_t GcPortalGetGameAccountList(uint64_t* list)
{
    return g_gcPortalServices.getGameAccounts ? g_gcPortalServices.getGameAccounts(list) : 0;
}

void GcSetPortalAccount(const char16_t* gameAccount)
{
    GcCopyText(s_gameAccount, gameAccount);
    if (g_gcPortalServices.requestToken)
        g_gcPortalServices.requestToken(s_gameAccount);
}

// --- Accounts ---

void GcRequestCreateAccount(const char16_t* accountName, const char16_t* password, const char16_t* pageText)
{
    struct Data
    {
        CptDigest credential;
        char16_t pageText[26];
        GcMasks masks;
    };
    using Call = GcCall<GcCreateAccountReply, Data>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            GcAccountReset();
            call.kind |= GC_KIND_LOGIN;
            GcAuthSend(AuthOut::CREATE_ACCOUNT, call.id, call.reply.account, call.data.credential.data(),
                       call.data.pageText);
        },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* login = AuthAs<AuthLogin>(record))
                call.data.masks = AuthMasksOf(*login);
            else if (const auto* address = AuthAs<AuthAddress>(record))
            {
                call.reply.address = address->address;
                call.reply.value = address->value;
            }
        },
        .succeed = [](Call& call) { GcAccountSetMasks(call.data.masks); },
        .end = [](Call& call) { CloseWhenCancelled(call.result); },
    };
    GcRequestCancel(GC_KIND_REQUEST);
    auto call = std::make_unique<Call>(GcKind::CREATE_ACCOUNT, GcEvent::CREATE_ACCOUNT, steps);
    GcCopyText(call->reply.account, accountName);
    GcCopyText(call->data.pageText, pageText);
    call->data.credential = GmCredentialDigest(call->reply.account, password);
    GcRequestAdd(std::move(call));
}

void GcRequestChangeAccountName(const char16_t* newName, const char16_t* password)
{
    struct Data
    {
        CptDigest oldCredential;
        CptDigest newCredential;
        bool takesEffect;
    };
    using Call = GcCall<GcChangeAccountReply, Data>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const Challenge challenge(call.data.oldCredential);
            const bool changes = StrCompareW(call.reply.oldName, call.reply.newName);
            GcAuthSend(AuthOut::CHANGE_ACCOUNT, call.id, challenge.clientValue, challenge.digest.data(),
                       call.data.newCredential.data(), changes ? call.reply.newName : u"");
        },
        .succeed =
            [](Call& call)
        {
            if (!call.data.takesEffect)
                return;
            GcCopyText(GcGetAccount().name, call.reply.newName);
            GcGetAccount().credential = call.data.newCredential;     // the name is part of it
        },
    };
    auto call = std::make_unique<Call>(GcKind::CHANGE_ACCOUNT_NAME, GcEvent::CHANGE_ACCOUNT_NAME, steps);
    GcCopyText(call->reply.oldName, GcGetAccount().name);
    GcCopyText(call->reply.newName, newName);
    call->data = {GmCredentialDigest(call->reply.oldName, password), GmCredentialDigest(call->reply.newName, password),
                  std::ranges::count(NAME_KINDS_UNCONFIRMED, GcGetAccount().nameKind) > 0};
    GcRequestAdd(std::move(call));
}

void GcRequestSecondaryAuth()
{
    using Call = GcCall<GcPlainReply>;
    GcRequestAdd(
        std::make_unique<Call>(GcKind::SECONDARY_AUTH, GcEvent::SECONDARY_AUTH,
                               Call::Steps{.send = [](Call& call) { GcAuthSend(AuthOut::SECONDARY_AUTH, call.id); }}));
}

void GcRequestEditText(const char16_t* text)
{
    using Call = GcCall<GcTextReply>;
    auto call = std::make_unique<Call>(GcKind::EDIT_TEXT, GcEvent::EDIT_TEXT, Call::Steps{.send = [](Call& call) {
                                           GcAuthSend(AuthOut::EDIT_TEXT, call.id, call.reply.text);
                                       }});
    GcCopyText(call->reply.text, text);
    GcRequestAdd(std::move(call));
}

void GcRequestChangePassword(const char16_t* oldPassword, const char16_t* newPassword)
{
    struct Data
    {
        CptDigest oldCredential;
        CptDigest newCredential;
        Password password;
    };
    using Call = GcCall<GcTextReply, Data>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const Challenge challenge(call.data.oldCredential);
            GcAuthSend(AuthOut::CHANGE_PASSWORD, call.id, challenge.clientValue, challenge.digest.data(),
                       call.data.newCredential.data());
        },
        .succeed =
            [](Call& call)
        {
            // So that logging in again works.
            GcGetAccount().credential = call.data.newCredential;
            GcCopyText(GcGetAccount().password, call.data.password.text);
        },
    };
    auto call = std::make_unique<Call>(GcKind::CHANGE_PASSWORD, GcEvent::CHANGE_PASSWORD, steps);
    GcCopyText(call->reply.text, GcGetAccount().name);
    GcCopyText(call->data.password.text, newPassword);
    call->data.oldCredential = GmCredentialDigest(call->reply.text, oldPassword);
    call->data.newCredential = GmCredentialDigest(call->reply.text, call->data.password.text);
    GcRequestAdd(std::move(call));
}

void GcRequestPersonalData()
{
    using Call = GcCall<GcPersonalData>;
    const Call::Steps steps = {
        .send = [](Call& call) { GcAuthSend(AuthOut::PERSONAL_DATA, call.id); },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            const auto* data = AuthAs<AuthPersonalData>(record);
            if (!data)
                return;
            GcCopyText(call.reply.firstName, data->text1);
            GcCopyText(call.reply.lastName, data->text2);
            GcCopyText(call.reply.line1, data->text3);
            GcCopyText(call.reply.line2, data->text4);
            GcCopyText(call.reply.postalCode, data->text5);
            GcCopyText(call.reply.city, data->text6);
            GcCopyText(call.reply.country, data->text7);
        },
    };
    GcRequestAdd(std::make_unique<Call>(GcKind::PERSONAL_DATA, GcEvent::PERSONAL_DATA, steps));
}

void GcRequestSetPersonalData(const GcPersonalData& data)
{
    using Call = GcCall<GcPlainReply, GcPersonalData>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const GcPersonalData& data = call.data;
            GcAuthSend(AuthOut::SET_PERSONAL_DATA, call.id, data.firstName, data.lastName, data.line1, data.line2,
                       data.postalCode, data.city, data.country);
        },
    };
    auto call = std::make_unique<Call>(GcKind::SET_PERSONAL_DATA, GcEvent::SET_PERSONAL_DATA, steps);
    call->data = data;
    GcRequestAdd(std::move(call));
}

void GcRequestLoginText(const char16_t* text)
{
    struct Data
    {
        char16_t text[10];
    };
    using Call = GcCall<GcPlainReply, Data>;
    auto call = std::make_unique<Call>(GcKind::LOGIN_TEXT, GcEvent::LOGIN_TEXT, Call::Steps{.send = [](Call& call) {
                                           GcAuthSend(AuthOut::LOGIN_TEXT, call.id, call.data.text);
                                       }});
    GcCopyText(call->data.text, text);
    GcRequestAdd(std::move(call));
}

// --- The account's settings ---

bool GcStoreAccountSettings(uint32_t size, const void* data)
{
    using Call = GcCall<GcPlainReply>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const auto& settings = GcGetAccount().settings;
            GcAuthSend(AuthOut::SETTINGS, call.id, settings.Count());
            for (size_t at = 0; at < settings.Count(); at += SETTINGS_PART)
                GcAuthSend(AuthOut::SETTINGS_PART, call.id, std::min(SETTINGS_PART, settings.Count() - at),
                           settings.Data() + at);
        },
        .end = [](Call& call) { GcGetAccount().settingsState = call.result; },
    };
    GcAccount& account = GcGetAccount();
    if (!ED_CHECK(size <= MOST_SETTINGS) || account.settingsState == GC_PENDING)
        return false;
    const std::span bytes(static_cast<const uint8_t*>(data), size);
    if (account.settingsState == GC_SUCCESS && std::ranges::equal(account.settings, bytes))
        return true;
    account.settings.Clear();
    account.settings.Append(bytes);
    GcRequestAdd(std::make_unique<Call>(GcKind::STORE_SETTINGS, GcEvent::SETTINGS_STORED, steps));
    return true;
}

void GcGetAccountSettings(Array<uint8_t>* settings)
{
    if (ED_CHECK(GcGetAccount().settingsState != GC_PENDING))
        *settings = GcGetAccount().settings;
}
