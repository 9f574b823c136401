// Input codes: keys from 0 to 116, of which the last is no key, and behind them the actions that keys can be bound to, which
// data/tables/Action.txt names.
#pragma once

#include "Text/ActionNames.h"
#include "Text/TextApi.h"

constexpr uint32_t KEY_ACTION_FIRST = ACTION_INTERACT;
constexpr uint32_t KEY_ACTIONS = ACTION_END - KEY_ACTION_FIRST;

// The name of a key or an action. Keys that write a character are called by it, in the current layout.
CodedText ConstKeyGetName(uint32_t code);
CodedText ConstKeyGetActionDescription(uint32_t code);

// For each key the action that it is bound to before the user changes it: one entry for each KeyCode.
const uint32_t* ConstKeyGetDefaultMap();
