// Requests about the account: logging in, and changing what the server keeps of it.

#include "Messages/AddressState.h"
#include "Messages/ServerResult.h"
#include "Net/Client/GcCall.h"
#include "Platform/Main/Param.h"
#include "Text/Rules/GmDigest.h"
#include "Text/Rules/RandomPool.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr size_t MOST_SETTINGS = 1024;
constexpr size_t SETTINGS_PART = 512;

// What proves to the server that the player knows the password, for one message.
struct Challenge
{
    uint32_t clientValue = RandomPoolGet32();
    CptDigest digest;

    explicit Challenge(const CptDigest& credential)
        : digest(GmChallengeDigest(clientValue, GcAuthGetChallenge(), credential))
    {
    }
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
    char16_t password[GC_PASSWORD_SIZE];
    CptDigest credential;
    bool hasToken = false;     // of the portal
    GcBlock userId;
    GcBlock token;
    In::AuthLogin account;
    bool hasAccount = false;
};
using LoginCall = GcCall<GcLoginReply, LoginData>;

void SendLogin(LoginCall& call)
{
    GcAccountExpect();     // who plays goes on as the same character, whatever comes of this
    call.kind |= GC_KIND_LOGIN;
    const auto& reply = call.reply;
    if (call.data.hasToken)
        return GcAuthSend(Out::AuthLoginToken{.request = call.id,
                                              .user = call.data.userId,
                                              .token = call.data.token,
                                              .character = reply.character,
                                              .secondName = reply.secondName});
    const Challenge challenge(call.data.credential);
    if (GcAuthUsesPortal())
        GcAuthSend(Out::AuthLoginTyped{.request = call.id,
                                       .clientValue = challenge.clientValue,
                                       .challenge = challenge.digest,
                                       .account = reply.account,
                                       .password = call.data.password,
                                       .character = reply.character,
                                       .secondName = reply.secondName});
    else
        GcAuthSend(Out::AuthLogin{.request = call.id,
                                  .clientValue = challenge.clientValue,
                                  .challenge = challenge.digest,
                                  .account = reply.account,
                                  .character = reply.character,
                                  .secondName = reply.secondName});
}

void OnLoginReply(LoginCall& call, const uint32_t* record)
{
    auto& reply = call.reply;
    if (const auto* login = AuthAs<In::AuthLogin>(record))
    {
        call.data.account = *login;
        call.data.hasAccount = true;
        reply.region = login->region;
        reply.accountBlock = login->accountBlock;
        reply.characterBlock = login->characterBlock;
        reply.accountKind = login->accountKind;
        reply.agreementVersion = login->agreementVersion;
        reply.counter = login->counter;
    }
    else if (const auto* address = AuthAs<In::AuthAddress>(record))
    {
        reply.address = AuthAddressOf(address->address);
        reply.region = address->value;
    }
    else if (const auto* ban = AuthAs<In::AuthBan>(record))
    {
        reply.banMinutes = ban->minutes;
        reply.banReason = ban->reason;
    }
    else if (const auto* matrix = AuthAs<In::AuthMatrix>(record))
    {
        reply.matrixCells = std::bit_cast<GcMatrixCells>(matrix->cells);
        reply.asksMatrix = 1;
    }
}

// Whoever plays and logs in again goes on as the same character, whom another client may have renamed or deleted since.
void GoOnAs(const GcBlock& played)
{
    GcAccount& account = GcGetAccount();
    const auto character = std::ranges::find(account.characters, played, &GcCharacterSummary::block);
    if (character == account.characters.end())
        return GcRequestCancel(GC_KIND_TRANSFER);     // the server would let the one in whom it has chosen instead
    GcCopyText(account.characterName, character->name);
    if (std::exchange(account.characterBlock, played) != played)
        GcRequestSelectCharacter(account.characterName);
}

void TakeAccount(LoginCall& call)
{
    if (!call.data.hasAccount)     // the server has told the end before the rest
    {
        call.reply.result = RESULT_IMPOSSIBLE;
        return GcAuthClose();
    }
    GcAccount& account = GcGetAccount();
    const GcBlock played = account.characterBlock;
    const auto& reply = call.reply;
    const In::AuthLogin& login = call.data.account;
    account.kind = login.accountKind;
    account.accountBlock = login.accountBlock;
    account.characterBlock = login.characterBlock;
    account.counter = login.counter;
    GcAccountSetMasks(AuthMasksOf(login));
    GcAccountSetFeatures(login.features);
    account.region = account.districtRegion = reply.region;
    GcCopyText(account.name, reply.account);
    GcCopyText(account.characterName, reply.character);
    GcCopyText(account.secondName, reply.secondName);
    account.credential = call.data.credential;
    GcAccountTakeListed();
    // Who was asked for may have been deleted. The server names first whom it has chosen instead.
    if (!GcAccountFindCharacter(account.characterName) && !account.characters.IsEmpty())
        GcCopyText(account.characterName, account.characters[0].name);
    if (played != GcBlock{})
        GoOnAs(played);
    if (reply.wantsStatus)
        GcSetPlayerStatus(1);
}

std::unique_ptr<LoginCall> MakeLogin()
{
    return std::make_unique<LoginCall>(
        GcKind::LOGIN, LoginCall::Steps{.send = SendLogin,
                                        .receive = OnLoginReply,
                                        .succeed = TakeAccount,
                                        .end = [](LoginCall& call) { CloseWhenCancelled(call.result); }});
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
        GcCopyText(call->data.password, password);
        GcCopyText(account.password, call->data.password);
        call->data.credential = GmCredentialDigest(call->reply.account, call->data.password);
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

void GcEnsureLogin()
{
    if (GcGetAccount().name[0] && !GcIsLoggedIn() && !GcRequestIsUnderWay(static_cast<uint32_t>(GcKind::LOGIN)))
        GcRequestLogin(nullptr, nullptr, nullptr, nullptr, ParamGetSwitch(ParamSlot::NEWAUTH));
}

void GcDropLogin()
{
    GcRequestCancel(GC_KIND_REQUEST, GC_KIND_GAME_CONNECT);
    GcAuthClose();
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
    GcPost(GcLoginReply{.result = result, .wasPortal = 1});
}

std::span<const char16_t* const> GcPortalGetGameAccountList()
{
    if (!g_gcPortalServices.getGameAccounts)
        return {};
    return g_gcPortalServices.getGameAccounts();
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
            GcAuthSend(Out::AuthCreateAccount{.request = call.id,
                                              .account = call.reply.account,
                                              .credential = call.data.credential,
                                              .pageText = call.data.pageText});
        },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            if (const auto* login = AuthAs<In::AuthLogin>(record))
                call.data.masks = AuthMasksOf(*login);
            else if (const auto* address = AuthAs<In::AuthAddress>(record))
            {
                call.reply.address = AuthAddressOf(address->address);
                call.reply.value = address->value;
            }
        },
        .succeed = [](Call& call) { GcAccountSetMasks(call.data.masks); },
        .end = [](Call& call) { CloseWhenCancelled(call.result); },
    };
    GcRequestCancel(GC_KIND_REQUEST);
    auto call = std::make_unique<Call>(GcKind::CREATE_ACCOUNT, steps);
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
            GcAuthSend(Out::AuthChangeAccount{.request = call.id,
                                              .clientValue = challenge.clientValue,
                                              .challenge = challenge.digest,
                                              .credential = call.data.newCredential,
                                              .account = changes ? call.reply.newName : u""});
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
    auto call = std::make_unique<Call>(GcKind::CHANGE_ACCOUNT_NAME, steps, GC_KIND_CHANGES);
    GcCopyText(call->reply.oldName, GcGetAccount().name);
    GcCopyText(call->reply.newName, newName);
    const uint32_t address = GcGetAccount().nameKind;
    call->data = {GmCredentialDigest(call->reply.oldName, password), GmCredentialDigest(call->reply.newName, password),
                  address == ADDRESS_UNCONFIRMED || address == ADDRESS_UNCONFIRMED_AGAIN};
    GcRequestAdd(std::move(call));
}

void GcRequestSecondaryAuth()
{
    using Call = GcCall<GcSecondaryAuthReply>;
    GcRequestAdd(std::make_unique<Call>(GcKind::SECONDARY_AUTH, Call::Steps{.send = [](Call& call) {
                                            GcAuthSend(Out::AuthSecondaryAuth{.request = call.id});
                                        }}));
}

void GcRequestEditText(const char16_t* text)
{
    using Call = GcCall<GcEditTextReply>;
    auto call = std::make_unique<Call>(GcKind::EDIT_TEXT, Call::Steps{.send = [](Call& call) {
                                           GcAuthSend(Out::AuthEditText{.request = call.id, .text = call.reply.text});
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
        char16_t password[GC_PASSWORD_SIZE];
    };
    using Call = GcCall<GcChangePasswordReply, Data>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const Challenge challenge(call.data.oldCredential);
            GcAuthSend(Out::AuthChangePassword{.request = call.id,
                                               .clientValue = challenge.clientValue,
                                               .challenge = challenge.digest,
                                               .credential = call.data.newCredential});
        },
        .succeed =
            [](Call& call)
        {
            // So that logging in again works.
            GcGetAccount().credential = call.data.newCredential;
            GcCopyText(GcGetAccount().password, call.data.password);
        },
    };
    auto call = std::make_unique<Call>(GcKind::CHANGE_PASSWORD, steps, GC_KIND_CHANGES);
    GcCopyText(call->reply.account, GcGetAccount().name);
    GcCopyText(call->data.password, newPassword);
    call->data.oldCredential = GmCredentialDigest(call->reply.account, oldPassword);
    call->data.newCredential = GmCredentialDigest(call->reply.account, call->data.password);
    GcRequestAdd(std::move(call));
}

void GcRequestPersonalData()
{
    using Call = GcCall<GcPersonalData>;
    const Call::Steps steps = {
        .send = [](Call& call) { GcAuthSend(Out::AuthPersonalData{.request = call.id}); },
        .receive =
            [](Call& call, const uint32_t* record)
        {
            const auto* data = AuthAs<In::AuthPersonalData>(record);
            if (!data)
                return;
            GcCopyText(call.reply.firstName, data->firstName);
            GcCopyText(call.reply.lastName, data->lastName);
            GcCopyText(call.reply.line1, data->line1);
            GcCopyText(call.reply.line2, data->line2);
            GcCopyText(call.reply.postalCode, data->postalCode);
            GcCopyText(call.reply.city, data->city);
            GcCopyText(call.reply.country, data->country);
        },
    };
    GcRequestAdd(std::make_unique<Call>(GcKind::PERSONAL_DATA, steps));
}

void GcRequestSetPersonalData(const GcPersonalData& data)
{
    using Call = GcCall<GcSetPersonalDataReply, GcPersonalData>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const GcPersonalData& data = call.data;
            GcAuthSend(Out::AuthSetPersonalData{.request = call.id,
                                                .firstName = data.firstName,
                                                .lastName = data.lastName,
                                                .line1 = data.line1,
                                                .line2 = data.line2,
                                                .postalCode = data.postalCode,
                                                .city = data.city,
                                                .country = data.country});
        },
    };
    auto call = std::make_unique<Call>(GcKind::SET_PERSONAL_DATA, steps);
    call->data = data;
    GcRequestAdd(std::move(call));
}

void GcRequestLoginText(const char16_t* text)
{
    struct Data
    {
        char16_t text[10];
    };
    using Call = GcCall<GcLoginTextReply, Data>;
    auto call = std::make_unique<Call>(GcKind::LOGIN_TEXT, Call::Steps{.send = [](Call& call) {
                                           GcAuthSend(Out::AuthLoginText{.request = call.id, .text = call.data.text});
                                       }});
    GcCopyText(call->data.text, text);
    GcRequestAdd(std::move(call));
}

// --- The account's settings ---

bool GcStoreAccountSettings(uint32_t size, const void* data)
{
    using Call = GcCall<GcSettingsStoredReply>;
    const Call::Steps steps = {
        .send =
            [](Call& call)
        {
            const auto& settings = GcGetAccount().settings;
            GcAuthSend(Out::AuthSettings{.request = call.id, .size = static_cast<uint32_t>(settings.Count())});
            for (size_t at = 0; at < settings.Count(); at += SETTINGS_PART)
            {
                Out::AuthSettingsPart part{.request = call.id};
                part.data.Assign({settings.Data() + at, std::min(SETTINGS_PART, settings.Count() - at)});
                GcAuthSend(std::move(part));
            }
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
    GcRequestAdd(std::make_unique<Call>(GcKind::STORE_SETTINGS, steps, GC_KIND_STORES));
    return true;
}

void GcGetAccountSettings(Array<uint8_t>* settings)
{
    if (ED_CHECK(GcGetAccount().settingsState != GC_PENDING))
        *settings = GcGetAccount().settings;
}
