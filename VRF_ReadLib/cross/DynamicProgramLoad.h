/*
 * Lists the entry points of the sensor engines, the memory broker and the decoders as callable
 * constants. Each pairs an entry's type with its name in the library; a call passes the loaded
 * library first and then the entry's own arguments, as DecodeBytes does. Being inline, a constant
 * is one object however many sources include this header. None is tied to a particular library, so
 * the caller must pass one that has the entry.
 */
#pragma once

#include "VRF_ReadLib/cross/UnManagedDll.h"
#include "interface/EngineInterface.h"

// Every entry of other libraries that the plug-in knows.

// A sensor engine.
inline constexpr DynamicProgramLoad<InitializeEntry> dllExecuteInitialize{"initialize"};
// Symbol names are case-sensitive: the engine's begin in lower case, unlike those of the broker
// and the decoders.
inline constexpr DynamicProgramLoad<QueryAllocationSizeEntry> dllExecuteQueryAllocationSize{"queryAllocationSize"};
inline constexpr DynamicProgramLoad<RequestEstimateEntry> dllExecuteRequestEstimate{"requestEstimate"};
inline constexpr DynamicProgramLoad<RequestProcessEntry> dllExecuteRequestProcess{"requestProcess"};
inline constexpr DynamicProgramLoad<QuerySelfAdjustmentEntry> dllExecuteQuerySelfAdjustment{"querySelfAdjustment"};
inline constexpr DynamicProgramLoad<CallBackProcessEntry> dllExecuteCallBackProcess{"callBackProcess"};
inline constexpr DynamicProgramLoad<FreeDllMemoryEntry> dllExecuteFreeDllMemory{"freeDllMemory"};
inline constexpr DynamicProgramLoad<FinalizeEntry> dllExecuteFinalize{"finalize"};

// The memory broker.
inline constexpr DynamicProgramLoad<GetHwInfoEntry> dllExecuteGetHwInfo{"GetHwInfo"};
inline constexpr DynamicProgramLoad<InitSurfaceEntry> dllExecuteInitSurface{"InitSurface"};
inline constexpr DynamicProgramLoad<GetSurfaceEntry> dllExecuteGetSurface{"GetSurface"};
inline constexpr DynamicProgramLoad<ReturnSurfaceEntry> dllExecuteReturnSurface{"ReturnSurface"};
inline constexpr DynamicProgramLoad<AddSurfaceEntry> dllExecuteAddSurface{"AddSurface"};
inline constexpr DynamicProgramLoad<DeleteAddSurfaceEntry> dllExecuteDeleteAddSurface{"DeleteAddSurface"};
inline constexpr DynamicProgramLoad<EndSurfaceEntry> dllExecuteEndSurface{"EndSurface"};

// The decoders.
inline constexpr DynamicProgramLoad<HuffmanDecode06Entry> dllExecuteHuffmanDecode06{"HuffmanDecode06"};
inline constexpr DynamicProgramLoad<HuffmanDecode30Entry> dllExecuteHuffmanDecode30{"HuffmanDecode30"};
inline constexpr DynamicProgramLoad<HuffmanDecode31Entry> dllExecuteHuffmanDecode31{"HuffmanDecode31"};
// The name and the type must both match the library, as the compiler can't compare them with it.
inline constexpr DynamicProgramLoad<HuffmanDecodeCamfEntry> dllExecuteHuffmanDecodeCAMF_forWq5{
    "HuffmanDecodeCAMF_forWq5"};
inline constexpr DynamicProgramLoad<HuffmanDecodeLensEntry> dllExecuteHuffmanDecodeLens{"HuffmanDecodeLens"};
