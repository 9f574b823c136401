#include "Base/rtl/List.h"

#include "Support/CheckRecorder.h"

#include <gtest/gtest.h>

#include <deque>
#include <memory>
#include <string>

namespace
{
struct Base
{
    virtual ~Base() = default;
    ListLink link;
};
struct Node : Base
{
    explicit Node(char name) : name(name) {}
    char name;
};
using Nodes = List<Node, &Node::link>;

std::string Names(const Nodes& list)
{
    std::string names;
    for (const Node& node : list)
        names += node.name;
    return names;
}

struct Letters
{
    explicit Letters(const char* names)
    {
        for (; *names; ++names)
            list.Append(nodes.emplace_back(*names));
    }
    std::deque<Node> nodes;
    Nodes list;
};
}

TEST(List, PutsNodesWhereAsked)
{
    Letters l("abc");
    Node x('x');
    const struct
    {
        void (*insert)(Letters& l, Node& x);
        const char* names;
    } cases[] = {
        {[](Letters& l, Node& x) { l.list.Prepend(x); }, "xabc"},
        {[](Letters& l, Node& x) { l.list.Append(x); }, "abcx"},
        {[](Letters& l, Node& x) { l.list.InsertAfter(&l.nodes[0], x); }, "axbc"},
        {[](Letters& l, Node& x) { l.list.InsertAfter(&l.nodes[0], x); }, "axbc"},     // where it stands already
        {[](Letters& l, Node& x) { l.list.InsertBefore(&l.nodes[0], x); }, "xabc"},
        {[](Letters& l, Node& x) { l.list.InsertAfter(&l.nodes[2], x); }, "abcx"},
    };
    for (const auto& c : cases)
    {
        c.insert(l, x);
        EXPECT_EQ(Names(l.list), c.names);
    }
    EXPECT_EQ(l.list.Next(x), nullptr);
    EXPECT_EQ(l.list.Prev(x), &l.nodes[2]);

    CheckRecorder checks;
    l.list.InsertBefore(&x, x);
    EXPECT_EQ(checks.Take(), 1u);
    EXPECT_EQ(Names(l.list), "abcx");
}

TEST(List, ANodeLeavesWhenItMovesOrEnds)
{
    Letters l("abc");
    {
        Node x('x');
        l.list.Append(x);
        Nodes other;
        other.Append(l.nodes[1]);
        EXPECT_EQ(Names(l.list), "acx");
        EXPECT_EQ(Names(other), "b");
    }
    EXPECT_FALSE(l.nodes[1].link.IsLinked()) << "its list has ended";
    EXPECT_EQ(Names(l.list), "ac");
}

TEST(List, TheNodeAtHandMayGoWhileTheListIsWalked)
{
    Nodes list;
    for (char name : {'a', 'b', 'c'})
        list.Append(*new Node(name));
    for (Node& node : list)
        delete &node;
    EXPECT_TRUE(list.IsEmpty());
}

TEST(List, SplicesRunsInOrder)
{
    const struct
    {
        int place, after, before;     // -1 for none
        const char *dest, *source;
    } cases[] = {
        {-1, -1, -1, "abcdwxyz", ""}, {0, -1, -1, "wxyzabcd", ""},
        {1, 0, 3, "axybcd", "wz"},    {-1, 0, 1, "abcd", "wxyz"},     // nothing lies between
        {-1, 2, -1, "abcdz", "wxy"},
    };
    for (const auto& c : cases)
    {
        Letters dest("abcd"), source("wxyz");
        const auto node = [](Letters& l, int i) { return i < 0 ? nullptr : &l.nodes[static_cast<size_t>(i)]; };
        dest.list.Splice(node(dest, c.place), source.list, node(source, c.after), node(source, c.before));
        EXPECT_EQ(Names(dest.list), c.dest);
        EXPECT_EQ(Names(source.list), c.source);
    }
}
