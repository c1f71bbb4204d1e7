#pragma once

#include <atomic>

#include "Library/lib_Strings/Src/FUnicodeStr.h"
#include "Library/lib_Util/Src/FArray.h"

class FPropList;
class FPoint;
class FRect;

// One name and its value, kept in the order in which they were added.
class FPropPair {
public:
    FPropPair(FPropList* owner, FUnicodeStr const& name, FUnicodeStr const& value);
    FPropPair(FPropList* owner, char const* name, char const* value);

    bool IsName(FUnicodeStr const& name) const { return m_usName == name; }
    FPropPair* GetNext() const { return m_pNext; }
    FUnicodeStr const& GetName() const { return m_usName; }
    FUnicodeStr& GetValue() { return m_usValue; }
    bool priInsertNewAfterThis(FUnicodeStr const& name, FUnicodeStr const& value);
    bool AddCopyOfPropPairsAfterThis(FPropPair* first);

private:
    friend class FPropList;
    FUnicodeStr m_usName;
    FUnicodeStr m_usValue;
    FPropPair* m_pPrev = nullptr;
    FPropPair* m_pNext = nullptr;
    FPropList* m_pOwner;
};

struct FUiColor {
    unsigned char red, green, blue, alpha;  // alpha 255 is opaque
};

// A node of a property tree: named pairs and child nodes, both in insertion order, names compared exactly. A node owns
// its pairs and children; deleting it deletes the whole subtree. A tree belongs to one thread at a time.
class FPropList {
public:
    FPropList(FPropList* parent, FUnicodeStr const& name);  // becomes the parent's last child, if there is one
    FPropList(FPropList* parent, char const* name);
    ~FPropList();
    FPropList(FPropList const&) = delete;
    FPropList& operator=(FPropList const&) = delete;
    static void DeleteFPropList(FPropList*& node);
    static int GetNumAllocedPropLists() { return sm_lNumPropLists; }

    FUnicodeStr const& GetName() const { return m_usName; }
    FPropList* GetParent() const { return m_pParent; }
    FPropList* GetFirstChild() const { return m_pFirstChild; }
    FPropList* GetNextSibling() const { return m_pNext; }
    FPropList* GetPrevSibling() const { return m_pPrev; }

    void priSetParent(FPropList* parent);
    void AddChildPropList(FPropList* other);  // appends a deep copy
    FPropList* CreateClone();
    FPropList* priCreateClone(FPropList* parent);
    void RemoveAllNamedDescendants(FUnicodeStr const& name);
    void RaiseNamedDescendants(FUnicodeStr const& name);  // replaces them by their children
    FPropList* RaiseChildrenKillParent();                 // answers the node that now stands in its place
    // Evaluates "xi:define", "xi:ifdef" and "xi:ifndef" nodes of this level and below.
    bool PerformConditionalDirectives(FArray<FUnicodeStr>& defined);

    bool AddPropPair(FUnicodeStr const& name, FUnicodeStr const& value);
    bool AddPropPair(char const* name, char const* value);
    bool RemovePropPair(FPropPair*& pair);
    void CopyPropPairs(FPropList* other);
    FPropPair* GetPropPair(FUnicodeStr const& name) const;  // the first of that name, or null
    FPropPair* GetPropPairs() const { return m_pPropPairs; }

    // Typed values (FPropValues.cpp) of the first pair of that name. A missing pair or a text that does not fit gives
    // the default; `found` tells. Setters write to all pairs of that name and add one when there is none.
    FUnicodeStr const& GetStrPropValue(FUnicodeStr const& name, FUnicodeStr const& def, bool* found = nullptr) const;
    unsigned int GetIntPropValue(FUnicodeStr const& name, unsigned int def, bool* found = nullptr) const;
    double GetFloatPropValue(FUnicodeStr const& name, double def, bool* found = nullptr) const;
    FUiColor GetColorPropValue(FUnicodeStr const& name, FUiColor const& def, bool* found = nullptr) const;
    bool GetBoolPropValue(FUnicodeStr const& name, bool def, bool* found = nullptr) const;
    FRect GetRectPropValue(FUnicodeStr const& name, FRect const& def, bool* found = nullptr) const;
    FPoint GetPointPropValue(FUnicodeStr const& name, FPoint const& def, bool* found = nullptr) const;
    void SetStrPropValue(FUnicodeStr const& name, FUnicodeStr const& value);
    void SetIntPropValue(FUnicodeStr const& name, unsigned int value);
    void SetFloatPropValue(FUnicodeStr const& name, double value);
    void SetColorPropValue(FUnicodeStr const& name, FUiColor const& value);
    void SetBoolPropValue(FUnicodeStr const& name, bool value);
    void SetRectPropValue(FUnicodeStr const& name, FRect const& value);
    void SetPointPropValue(FUnicodeStr const& name, FPoint const& value);

private:
    friend class FPropPair;
    void Unlink();
    void InsertAfter(FPropList* sibling);

    FUnicodeStr m_usName;
    FPropPair* m_pPropPairs = nullptr;
    FPropPair* m_pLastPair = nullptr;
    FPropList* m_pPrev = nullptr;
    FPropList* m_pNext = nullptr;
    FPropList* m_pParent = nullptr;
    FPropList* m_pFirstChild = nullptr;
    FPropList* m_pLastChild = nullptr;
    static std::atomic<int> sm_lNumPropLists;
};

int _wtol(unsigned short const* text);  // any unit but digits and signs makes it 0
// Reads two upper-case hexadecimal digits; anything else counts as 0 and clears `valid`, which is never set.
unsigned char ByteFrom2Hex(unsigned short const* units, bool& valid);
