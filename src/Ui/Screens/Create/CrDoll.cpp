// Keeps the character in the scene equal to what has been chosen for it, and tells which clothes are still on their way.

#include "Base/rtl/Log.h"
#include "Client/Item/ItCli.h"
#include "Events/ShellEvents.h"
#include "Graphics/Core/GrTex.h"
#include "Model/CpsApi.h"
#include "Text/TextNames.h"
#include "Ui/ArtNames.h"
#include "Ui/GameControls/UiControls.h"
#include "Ui/Screens/Character/UiChFiles.h"
#include "Ui/Screens/Character/UiChModel.h"
#include "Ui/Screens/Create/CharCreate.h"
#include "Ui/Screens/Create/CrContext.h"

#include <algorithm>

namespace
{
// --- What is on its way: a sign for each piece ---

constexpr uint32_t NO_SIGN = 8;
constexpr uint32_t SIGNS[UI_CH_SLOTS] = {NO_SIGN, NO_SIGN, 2, 3, 4, 5, 6, 2, 2};
constexpr float FADE_SECONDS = 0.5f;

FR_MESSAGE(64, CrDownloadAddMsg, uint32_t slot;);
FR_MESSAGE(65, CrDownloadRemoveMsg, uint32_t slot;);

class ClothesSign : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        FrIgnoreMouse(Frame());
        m_cell = in.Number();
    }
    void Build(const FrBuildMsg& in)
    {
        constexpr uint32_t LAYER = 1;
        if (in.Has(LAYER))
            UiArtAdd(Frame(), ART_CLOTHES_SIGNS, in.rect, LAYER, m_cell);
    }

private:
    uint32_t m_cell = 0;
};
constexpr FrRow<ClothesSign> SIGN_ROWS[] = {FrOn<FrCreateMsg, &ClothesSign::Create>,
                                            FrOn<FrBuildMsg, &ClothesSign::Build>};
constinit const FrClass ClothesSignProc = {.rows = SIGN_ROWS};

class DownloadStrip : public CtlInstance
{
public:
    void Create()
    {
        FrIgnoreMouse(Frame());
        FrCreate(Frame(), {.id = LABEL, .proc = &CtlTextProc, .style = CTL_TEXT_MIDDLE, .parameter = TEXT_LOADING});
        FrSetAlpha(Child(LABEL), 0);
    }
    void Add(const CrDownloadAddMsg& in)
    {
        if (SIGNS[in.slot] == NO_SIGN || std::ranges::find(m_entries, in.slot, &Entry::slot) != m_entries.end())
            return;
        if (m_entries.empty())
            FrFade(Child(LABEL), 0, 0, 1, FADE_SECONDS);
        FrDestroy(Child(in.slot + 1));
        FrCreate(Frame(), {.id = in.slot + 1, .proc = &ClothesSignProc, .parameter = SIGNS[in.slot]});
        FrFade(Child(in.slot + 1), FR_FADE_JUMP, 0, 1, FADE_SECONDS);
        const float x = PlaceOf(m_entries.size());
        m_entries.push_back({in.slot, x, x, 0});
        Place();
    }
    void Remove(const CrDownloadRemoveMsg& in)
    {
        if (!std::erase_if(m_entries, [&](const Entry& entry) { return entry.slot == in.slot; }))
            return;
        FrFade(Child(in.slot + 1), FR_FADE_DESTROY, 1, 0, FADE_SECONDS);
        for (size_t i = 0; i < m_entries.size(); ++i)     // the others close up
            m_entries[i] = {m_entries[i].slot, m_entries[i].Now(), PlaceOf(i), 0};
        if (m_entries.empty())
            FrFade(Child(LABEL), 0, 1, 0, FADE_SECONDS);
    }
    void Update(const FrRenderMsg& in)
    {
        for (Entry& entry : m_entries)
            entry.way = std::min(entry.way + in.seconds, 1.0f);
        if (!m_entries.empty())
            Place();
    }
    void Arrange(const FrLayoutMsg& in) { FrSetPlacement(Child(LABEL), {0, 0, in.width, in.height}); }

private:
    static constexpr uint32_t LABEL = 0;
    static constexpr float SIDE = 24, PITCH = 28;

    struct Entry
    {
        uint32_t slot;
        float from, to, way;

        float Now() const { return from + (to - from) * way; }
    };
    float PlaceOf(size_t entry) const { return FrMeasure(Child(LABEL)).width + 4 + PITCH * static_cast<float>(entry); }
    void Place()
    {
        for (const Entry& entry : m_entries)
            FrSetPlacement(Child(entry.slot + 1), {entry.Now(), 0, entry.Now() + SIDE, SIDE});
    }

    std::vector<Entry> m_entries;
};
constexpr FrRow<DownloadStrip> STRIP_ROWS[] = {
    FrOn<FrCreateMsg, &DownloadStrip::Create>,         FrOn<CrDownloadAddMsg, &DownloadStrip::Add>,
    FrOn<CrDownloadRemoveMsg, &DownloadStrip::Remove>, FrOn<FrLayoutMsg, &DownloadStrip::Arrange>,
    FrHear<FrRenderMsg, &DownloadStrip::Update>,
};
constinit const FrClass CrDownloadProc = {.rows = STRIP_ROWS};

// --- The bridge to the scene ---

constexpr uint32_t STRIP = 0;
constexpr uint32_t MAIN_HAND = 0, OFF_HAND = 1, HEAD = 4;     // equipment slots

std::vector<FileId> FilesOf(ItemId item)
{
    const ItCliItemData& data = ItCliItemGetData(item);
    std::vector<FileId> files;
    if (data.flags & ITEM_COMPOSITE)
        CompositeEnumManifestFiles({&data.file, 1}, files);
    else if (const FileId file{data.file}; file != FILE_ID_NONE)     // the server may describe what has no model
        files.push_back(file);
    return files;
}
bool IsPlayAskedNow()
{
    return GamePost(IsPlayAsked{}).answer;
}

class Doll : public CtlInstance
{
public:
    void Create()
    {
        GrTextureSetWorkBudget(false);     // clothes change at once
        FrIgnoreMouse(Frame());
        FrCreate(Frame(), {.id = STRIP, .proc = &CrDownloadProc, .name = u"Download"});
        FrFormApply(Frame(), u"CharCreate-Doll");
        ChangeBody();
    }
    void End() { GrTextureSetWorkBudget(true); }
    void Show(const FrShowMsg& in) { FrSendMessage(CrContextGetPregame(), UiPregameShowNewMsg{in.isShown != 0}); }

    void ChangeBody()
    {
        const Body now = {CrContextGetSex(), CrContextGetProfession(), CrContextGetVariant()};
        const bool isFirst = m_body == Body{}, isOther = std::exchange(m_body, now) != now;
        if (isOther && !isFirst)
            for (uint32_t slot = 0; slot < UI_CH_SLOTS; ++slot)
                Tell(ItemId{}, slot);
        FrSendMessage(CrContextGetPregame(), UiPregameAppearanceMsg{CrContextGetAppearance()});
        if (isOther)
            ChangeAll();
    }
    void ChangeSlot(const CrSlotChanged& in) { Dress(in.slot); }
    void ChangeFlags() { Dress(0); }
    void ChangeAll()
    {
        for (uint32_t slot = 0; slot < CR_SLOTS; ++slot)
            Dress(slot);
    }
    void Update();

private:
    struct Body
    {
        uint32_t sex = SEXES;
        ProfessionId profession{};
        uint32_t variant = 0;
        bool operator==(const Body&) const = default;
    };

    static void Tell(ItemId item, uint32_t slot) { FrSendMessage(CrContextGetPregame(), UiPregameItemMsg{item, slot}); }
    void Dress(uint32_t slot);
    void Finish(ItemId item, uint32_t slot)     // nothing is on its way any more
    {
        m_waiting &= ~(1u << slot);
        FrSendMessage(Child(STRIP), CrDownloadRemoveMsg{slot});
        PutOn(item, slot);
    }
    void PutOn(ItemId item, uint32_t slot);

    Body m_body;
    uint32_t m_waiting = 0;     // equipment slots whose files are on their way
};

void Doll::Dress(uint32_t slot)
{
    const uint32_t equipSlot = CrContextGetSlotEquip(slot);
    if (CrContextIsSlotBusy(slot) || equipSlot == ITEM_SLOT_NONE)
        return;
    const ItemId item = CrContextGetSlotItem(slot);
    if (item == ItemId{} || !ItCliItemExists(item) || (!IsPlayAskedNow() && UiChFilesRequest(FilesOf(item))))
        return Finish(item, equipSlot);
    PutOn(ItemId{}, equipSlot);
    m_waiting |= 1u << equipSlot;
    FrSendMessage(Child(STRIP), CrDownloadAddMsg{equipSlot});
}

// Weapons and headgear are seen only where their colours are chosen.
void Doll::PutOn(ItemId item, uint32_t slot)
{
    const bool isBodyStep = CrContextGetState() == CrState::BODY;
    bool isSeen = slot == MAIN_HAND || slot == OFF_HAND
                      ? isBodyStep
                      : slot != HEAD || (isBodyStep && CrContextTestFlag(CR_SHOWS_HEAD));
    if (item != ItemId{} && !ItCliItemExists(item))
    {
        LogPrint(LOG_FAILURE, "Invalid item id %u set on slot %u", IdNumber(item), slot);
        isSeen = false;
    }
    Tell(isSeen ? item : ItemId{}, slot);
}

void Doll::Update()
{
    if (!m_waiting || IsPlayAskedNow())
        return;
    for (uint32_t slot = 0; slot < CR_SLOTS; ++slot)
    {
        const uint32_t equipSlot = CrContextGetSlotEquip(slot);
        if (equipSlot == ITEM_SLOT_NONE || !(m_waiting >> equipSlot & 1))
            continue;
        const ItemId item = CrContextGetSlotItem(slot);
        if (item == ItemId{} || !ItCliItemExists(item) || UiChFilesAreThere(FilesOf(item)))
            Finish(item, equipSlot);
    }
}

constexpr FrRow<Doll> ROWS[] = {
    FrOn<FrCreateMsg, &Doll::Create>,
    FrOn<FrDestroyMsg, &Doll::End>,
    FrOn<FrShowMsg, &Doll::Show>,
    FrHear<FrRenderMsg, &Doll::Update>,
    FrHear<CrAppearanceChanged, &Doll::ChangeBody>,
    FrHear<CrSexChanged, &Doll::ChangeBody>,
    FrHear<CrSlotChanged, &Doll::ChangeSlot>,
    FrHear<CrFlagsChanged, &Doll::ChangeFlags>,
    FrHear<CrStateChanged, &Doll::ChangeAll>,
};
}

constinit const FrClass CrDollProc = {.rows = ROWS};
