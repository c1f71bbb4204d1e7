/*
 * Wraps a std::vector so that indexing, RemoveAt and GetIteratorAt pass through AssertValidIndex,
 * which throws instead of reaching outside the elements. Adding or removing can move the elements,
 * so references and iterators taken before are not to be used afterwards.
 */
#pragma once

#include <algorithm>
#include <vector>

#include "Library/lib_Util/Src/FException.h"

// A growable array with checked access. Elements are kept by value, in insertion order.
template <class T>
class FArray {
public:
    unsigned int GetSize() const { return static_cast<unsigned int>(m_Items.size()); }
    void AssertValidIndex(unsigned int index) const {
        if (index >= m_Items.size()) throw FArrayException("Index out of range.");
    }
    T& operator[](int index) {
        // A negative index turns into a huge unsigned one, -1 into 0xFFFFFFFF, so a single
        // comparison refuses both ends.
        AssertValidIndex(static_cast<unsigned int>(index));
        return m_Items[static_cast<unsigned int>(index)];
    }
    // Borrows the checked code of the other operator, which changes nothing itself.
    const T& operator[](int index) const { return const_cast<FArray&>(*this)[index]; }

    void Add(const T& item) { m_Items.push_back(item); }
    void InsertAt(unsigned int index, const T& item) {  // an index past the end appends
        m_Items.insert(m_Items.begin() + std::min<size_t>(index, m_Items.size()), item);
    }
    void RemoveAt(unsigned int index) { m_Items.erase(GetIteratorAt(index)); }
    void RemoveAll() { m_Items.clear(); }
    unsigned int Find(const T& item) const {  // all bits set when absent
        auto found = std::find(m_Items.begin(), m_Items.end(), item);
        return found == m_Items.end() ? 0xFFFFFFFFu : static_cast<unsigned int>(found - m_Items.begin());
    }
    typename std::vector<T>::iterator GetIteratorAt(unsigned int index) {
        // The position behind the last element is refused too: with 3 elements 0 to 2 pass, so
        // this cannot stand in for end().
        AssertValidIndex(index);
        return m_Items.begin() + index;
    }
    void Append(const FArray& other) {
        std::vector<T> items = other.m_Items;  // `other` may be this array
        m_Items.insert(m_Items.end(), items.begin(), items.end());
    }
    auto begin() { return m_Items.begin(); }
    auto end() { return m_Items.end(); }
    auto begin() const { return m_Items.begin(); }
    auto end() const { return m_Items.end(); }

private:
    std::vector<T> m_Items;
};
