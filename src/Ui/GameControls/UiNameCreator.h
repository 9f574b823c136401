// Asks for a name, and tells which rules it breaks while it is typed.
#pragma once

#include "Ui/BareControls/CtlProtocol.h"

// The parameter is a UiNameKind. Tells CtlChanged, and the keys that its text box tells.
extern const FrClass UiNameCreatorProc;

enum class UiNameKind : uint32_t
{
    CHARACTER,
    GUILD,
    GUILD_TAG
};

FR_MESSAGE(64, UiNameCreatorGetNameMsg, std::u16string_view name;);     // 65, too. Lasts until the next change
FR_MESSAGE(66, UiNameCreatorIsValidMsg, bool isValid;);

// One rule.
extern const FrClass UiNameRuleProc;

struct UiNameRule
{
    uint32_t line = 0;
    UiNameKind kind{};
};
FR_MESSAGE(64, UiNameRuleAlphabetMsg, uint32_t alphabet;);
FR_MESSAGE(65, UiNameRuleKeptMsg, bool isKept;);
