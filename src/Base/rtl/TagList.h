// List of objects that carry no links: it owns them, and its nodes come from a pool of its own.
#pragma once

#include "Base/Error/Check.h"
#include "Base/rtl/BlockPool.h"

template <typename T>
class TagList
{
public:
    struct Node
    {
        T* value;
        Node* next;
        Node* prev;
    };

    constexpr TagList() = default;
    TagList(const TagList&) = delete;
    TagList& operator=(const TagList&) = delete;
    ~TagList() { Clear(); }

    Node* First() const { return m_first; }
    Node* Last() const { return m_last; }

    // Takes an object that was made with new.
    Node* Append(T* value)
    {
        Node* node = m_nodes.New(value, nullptr, m_last);
        (m_last ? m_last->next : m_first) = node;
        m_last = node;
        return node;
    }

    // Removes the node and answers its object, which the caller owns from now on.
    T* Remove(Node* node)
    {
        if (!ED_CHECK(node))
            return nullptr;
        (node->prev ? node->prev->next : m_first) = node->next;
        (node->next ? node->next->prev : m_last) = node->prev;
        T* value = node->value;
        m_nodes.Delete(node);
        return value;
    }

    // Deletes every object and frees the nodes.
    void Clear()
    {
        for (Node* node = m_first; node; node = node->next)
            delete node->value;
        m_nodes.FreeAll();
        m_first = nullptr;
        m_last = nullptr;
    }

private:
    BlockPool<Node> m_nodes;
    Node* m_first = nullptr;
    Node* m_last = nullptr;
};
