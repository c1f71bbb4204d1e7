#pragma once

#include "interface/EngineInterface.h"

struct ImageFileInfo;

// The field count becomes the number of set presence bits. An engine wants another one: 128 (EngineInterface.h).
void SetNumberOfFields(tagAdjustmentParameters& record);

// Marks the fields that an engine offers and no others; the field count becomes 0.
void AdjustmentParametersManagementBitFirstGeneration(tagAdjustmentParameters& record,
                                                      const tagDllCapabilityData& capability);

// Unmarks what the record doesn't have: data that its pointer doesn't lead to, facts of the capture that are unknown.
// Data that is there is marked.
void getPreparationRequestProcess(const ImageFileInfo& file, tagAdjustmentParameters& record);
void checkPointerOfAdjustParam(const ImageFileInfo& file, tagAdjustmentParameters& record);
void resetFieldPresentsFromPROP(tagAdjustmentParameters& record);

// Marks the fields that differ from those of `last` and no others. Rationals differ when their digits do.
void MarkChangedFields(tagAdjustmentParameters& record, const tagAdjustmentParameters& last);
