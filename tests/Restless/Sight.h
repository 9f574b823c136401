// What somebody sees who plays: the things on the screen that the mouse can reach.
#pragma once

#include "Ui/Frame/FrClass.h"

#include <optional>
#include <string>
#include <vector>

// A point of a frame, as parts of it.
struct Spot
{
    float x = 0.5f, y = 0.5f;
};

struct Thing
{
    FrameId frame{};
    std::string place;     // names the frame in this life and in others: a window, and the ids of children below it; or
                           // whoever stands on the map, such as "@Mira"
    std::string kind;      // names all that are like it, such as "InvSlot dye"
    bool canBeTaken = false;
    bool takesThings = false;
    bool takesText = false;
    bool hasRows = false;
    std::optional<Spot> spot;     // the only one, of whoever stands on the map
};

struct Sight
{
    std::vector<Thing> things;
    bool isAsked = false;     // by a window that lets nobody do anything else
};
Sight SightNow();
std::vector<Thing> SightOf(FrameId window);

FrameId SightFind(const std::string& place);     // none when it isn't there
std::string SightDescribe(FrameId frame);        // its kind

std::optional<Spot> SightSpotOf(const std::string& place);     // of whoever stands on the map, while one sees them

std::vector<Spot> SightRows(FrameId list);     // the middle of each that is there
struct Pixel
{
    int x = 0, y = 0;
};
Pixel SightPixel(FrameId frame, Spot spot);                     // of the window
bool SightIsFree(FrameId frame, Spot spot, bool forThings);     // nothing else lies before it
std::string SightWindowBefore(FrameId frame);                   // that hides its middle; empty when none does

const char* SightWindowName(uint32_t window);     // of a GmWindow
