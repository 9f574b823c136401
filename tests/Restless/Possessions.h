// All that a player would miss the next day: the character with its heroes and pets, its things, the guild, friends, what is
// unlocked, templates and the settings. A line for each, so that two lists can be compared.
#pragma once

#include <string>

std::string PossessionsList();
