// Links to web pages about what matters to the player right now: quests, guilds, maps and skills met lately.
#pragma once

#include "Ui/Frame/Frame.h"

extern const FrClass GmHelpGuideProc;
