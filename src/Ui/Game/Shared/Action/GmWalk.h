// Makes movements of the own character from keys and mouse, with as few requests to the server as it takes.
//
// The view hands on keys, clicks and frames. Points on the screen are -1 to 1 across the view.
#pragma once

#include "Base/rtl/PathPos.h"
#include "Ui/Frame/FrMsg.h"

#include <optional>

void GmWalkStart(PlayerId player);
void GmWalkShutdown();
void GmWalkReset();
void GmWalkSetDoubleTap(bool on);     // the key pressed twice runs on, or turns round

void GmWalkUpdate(float seconds);

// Keys don't count until the next one is pressed, or the mouse walks.
void GmWalkSuspend();
void GmWalkResume();
void GmWalkStopAutorun();

void GmWalkBindKeys(FrameId frame);
bool GmWalkOnKeyDown(uint32_t action);     // whether it was a key for walking
bool GmWalkOnKeyUp(uint32_t action);

void GmWalkClickToMove(Vec2 screen);
void GmWalkMouseWalkBegin();     // the primary button, while another one is held
void GmWalkOnMouseMove(Vec2 screen);
void GmWalkSetMouseButtons(uint32_t held, bool isPress);
void GmWalkOnPrimaryRelease();

void GmWalkMoveTo(const PathPos& point);
void GmWalkMoveToScreenPoint(Vec2 screen);
void GmWalkMoveToLocation(uint32_t index);

std::optional<PathPos> GmWalkFindGround(Vec2 screen);     // what lies there, if anything
