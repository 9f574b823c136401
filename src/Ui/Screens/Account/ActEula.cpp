#include "Ui/Screens/Account/ActEula.h"

#include "Base/rtl/PendingFile.h"
#include "Download/Dn/DnApi.h"
#include "Text/Const/ConstEula.h"
#include "Text/TextNames.h"
#include "Ui/GameControls/UiControls.h"

namespace
{
enum : uint32_t
{
    TITLE,
    TEXT,
    ACCEPT,
    DECLINE
};

constexpr FrChild CHILDREN[] = {
    {TITLE, u"TxtTitle", &CtlTextProc, 0, TEXT_USER_AGREEMENT},
    {TEXT, u"TxtEula", &UiCtlViewProc, CTL_VIEW_BAR_RIGHT},
    {ACCEPT, u"BtnAccept", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_DEFAULT, TEXT_I_AGREE},
    {DECLINE, u"BtnDecline", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_I_DECLINE},
};

class Eula : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_region = ED_CHECK(in.Number() < EULA_REGIONS) ? in.Number() : 0;
        FrCreateChildren(Frame(), CHILDREN, u"ActDlgEula");
        CtlTextSetLook(Child(TITLE), {TXT_HEADER_2});
        Load();
    }

    // The text may still be on its way; nobody agrees to what he can't read.
    void Load()
    {
        const uint32_t language = TextGetLanguage();
        m_file = PendingFile(ConstEulaGet(m_region).documents[language < EULA_LANGUAGES ? language : 0],
                             {.archiveFilesCome = true},
                             [](FileId file) {
                                 DnRequestFiles({&file, 1}, DN_HIGH);
                             });
        Look();
    }
    void Look()
    {
        constexpr float AGAIN_SECONDS = 1;
        const FileState state = m_file.Look();
        FileContent content;
        if (state == FileState::OPEN || state == FileState::READY)
            content = m_file.Take();
        const std::u16string_view text = content.Text();
        FrEnable(Child(ACCEPT), !text.empty());
        if (text.empty())
            return FrTimerSet(Frame(), 0, AGAIN_SECONDS);
        constexpr char16_t MARK = 0xFEFF;
        const std::u16string shown(text.substr(text[0] == MARK));
        CtlTextSetTextMarked(CtlViewSetContent(Child(TEXT), {&CtlTextProc}), shown.c_str());
    }

    void Accept() { Answer(ActEulaAccepted{ConstEulaGet(m_region).version}); }
    void Decline() { Answer(ActEulaDeclined{}); }

private:
    template <typename Note>
    void Answer(const Note& note)
    {
        FrEnable(Child(ACCEPT), false);
        FrEnable(Child(DECLINE), false);
        FrNotifyParent(Frame(), note);
    }

    uint32_t m_region = 0;
    PendingFile m_file;
};
constexpr FrRow<Eula> ROWS[] = {
    FrOn<FrCreateMsg, &Eula::Create>,
    FrOn<FrTimerMsg, &Eula::Look>,
    FrHear<FrFontTableMsg, &Eula::Load>,
    FrFrom<ACCEPT, CtlClicked, &Eula::Accept>,
    FrFrom<DECLINE, CtlClicked, &Eula::Decline>,
};
}

constinit const FrClass ActDlgEulaProc = {.rows = ROWS, .base = &CtlDefProc};
