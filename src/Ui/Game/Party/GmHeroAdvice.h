// What heroes say in the chat when they need something of their player.
#pragma once

struct HeroActive;

void GmHeroAdvise(const HeroActive& hero);            // it comes along
void GmHeroAdviseInField(const HeroActive& hero);     // a fight is near
