// Which of the own heroes each commander window shows. A hero keeps the window while others leave; numbers close up.
#pragma once

#include "Ui/Game/Shared/Window/GmContext.h"

#include <optional>

std::optional<uint32_t> GmHeroCommanderFindSlot(HeroId hero);
HeroId GmHeroCommanderGetBySlot(uint32_t slot);         // none: nobody has that window
HeroId GmHeroCommanderGetByNumber(uint32_t number);     // among the own heroes, from 0

// The party's list has changed. HeroRenumbered tells of each hero who has another number, or one at last.
void GmHeroCommanderSync();
