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
    FPropPair(FPropList* owner, const FUnicodeStr& name, const FUnicodeStr& value);
    FPropPair(FPropList* owner, const char* name, const char* value);

    bool IsName(const FUnicodeStr& name) const { return m_usName == name; }
    FPropPair* GetNext() const { return m_pNext; }
    const FUnicodeStr& GetName() const { return m_usName; }
    FUnicodeStr& GetValue() { return m_usValue; }
    bool priInsertNewAfterThis(const FUnicodeStr& name, const FUnicodeStr& value);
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
    FPropList(FPropList* parent, const FUnicodeStr& name);  // becomes the parent's last child, if there is one
    FPropList(FPropList* parent, const char* name);
    ~FPropList();
    FPropList(const FPropList&) = delete;
    FPropList& operator=(const FPropList&) = delete;
    static void DeleteFPropList(FPropList*& node);
    static int GetNumAllocedPropLists() { return sm_lNumPropLists; }

    const FUnicodeStr& GetName() const { return m_usName; }
    FPropList* GetParent() const { return m_pParent; }
    FPropList* GetFirstChild() const { return m_pFirstChild; }
    FPropList* GetNextSibling() const { return m_pNext; }
    FPropList* GetPrevSibling() const { return m_pPrev; }

    void priSetParent(FPropList* parent);
    void AddChildPropList(FPropList* other);  // appends a deep copy
    FPropList* CreateClone();
    FPropList* priCreateClone(FPropList* parent);
    void RemoveAllNamedDescendants(const FUnicodeStr& name);
    void RaiseNamedDescendants(const FUnicodeStr& name);  // replaces them by their children
    FPropList* RaiseChildrenKillParent();                 // answers the node that now stands in its place
    // Evaluates "xi:define", "xi:ifdef" and "xi:ifndef" nodes of this level and below.
    bool PerformConditionalDirectives(FArray<FUnicodeStr>& defined);

    bool AddPropPair(const FUnicodeStr& name, const FUnicodeStr& value);
    bool AddPropPair(const char* name, const char* value);
    bool RemovePropPair(FPropPair*& pair);
    void CopyPropPairs(FPropList* other);
    FPropPair* GetPropPair(const FUnicodeStr& name) const;  // the first of that name, or null
    FPropPair* GetPropPairs() const { return m_pPropPairs; }

    // Typed values (FPropValues.cpp) of the first pair of that name. A missing pair or a text that does not fit gives
    // the default; `found` tells. The default text is `def` itself, which must live as long as the answer is used.
    // Setters write to all pairs of that name and add one when there is none.
    const FUnicodeStr& GetStrPropValue(const FUnicodeStr& name, const FUnicodeStr& def, bool* found = nullptr) const;
    unsigned int GetIntPropValue(const FUnicodeStr& name, unsigned int def, bool* found = nullptr) const;
    double GetFloatPropValue(const FUnicodeStr& name, double def, bool* found = nullptr) const;
    FUiColor GetColorPropValue(const FUnicodeStr& name, const FUiColor& def, bool* found = nullptr) const;
    bool GetBoolPropValue(const FUnicodeStr& name, bool def, bool* found = nullptr) const;
    FRect GetRectPropValue(const FUnicodeStr& name, const FRect& def, bool* found = nullptr) const;
    FPoint GetPointPropValue(const FUnicodeStr& name, const FPoint& def, bool* found = nullptr) const;
    void SetStrPropValue(const FUnicodeStr& name, const FUnicodeStr& value);
    void SetIntPropValue(const FUnicodeStr& name, unsigned int value);
    void SetFloatPropValue(const FUnicodeStr& name, double value);
    void SetColorPropValue(const FUnicodeStr& name, const FUiColor& value);
    void SetBoolPropValue(const FUnicodeStr& name, bool value);
    void SetRectPropValue(const FUnicodeStr& name, const FRect& value);
    void SetPointPropValue(const FUnicodeStr& name, const FPoint& value);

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

int _wtol(const unsigned short* text);  // any unit but digits and signs makes it 0
// Reads two upper-case hexadecimal digits; anything else counts as 0 and clears `valid`, which is never set.
unsigned char ByteFrom2Hex(const unsigned short* units, bool& valid);
