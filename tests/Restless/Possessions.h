// All that a player would miss the next day: the character, its things, and the settings. A line for each, in an order that
// stays, so that two lists can be compared.
#pragma once

#include <string>

std::string PossessionsList();
