#include "Board.h"

#include "../Support/Marked.h"
#include "Graphics/Core/GrTex.h"
#include "Ui/ArtNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/GameControls/UiArt.h"

namespace
{
constexpr FrArea PAGE = {300, 300};

// With the mark before list items that all texts of the game have.
void SetBullet()
{
    constexpr CtlMarkupBullet BULLET = {{16, 16}, {0, 0}, {16, 16}, {0, 3}};
    const Owned<HGrTexture> texture(GrTextureLoad(ART_TEXT_BULLET.name));
    CtlTextMlSetBullet(texture.get(), BULLET);
}
constinit const FrClass TEXT = {
    .base = &CtlTextMlProc, .open = SetBullet, .close = [] { CtlTextMlSetBullet(nullptr); }};

FrameId Add(Board& board, const char16_t* text)
{
    return board.Add(TEXT, PAGE, 0, CodedText(TEXT_STRING, Str1(CodedText(Marked(text).c_str()))));
}

void Build(Board& board)
{
    board.Row(u"Styles and links, lists, pictures");
    const FrameId linked =
        Add(board, u"Words are <b>bold</b>, <u>underlined</u>, <s>struck</s>, <c=@ItemRare>coloured</c>, or <b>two <c="
                   u"@Warning>of these</b> at once</c>.<p>This <a=1>link goes over the end of its line, and is one "
                   u"thing all the same</a>; that <a=2 color=@Quest>one</a> has its own colour.<p><font=$Header1>A "
                   u"headline</font>Its text begins below it.<brx>Tags can be shown, too: <quote=3><b>");
    Add(board, u"What one needs:<li>a lamp</li><li>bread for three days, and somebody who carries it</li><li>friends"
               u"<li>a guard</li><li>a bard</li></li><br>And time.<p><indent>An indented paragraph, which may be as "
               u"long as it likes.</indent>");
    Add(board, u"<img fileId=332775 artSize=(64,64) viewSize=(64,64) size=(64,64)>Text flows around a picture at its "
               u"left, as many lines as that is "
               u"high, and has the whole width below it.<p><img fileId=332775 artSize=(64,64) viewSize=(64,64) "
               u"size=(48,48) halign=right>Or around one "
               u"at its right.<p><img fileId=332775 artSize=(64,64) viewSize=(64,64) size=(32,32) halign=center>One in "
               u"the middle stands alone.");
    board.Play([=](User& user) { user.Move(FrGetRelative(linked, FrRelative::FIRST)); });
}
const BoardEntry s_markup("markup", Build);
}
