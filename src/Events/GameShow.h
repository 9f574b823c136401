// Events that follow from texts, models and pictures: the blow of an animation, or a tag that waits for its name. In a
// playback these may come in another frame than they did, and preferences also change with the machine, as when its window
// moves. So its check counts neither such events nor what is posted because of them.
#pragma once

#include "Events/GamePost.h"

// As GamePost. Modules above the frames say it by FrBroadcast.
void GameShowRecord(const FrType& type, void* event);
template <typename Event>
void GameShow(Event event)
{
    GameShowRecord(FR_TYPE<Event>, &event);
}

bool GameIsShowing();     // within such an event
