#include "Ui/GameControls/UiCtlUrl.h"

#include "Text/TextNames.h"
#include "Ui/GameControls/UiUrl.h"

namespace
{
struct Row
{
    uint32_t link;
    TextId label;
};
constexpr Row LINKS[UI_CTL_URL_ROWS] = {
    {26, TEXT_PAGE_ACCOUNT_CHINA},  {27, TEXT_PAGE_ACCOUNT_JAPAN},
    {28, TEXT_PAGE_ACCOUNT_KOREA},  {29, TEXT_PAGE_ACCOUNT},
    {30, TEXT_PAGE_ACCOUNT_TAIWAN}, {31, TEXT_PAGE_ACCOUNT_CHINA},
    {32, TEXT_PAGE_ACCOUNT_JAPAN},  {33, TEXT_PAGE_PUBLISHER_ACCOUNT},
    {34, TEXT_PAGE_ACCOUNT},        {35, TEXT_PAGE_ACCOUNT_TAIWAN},
    {36, TEXT_PAGE_ACCOUNT_TAIWAN}, {4, TEXT_PAGE_HOME},
    {8, TEXT_PAGE_NETWORK_STATUS},  {17, TEXT_PAGE_CUSTOMER_SUPPORT},
    {40, TEXT_PAGE_NEWS},           {41, TEXT_PAGE_UPDATE_NOTES},
    {42, TEXT_PAGE_EVENTS},         {43, TEXT_PAGE_COMMUNITY},
    {44, TEXT_PAGE_GAME_GUIDE},     {45, TEXT_PAGE_TOURNAMENTS},
    {46, TEXT_PAGE_COMPETITIONS},   {47, TEXT_PAGE_STORE_NEWS},
    {48, TEXT_PAGE_STORE},          {49, TEXT_PAGE_SPECIAL_OFFERS},
    {50, TEXT_PAGE_SPECIAL_OFFERS}, {51, TEXT_PAGE_STORE},
};

class Url : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in) { SetRow({in.Number()}); }
    void SetRow(const UiCtlUrlRowMsg& in)
    {
        if (!ED_CHECK(in.row < UI_CTL_URL_ROWS))
            return;
        m_row = in.row;
        CtlTextBtnSetValue(Frame(), LINKS[m_row].label);
    }
    void Hear(const FrOwnNoteMsg& in)
    {
        if (in.As<CtlClicked>())
            UiOpenUrlById(LINKS[m_row].link);
    }

private:
    uint32_t m_row = 0;
};

constexpr FrRow<Url> ROWS[] = {
    FrOn<FrCreateMsg, &Url::Create>,
    FrOn<FrOwnNoteMsg, &Url::Hear>,
    FrOn<UiCtlUrlRowMsg, &Url::SetRow>,
};
}

constinit const FrClass UiCtlUrlProc = {.rows = ROWS, .base = &CtlTextBtnProc};
