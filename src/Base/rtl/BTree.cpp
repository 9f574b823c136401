#include "Base/rtl/BTree.h"

void RingDissolve(RingNode* node)
{
    RingNode* at = node;
    do
    {
        RingNode* next = at->next;
        at->prev = at->next = at;
        at->owner = nullptr;
        at = next;
    } while (at != node);
}

void RingSetOwner(RingNode* node, void* owner)
{
    RingNode* at = node;
    do
        at->owner = owner;
    while ((at = at->next) != node);
}
