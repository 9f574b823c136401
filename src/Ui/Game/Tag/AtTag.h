// The base of all tags: follows an agent on the screen, and can be clicked in its place.
//
// AtUpdate moves them all at once. Those that stand never cover each other: of two the higher one is lifted. Those that
// float move by themselves and end soon.
#pragma once

#include "Events/AgentEvents.h"
#include "Ui/Game/Tag/AtTags.h"

#include <vector>

enum class AtAnchor : uint8_t     // of the agent
{
    FEET,
    CHEST,
    HEAD
};

class AtTag : public CtlInstance
{
public:
    AtTag();
    ~AtTag() override;
    static const FrRows SHARED;

    void Press(const FrPressMsg& in);
    void Hover(const FrHoverMsg& in);

    AgentId Agent() const { return m_agent; }
    Vec3 AnchorPoint() const;     // in the world
    void Show(bool isSeen);
    void MoveTo(Vec2 position);     // of its lower left corner

    // Each frame, before the tag is placed. False ends it.
    virtual bool Step(float) { return true; }

    // Texts arrive later, and have a size only after the next layout: until then it would stand beside its place.
    virtual bool HasSize() const { return FrGetSize(Frame()).width > 0; }

    // Where it wants to be, with its middle at that point of the screen.
    virtual Rect Place(const Vec2& anchor);

    // What hangs below that place.
    virtual float Below() const { return 0; }

    virtual bool Floats() const { return false; }
    virtual void Placed(const Vec2&) {}     // its anchor, too

protected:
    static Rect Around(const Vec2& middle, const FrArea& size);

    AgentId m_agent{};
    AtAnchor m_anchor = AtAnchor::FEET;
    bool m_isClickable = false;

private:
    bool m_isSeen = false;
    Vec2 m_position{-1, -1};
};

// A tag that stands, in the order of creation.
struct AtStanding
{
    AtTag* tag = nullptr;
    Vec2 anchor;
    Rect rect;
};

// From the lowest up, lifts each onto those that it would cover. Of two at one height, the older one stays.
void AtLiftApart(std::span<AtStanding> tags);

// Those of a hundred things in one place would fill the screen otherwise, and nobody could tell whose the upper ones are.
bool AtIsNearAnchor(const AtStanding& tag);
