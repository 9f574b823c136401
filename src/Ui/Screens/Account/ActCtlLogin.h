// The fields with which one logs in: account, password and, for safety, the name of a character.
#pragma once

#include "Base/rtl/Mem.h"
#include "Net/Client/GcAccount.h"
#include "Ui/Screens/Account/ActFrLogin.h"

// The parameter is an ActLoginDefaults. Tells ActLoginChanged.
extern const FrClass ActCtlLoginLegacyProc;

enum ActCtlLoginStyle : uint32_t
{
    ACT_LOGIN_FIXED_ACCOUNT = 0x400,
    ACT_LOGIN_FIXED_CHARACTER = 0x800,
    ACT_LOGIN_NO_REMEMBER = 0x1000
};

// Leaves nothing in memory.
struct ActLoginCredentials
{
    ActLoginCredentials() = default;
    ActLoginCredentials(const ActLoginCredentials&) = delete;
    ActLoginCredentials& operator=(const ActLoginCredentials&) = delete;
    ~ActLoginCredentials() { MemWipe(password, sizeof password); }

    char16_t account[GC_ACCOUNT_NAME_SIZE] = {};     // with the ending that the field shows
    char16_t password[GC_PASSWORD_SIZE] = {};
    char16_t character[GC_CHARACTER_NAME_SIZE] = {};
    bool usesPortal = false;
};
FR_MESSAGE(1064, ActLoginGetMsg, ActLoginCredentials* credentials;);
FR_MESSAGE(1065, ActLoginClearMsg);
FR_MESSAGE(1066, ActLoginClearPasswordMsg);
FR_MESSAGE(1067, ActLoginIsCompleteMsg, bool isComplete;);
FR_MESSAGE(1068, ActLoginFocusAccountMsg);
FR_MESSAGE(1069, ActLoginFocusMsg);     // the first field that is still empty

// Which ending account names have: by language and region, or that of one of two partners.
enum class ActAccountEnding : uint32_t
{
    BY_REGION,
    PARTNER_1,
    PARTNER_2
};
FR_MESSAGE(1070, ActLoginEndingMsg, ActAccountEnding ending;);

FR_MESSAGE(1071, ActLoginNameMsg, const char16_t* account; bool isSameAccount = false;);     // under another name

FR_MESSAGE(6, ActLoginChanged, bool isComplete;);

// What the player has chosen to be remembered, unless the command line says otherwise.
ActLoginDefaults ActLoginGetDefaults();

// Copies what a text box holds. False when it doesn't fit.
bool ActCopyText(FrameId edit, std::span<char16_t> text);
