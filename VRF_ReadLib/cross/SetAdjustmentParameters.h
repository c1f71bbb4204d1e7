#pragma once

#include "interface/EngineInterface.h"

// The presence bits of an adjustment record: a set bit makes the engine take the field, a cleared one makes it keep
// what it has. Numbers outside 0 to 159 have no bit.
void SetFieldPresents(tagAdjustmentParameters& record, EAdjustmentParameters field, bool present = true);
bool IsFieldPresents(const tagAdjustmentParameters& record, EAdjustmentParameters field);
void SetNumberOfFields(tagAdjustmentParameters& record);  // the field count becomes the number of set bits

// Marks the fields that an engine offers and no others; the field count becomes 0.
void AdjustmentParametersManagementBitFirstGeneration(tagAdjustmentParameters& record,
                                                      const tagDllCapabilityData& capability);

// Marks the fields that differ from those of `last` and no others. Rationals differ when their digits do.
void MarkChangedFields(tagAdjustmentParameters& record, const tagAdjustmentParameters& last);
