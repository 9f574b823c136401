// What stands on a map besides its ground: the trail, people, places, flags, where the active quest leads, and the player.
#pragma once

#include "Base/rtl/Ids.h"
#include "Ui/Windows/Map/MpScale.h"
#include "Ui/Windows/Map/MpSigns.h"

#include <vector>

class MpMarks
{
public:
    void Add(MpSigns& signs, const MpScale& scale);     // as it is now
    AgentId FindPerson(Vec2 screen) const;              // whose sign is there, or nobody

private:
    void AddPeople(MpSigns& signs, const MpScale& scale);

    struct Person
    {
        AgentId agent;
        Vec2 place;     // on the screen
    };
    std::vector<Person> m_people;
};
