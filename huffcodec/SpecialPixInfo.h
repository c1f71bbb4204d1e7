#pragma once

#include <cstdint>

// A regular grid of special pixels; none at all with a step of 0.
struct SpecialPixInfo {
    uint32_t startX = 0, startY = 0, stepX = 0, stepY = 0, countX = 0, countY = 0;
    uint32_t flag = 0;  // 1 when it was looked for

    SpecialPixInfo() = default;
    SpecialPixInfo(uint32_t startColumn, uint32_t startRow, uint32_t columnStep, uint32_t rowStep, uint32_t endColumn,
                   uint32_t endRow) {
        SetSpecialPixInfo(startColumn, startRow, columnStep, rowStep, endColumn, endRow);
    }
    // The ends belong to the grid.
    void SetSpecialPixInfo(uint32_t startColumn, uint32_t startRow, uint32_t columnStep, uint32_t rowStep,
                           uint32_t endColumn, uint32_t endRow) {
        startX = startColumn;
        startY = startRow;
        stepX = columnStep;
        stepY = rowStep;
        countX = stepX ? (endColumn - startX) / stepX + 1 : 0;
        countY = stepY ? (endRow - startY) / stepY + 1 : 0;
    }
};
