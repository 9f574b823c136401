// Tags that rise and end soon. A new one goes aside until it covers none of the others.
#pragma once

#include "Ui/Game/Tag/AtTag.h"

class AtFloating : public AtTag
{
public:
    AtFloating();
    ~AtFloating() override;

    bool Floats() const override { return true; }
    bool HasSize() const override { return m_size.width > 0; }
    Rect Place(const Vec2& anchor) override;

protected:
    // How far it goes aside at a time, once it is first seen.
    float m_step = 4;
    Vec2 m_offset;
    FrArea m_size;

private:
    void StepAside();

    Rect m_rect;
    bool m_hasPlace = false;
};
