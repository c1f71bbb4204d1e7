#pragma once

#include <vector>

// Keeps the last rows that were made for a window moving downwards, so that each is made once.
template <class Row, int size>
class RowRing {
public:
    explicit RowRing(const Row& empty) : m_aSlots(size, {-1, empty}) {}

    // Row `y`, from 0; `make(row, y)` fills it if it isn't there.
    template <class Make>
    const Row& Get(int y, const Make& make) {
        Slot& slot = m_aSlots[static_cast<size_t>(y % size)];
        if (slot.y != y) make(slot.row, y);
        slot.y = y;
        return slot.row;
    }

private:
    struct Slot {
        int y;
        Row row;
    };
    std::vector<Slot> m_aSlots;
};
