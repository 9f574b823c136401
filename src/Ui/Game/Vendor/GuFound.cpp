#include "Ui/Game/Vendor/GuFound.h"

#include "Client/Character/ChCli.h"
#include "Client/Guild/GuCli.h"
#include "Events/CharEvents.h"
#include "Events/GuildEvents.h"
#include "Text/TextNames.h"
#include "Ui/Game/Shared/Window/GmAwait.h"
#include "Ui/Game/Vendor/VnFrame.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/GameControls/UiNameCreator.h"

namespace
{
enum : uint32_t
{
    FOUND,
    NAME,
    TAG,
    NAME_LABEL,
    TAG_LABEL,
    HAS_GUILD
};

bool HasGuild()
{
    return GuCliGetOwnGuildId() != GuildId{};
}

class GuFound : public CtlInstance
{
public:
    void Create()
    {
        constexpr uint32_t TEXT = FR_STYLE_ARRANGED;
        FrCreate(
            Frame(),
            {.id = HAS_GUILD, .proc = &CtlTextProc, .style = TEXT | FR_STYLE_HIDDEN, .parameter = TEXT_HAVE_GUILD});
        FrCreate(Frame(), {.id = NAME_LABEL, .proc = &CtlTextProc, .style = TEXT, .parameter = TEXT_NAME_OF_GUILD});
        FrCreate(Frame(), {.id = NAME,
                           .proc = &UiNameCreatorProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = uint32_t(UiNameKind::GUILD)});
        FrCreate(Frame(), {.id = TAG_LABEL, .proc = &CtlTextProc, .style = TEXT, .parameter = TEXT_TAG_OF_GUILD});
        FrCreate(Frame(), {.id = TAG,
                           .proc = &UiNameCreatorProc,
                           .style = FR_STYLE_ARRANGED,
                           .parameter = uint32_t(UiNameKind::GUILD_TAG)});
        FrCreate(Frame(), {.id = FOUND,
                           .proc = &UiCtlBtnProc,
                           .style = CTL_BTN_ART | FR_STYLE_ARRANGED,
                           .parameter = TEXT_FOUND_GUILD});
        Update();
    }
    void Arrange(FrRoom& in)
    {
        constexpr uint32_t BELOW = MARGINS_TOP | MARGINS_LEFT | MARGINS_CUT_HEIGHT;
        constexpr float GAP = 8;
        Margins room(in);
        for (const uint32_t child : {HAS_GUILD, NAME_LABEL, NAME, TAG_LABEL, TAG, FOUND})
            if (FrIsShown(Child(child)))
            {
                room.Place(Child(child), BELOW);
                room.Inset(MARGINS_TOP, GAP);
            }
    }
    void Update()
    {
        const bool isNamed = FrSendMessage(Child(NAME), UiNameCreatorIsValidMsg{}).isValid &&
                             FrSendMessage(Child(TAG), UiNameCreatorIsValidMsg{}).isValid;
        FrShow(Child(HAS_GUILD), HasGuild());
        for (const uint32_t child : {NAME_LABEL, NAME, TAG_LABEL, TAG, FOUND})
            FrShow(Child(child), !HasGuild());
        FrEnable(Child(FOUND), isNamed);
        FrUpdateRect(Frame());
    }
    template <uint32_t OTHER>
    void GoTo() const
    {
        FrSetKeyFocus(Child(OTHER));
    }
    void Leave() const { FrSetKeyFocus({}); }
    void Found()
    {
        if (!FrIsEnabled(Child(FOUND)))
            return;
        GmAwait(Child(FOUND));
        CharCliGuildRegister(0, Typed(NAME).c_str(), Typed(TAG).c_str());
    }

private:
    std::u16string Typed(uint32_t child) const
    {
        return std::u16string(FrSendMessage(Child(child), UiNameCreatorGetNameMsg{}).name);
    }
};
constexpr FrRow<GuFound> ROWS[] = {
    FrOn<FrCreateMsg, &GuFound::Create>,
    FrOn<FrLayoutMsg, &GuFound::Arrange>,
    FrOn<FrMeasureMsg, &GuFound::Arrange>,
    FrOn<VnShowMsg, &GuFound::GoTo<NAME>>,
    // the player
    FrFrom<NAME, CtlChanged, &GuFound::Update>,
    FrFrom<TAG, CtlChanged, &GuFound::Update>,
    FrFrom<NAME, CtlEditTabbed, &GuFound::GoTo<TAG>>,
    FrFrom<TAG, CtlEditTabbed, &GuFound::GoTo<NAME>>,
    FrFrom<NAME, CtlEditEscaped, &GuFound::Leave>,
    FrFrom<TAG, CtlEditEscaped, &GuFound::Leave>,
    FrFrom<NAME, CtlEditEntered, &GuFound::Found>,
    FrFrom<TAG, CtlEditEntered, &GuFound::Found>,
    FrFrom<FOUND, CtlClicked, &GuFound::Found>,
    // what comes of it
    FrOn<FrTimerMsg, &GuFound::Update>,
    FrHear<VendorRefused, &GuFound::Update>,
    FrHear<OwnGuildSet, &GuFound::Update>,
    FrHear<OwnGuildCleared, &GuFound::Update>,
};
}

constinit const FrClass GuFoundProc = {.rows = ROWS};
