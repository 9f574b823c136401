// The place where the account's characters stand: its models and its light.
#pragma once

#include "Graphics/Core/GrHandle.h"
#include "Model/ModelLighting.h"
#include "Ui/Screens/Character/UiChModel.h"
#include "Ui/Screens/Character/UiPregameCam.h"

#include <array>
#include <vector>

class UiPregameScene
{
public:
    UiPregameScene();
    ~UiPregameScene();

    const UiChPlace& Stand() const { return m_stand; }     // for the characters, one at a time
    void SetScale(float scale);                            // of who stands there

    void Update(float seconds);
    // Nobody may stand there. The frame is the one that the scene fills.
    void Draw(FrameId frame, const UiPregameCam::View& view, float seconds, const UiChFigure& figure);

private:
    void Light(const UiChFigure& figure) const;
    enum Part : uint32_t;
    void Add(uint32_t part, float seconds, std::vector<HGrModel>& list);
    void AddShining(uint32_t part, float seconds);
    void AddHalo(const UiChFigure& figure, float seconds);
    void DrawSky(const UiPregameCam::View& view, float seconds, FrameId frame);

    // Its models and lights are those of maps with half the light.
    struct Lighting
    {
        Lighting() { ModelHoldLightingMode(true); }
        ~Lighting() { ModelHoldLightingMode(false); }
        Lighting(const Lighting&) = delete;
        Lighting& operator=(const Lighting&) = delete;
    } m_lighting;

    std::array<Owned<HModel>, 10> m_parts;
    UiChPlace m_stand{{}, {0, 1, 0}};
    Owned<HGrLight> m_sun;
    Owned<HGrLightZone> m_zone;     // of the figures, who stand between fire and moon
    Owned<HGrLight> m_fire, m_moon;
    Owned<HGrLightZone> m_shining;     // of sky and flames
    Owned<HGrLight> m_glow;
    float m_seconds = 0;
    HGrTexture m_seenBehind = nullptr;             // what the haze has now: the scene before it
    std::vector<HGrModel> m_models, m_overlay;     // of this frame; they keep their room
};
