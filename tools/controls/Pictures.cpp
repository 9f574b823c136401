#include "Board.h"

#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlImageList.h"
#include "Ui/BareControls/CtlImg.h"

namespace
{
CtlImage MakeImage(const UiArt& art, const Owned<HGrMaterial>& material)
{
    return {material.get(), {static_cast<float>(art.size.width), static_cast<float>(art.size.height)}};
}

void BuildPictures(Board& board)
{
    constexpr FrArea WIDE = {220, 60}, HIGH = {60, 100};
    const UiArt& art = ART_MESSAGE_SIGNS;
    const Owned<HGrMaterial> material = FrModelTextureMaterial(art);
    const CtlImage image = MakeImage(art, material);

    board.Row(u"In its own size");
    board.Add(CtlImgProc, {}, 0, image);
    const struct
    {
        const char16_t* caption;
        uint32_t style;
    } fits[] = {{u"Stretched", 0},
                {u"All of it is seen", CTL_IMG_CONTAIN},
                {u"The middle fills the frame", CTL_IMG_COVER},
                {u"The upper left corner does", CTL_IMG_COVER_CORNER}};
    for (const auto& fit : fits)
    {
        board.Row(fit.caption);
        board.Add(CtlImgProc, WIDE, fit.style, image);
        board.Add(CtlImgProc, HIGH, fit.style, image);
    }

    board.Row(u"Cells of an image list, the last one in a larger frame");
    const UiArt& cells = ART_SIGNS;
    const Owned<HFrameImageList> list = FrImageListCreateNamed({IMG_ARGB_8888}, cells.cell, cells.size, cells.name, 4);
    for (int32_t cell = 0; cell < 4; ++cell)
        board.Add(CtlImageListProc, cell == 3 ? FrArea{64, 64} : FrArea{}, 0, CtlImageCell{list.get(), cell});
}
const BoardEntry s_pictures("pictures", BuildPictures);
}
