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

    // Chooses the height of the view so that the figure fits; the aspect is that of the screen.
    void Frame(const UiChHeights& figure, float aspect);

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
    View Look(const UiChPlace& stand, float SmoothValue::*when) const;

    UiPregameCamera m_preset = UiPregameCamera::LOGIN;
    SmoothValue m_pitch, m_yaw, m_distance, m_angle, m_side, m_height;
};
