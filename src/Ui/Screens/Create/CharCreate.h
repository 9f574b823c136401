// The window in which a new character is made, from its chapter to its name.
#pragma once

#include "Ui/Screens/Character/UiPregame.h"

// The parameter is a CharCreateParam.
extern const FrClass CharCreateProc;

struct CharCreateParam
{
    bool isPvp = false;
    FrameId pregame{};     // whose scene shows the character
};

FR_MESSAGE(6, CrEnded);                                     // the character exists, but isn't played
FR_MESSAGE(7, CrCancelled, bool mayExist;);     // by the player, perhaps after the server made the character
FR_MESSAGE_LIKE(8, CrCreated, UiCharacter, MapId map;);     // to be played, from that map on

// --- Its pages and panels; none has a parameter ---

extern const FrClass CrStateStripProc;
extern const FrClass CrChapterProc;
extern const FrClass CrProfessionProc;
extern const FrClass CrSexProc;
extern const FrClass CrAppearancePageProc;
extern const FrClass CrBodyScalePageProc;
extern const FrClass CrItemColorPageProc;
extern const FrClass CrDollProc;
extern const FrClass CrNameProc;
extern const FrClass CharCreateCameraHelpProc;

FR_MESSAGE(6, CrNextWanted);                                 // a page is done
FR_MESSAGE(64, CrNameGetMsg, std::u16string_view name;);     // lasts until the next change
