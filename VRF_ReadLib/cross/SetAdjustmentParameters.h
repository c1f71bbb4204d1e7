#pragma once

#include "interface/EngineInterface.h"

// The field count becomes the number of set presence bits.
void SetNumberOfFields(tagAdjustmentParameters& record);

// Marks the fields that an engine offers and no others; the field count becomes 0.
void AdjustmentParametersManagementBitFirstGeneration(tagAdjustmentParameters& record,
                                                      const tagDllCapabilityData& capability);

// Marks the fields that differ from those of `last` and no others. Rationals differ when their digits do.
void MarkChangedFields(tagAdjustmentParameters& record, const tagAdjustmentParameters& last);
