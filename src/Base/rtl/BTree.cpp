#include "Base/rtl/BTree.h"

void RingDissolve(RingNode* node)
{
    for (RingNode* at = node->next; at != node;)
    {
        RingNode* next = at->next;
        *at = {at, at, nullptr};
        at = next;
    }
    *node = {node, node, nullptr};
}

void RingSetOwner(RingNode* node, void* owner)
{
    RingNode* at = node;
    do
        at->owner = owner;
    while ((at = at->next) != node);
}
