#include "Ui/BareControls/CtlFrameList.h"
#include "BareControls/ControlsFixture.h"

#include <map>
#include <random>

namespace
{
// An item that knows whether it is selected.
class Item : public CtlInstance
{
public:
    void Select(CtlSelectMsg& in)
    {
        in.isRefused = s_refuses && s_refuses(FrGetChildId(Frame()));
        if (!in.isRefused)
            Mark(true);
    }
    void Deselect() { Mark(false); }

    static inline std::map<FrameId, bool> s_selected;
    static inline std::function<bool(uint32_t)> s_refuses;

private:
    void Mark(bool isSelected)
    {
        EXPECT_NE(std::exchange(s_selected[Frame()], isSelected), isSelected) << "told twice";
    }
};
constexpr FrRow<Item> ITEM_ROWS[] = {
    FrOn<CtlSelectMsg, &Item::Select>,
    FrOn<CtlDeselectMsg, &Item::Deselect>,
};
constinit const FrClass ITEM = {.rows = ITEM_ROWS, .base = &SIZED_FRAME};

class CtlFrameListTest : public ControlsTest
{
protected:
    CtlFrameListTest()
    {
        Item::s_selected.clear();
        Item::s_refuses = nullptr;
    }

    FrameId AddList(const FrClass& proc, uint32_t style = 0) { return Add(proc, {0, 0, 100, 200}, style); }
    static FrameId AddItem(FrameId list, uint32_t id, float height = 10)
    {
        return CtlFrameListAddItem(list, {.id = id, .proc = &ITEM, .parameter = FrArea{height / 2, height}});
    }
    static std::vector<uint32_t> GetOrder(FrameId list)
    {
        std::vector<uint32_t> order;
        for (auto at = FrSendMessage(list, CtlFrameListFindMsg{{FrRelative::FIRST, 0}}); at.item != FrameId{};
             at = FrSendMessage(list, CtlFrameListFindMsg{{FrRelative::NEXT, at.id}}))
            order.push_back(at.id);
        return order;
    }
    // Of the item that the list names, after a check that it is the only one which believes so.
    static std::optional<uint32_t> GetSelected(FrameId list)
    {
        const CtlFrameListSelection selection = CtlFrameListGetSelection(list);
        for (const auto& [item, isSelected] : Item::s_selected)
            EXPECT_TRUE(!FrIsValid(item) || isSelected == (selection.isSelected && FrGetChildId(item) == selection.id));
        return selection.isSelected ? std::optional(selection.id) : std::nullopt;
    }
};

std::vector<uint32_t> s_keys;     // by which items are sorted
bool IsBehind(FrameId a, FrameId b)
{
    return s_keys[FrGetChildId(a)] > s_keys[FrGetChildId(b)];
}
}

TEST_F(CtlFrameListTest, ItemsStandBelowEachOther)
{
    struct Case
    {
        uint32_t style;
        float top;     // of the last one, while the first one is hidden
        FrArea needed;
    };
    constexpr Case CASES[] = {
        {0, 170, {100, 40}},
        {CTL_FRAME_LIST_NARROW, 170, {15, 40}},
        {CTL_FRAME_LIST_HIDDEN_TOO, 150, {100, 60}},
    };
    for (const Case& test : CASES)
    {
        const FrameId list = AddList(CtlFrameListProc, test.style);
        EXPECT_EQ(FrMeasure(list, {100, 100}), (FrArea{test.needed.width == 100 ? 100.0f : 0.0f, 0}));
        for (const uint32_t id : {1, 2, 3})
            AddItem(list, id, static_cast<float>(id * 10));
        FrSendMessage(list, CtlFrameListRemoveMsg{1});
        AddItem(list, 4, 10);
        Show();
        FrSendMessage(list, CtlFrameListShowMsg{2, false});
        Show();
        EXPECT_EQ(CtlFrameListGetItemRect(list, 4), (Rect{0, test.top - 10, 100, test.top})) << test.style;
        EXPECT_EQ(FrMeasure(list, {100, 100}), test.needed) << test.style;
        FrDestroy(list);
    }
}

// Against a plain list of numbers, after every step.
TEST_F(CtlFrameListTest, OneItemStaysSelectedWhateverHappens)
{
    struct Row
    {
        uint32_t id;
        bool isShown = true;
    };
    std::mt19937 random(1);
    for (const uint32_t style : {uint32_t{0}, CTL_FRAME_LIST_STAYS | uint32_t{CTL_FRAME_LIST_FIRST}})
    {
        const FrameId list = AddList(CtlFrameListSelectProc, style);
        std::vector<Row> items;
        std::optional<uint32_t> selected;
        uint32_t nextId = 0;

        const auto leave = [&](size_t index)
        {
            if (selected != items[index].id)
                return;
            selected = std::nullopt;
            if (!style)
                return;
            for (size_t i = index + 1; i < items.size() && !selected; ++i)
                if (items[i].isShown)
                    selected = items[i].id;
            for (size_t i = index; i-- > 0 && !selected;)
                if (items[i].isShown)
                    selected = items[i].id;
        };
        for (int step = 0; step < 2000; ++step)
        {
            const uint32_t deed = random() % 7;
            const size_t index = items.empty() ? 0 : random() % items.size();
            if (items.empty() || (deed == 0 && items.size() < 12))
            {
                items.push_back({nextId});
                AddItem(list, nextId);
                if (items.size() == 1 && style)
                    selected = nextId;
                ++nextId;
            }
            else if (deed == 1)
            {
                const uint32_t id = items[index].id;
                leave(index);
                items.erase(items.begin() + index);
                FrSendMessage(list, CtlFrameListRemoveMsg{id});
            }
            else if (deed <= 3)
            {
                Row& item = items[index];
                if (item.isShown)
                    leave(index);
                item.isShown = !item.isShown;
                FrSendMessage(list, CtlFrameListShowMsg{item.id, item.isShown});
            }
            else if (deed == 4)
            {
                const size_t other = random() % items.size();
                FrSendMessage(list, CtlFrameListMoveMsg{items[index].id, FrPlace::BEFORE, items[other].id});
                const Row moved = items[index];
                if (index != other)
                {
                    items.erase(items.begin() + index);
                    items.insert(items.begin() + other - (index < other), moved);
                }
            }
            else if (deed == 5 && items[index].isShown)
            {
                FrNotifyParent(CtlFrameListGetItem(list, items[index].id), CtlItemWanted{});
                selected = items[index].id;
            }
            else if (step % 50 == 0)
            {
                FrSendMessage(list, CtlFrameListClearMsg{});
                items.clear();
                selected = std::nullopt;
            }
            std::vector<uint32_t> order;
            for (const Row& item : items)
                order.push_back(item.id);
            ASSERT_EQ(GetOrder(list), order) << step;
            ASSERT_EQ(GetSelected(list), selected) << step;
        }
        FrDestroy(list);
    }
}

TEST_F(CtlFrameListTest, SortingKeepsTheOrderOfEqualItems)
{
    const FrameId list = AddList(CtlFrameListProc);
    std::mt19937 random(2);
    s_keys.clear();
    std::vector<uint32_t> order;
    for (uint32_t id = 0; id < 200; ++id)
    {
        s_keys.push_back(random() % 20);
        order.push_back(id);
        AddItem(list, id);
    }
    const auto isBefore = [](uint32_t a, uint32_t b) { return s_keys[a] < s_keys[b]; };
    std::ranges::stable_sort(order, isBefore);
    FrSendMessage(list, CtlFrameListOrderMsg{IsBehind});
    EXPECT_EQ(GetOrder(list), order);

    // Items that change or come find their place, and leave the others as they are.
    for (int i = 0; i < 50; ++i)
    {
        const uint32_t id = i % 2 ? random() % 200 : static_cast<uint32_t>(s_keys.size());
        if (id == s_keys.size())
            s_keys.push_back(random() % 20);
        else
            s_keys[id] = random() % 20;
        std::erase(order, id);
        if (i % 2)
            FrSendMessage(list, CtlFrameListSortItemMsg{id});
        else
            AddItem(list, id);
        std::vector<uint32_t> now = GetOrder(list);
        EXPECT_TRUE(std::ranges::is_sorted(now, isBefore));
        std::erase(now, id);
        EXPECT_EQ(now, order);
        order = GetOrder(list);
    }
}

TEST_F(CtlFrameListTest, TheParentHearsWhatItemsTell)
{
    const FrameId list = AddList(CtlFrameListSelectProc, CTL_FRAME_LIST_STAYS | uint32_t{CTL_FRAME_LIST_FIRST});
    const FrameId first = AddItem(list, 7), second = AddItem(list, 8);
    EXPECT_EQ(TakeHeard(), "0CtlFrameListSelected");
    uint32_t child = 0;
    ControlsWindow::s_onNote = [&](const FrNotifyMsg& in)
    {
        if (const auto* note = in.As<CtlFrameListNote>(); note && note->item.As<CtlClicked>())
            child = note->item.child;
    };
    FrNotifyParent(second, CtlClicked{});
    EXPECT_EQ(child, 8u);
    EXPECT_EQ(TakeHeard(), "0CtlFrameListNote");

    // One that ends by itself is told nothing, and nobody takes its place: it may be the whole window that closes.
    Item::s_selected.clear();
    FrDestroy(first);
    EXPECT_TRUE(Item::s_selected.empty());
    EXPECT_FALSE(GetSelected(list));
    EXPECT_EQ(TakeHeard(), "0CtlFrameListDeselected");
}

TEST_F(CtlFrameListTest, ItemsThatCantBeSelectedArePassed)
{
    const FrameId list = AddList(CtlFrameListSelectProc, CTL_FRAME_LIST_STAYS);
    for (const uint32_t id : {1, 2, 3, 4})
        AddItem(list, id);
    Item::s_refuses = [](uint32_t id) { return id == 3 || id == 4; };
    FrSendMessage(list, CtlFrameListSelectMsg{2});
    FrNotifyParent(CtlFrameListGetItem(list, 2), CtlItemBarred{});
    EXPECT_EQ(GetSelected(list), 1u);

    // A window that is disabled for a while keeps its choice, though each item says that it can't be selected now.
    FrEnable(list, 0);
    FrNotifyParent(CtlFrameListGetItem(list, 1), CtlItemBarred{});
    EXPECT_EQ(GetSelected(list), 1u);
}

TEST_F(CtlFrameListTest, TheListMayEndInEachOfItsNotes)
{
    for (int at = 0; at < 4; ++at)
    {
        const FrameId list = AddList(CtlFrameListSelectProc, CTL_FRAME_LIST_STAYS | uint32_t{CTL_FRAME_LIST_FIRST});
        int note = 0;
        ControlsWindow::s_onNote = [&](const FrNotifyMsg&)
        {
            if (note++ == at)
                FrDestroyChildren(m_window);
        };
        for (const uint32_t id : {1, 2, 3})
            AddItem(list, id);
        FrSendMessage(list, CtlFrameListSelectMsg{2});
        FrSendMessage(list, CtlFrameListShowMsg{2, false});
        EXPECT_FALSE(FrIsValid(list)) << at;
        ControlsWindow::s_onNote = nullptr;
    }
}
