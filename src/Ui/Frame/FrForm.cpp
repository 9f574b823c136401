#include "Ui/Frame/FrInt.h"

#include "Base/rtl/File.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Profile.h"

#include <cmath>

namespace
{
struct Control
{
    uint32_t form;
    uint32_t key;     // the hash of the child's name, or its id
    bool isId;
    uint32_t anchors;     // FrFormAnchor
    int32_t x, y;         // from the upper left corner of the designed size
    int32_t width, height;
    int32_t minWidth, minHeight;
};

struct Size
{
    int32_t width, height;
};

struct Form
{
    uint32_t nameHash;
    Size designed;
    uint32_t firstControl;
    uint32_t controls = 0;
};

// Both only grow, until the frame system ends.
Array<Form> s_forms;
Array<Control> s_controls;

int32_t FindForm(const char16_t* name)
{
    const auto* form = std::ranges::find(s_forms, StrHashIW(name), &Form::nameHash);
    return form == s_forms.end() ? -1 : static_cast<int32_t>(form - s_forms.begin());
}

// --- From a file ---

// The values of one line, by their place in it.
class Line
{
public:
    Line(HProfile profile, const char16_t* form, const char16_t* key) : m_profile(profile), m_form(form), m_key(key) {}

    // Numbers beyond this would only come from a mistake.
    int32_t Number(uint32_t index, int32_t least) const
    {
        constexpr int32_t MOST = 32767;
        const int32_t number = ProfileGetInt(m_profile, m_form, m_key, 0, index);
        if (number < least || number > MOST)
            LogPrintW(LOG_FAILURE, u"Frame: Value %u of '%s' in form '%s' is out of range", index + 1, m_key, m_form);
        return std::clamp(number, least, MOST);
    }
    int32_t Distance(uint32_t index) const { return Number(index, -32768); }
    int32_t Length(uint32_t index) const { return Number(index, 0); }

    uint32_t Anchors(uint32_t index) const
    {
        constexpr struct
        {
            char16_t letter;
            FrFormAnchor anchor;
        } LETTERS[] = {
            {u'B', FR_FORM_BOTTOM}, {u'L', FR_FORM_LEFT},   {u'R', FR_FORM_RIGHT},
            {u'T', FR_FORM_TOP},    {u'S', FR_FORM_SCREEN},
        };
        uint32_t anchors = 0;
        for (const char16_t* at = ProfileGetString(m_profile, m_form, m_key, u"", index); *at; ++at)
            for (const auto& known : LETTERS)
                if (*at == known.letter || *at == known.letter + u'a' - u'A')
                    anchors |= known.anchor;
        return anchors;
    }

private:
    HProfile m_profile;
    const char16_t* m_form;
    const char16_t* m_key;
};

// Whoever doesn't only keep its distance to the near edge is placed by the designed size.
void CheckDesigned(const Control& control, Size designed, const char16_t* name, const char16_t* form)
{
    if (control.anchors & FR_FORM_SCREEN)
        return;
    const struct
    {
        uint32_t mask, near;
        int32_t length;
        const char16_t* what;
    } axes[] = {{FR_FORM_LEFT | FR_FORM_RIGHT, FR_FORM_LEFT, designed.width, u"width"},
                {FR_FORM_TOP | FR_FORM_BOTTOM, FR_FORM_TOP, designed.height, u"height"}};
    for (const auto& axis : axes)
        if ((control.anchors & axis.mask) != axis.near && axis.length == 0)
            LogPrintW(LOG_FAILURE, u"Control '%s' in form '%s' requires a non-zero 'DefSize' %s value", name, form,
                      axis.what);
}

void AddControl(HProfile profile, Form& form, const char16_t* formName, const char16_t* name)
{
    const uint32_t key = StrHashIW(name);
    const std::span<const Control> others(s_controls.Data() + form.firstControl, form.controls);
    if (std::ranges::find(others, key, &Control::key) != others.end())
    {
        LogPrintW(LOG_FAILURE,
                  u"Frame: Control key '%s' in form '%s' hashes to the same value as another key in the same section.",
                  name, formName);
        return;
    }
    const Line line(profile, formName, name);
    const Control control = {static_cast<uint32_t>(s_forms.Count()),     // which comes next
                             key,
                             false,
                             line.Anchors(4),
                             line.Distance(0),
                             line.Distance(1),
                             line.Length(2),
                             line.Length(3),
                             line.Length(5),
                             line.Length(6)};
    CheckDesigned(control, form.designed, name, formName);
    s_controls.Append(control);
    ++form.controls;
}

void AddForm(HProfile profile, const char16_t* name)
{
    if (FindForm(name) >= 0)
    {
        LogPrintW(LOG_FAILURE, u"Frame: Form '%s' hashes to same value as an existing form.", name);
        return;
    }
    constexpr char16_t DEFINED_SIZE[] = u"DefSize";
    const Line size(profile, name, DEFINED_SIZE);
    Form form = {StrHashIW(name), {size.Length(0), size.Length(1)}, static_cast<uint32_t>(s_controls.Count())};
    const Owned<HProfKeyEnum> keys(ProfileKeyEnumCreate(profile, name));
    while (const char16_t* key = ProfileKeyEnumNext(keys.get()))
        if (StrCompareIW(key, DEFINED_SIZE) != 0)
            AddControl(profile, form, name, key);
    s_forms.Append(form);
}
}

bool FrFormLoad(const char16_t* file)
{
    if (!ED_CHECK(file))
        return false;
    const Owned<HProfile> profile(ProfileCreate());
    if (!ProfileLoad(profile.get(), file))
    {
        LogPrintW(LOG_FAILURE, u"Frame: Failed to load form file %s", FileShownName(file).Text());
        return false;
    }
    return FrFormRead(profile.get());
}

bool FrFormRead(HProfile profile)
{
    const Owned<HProfSectionEnum> sections(ProfileSectionEnumCreate(profile));
    while (const char16_t* name = ProfileSectionEnumNext(sections.get()))
        AddForm(profile, name);
    return !s_forms.IsEmpty();
}

void FrFormRelease()
{
    s_forms.Free();
    s_controls.Free();
}

// --- On a frame ---

namespace
{
// Below 0 when there is no such frame or form.
int32_t FindFormFor(const FrFrame* frame, const char16_t* name)
{
    return frame && ED_CHECK(name) ? FindForm(name) : -1;
}

void PlaceBy(FrFrame& child, uint32_t control)
{
    child.formControl = static_cast<int32_t>(control);
    FrRectQueue(child);
}
}

bool FrFormApply(FrameId id, const char16_t* name)
{
    FrFrame* frame = FrFind(id);
    const int32_t index = FindFormFor(frame, name);
    if (index < 0)
        return false;
    frame->form = index;
    FrRectQueue(*frame);
    const Form& form = s_forms[static_cast<uint32_t>(index)];
    for (uint32_t i = form.firstControl; i < form.firstControl + form.controls; ++i)
    {
        const Control& control = s_controls[i];
        if (FrFrame* child = control.isId ? FrFindChild(*frame, control.key) : FrFindChildByName(*frame, control.key))
            PlaceBy(*child, i);
    }
    return true;
}

bool FrFormApplyTo(FrameId id, const char16_t* name)
{
    FrFrame* frame = FrFind(id);
    const int32_t index = FindFormFor(frame, name);
    if (index < 0)
        return false;
    const Form& form = s_forms[static_cast<uint32_t>(index)];
    for (uint32_t i = form.firstControl; i < form.firstControl + form.controls; ++i)
        if (s_controls[i].key == (s_controls[i].isId ? FrGetChildId(id) : frame->nameHash))
            PlaceBy(*frame, i);
    return true;
}

void FrFormDefine(FrameId frame, const char16_t* name, FrArea designed, std::span<const FrFormChild> children)
{
    if (!ED_CHECK(name && !children.empty()))
        return;
    if (FindForm(name) < 0)
    {
        s_forms.Append({StrHashIW(name),
                        {static_cast<int32_t>(designed.width), static_cast<int32_t>(designed.height)},
                        static_cast<uint32_t>(s_controls.Count()),
                        static_cast<uint32_t>(children.size())});
        for (const FrFormChild& child : children)
            s_controls.Append({static_cast<uint32_t>(s_forms.Count() - 1), child.id, true, child.anchors, child.x,
                               child.y, static_cast<int32_t>(child.width), static_cast<int32_t>(child.height),
                               static_cast<int32_t>(child.minWidth), static_cast<int32_t>(child.minHeight)});
    }
    FrFormApply(frame, name);
}

// --- Where a child stands ---

namespace
{
struct Axis
{
    uint32_t near, far;
    int32_t at, length;     // of the control
    int32_t designed;
};

struct Placed
{
    const Control& control;
    Axis x, y;
};

Placed GetPlaced(const FrFrame& frame)
{
    const Control& control = s_controls[static_cast<uint32_t>(frame.formControl)];
    const Size designed = s_forms[control.form].designed;
    return {control,
            {FR_FORM_LEFT, FR_FORM_RIGHT, control.x, control.width, designed.width},
            {FR_FORM_TOP, FR_FORM_BOTTOM, control.y, control.height, designed.height}};
}

// Each half is a whole number by itself, so that nothing moves back and forth while its parent grows.
float FindPosition(const Axis& axis, uint32_t anchors, float parent, float size)
{
    const auto room = static_cast<int32_t>(parent), own = static_cast<int32_t>(size);
    if (anchors & axis.near)
        return static_cast<float>(axis.at);
    if (anchors & axis.far)
        return static_cast<float>(room + axis.at + axis.length - axis.designed - own);
    return static_cast<float>(room / 2 + axis.at + axis.length / 2 - axis.designed / 2 - own / 2);
}

// 0: the child finds its size itself.
float FindLength(const Axis& axis, uint32_t anchors, float parent)
{
    const uint32_t both = axis.near | axis.far;
    if (!axis.length || (anchors & both) != both)
        return static_cast<float>(axis.length);
    return static_cast<float>(std::max(1, axis.length + static_cast<int32_t>(parent) - axis.designed));
}

FrArea GetRoom(const Control& control, FrArea parent)
{
    if (!(control.anchors & FR_FORM_SCREEN))
        return parent;
    const FrArea screen = FrGetScreenSize();
    return {std::nearbyint(screen.width), std::nearbyint(screen.height)};
}
}

FrArea FrFormGetDefSize(const FrFrame& frame)
{
    if (frame.form < 0)
        return {};
    const Size size = s_forms[static_cast<uint32_t>(frame.form)].designed;
    return {static_cast<float>(size.width), static_cast<float>(size.height)};
}

FrArea FrFormGetMinSize(const FrFrame& frame)
{
    if (frame.formControl < 0)
        return {};
    const Control& control = s_controls[static_cast<uint32_t>(frame.formControl)];
    return {static_cast<float>(control.minWidth), static_cast<float>(control.minHeight)};
}

FrArea FrFormGetSize(const FrFrame& frame, FrArea parent)
{
    if (frame.formControl < 0)
        return {};
    const Placed placed = GetPlaced(frame);
    const FrArea room = GetRoom(placed.control, parent);
    return {FindLength(placed.x, placed.control.anchors, room.width),
            FindLength(placed.y, placed.control.anchors, room.height)};
}

Vec2 FrFormGetPosition(const FrFrame& frame, Vec2 parentCorner, FrArea parent, FrArea size)
{
    if (frame.formControl < 0)
        return {};
    const Placed placed = GetPlaced(frame);
    const FrArea room = GetRoom(placed.control, parent);
    const Vec2 position = {FindPosition(placed.x, placed.control.anchors, room.width, size.width),
                           FindPosition(placed.y, placed.control.anchors, room.height, size.height)};
    return placed.control.anchors & FR_FORM_SCREEN ? position - parentCorner : position;
}
