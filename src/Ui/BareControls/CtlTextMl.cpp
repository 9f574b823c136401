#include "Ui/BareControls/CtlTextMl.h"

#include "Base/rtl/File.h"
#include "Base/rtl/TypedText.h"
#include "Graphics/Core/GrFont.h"
#include "Graphics/Core/GrMat.h"
#include "Ui/BareControls/CtlImg.h"
#include "Ui/BareControls/CtlLabel.h"
#include "Ui/BareControls/CtlMarkupNoRuler.h"
#include "Ui/BareControls/CtlTextBtn.h"

#include <vector>

namespace
{
struct
{
    Owned<HGrMaterial> material;
    CtlMarkupBullet bullet;
} s_bullet;

enum ChildId : uint32_t
{
    IMAGE,
    LINKED_IMAGE,
    LINK
};

// Links and pictures are frames. All texts share so many of them, as a single text may have thousands.
constexpr size_t MOST_CHILDREN = 1 << 14;
size_t s_children = 0;

class FrameRuler final : public CtlMarkupRuler
{
public:
    explicit FrameRuler(FrameId frame) : m_frame(frame) {}

    float LineHeight(uint32_t textStyle) override
    {
        return textStyle == FR_TEXT_STYLE_OWN ? FrGetFontHeight(m_frame) : FrFontGetHeight(textStyle);
    }
    FrTextLayoutOut Layout(const FrTextLayoutRequest& text, Array<FrTextLine>& lines) override
    {
        return FrTextLayout(m_frame, text, nullptr, &lines);
    }
    bool HasFile(FileId file) override { return FileArchiveFindStream(nullptr, file, 0); }

private:
    FrameId m_frame;
};

Owned<HGrMaterial> LoadImage(const char16_t* name)
{
    return FrModelTextureMaterial({.name = name});
}

class TextMl : public CtlInstance
{
public:
    ~TextMl() override { s_children -= m_children; }

    void Create(const FrCreateMsg& in)
    {
        if (in.Text())
            SetText({in.Text()});
    }
    void Build(const FrBuildMsg& in);
    void LayOut(const FrLayoutMsg& in);
    void Measure(FrMeasureMsg& in);
    void Relayout();
    void Decode(const FrTextMsg& in);
    void ChangeFontTable(const FrFontTableMsg& in) { AskAnew(in.cookie); }
    void Hear(const FrNotifyMsg& in);

    void FilterAgain()
    {
        if (m_isFiltered && !m_text.IsEmpty())
            AskAnew(0);
    }
    void GetLinkText(CtlTextMlGetLinkTextMsg& in);
    void GetText(CtlTextMlGetTextMsg& in) { in.text = Shown(); }
    void GetStored(CtlTextMlGetStoredMsg& in) { in.text = m_label.Stored(); }
    void SetLinkColor(const CtlTextMlLinkColorMsg& in) { Change(m_style.linkColor, in.color); }
    void SetLinkEffects(const CtlTextMlLinkEffectsMsg& in) { Change(m_style.linkEffects, in.effects); }
    void SetLinkHoverColor(const CtlTextMlLinkHoverColorMsg& in) { Change(m_style.linkHoverColor, in.color); }
    void SetColor(const CtlTextMlColorMsg& in) { Change(m_style.color, in.color); }
    void SetFilter(const CtlTextMlFilterMsg& in) { m_isFiltered = in.isFiltered; }
    void SetEffects(const CtlTextMlEffectsMsg& in) { Change(m_style.effects, in.effects); }
    void SetText(const CtlTextMlMsg& in) { SetTextWithImages({in.text, {}}); }
    void SetTextWithImages(const CtlTextMlImagesMsg& in);

private:
    const char16_t* Shown() const { return m_text.IsEmpty() ? u"" : m_text.Data(); }
    void Change(uint32_t& value, uint32_t now)
    {
        if (std::exchange(value, now) != now)
            Relayout();
    }
    void AskAnew(uint32_t cookie);
    bool Filter();
    void TellLinks();
    std::vector<CtlMarkupRun> FindLinks() const;

    void Arrange(float width);
    bool HasRoomForChild();
    void AddLink(const CtlMarkupRun& run, const Rect& rect);
    void AddImage(const CtlMarkupImage& image, const Rect& rect);

    CtlLabel m_label;
    TextBuffer m_text;        // decoded and filtered, with its end; empty until it is there
    uint32_t m_texts = 0;     // how many were set so far
    bool m_isFiltered = false;
    Array<Owned<HGrMaterial>> m_images;
    CtlMarkupStyle m_style = {.linkColor = 0xFF64BEEB, .linkHoverColor = 0xFF78D2FF, .linkEffects = GR_FONT_UNDERLINE};

    // Hangs down from 0. Measuring, placing children and drawing share it.
    CtlMarkupLayout m_layout;
    float m_width = -1;     // that it was made for; below 0: it is old
    size_t m_children = 0;
};

// --- The text ---

void TextMl::SetTextWithImages(const CtlTextMlImagesMsg& in)
{
    if (!ED_CHECK(in.text != nullptr))
        return;
    m_images.Clear();
    for (const char16_t* name : in.images)
        m_images.Append(ED_CHECK(name) ? LoadImage(name) : nullptr);
    m_text.Clear();
    m_width = -1;
    ++m_texts;
    m_label.SetCoded(Frame(), in.text);
}

void TextMl::AskAnew(uint32_t cookie)
{
    m_text.Clear();
    m_width = -1;
    ++m_texts;
    m_label.OnFontTable(Frame(), cookie);
}

void TextMl::Decode(const FrTextMsg& in)
{
    if (!m_label.OnDecoded(in) || !Filter())
        return;
    Relayout();
    FrNotifyParent(Frame(), CtlTextReady{in.cookie, static_cast<uint32_t>(m_text.Count() - 1)});
    if (FrTestStyle(Frame(), CTL_TEXT_ML_TAKES_LINKS))
        TellLinks();
}

// False when the parent has set another text meanwhile.
bool TextMl::Filter()
{
    const std::u16string_view decoded = m_label.Shown();
    TextBuffer text;
    text.Append(std::span(decoded.data(), decoded.size() + 1));
    const uint32_t texts = m_texts;
    if (m_isFiltered)
        FrNotifyParent(Frame(), CtlTextMlFilter{&text});
    if (texts != m_texts)
        return false;
    if (text.IsEmpty() || text.Last())
        text.Add(u'\0');
    m_text = std::move(text);
    return true;
}

void TextMl::Relayout()
{
    m_width = -1;
    FrInvalidateRect(Frame());
    FrUpdateRect(Frame());
    FrInvalidate(Frame());
}

// --- Links ---

std::vector<CtlMarkupRun> TextMl::FindLinks() const
{
    CtlMarkupNoRuler ruler;
    CtlMarkupLayout layout;
    CtlMarkup(
        {.text = Shown(), .rect = {0, -FR_TEXT_ANY_HEIGHT, 1, 0}, .images = static_cast<uint32_t>(m_images.Count())},
        ruler, layout);
    std::vector<CtlMarkupRun> links;
    std::ranges::copy_if(layout.runs, std::back_inserter(links),
                         [](const CtlMarkupRun& run) { return run.style.isLink; });
    return links;
}

void TextMl::TellLinks()
{
    const std::vector<CtlMarkupRun> runs = FindLinks();
    std::vector<std::u16string> texts;
    for (const CtlMarkupRun& run : runs)
        texts.emplace_back(run.text);
    std::vector<CtlTextMlLink> links;
    for (size_t i = 0; i < runs.size(); ++i)
        links.push_back({runs[i].style.link, texts[i].c_str()});
    FrNotifyParent(Frame(), CtlTextMlLinks{links});
}

void TextMl::GetLinkText(CtlTextMlGetLinkTextMsg& in)
{
    in.text.clear();
    for (const CtlMarkupRun& run : FindLinks())
        if (run.style.link == in.link)
            in.text += TypedGetPlain(run.text);
}

void TextMl::Hear(const FrNotifyMsg& in)
{
    if ((in.child == LINK && in.As<CtlClicked>()) || (in.child == LINKED_IMAGE && in.As<CtlPressed>()))
        FrNotifyParent(Frame(), CtlLinkClicked{FrGetUserValue(in.frame)});
}

// --- Layout and drawing ---

void TextMl::Arrange(float width)
{
    if (m_width == width)
        return;
    m_width = width;
    FrameRuler ruler(Frame());
    CtlMarkup({.text = Shown(),
               .rect = {0, -FR_TEXT_ANY_HEIGHT, width, 0},
               .style = m_style,
               .images = static_cast<uint32_t>(m_images.Count()),
               .bullet = s_bullet.material ? &s_bullet.bullet : nullptr,
               .isSingleLine = FrTestStyle(Frame(), CTL_TEXT_ML_SINGLE_LINE) != 0,
               .skipsLinks = FrTestStyle(Frame(), CTL_TEXT_ML_TAKES_LINKS) != 0},
              ruler, m_layout);
}

void TextMl::Measure(FrMeasureMsg& in)
{
    Arrange(in.width);
    // What stands free before the text, such as an indent, will do so again.
    const Rect& all = m_layout.extents;
    in.needed = {m_layout.runs.IsEmpty() ? all.x1 - all.x0 : all.x1, -all.y0};
}

// Where something lies in the frame, or nothing when half of its first line has no room.
bool FindPlace(Rect& rect, float frameHeight, float lineHeight)
{
    rect = rect + Rect{0, frameHeight, 0, frameHeight};
    return rect.y1 >= lineHeight / 2;
}

void TextMl::LayOut(const FrLayoutMsg& in)
{
    FrDestroyChildren(Frame());
    s_children -= std::exchange(m_children, 0);
    Arrange(in.width);
    const float line = FrGetFontHeight(Frame());
    for (const CtlMarkupImage& image : m_layout.images)
        if (Rect rect = image.rect; FindPlace(rect, in.height, 0) && HasRoomForChild())
            AddImage(image, rect);
    for (CtlMarkupRun& run : m_layout.runs)
        if (Rect rect = run.rect; run.style.isLink && FindPlace(rect, in.height, line))
        {
            run.style.isLink = HasRoomForChild();     // else it is drawn as other text
            if (run.style.isLink)
                AddLink(run, rect);
        }
}

bool TextMl::HasRoomForChild()
{
    if (s_children == MOST_CHILDREN)
        return false;
    ++s_children;
    ++m_children;
    return true;
}

void TextMl::Build(const FrBuildMsg& in)
{
    if (!in.Has(FR_LAYER_TEXT))
        return;
    Arrange(in.rect.x1);
    for (const CtlMarkupRun& run : m_layout.runs)
        if (Rect rect = run.rect; !run.style.isLink && FindPlace(rect, in.rect.y1, rect.y1 - rect.y0))
            FrContentAddText(Frame(), {.text = run.text,
                                       .rect = rect,
                                       .flags = FR_TEXT_SINGLE_LINE,
                                       .style = run.style.textStyle,
                                       .effects = run.style.effects,
                                       .color = run.style.color});
}

void TextMl::AddLink(const CtlMarkupRun& run, const Rect& rect)
{
    const CtlMarkupStyle& style = run.style;
    const FrameId link = FrCreate(Frame(), {.id = LINK, .proc = &CtlTextBtnProc});
    FrSetUserValue(link, style.link);
    if (style.textStyle != FR_TEXT_STYLE_OWN)
        FrSetFont(link, style.textStyle);
    CtlTextBtnSetLiteralText(link, run.text);
    FrSendMessage(link, CtlTextBtnColorMsg{style.linkColor});
    FrSendMessage(link, CtlTextBtnHoverColorMsg{style.linkHoverColor});
    FrSendMessage(link, CtlTextBtnEffectsMsg{style.linkEffects | style.effects});
    FrSetPlacement(link, rect);
}

void TextMl::AddImage(const CtlMarkupImage& image, const Rect& rect)
{
    HGrMaterial material = nullptr;
    Owned<HGrMaterial> loaded;
    if (image.source == CtlMarkupImage::LIST)
        material = m_images[image.index].get();
    else if (image.source == CtlMarkupImage::BULLET)
        material = s_bullet.material.get();
    else
    {
        char16_t name[FILE_ID_NAME_SIZE];
        FileIdToNameNoStream(image.file, name);
        loaded = LoadImage(name);
        material = loaded.get();
    }
    const bool isLink = image.style.isLink;
    const Vec2 from = image.view / image.art, to = (image.view + image.viewSize) / image.art;
    const FrameId frame = FrCreate(
        Frame(),
        {.id = isLink ? LINKED_IMAGE : IMAGE,
         .proc = &CtlImgProc,
         .parameter = CtlImage{material, {rect.x1 - rect.x0, rect.y1 - rect.y0}, {from.x, from.y, to.x, to.y}}});
    if (isLink)
    {
        FrSetMouseMask(frame, FR_MOUSE_LEFT | FR_MOUSE_HOVER);
        FrSetUserValue(frame, image.style.link);
    }
    FrSetPlacement(frame, rect);
}

constexpr FrRow<TextMl> ROWS[] = {
    FrOn<FrBuildMsg, &TextMl::Build>,
    FrOn<FrCreateMsg, &TextMl::Create>,
    FrOn<FrNotifyMsg, &TextMl::Hear>,
    FrOn<FrLayoutMsg, &TextMl::LayOut>,
    FrOn<FrMeasureMsg, &TextMl::Measure>,
    FrOn<FrFontMsg, &TextMl::Relayout>,
    FrOn<FrTextMsg, &TextMl::Decode>,
    FrHear<FrFontTableMsg, &TextMl::ChangeFontTable>,
    // from its owner
    FrOn<CtlTextMlFilterAgainMsg, &TextMl::FilterAgain>,
    FrOn<CtlTextMlGetLinkTextMsg, &TextMl::GetLinkText>,
    FrOn<CtlTextMlGetTextMsg, &TextMl::GetText>,
    FrOn<CtlTextMlGetStoredMsg, &TextMl::GetStored>,
    FrOn<CtlTextMlLinkColorMsg, &TextMl::SetLinkColor>,
    FrOn<CtlTextMlLinkEffectsMsg, &TextMl::SetLinkEffects>,
    FrOn<CtlTextMlLinkHoverColorMsg, &TextMl::SetLinkHoverColor>,
    FrOn<CtlTextMlColorMsg, &TextMl::SetColor>,
    FrOn<CtlTextMlFilterMsg, &TextMl::SetFilter>,
    FrOn<CtlTextMlEffectsMsg, &TextMl::SetEffects>,
    FrOn<CtlTextMlMsg, &TextMl::SetText>,
    FrOn<CtlTextMlImagesMsg, &TextMl::SetTextWithImages>,
};
}

constinit const FrClass CtlTextMlProc = {.rows = ROWS};

void CtlTextMlSetText(FrameId frame, CodedText text)
{
    FrSendMessage(frame, CtlTextMlMsg{text});
}

const char16_t* CtlTextMlGetLastPart(FrameId frame)
{
    return FrSendMessage(frame, CtlTextMlGetTextMsg{}).text;
}

const char16_t* CtlTextMlGetFirstPart(FrameId frame)
{
    return FrSendMessage(frame, CtlTextMlGetStoredMsg{}).text;
}

void CtlTextMlSetBullet(HGrTexture texture, const CtlMarkupBullet& bullet)
{
    s_bullet = {};
    if (!texture)
        return;
    const GrMatLayer layer = {texture, GR_OP_BLEND, GR_LAYER_FADES, 0, 0};
    s_bullet = {Owned<HGrMaterial>(GrMaterialCreate({&layer, 1}, GR_MATERIAL_OVERLAY)), bullet};
}
