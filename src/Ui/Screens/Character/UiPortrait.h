// Live pictures of figures, as cards show them.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Ui/GameControls/UiArt.h"

#include <memory>
#include <span>
#include <vector>

class UiPortrait
{
public:
    // Null on devices that can't draw into textures.
    static std::unique_ptr<UiPortrait> Create(ImgSize size);
    ~UiPortrait();

    HGrMaterial Material() const { return m_material.get(); }

    // At most once a frame, before the frames are drawn. The models are in the light of all portraits from then on. What
    // it showed is made anew each time, so a lost device needs no care. The background comes from UiPortraitMakeBack.
    void Draw(const Vec3& eye, const Vec3& target, float fieldOfView, std::span<const HGrModel> figure,
              HGrModel background);

private:
    UiPortrait();

    ImgSize m_size{};
    Owned<HGrTexture> m_texture;
    Owned<HGrMaterial> m_material;
    std::vector<HGrModel> m_models;     // keeps its room
};

// A picture that fills a portrait behind the figure.
Owned<HGrModel> UiPortraitMakeBack(const UiArt& art);
