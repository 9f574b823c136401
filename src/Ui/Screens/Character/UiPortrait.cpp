#include "Ui/Screens/Character/UiPortrait.h"

#include "Graphics/Core/DdiCaps.h"
#include "Graphics/Core/GrBuild.h"
#include "Graphics/Core/GrDev.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/GameControls/UiCharModel.h"
#include "Ui/Screens/Character/UiCardModel.h"

#include <cmath>

std::unique_ptr<UiPortrait> UiPortrait::Create(ImgSize size)
{
    if (!(GrDeviceGetSetting(nullptr, GR_SET_CAPS) & DDI_CAP_TARGETS))
        return nullptr;
    std::unique_ptr<UiPortrait> portrait(new UiPortrait);
    portrait->m_size = size;
    portrait->m_texture.reset(GrTextureCreateRenderTarget(size, false));
    portrait->m_material = UiCardMakeMaterial(portrait->m_texture.get());
    return portrait;
}

UiPortrait::UiPortrait()
{
    UiCharModelLightsAcquire();
}

UiPortrait::~UiPortrait()
{
    UiCharModelLightsRelease();
}

void UiPortrait::Draw(const Vec3& eye, const Vec3& target, float fieldOfView, std::span<const HGrModel> figure,
                      HGrModel background)
{
    constexpr float FAR = 1000;
    constexpr uint32_t WITH_DEPTH = 1;
    const float x = FAR * std::tan(fieldOfView / 2),
                y = x * static_cast<float>(m_size.height) / static_cast<float>(m_size.width);
    GrTransPush(GR_TRANS_PROJECTION);
    GrTransPush(GR_TRANS_VIEW);
    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransFrustum(GR_TRANS_PROJECTION, {-x, -y, x, y}, FAR);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLookAt(GR_TRANS_VIEW, eye, target, {0, 0, -1});
    GrModelBindCurrentViewMany(figure);

    GrTransLoadIdentity(GR_TRANS_PROJECTION);
    GrTransOrtho(GR_TRANS_PROJECTION, {-1, -1, 1, 1}, 1);
    GrTransLoadIdentity(GR_TRANS_VIEW);
    GrTransLoadIdentity(GR_TRANS_MODEL);
    GrModelSetTransform(background, 0);
    GrModelBindCurrentView(background);

    if (!figure.empty())     // it may still be loading
        UiCharModelApplyLights(figure);
    m_models.assign(figure.begin(), figure.end());
    m_models.push_back(background);
    GrDeviceFlush(nullptr);
    GrDeviceSetRenderTarget(nullptr, m_texture.get(), WITH_DEPTH);
    GrDeviceClear(nullptr, DDI_CLEAR_TARGET | DDI_CLEAR_DEPTH, 0);
    GrDeviceRenderModels(nullptr, m_models);
    GrDeviceSetRenderTarget(nullptr, nullptr, WITH_DEPTH);
    GrDeviceFlush(nullptr);
    GrTransPop(GR_TRANS_VIEW);
    GrTransPop(GR_TRANS_PROJECTION);
}

Owned<HGrModel> UiPortraitMakeBack(const UiArt& art)
{
    constexpr uint32_t FLAGS = GR_MATERIAL_TWO_SIDED | GR_MATERIAL_NO_FOG | GR_MATERIAL_NO_DEPTH_WRITE, FIRST = 1;
    const Owned<HGrTexture> texture(GrTextureLoad(art.name, GR_TEX_ONE_LEVEL));
    const GrMatLayer layer = {texture.get(), GR_OP_REPLACE, GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V};
    const Owned<HGrMaterial> material(GrMaterialCreate({&layer, 1}, FLAGS, FIRST));
    return Owned<HGrModel>(GrBuildQuadModel({-1, -1, 1, 1}, GrBuildTexture::ONCE, 0, material.get()));
}
