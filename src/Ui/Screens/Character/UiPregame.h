// The screens before the game: a living scene, the characters of the account in it, and the log-in, the choice of a
// character or the kind of a new one before it.
#pragma once

#include "Base/rtl/Ids.h"
#include "Net/Client/GcAccount.h"
#include "Text/Rules/CharSummary.h"
#include "Ui/Frame/Frame.h"
#include "Ui/Shell/UiApi.h"

#include <string>
#include <vector>

// One at a time.
extern const FrClass UiPregameProc;

struct UiPregameParam
{
    const char16_t* account = nullptr;     // of whom the log-in asks the password; null: logged in, so one can choose
};

// --- From the game controller ---

FR_MESSAGE(72, UiPregameStateMsg, UiScreen answer = UiScreen::PREGAME;);     // which of its screens there is
FR_MESSAGE(73, UiPregameLogInMsg, const char16_t* account; const char16_t* password; const char16_t* character;);
FR_MESSAGE(74, UiPregameLoggedInMsg);
FR_MESSAGE(76, UiPregameRefreshMsg);                 // the list of characters
FR_MESSAGE(77, UiPregameShowMsg, bool isShown;);     // the current screen, over the scene
FR_MESSAGE(65, UiPregameHideMsg);                    // a character is made now: only the scene stays
FR_MESSAGE(64, UiPregameReturnMsg);                  // back from there

// --- From the creation ---

enum class UiPregameCamera : uint32_t
{
    LOGIN = 0,     // turns by itself
    BODY = 1,
    FACE = 2,
    CHOOSING = 3
};
FR_MESSAGE(75, UiPregameCameraMsg, UiPregameCamera camera;);
FR_MESSAGE(68, UiPregameAppearanceMsg, uint32_t appearance;);
FR_MESSAGE(69, UiPregameItemMsg, ItemId item; uint32_t slot;);     // ItemId{}: empty
FR_MESSAGE(70, UiPregameShowNewMsg, bool isShown;);                // the new character
FR_MESSAGE(71, UiPregameNewSlotMsg, int32_t slot = -1;);           // of the new character; -1: none is created
FR_MESSAGE(66, UiPregameHeightMsg, float height;);                 // of the new character; 0 when it isn't there
// Where its head would be on the screen with the smallest and with the largest body, from -1 to 1; both 0 without it.
FR_MESSAGE(67, UiPregameHeadMsg, float low; float high;);

// --- To the game controller, besides what the log-in tells (ActFrLogin.h) ---

FR_MESSAGE(7, UiAccountEditWanted, bool isFromLogin;);     // 9 from the log-in
FR_MESSAGE(14, UiKindChosen, bool isPvp;);                 // of a new character

// The character to enter the game with, as the log-in server has it.
struct UiCharacter
{
    GcBlock key = {};
    std::u16string name;
    std::vector<uint8_t> summary;     // as CharSummary stores it
};
FR_MESSAGE_LIKE(12, UiPlayWanted, UiCharacter, uint32_t status;);     // to be shown to friends: 0 to 3
