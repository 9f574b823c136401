// Live pictures of figures, as cards show them.
#pragma once

#include "Base/rtl/RtlMath.h"
#include "Graphics/Core/GrHandle.h"
#include "Graphics/Image/ImgBlt.h"

#include <memory>
#include <span>

class UiPortrait
{
public:
    // Null on devices that can't draw into textures.
    static std::unique_ptr<UiPortrait> Create(ImgSize size);
    ~UiPortrait();

    HGrMaterial Material() const { return m_material.get(); }

    // Once a frame, before the frames are drawn. The picture of the last device need not be kept.
    void Draw(const Vec3& eye, const Vec3& target, float fieldOfView, std::span<const HGrModel> figure,
              HGrModel background);

private:
    UiPortrait() = default;

    ImgSize m_size{};
    Owned<HGrTexture> m_texture;
    Owned<HGrMaterial> m_material;
};
