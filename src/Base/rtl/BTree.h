// Ordered container of small records, and searches that their caller steers.
//
// The tree keeps its own copies. A pointer that it answers holds until the tree changes next.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/Mem.h"

#include <algorithm>
#include <type_traits>
#include <utility>

// Compare is called as compare(key, record) and answers what key <=> record would: below 0 when the key stands before
// the record, 0 when they are equal, above 0 when it stands behind.
template <typename Record, typename Compare>
class BTree
{
    static_assert(std::is_trivially_copyable_v<Record>);

    struct Node;

public:
    explicit constexpr BTree(Compare compare = {}) : m_compare(compare) {}
    BTree(const BTree&) = delete;
    BTree& operator=(const BTree&) = delete;
    ~BTree() { Clear(); }

    bool IsEmpty() const { return !m_root; }

    // Equal records are welcome; the new one stands behind them.
    void Insert(const Record& record);

    // Removes a record equal to the key, if there is one, and tells whether there was.
    bool Delete(const Record& key);

    // The last record equal to the key, or null.
    const Record* Find(const Record& key) const
    {
        // The last record that doesn't stand behind the key, as far as the levels so far tell: that at place - 1. Two
        // plain values are chosen without a branch, which a pointer to the record would not be.
        const Node* found = nullptr;
        size_t foundPlace = 0;
        for (const Node* node = m_root; node;)
        {
            const size_t place = PlaceOf(*node, key);
            found = place ? node : found;
            foundPlace = place ? place : foundPlace;
            node = ChildOf(node, place);
        }
        if (!found || m_compare(key, found->records[foundPlace - 1]) != 0)
            return nullptr;
        return &found->records[foundPlace - 1];
    }

    // Walks from the root to a leaf as the visitor says, called as visitor(record): below 0 leads to smaller
    // records, above 0 to larger ones, 0 ends the search with that record. It sees a node's first record first
    // and then the node's records from the last one down, until it answers 0 or more.
    template <typename Visitor>
    const Record* Search(Visitor&& visitor) const
    {
        for (const Node* node = m_root; node;)
        {
            size_t place = 0;
            if (visitor(std::as_const(node->records[0])) >= 0)
                for (place = node->count;; --place)
                {
                    const auto order = visitor(std::as_const(node->records[place - 1]));
                    if (order == 0)
                        return &node->records[place - 1];
                    if (order > 0 || place == 1)
                        break;
                }
            node = ChildOf(node, place);
        }
        return nullptr;
    }

    void Clear()
    {
        if (!ED_CHECK(m_iterators == 0))
            return;
        FreeNode(std::exchange(m_root, nullptr));
    }

    // Walks the records from the largest down:
    //     BTree<...>::Iterator at(tree);
    //     while (const Record* record = at.Next()) ...
    // The tree must not change before the walk has reached its end or the iterator is gone.
    class Iterator
    {
    public:
        explicit Iterator(const BTree& tree) : m_tree(&tree)
        {
            ++tree.m_iterators;
            PushLast(tree.m_root);
        }
        Iterator(const Iterator&) = delete;
        Iterator& operator=(const Iterator&) = delete;
        ~Iterator() { End(); }

        const Record* Next();

        void End()
        {
            if (m_tree)
                --m_tree->m_iterators;
            m_tree = nullptr;
            m_depth = 0;
        }

    private:
        // With 9 children a node and more, this depth holds more records than memory does.
        static constexpr size_t MAX_DEPTH = 12;

        struct Step
        {
            const Node* node;
            size_t left;     // records of the node that are still to come
        };

        // Goes down along the last children.
        void PushLast(const Node* node)
        {
            for (; node && ED_CHECK(m_depth < MAX_DEPTH); node = ChildOf(node, node->count))
                m_path[m_depth++] = {node, node->count};
        }

        const BTree* m_tree;
        Step m_path[MAX_DEPTH] = {};
        size_t m_depth = 0;
    };

private:
    static constexpr size_t MAX_RECORDS = 16;
    static constexpr size_t MIN_RECORDS = MAX_RECORDS / 2;     // in every node but the root

    struct Node
    {
        uint32_t count;
        bool isLeaf;
        // One more than may stay: a node that is too full is split at once.
        Record records[MAX_RECORDS + 1];
    };
    struct InnerNode : Node
    {
        // Child i holds what stands between the records i - 1 and i.
        Node* children[MAX_RECORDS + 2];
    };

    static Node* ChildOf(const Node* node, size_t place)
    {
        return node->isLeaf ? nullptr : static_cast<const InnerNode*>(node)->children[place];
    }
    static InnerNode& Inner(Node& node) { return static_cast<InnerNode&>(node); }

    static Node* NewNode(bool isLeaf)
    {
        auto* node = static_cast<Node*>(MemAlloc(isLeaf ? sizeof(Node) : sizeof(InnerNode)));
        node->count = 0;
        node->isLeaf = isLeaf;
        return node;
    }

    static void FreeNode(Node* node)
    {
        if (!node)
            return;
        if (!node->isLeaf)
            for (size_t i = 0; i <= node->count; ++i)
                FreeNode(Inner(*node).children[i]);
        MemFree(node);
    }

    // How many of the node's records do not stand behind the key. Every node but the root has so many that two runs
    // of MIN_RECORDS cover it, from the front and from the end. One look tells the run, and all of it is counted: that
    // costs less than branches that nobody can foresee.
    size_t PlaceOf(const Node& node, const Record& key) const
    {
        const size_t count = node.count;
        size_t place = 0;
        if (count < MIN_RECORDS)
        {
            for (size_t i = 0; i < count; ++i)
                place += m_compare(key, node.records[i]) >= 0;
            return place;
        }
        place = (count - MIN_RECORDS) & -size_t(m_compare(key, node.records[MIN_RECORDS - 1]) >= 0);
        const Record* run = node.records + place;
#pragma GCC unroll 8
        for (size_t i = 0; i < MIN_RECORDS; ++i)
            place += m_compare(key, run[i]) >= 0;
        return place;
    }

    // Moves the tail of a row to make or close a gap.
    template <typename T>
    static void Shift(T* from, T* end, ptrdiff_t by)
    {
        MemMove(from + by, from, static_cast<size_t>(end - from) * sizeof(T));
    }

    void InsertInto(Node& node, const Record& record);
    static void SplitChild(InnerNode& parent, size_t place);
    bool DeleteFrom(Node& node, const Record& key);
    static void DeleteAt(Node& node, size_t index);
    static Record TakeFirst(Node& node);
    static void Refill(InnerNode& parent, size_t place);
    static void BorrowLeft(InnerNode& parent, size_t place);
    static void BorrowRight(InnerNode& parent, size_t place);
    static void Merge(InnerNode& parent, size_t place);

    Node* m_root = nullptr;
    mutable uint32_t m_iterators = 0;
    [[no_unique_address]] Compare m_compare;
};

// Rings of nodes that share an owner. A single node is a ring of one, and one that ends leaves its ring.
struct RingNode
{
    RingNode() = default;
    RingNode(const RingNode&) = delete;
    RingNode& operator=(const RingNode&) = delete;
    ~RingNode()
    {
        prev->next = next;
        next->prev = prev;
    }

    RingNode* prev = this;
    RingNode* next = this;
    void* owner = nullptr;
};

// Takes a ring of one into another ring, and gives it the owner there.
inline void RingJoin(RingNode* node, RingNode* ring)
{
    node->prev = ring->prev;
    node->next = ring;
    node->owner = ring->owner;
    ring->prev = ring->prev->next = node;
}

// Turns every member of the node's ring into a ring of one without an owner.
void RingDissolve(RingNode* node);

// Gives every member of the node's ring the owner.
void RingSetOwner(RingNode* node, void* owner);

template <typename Record, typename Compare>
const Record* BTree<Record, Compare>::Iterator::Next()
{
    while (m_depth)
    {
        Step& step = m_path[m_depth - 1];
        if (step.left)
        {
            const Node* node = step.node;
            const size_t index = --step.left;
            PushLast(ChildOf(node, index));
            return &node->records[index];
        }
        --m_depth;
    }
    End();
    return nullptr;
}

template <typename Record, typename Compare>
void BTree<Record, Compare>::Insert(const Record& record)
{
    if (!ED_CHECK(m_iterators == 0))
        return;
    if (!m_root)
        m_root = NewNode(true);
    InsertInto(*m_root, record);
    if (m_root->count > MAX_RECORDS)
    {
        Node* root = NewNode(false);
        Inner(*root).children[0] = m_root;
        SplitChild(Inner(*root), 0);
        m_root = root;
    }
}

template <typename Record, typename Compare>
void BTree<Record, Compare>::InsertInto(Node& node, const Record& record)
{
    const size_t place = PlaceOf(node, record);
    if (node.isLeaf)
    {
        Shift(node.records + place, node.records + node.count, 1);
        node.records[place] = record;
        ++node.count;
        return;
    }
    Node* child = Inner(node).children[place];
    InsertInto(*child, record);
    if (child->count > MAX_RECORDS)
        SplitChild(Inner(node), place);
}

// Halves a child that is too full; the record in the middle moves up between the halves.
template <typename Record, typename Compare>
void BTree<Record, Compare>::SplitChild(InnerNode& parent, size_t place)
{
    Node& left = *parent.children[place];
    Node& right = *NewNode(left.isLeaf);
    right.count = MIN_RECORDS;
    left.count = MIN_RECORDS;
    MemCopy(right.records, left.records + MIN_RECORDS + 1, MIN_RECORDS * sizeof(Record));
    if (!left.isLeaf)
        MemCopy(Inner(right).children, Inner(left).children + MIN_RECORDS + 1, (MIN_RECORDS + 1) * sizeof(Node*));

    Shift(parent.records + place, parent.records + parent.count, 1);
    Shift(parent.children + place + 1, parent.children + parent.count + 1, 1);
    parent.records[place] = left.records[MIN_RECORDS];
    parent.children[place + 1] = &right;
    ++parent.count;
}

template <typename Record, typename Compare>
bool BTree<Record, Compare>::Delete(const Record& key)
{
    if (!ED_CHECK(m_iterators == 0) || !m_root || !DeleteFrom(*m_root, key))
        return false;
    if (m_root->count == 0)
    {
        Node* root = ChildOf(m_root, 0);
        MemFree(std::exchange(m_root, root));
    }
    return true;
}

template <typename Record, typename Compare>
bool BTree<Record, Compare>::DeleteFrom(Node& node, const Record& key)
{
    const size_t place = PlaceOf(node, key);
    const bool found = place && m_compare(key, node.records[place - 1]) == 0;
    if (node.isLeaf)
    {
        if (found)
            DeleteAt(node, place - 1);
        return found;
    }

    Node& child = *Inner(node).children[place];
    if (found)
        node.records[place - 1] = TakeFirst(child);
    else if (!DeleteFrom(child, key))
        return false;
    if (child.count < MIN_RECORDS)
        Refill(Inner(node), place);
    return true;
}

template <typename Record, typename Compare>
void BTree<Record, Compare>::DeleteAt(Node& node, size_t index)
{
    Shift(node.records + index + 1, node.records + node.count, -1);
    --node.count;
}

// Removes the smallest record below the node and answers it.
template <typename Record, typename Compare>
Record BTree<Record, Compare>::TakeFirst(Node& node)
{
    if (node.isLeaf)
    {
        const Record first = node.records[0];
        DeleteAt(node, 0);
        return first;
    }
    Node& child = *Inner(node).children[0];
    const Record first = TakeFirst(child);
    if (child.count < MIN_RECORDS)
        Refill(Inner(node), 0);
    return first;
}

// Brings a child that has become too short back to size, from a neighbour that can spare a record or by joining one.
template <typename Record, typename Compare>
void BTree<Record, Compare>::Refill(InnerNode& parent, size_t place)
{
    if (place > 0 && parent.children[place - 1]->count > MIN_RECORDS)
        BorrowLeft(parent, place);
    else if (place < parent.count && parent.children[place + 1]->count > MIN_RECORDS)
        BorrowRight(parent, place);
    else
        Merge(parent, place > 0 ? place - 1 : 0);
}

template <typename Record, typename Compare>
void BTree<Record, Compare>::BorrowLeft(InnerNode& parent, size_t place)
{
    Node& node = *parent.children[place];
    Node& left = *parent.children[place - 1];
    Shift(node.records, node.records + node.count, 1);
    node.records[0] = parent.records[place - 1];
    if (!node.isLeaf)
    {
        Shift(Inner(node).children, Inner(node).children + node.count + 1, 1);
        Inner(node).children[0] = Inner(left).children[left.count];
    }
    ++node.count;
    parent.records[place - 1] = left.records[--left.count];
}

template <typename Record, typename Compare>
void BTree<Record, Compare>::BorrowRight(InnerNode& parent, size_t place)
{
    Node& node = *parent.children[place];
    Node& right = *parent.children[place + 1];
    node.records[node.count++] = parent.records[place];
    parent.records[place] = right.records[0];
    if (!node.isLeaf)
    {
        Inner(node).children[node.count] = Inner(right).children[0];
        Shift(Inner(right).children + 1, Inner(right).children + right.count + 1, -1);
    }
    DeleteAt(right, 0);
}

// Joins the children at the place and behind it, with the record between them.
template <typename Record, typename Compare>
void BTree<Record, Compare>::Merge(InnerNode& parent, size_t place)
{
    Node& left = *parent.children[place];
    Node& right = *parent.children[place + 1];
    left.records[left.count] = parent.records[place];
    MemCopy(left.records + left.count + 1, right.records, right.count * sizeof(Record));
    if (!left.isLeaf)
        MemCopy(Inner(left).children + left.count + 1, Inner(right).children, (right.count + 1) * sizeof(Node*));
    left.count += right.count + 1;
    MemFree(&right);

    Shift(parent.children + place + 2, parent.children + parent.count + 1, -1);
    DeleteAt(parent, place);
}
