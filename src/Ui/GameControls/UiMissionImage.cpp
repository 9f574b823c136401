#include "Ui/GameControls/UiMissionImage.h"

#include "Base/rtl/File.h"
#include "Download/Dn/DnApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlImg.h"
#include "Ui/BareControls/CtlText.h"
#include "Ui/GameControls/UiCtlDlg.h"

#include <algorithm>

namespace
{
enum : uint32_t
{
    PICTURE,
    CAPTION
};

class MissionImage : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        constexpr uint32_t CAPTION_COLOR = 0xFFE6E6E6;
        FrIgnoreMouse(Frame());
        const FrameId picture = FrCreate(Frame(), {.id = PICTURE, .proc = &CtlImgProc, .style = FR_STYLE_FILL});
        FrSetDrawOrder(picture, 1);
        if (!FrTestStyle(Frame(), UI_MISSION_IMAGE_NO_BORDER))
            FrHandlerPush(picture, &UiCtlFrameArtProc, UI_CTL_FRAME_ART_BORDER);
        if (!FrTestStyle(Frame(), UI_MISSION_IMAGE_NO_CAPTION))     // which the picture covers as soon as it is there
            CtlTextSetLook(FrCreate(Frame(), {.id = CAPTION,
                                              .proc = &CtlTextProc,
                                              .style = CTL_TEXT_CENTRE | CTL_TEXT_MIDDLE | FR_STYLE_FILL,
                                              .parameter = TEXT_PICTURE_IS_COMING}),
                           {TXT_HEADER_2, 0, CAPTION_COLOR});
        if (const MapId map{in.Number()}; map != UI_MISSION_IMAGE_NONE)
            Show({map});
    }
    void Show(const UiMissionImageMsg& in)
    {
        if (IdNumber(in.map) >= MISSION_COUNT)
            return;     // servers name maps
        FileId file = in.map == MapId{} ? FileId{} : ConstMissionGet(in.map).image;
        if (file == FileId{})
            file = FileNameToId(ART_MAP_UNKNOWN.name);
        DnRequestFiles({&file, 1}, DN_HIGH);
        char16_t name[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(file, name);
        const Owned<HGrMaterial> material =
            FrModelTextureMaterial({name, {uint32_t{SIDE}, uint32_t{SIDE}}, GR_OP_BLEND, EDGES});
        CtlImgSetImage(Child(PICTURE), {material.get(), {SIDE, SIDE}});
    }
    void Measure(FrMeasureMsg& in)
    {
        const float side = std::min(in.width, in.height);
        in.needed = {side, side};
    }

private:
    static constexpr uint16_t SIDE = 256;
    static constexpr uint32_t EDGES = GR_LAYER_FADES | GR_LAYER_CLAMP_U | GR_LAYER_CLAMP_V;
};

constexpr FrRow<MissionImage> ROWS[] = {
    FrOn<FrCreateMsg, &MissionImage::Create>,
    FrOn<UiMissionImageMsg, &MissionImage::Show>,
    FrOn<FrMeasureMsg, &MissionImage::Measure>,
};
}

constinit const FrClass UiMissionImageProc = {.rows = ROWS};
