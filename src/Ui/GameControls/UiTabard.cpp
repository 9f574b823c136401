#include "Ui/GameControls/UiTabard.h"

#include "Client/Guild/GuCli.h"
#include "Events/GuildEvents.h"
#include "Graphics/Core/GrMat.h"
#include "Graphics/Core/GrModel.h"
#include "Graphics/Core/GrTex.h"
#include "Graphics/Core/GrTrans.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiArt.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <vector>

namespace
{
// --- What several frames show ---

struct Look
{
    uint32_t teamColor = 0;
    uint32_t style = 0;     // UiTabardStyle, without whose it is
    uint32_t hasEmblem = false;
    EmblemDesign emblem{};

    bool operator==(const Look& other) const { return std::memcmp(this, &other, sizeof *this) == 0; }
};
static_assert(std::has_unique_object_representations_v<Look>);

class Cape
{
public:
    explicit Cape(const Look& look) : m_look(look) {}

    const Look& GetLook() const { return m_look; }
    HGrMaterial GetMaterial()     // painted when it is first seen
    {
        if (!m_material)
            m_material = Paint();
        return m_material.get();
    }

private:
    Owned<HGrMaterial> Paint() const;

    Look m_look;
    Owned<HGrMaterial> m_material;
};

Owned<HGrMaterial> Cape::Paint() const
{
    const auto resolution = m_look.style & UI_TABARD_FINE ? CompositeResolution::FULL : CompositeResolution::HALF;
    const Owned<HGrTexture> texture(CompositeCreateEmblemTexture(resolution));
    CompositeApplyEmblemToModel(texture.get(), resolution, m_look.hasEmblem ? &m_look.emblem : nullptr,
                                m_look.teamColor);
    GrTextureApplyUnpack(texture.get(), IMG_UNPACK_LOWER);
    const Owned<HGrTexture> shade(
        m_look.style & UI_TABARD_SHADED ? GrTextureLoad(ART_TABARD_SHADE.name, GR_TEX_ONE_LEVEL) : nullptr);
    const GrMatLayer layers[] = {{texture.get(), GR_OP_BLEND, GR_LAYER_FADES},
                                 {shade.get(), GR_OP_MULTIPLY, GR_LAYER_TRANSFORM}};
    return Owned<HGrMaterial>(GrMaterialCreate(std::span(layers).first(shade ? 2 : 1), GR_MATERIAL_OVERLAY));
}

std::vector<std::weak_ptr<Cape>> s_capes;

std::shared_ptr<Cape> GetCape(const Look& look)
{
    std::erase_if(s_capes, [](const std::weak_ptr<Cape>& cape) { return cape.expired(); });
    for (const std::weak_ptr<Cape>& known : s_capes)
        if (std::shared_ptr<Cape> cape = known.lock(); cape->GetLook() == look)
            return cape;
    auto cape = std::make_shared<Cape>(look);
    s_capes.push_back(cape);
    return cape;
}

// --- The frame ---

class Tabard : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrIgnoreMouse(Frame());
        if (IsOwn())
            ShowOwn();
        else if (const auto& design = in.Get<UiTabardDesign>(); design.emblem || design.teamColor)
            Show({design});
    }
    void Show(const UiTabardMsg& in)
    {
        Look look = {in.teamColor, FrTestStyle(Frame(), UI_TABARD_FINE | UI_TABARD_SHADED), in.emblem != nullptr};
        if (in.emblem)
            look.emblem = *in.emblem;
        m_cape = GetCape(look);
        FrInvalidate(Frame());
    }
    void ShowOwn()
    {
        if (!IsOwn())
            return;
        if (const EmblemDesign* emblem = GuCliGuildGetTabard(GuildId{}))
            Show({{0, emblem}});
    }

    void Build(const FrBuildMsg& in);
    void Measure(FrMeasureMsg& in)
    {
        constexpr FrArea MOST = {64, 128};
        const float width = std::min(in.width, MOST.width), height = width / SHAPE;
        in.needed = height > in.height ? FrArea{in.height * SHAPE, in.height} : FrArea{width, height};
    }

private:
    static constexpr float SHAPE = 0.5f;     // width by height

    bool IsOwn() const { return FrTestStyle(Frame(), UI_TABARD_OWN); }

    std::shared_ptr<Cape> m_cape;
};

void Tabard::Build(const FrBuildMsg& in)
{
    constexpr uint32_t LAYER = 5;
    constexpr Rect BACK = {136.0f / 256, 0, 200.0f / 256, 1};     // of the cape, in its texture
    const FrArea room = {in.rect.x1 - in.rect.x0, in.rect.y1 - in.rect.y0};
    if (!m_cape || !in.Has(LAYER) || room.width <= 0 || room.height <= 0)
        return;
    const float width = std::min(room.width, room.height * SHAPE), height = width / SHAPE;
    const float x = in.rect.x0 + (room.width - width) / 2, y = in.rect.y0 + (room.height - height) / 2;
    const HGrModel model =
        FrContentAddModel(Frame(), m_cape->GetMaterial(), {x, y, x + width, y + height}, LAYER, BACK);

    // The shade covers all of it.
    GrTransLoadIdentity(GR_TRANS_TEXTURE);
    GrTransScaleXyz(GR_TRANS_TEXTURE, {1 / (BACK.x1 - BACK.x0), 1, 1});
    GrTransTranslate(GR_TRANS_TEXTURE, {-BACK.x0, 0, 0});
    GrModelSetTextureTransform(model, 0);
}

constexpr FrRow<Tabard> ROWS[] = {
    FrOn<FrCreateMsg, &Tabard::Create>,           FrOn<UiTabardMsg, &Tabard::Show>,
    FrHear<GuildEmblemChanged, &Tabard::ShowOwn>, FrOn<FrBuildMsg, &Tabard::Build>,
    FrOn<FrMeasureMsg, &Tabard::Measure>,
};
}

constinit const FrClass UiTabardProc = {.rows = ROWS};
