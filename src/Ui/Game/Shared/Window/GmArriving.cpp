#include "Ui/Game/Shared/Window/GmArriving.h"

#include "Base/rtl/File.h"
#include "Ui/ArtNames.h"
#include "Ui/Game/Shared/Window/GmCell.h"

namespace
{
class Arriving : public CtlInstance
{
public:
    void Create(const FrCreateMsg& in)
    {
        m_wanted = in.Get<GmArrivingParam>();
        if (ED_CHECK(m_wanted.file != FILE_ID_NONE))
            FrTimerSet(Frame(), 0, LOOKS);
    }
    void Look()
    {
        if (!FileArchiveFindStream(nullptr, m_wanted.file, 0))
            return FrTimerSet(Frame(), 0, LOOKS);
        FrFade(Frame(), FR_FADE_DESTROY, 1, 0, m_wanted.fadeSeconds);
        FrNotifyParent(Frame(), GmFileArrived{});
    }
    void Build(const FrBuildMsg& in)
    {
        if (in.Has(0))
            GmCellAdd(Frame(), ART_SKILL_SENT, 0, in.rect, 0);
    }

private:
    static constexpr float LOOKS = 0.5f;     // every so many seconds

    GmArrivingParam m_wanted;
};

constexpr FrRow<Arriving> ROWS[] = {
    FrOn<FrCreateMsg, &Arriving::Create>,
    FrOn<FrTimerMsg, &Arriving::Look>,
    FrOn<FrBuildMsg, &Arriving::Build>,
};
}

constinit const FrClass GmArrivingProc = {.rows = ROWS};
