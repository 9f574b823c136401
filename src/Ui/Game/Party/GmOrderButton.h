// Buttons that give heroes and pets their orders: a sign of 32 units that lights up under the mouse.
#pragma once

#include "Ui/Game/Shared/Window/GmFollow.h"
#include "Ui/GameControls/UiArt.h"

class GmOrderButton : public GmFollower
{
public:
    static const FrRows SHARED;

    void Build(const FrBuildMsg& in);
    void Press(const FrPressMsg& in);
    void Redraw() { FrInvalidate(Frame()); }
    void Refresh() override;

protected:
    struct Sign
    {
        const UiArt& art;
        uint32_t cell;
    };
    virtual Sign GetSign() const = 0;
    virtual CodedText GetTip() const = 0;     // none: no tip
    virtual void Order() = 0;
};

// What a press does with the target of a hero or pet.
CodedText GmOrderDescribeTarget(CodedText name, AgentId target);
