/*
 * Keeps a tree in which the children and the pairs of a node are doubly linked lists, with
 * pointers to both ends in the node. Nodes enter a list through priSetParent or InsertAfter and
 * leave it through Unlink; pairs enter through AddPropPair or priInsertNewAfterThis. These keep
 * the end pointers right, so cloning, raising and conditional directives build on them. A forward
 * walk that may delete or move a node takes its successor first.
 */
#include "Library/lib_Strings/Src/FPropTree.h"

#include <memory>
#include <vector>

#include "Library/lib_Util/Src/FDebug.h"

// Atomic because trees of different threads share this one count.
std::atomic<int> FPropList::sm_lNumPropLists = 0;

FPropPair::FPropPair(FPropList* owner, const FUnicodeStr& name, const FUnicodeStr& value)
    : m_usName(name), m_usValue(value), m_pOwner(owner) {}
FPropPair::FPropPair(FPropList* owner, const char* name, const char* value)
    : m_usName(name), m_usValue(value), m_pOwner(owner) {}

bool FPropPair::priInsertNewAfterThis(const FUnicodeStr& name, const FUnicodeStr& value) {
    auto* pair = new FPropPair(m_pOwner, name, value);
    pair->m_pPrev = this;
    pair->m_pNext = m_pNext;
    if (m_pNext) m_pNext->m_pPrev = pair;
    m_pNext = pair;
    // Without this, the next AddPropPair would put its pair behind the old last one and so in
    // front of the new one.
    if (m_pOwner && m_pOwner->m_pLastPair == this) m_pOwner->m_pLastPair = pair;
    return true;
}

bool FPropPair::AddCopyOfPropPairsAfterThis(FPropPair* first) {
    std::vector<const FPropPair*> originals;  // listed before the first copy, which may land among them
    for (; first; first = first->m_pNext) originals.push_back(first);
    // With pairs A and B, calling this on A with A as `first` gives A, A, B, B.
    FPropPair* last = this;
    for (const FPropPair* original : originals) {
        last->priInsertNewAfterThis(original->m_usName, original->m_usValue);
        last = last->m_pNext;
    }
    return true;
}

FPropList::FPropList(FPropList* parent, const FUnicodeStr& name) : m_usName(name) {
    priSetParent(parent);
    ++sm_lNumPropLists;
}

FPropList::FPropList(FPropList* parent, const char* name) : FPropList(parent, FUnicodeStr(name)) {}

FPropList::~FPropList() {
    for (FPropList *child = m_pFirstChild, *next; child; child = next) {
        // Deleting the child unlinks it and frees its m_pNext, so the next one is read beforehand.
        next = child->m_pNext;
        delete child;
    }
    while (FPropPair* pair = m_pPropPairs) {
        m_pPropPairs = pair->m_pNext;
        delete pair;
    }
    Unlink();
    --sm_lNumPropLists;
}

void FPropList::DeleteFPropList(FPropList*& node) {
    delete node;
    node = nullptr;
}

void FPropList::Unlink() {
    if (m_pPrev) {
        m_pPrev->m_pNext = m_pNext;
    } else if (m_pParent) {
        m_pParent->m_pFirstChild = m_pNext;
    }
    if (m_pNext) {
        m_pNext->m_pPrev = m_pPrev;
    } else if (m_pParent) {
        m_pParent->m_pLastChild = m_pPrev;
    }
    m_pParent = m_pPrev = m_pNext = nullptr;
}

void FPropList::InsertAfter(FPropList* sibling) {
    // Comes first, since this node may already follow `sibling`, and its m_pNext would then point
    // to itself.
    Unlink();
    m_pParent = sibling->m_pParent;
    m_pPrev = sibling;
    m_pNext = sibling->m_pNext;
    sibling->m_pNext = this;
    if (m_pNext) {
        m_pNext->m_pPrev = this;
    } else if (m_pParent) {
        m_pParent->m_pLastChild = this;
    }
}

void FPropList::priSetParent(FPropList* parent) {
    // Unlinking first keeps a last child that is given its own parent again from being inserted
    // after itself. The parent must not lie in this node's subtree, or the links would form a
    // ring.
    Unlink();
    if (!parent) return;
    if (parent->m_pLastChild) {
        InsertAfter(parent->m_pLastChild);
    } else {
        m_pParent = parent;
        parent->m_pFirstChild = parent->m_pLastChild = this;
    }
}

// A node may be added to itself: with children A and B it gains a third child, which holds copies
// of A and B only.
void FPropList::AddChildPropList(FPropList* other) { other->priCreateClone(this); }

FPropList* FPropList::CreateClone() { return priCreateClone(nullptr); }

FPropList* FPropList::priCreateClone(FPropList* parent) {
    // Owned here until the end, so that an exception on the way frees the half-built copy.
    auto clone = std::make_unique<FPropList>(nullptr, m_usName);
    clone->CopyPropPairs(this);
    for (FPropList* child = m_pFirstChild; child; child = child->m_pNext) child->priCreateClone(clone.get());
    clone->priSetParent(parent);  // last, since the parent may stand in this very subtree
    return clone.release();
}

void FPropList::RemoveAllNamedDescendants(const FUnicodeStr& name) {
    for (FPropList *child = m_pFirstChild, *next; child; child = next) {
        next = child->m_pNext;
        if (child->m_usName == name) {
            delete child;
        } else {
            child->RemoveAllNamedDescendants(name);
        }
    }
}

void FPropList::RaiseNamedDescendants(const FUnicodeStr& name) {
    for (FPropList *child = m_pFirstChild, *next; child; child = next) {
        next = child->m_pNext;  // raised children are not looked at again
        if (child->m_usName == name) {
            child->RaiseChildrenKillParent();
        } else {
            child->RaiseNamedDescendants(name);
        }
    }
}

// Children 1, 2, 3 are moved from the last on, each directly behind this node, and so keep their
// order. Without children the answer is the following sibling, or null.
FPropList* FPropList::RaiseChildrenKillParent() {
    while (m_pLastChild) m_pLastChild->InsertAfter(this);
    FPropList* next = m_pNext;
    delete this;
    return next;
}

// The node it is called on may be a directive and be deleted, so a caller must not use that
// pointer afterwards. `defined` stays unchanged: a definition holds for later siblings and what is
// below them, not for the level above.
bool FPropList::PerformConditionalDirectives(FArray<FUnicodeStr>& defined) {
    FArray<FUnicodeStr> names = defined;  // and what this level defines
    for (FPropList* node = this; node;) {
        FPropPair* name = node->GetPropPair("Name");
        bool ifdef = node->m_usName == "xi:ifdef", ifndef = node->m_usName == "xi:ifndef";
        if (name && (ifdef || ifndef)) {
            bool known = names.Find(name->m_usValue) != 0xFFFFFFFFu;
            // True for a known name under ifdef and an unknown one under ifndef. The loop then
            // goes on with the first raised child, so a definition among the raised nodes counts
            // for what follows on this level.
            if (known == ifdef) {
                node = node->RaiseChildrenKillParent();
            } else {
                FPropList* next = node->m_pNext;
                delete node;
                node = next;
            }
            continue;
        }
        if (name && node->m_usName == "xi:define") names.Add(name->m_usValue);
        if (node->m_pFirstChild) node->m_pFirstChild->PerformConditionalDirectives(names);
        node = node->m_pNext;
    }
    return true;
}

bool FPropList::AddPropPair(const FUnicodeStr& name, const FUnicodeStr& value) {
    if (m_pLastPair) return m_pLastPair->priInsertNewAfterThis(name, value);
    m_pPropPairs = m_pLastPair = new FPropPair(this, name, value);
    return true;
}

bool FPropList::AddPropPair(const char* name, const char* value) {
    return AddPropPair(FUnicodeStr(name), FUnicodeStr(value));
}

// A null pointer or another node's pair is refused and the caller's pointer left as it is.
bool FPropList::RemovePropPair(FPropPair*& pPropPair) {
    if (!pPropPair || pPropPair->m_pOwner != this) return false;
    FPropPair *prev = pPropPair->m_pPrev, *next = pPropPair->m_pNext;
    if (prev) {
        prev->m_pNext = next;
    } else {
        F_ASSERT("Library/lib_Strings/Src/FPropTree", pPropPair == m_pPropPairs);
        m_pPropPairs = next;
    }
    (next ? next->m_pPrev : m_pLastPair) = prev;
    delete pPropPair;
    pPropPair = nullptr;
    return true;
}

void FPropList::CopyPropPairs(FPropList* other) {
    if (!other) return;
    // Pairs A and B copied onto their own node give A, B, A, B; without this end the loop would
    // chase its own copies.
    FPropPair* last = other->m_pLastPair;  // taken first: the other may be this node
    for (FPropPair* pair = other->m_pPropPairs; pair; pair = pair == last ? nullptr : pair->m_pNext) {
        AddPropPair(pair->m_usName, pair->m_usValue);
    }
}

FPropPair* FPropList::GetPropPair(const FUnicodeStr& name) const {
    FPropPair* pair = m_pPropPairs;
    while (pair && !pair->IsName(name)) pair = pair->m_pNext;
    return pair;
}
