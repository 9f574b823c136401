// The camera before the game: it looks at whoever stands in the scene, and glides from one screen's view to the next.
#pragma once

#include "Base/rtl/Math.h"
#include "Ui/Screens/Character/UiChModel.h"
#include "Ui/Screens/Character/UiPregame.h"

class UiPregameCam
{
public:
    UiPregameCam();

    void Show(UiPregameCamera preset);
    UiPregameCamera Preset() const { return m_preset; }

    // Chooses the view so that the figure fits. The aspect is that of the screen, whose lower part may be covered while
    // the player chooses.
    void Frame(const UiChHeights& figure, float aspect, float covered);

    void Turn(float x, float y);     // by parts of the window
    void Zoom(float distance);
    void Update(float seconds);

    struct View
    {
        Vec3 eye, target;
        float angle;     // across the diagonal

        float HeightOnScreen(const Vec3& point, float aspect) const;     // from -1 to 1 where it is seen
    };
    View Now(const UiChPlace& stand) const { return Look(stand, &SmoothValue::current); }
    View Wanted(const UiChPlace& stand) const { return Look(stand, &SmoothValue::target); }

private:
    void FrameWhole(const UiChHeights& figure, float slope, float covered);
    View Look(const UiChPlace& stand, float SmoothValue::*when) const;

    UiPregameCamera m_preset = UiPregameCamera::LOGIN;
    bool m_isFitted = false;     // as far away as the figure needs, until the player zooms
    SmoothValue m_pitch, m_yaw, m_distance, m_angle, m_side, m_height;
};
