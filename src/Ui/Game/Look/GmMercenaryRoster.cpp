#include "Ui/Game/Look/GmMercenaryRoster.h"

#include "Client/Account/AcctCli.h"
#include "Client/Character/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Events/ItemEvents.h"
#include "Messages/AccountFeature.h"
#include "Text/Rules/GmName.h"
#include "Text/TextNames.h"
#include "Ui/BareControls/CtlTextMl.h"
#include "Ui/Game/Look/GmOwnLook.h"
#include "Ui/Game/Look/GmPortraits.h"
#include "Ui/GameControls/UiControls.h"

#include <algorithm>

namespace
{
constexpr uint32_t SLOTS = 8;
constexpr uint32_t FIRST_HERO = 28;
constexpr uint32_t FEATURES[] = {FEATURE_MERCENARIES, FEATURE_MERCENARIES_2,
                                 FEATURE_MERCENARIES_3};     // each gives slots
constexpr uint32_t HANDS = 1 << ITEM_SLOT_MAIN_HAND | 1 << ITEM_SLOT_OFF_HAND;
constexpr uint32_t NUMBER = 0xFFFF;     // of a component; the upper half is its dye set

const HeroData* FindMercenary(uint32_t slot)
{
    const HeroData* hero = CharCliHeroFind(HeroId{FIRST_HERO + slot});
    return hero && hero->appearance ? hero : nullptr;
}
uint32_t CountSlots()
{
    uint32_t count = 0;
    for (const uint32_t feature : FEATURES)
        count += AcctCliFeatureGetCount(feature);
    return std::min(count, SLOTS);
}

std::vector<GmDollComponentMsg> GetClothes(const HeroData& hero)
{
    constexpr uint32_t USUAL_DYES = 43;     // for those that don't say it
    std::vector<GmDollComponentMsg> clothes;
    for (size_t i = 0; i < hero.components.size(); ++i)
        if (const uint32_t component = hero.components[i]; component & NUMBER)
            clothes.push_back({component & NUMBER, component > NUMBER ? component >> 16 : USUAL_DYES, hero.colors[i]});
    return clothes;
}

// --- Whoever is sent away is named first ---

enum : uint32_t
{
    PROMPT,
    TYPED,
    ACCEPT,
    REFUSE
};
struct DismissParam
{
    const char16_t* name = nullptr;
};
FR_MESSAGE(6, MercenaryDismissed);

constexpr FrChild DISMISS_CHILDREN[] = {
    {PROMPT, u"Prompt", &CtlTextProc},
    {TYPED, u"Name", &UiCtlEditProc, CTL_EDIT_IME},
    {ACCEPT, u"Ok", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_DEFAULT | FR_STYLE_DISABLED, TEXT_DISMISS},
    {REFUSE, u"Cancel", &UiCtlBtnProc, CTL_BTN_ART | CTL_BTN_CANCEL, TEXT_CANCEL},
};

class Dismiss : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        const char16_t* name = in.Get<DismissParam>().name;
        m_name = name ? name : u"";
        FrCreateChildren(Frame(), DISMISS_CHILDREN, u"MercenaryRoster-Dismiss");
        CtlTextSetText(Child(PROMPT), {TEXT_TYPE_NAME_TO_CONFIRM, Lit1(m_name.c_str())});
        FrSetKeyFocus(Child(TYPED));
    }
    void Compare()
    {
        std::u16string typed(CtlEditGetText(Child(TYPED)));
        GmNameNormalize(typed.data());
        FrEnable(Child(ACCEPT), m_name == typed.c_str());
    }
    void Accept()
    {
        FrNotifyParent(Frame(), MercenaryDismissed{});
        Close();
    }
    void Close() { FrDestroy(Frame()); }

private:
    std::u16string m_name;
};
constexpr FrRow<Dismiss> DISMISS_ROWS[] = {
    FrOn<FrCreateMsg, &Dismiss::Create>,
    FrFrom<TYPED, CtlChanged, &Dismiss::Compare>,
    FrFrom<ACCEPT, CtlClicked, &Dismiss::Accept>,
    FrFrom<REFUSE, CtlClicked, &Dismiss::Close>,
};
constinit const FrClass DISMISS = {
    .rows = DISMISS_ROWS, .base = &CtlDefProc, .style = FR_STYLE_MODAL | FR_STYLE_WINDOW};

// --- The roster ---

enum : uint32_t
{
    SEND_AWAY,
    CANCEL,
    MAKE,
    PREVIEW,
    VOICE_STEPS,
    VOICE,
    INFO,
    PICKER,
    QUESTION
};
constexpr FrChild CHILDREN[] = {
    {SEND_AWAY, u"Apply", &UiCtlBtnProc, CTL_BTN_ART, TEXT_DISMISS},
    {CANCEL, u"Cancel", &UiCtlBtnProc, CTL_BTN_ART, TEXT_CANCEL},
    {VOICE_STEPS, u"SpinnerChatter", &UiCtlScrollProc, CTL_SCROLL_ARROWS_ONLY},
    {MAKE, u"Random", &UiCtlBtnProc, CTL_BTN_ART, TEXT_MAKE_MERCENARY},
    {PREVIEW, u"Preview", &GmDollProc, GM_DOLL_BACKDROP | GM_DOLL_ONE_HEIGHT},
    {INFO, u"InfoText", &CtlTextMlProc},
    {VOICE, u"CostText", &CtlTextMlProc},
    {PICKER, u"RosterPicker", &GmPortraitsProc},
};
constexpr TextId VOICES[] = {TEXT_VOICE_CALM,   TEXT_VOICE_CHEERFUL, TEXT_VOICE_PROUD,  TEXT_VOICE_SHY,
                             TEXT_VOICE_GRIM,   TEXT_VOICE_YOUNG,    TEXT_VOICE_OLD,    TEXT_VOICE_ROUGH,
                             TEXT_VOICE_GENTLE, TEXT_VOICE_LOUD,     TEXT_VOICE_SOLEMN, TEXT_VOICE_HASTY,
                             TEXT_VOICE_DREAMY, TEXT_VOICE_MOCKING};

class MercenaryRoster : public CtlInstance
{
public:
    void Create()
    {
        FrCreateChildren(Frame(), CHILDREN, u"GmView-MercenaryRoster");
        FrSendMessage(Child(VOICE_STEPS), CtlScrollRangeMsg{0, 1});
        FrSendMessage(Child(PICKER), GmPortraitsCountMsg{CountSlots()});
        const FrameId preview = Child(PREVIEW);
        FrSendMessage(preview, GmDollColorMsg{GM_PREVIEW_COLOR, true});
        FrSendMessage(preview, GmDollMouseMsg{{.turns = true, .hasCursor = true, .zoom = GmDollPreset::WHOLE}});
        FrSendMessage(preview, GmDollFocusMsg{GmDollPreset::WHOLE, true});
        Refresh();
    }
    void Refresh();
    void Describe(GmPortraitWanted& in)
    {
        if (const HeroData* hero = FindMercenary(in.index))
        {
            m_clothes = GetClothes(*hero);
            in.portrait = {hero->appearance, m_clothes};
        }
    }

    void Choose(const GmPortraitChosen& in)
    {
        m_slot = in.index;
        Refresh();
    }
    void StepVoice(const CtlScrollBy& in)
    {
        constexpr uint32_t COUNT = std::size(VOICES);
        m_voice = (m_voice + (in.lines < 0 ? 1 : COUNT - 1)) % COUNT;
        ShowVoice();
    }
    void Make()
    {
        CharCliMercenarySet(HeroId{FIRST_HERO + m_slot}, m_voice);
        Renew();
    }
    void Ask()
    {
        const HeroData* hero = FindMercenary(m_slot);
        if (!hero)
            return;
        FrDestroy(Child(QUESTION));
        FrHandlerPush(
            FrCreate(Frame(), {.id = QUESTION, .proc = &DISMISS, .parameter = DismissParam{hero->name.c_str()}}),
            &UiCtlDlgProc, UI_CTL_DLG_CLOSE);
    }
    void SendAway()
    {
        CharCliMercenaryClear(HeroId{FIRST_HERO + m_slot});
        Renew();
    }
    void Close() { FrDestroy(Frame()); }

private:
    void Renew()
    {
        FrSendMessage(Child(PICKER), GmPortraitsRenewMsg{});
        Refresh();
    }
    void ShowVoice() const { CtlTextMlSetText(Child(VOICE), VOICES[m_voice]); }
    static bool IsMercenaryAlready();

    uint32_t m_slot = 0, m_voice = 0;
    std::vector<GmDollComponentMsg> m_clothes;     // of the portrait that is asked for
};

bool MercenaryRoster::IsMercenaryAlready()
{
    const char16_t* own = CharCliPlayerGetPlainName(MsCliGetPlayerNumber());
    for (uint32_t slot = 0; own && slot < CountSlots(); ++slot)
        if (const HeroData* hero = FindMercenary(slot); hero && hero->name == own)
            return true;
    return false;
}

// An empty slot shows what a new mercenary would look like: the own character, without weapons.
void MercenaryRoster::Refresh()
{
    const HeroData* hero = FindMercenary(m_slot);
    const FrameId preview = Child(PREVIEW);
    FrSendMessage(preview, GmDollCompositeMsg{});
    FrSendMessage(preview, GmDollAppearanceMsg{hero ? hero->appearance : GmOwnLookGet()});
    if (hero)
        for (const GmDollComponentMsg& clothes : GetClothes(*hero))
            FrSendMessage(preview, clothes);
    GmOwnLookWear(preview, hero ? UINT32_MAX : HANDS, true);
    FrFade(preview, FR_FADE_JUMP, 0, 1, GM_LOOK_FADE_SECONDS);
    FrSendMessage(Child(PICKER), GmPortraitsChooseMsg{m_slot});

    const bool canBeMade = !hero && m_slot < CountSlots() && !IsMercenaryAlready();
    FrShow(Child(VOICE_STEPS), canBeMade);
    FrShow(Child(VOICE), canBeMade);
    FrEnable(Child(MAKE), canBeMade);
    FrEnable(Child(SEND_AWAY), hero != nullptr);
    ShowVoice();
    if (hero)
        CtlTextMlSetText(Child(INFO), {TEXT_STRING, Lit1(hero->name.c_str())});
    else
        CtlTextMlSetText(Child(INFO), IsMercenaryAlready() ? TEXT_IS_MERCENARY_ALREADY : TEXT_MAKE_MERCENARY_HELP);
}

constexpr FrRow<MercenaryRoster> ROWS[] = {
    FrOn<FrCreateMsg, &MercenaryRoster::Create>,
    FrFrom<PICKER, GmPortraitWanted, &MercenaryRoster::Describe>,
    FrFrom<PICKER, GmPortraitChosen, &MercenaryRoster::Choose>,
    FrFrom<VOICE_STEPS, CtlScrollBy, &MercenaryRoster::StepVoice>,
    FrFrom<MAKE, CtlClicked, &MercenaryRoster::Make>,
    FrFrom<SEND_AWAY, CtlClicked, &MercenaryRoster::Ask>,
    FrFrom<QUESTION, MercenaryDismissed, &MercenaryRoster::SendAway>,
    FrFrom<CANCEL, CtlClicked, &MercenaryRoster::Close>,
    FrHear<ItemEquipped, &MercenaryRoster::Refresh>,
    FrHear<ItemUnequipped, &MercenaryRoster::Refresh>,
};
}

constinit const FrClass GmMercenaryRosterProc = {.rows = ROWS, .base = &CtlDefProc};
