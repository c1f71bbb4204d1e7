#pragma once

#include <cstdint>
#include <vector>

// What a band function gets: the rows it works on, and what its caller passed through. It writes only rows of its own
// band, or memory that is its own by the worker index.
struct PixBandRecord {
    void (*bandFunc)(void*);
    void* firstMap;
    void* secondMap;
    uint32_t firstRow;
    uint32_t lastRow;      // inclusive
    uint32_t workerIndex;  // from 0 to below the number of workers; bands that run at the same time have different ones
    void* params;
    int32_t* partialSums;  // this worker's own sums, zeroed before its first band; null without summing
};

using PixBandFunc = void (*)(void* record);

// Cuts the rows into bands, runs the function on each of them on at most `workers` threads, and returns when all are
// done. There are several bands for each worker, so that none waits long for another whose rows take more time: which
// of them a worker gets is chance, and no result may depend on the cut. Bands compute in the default floating-point
// mode, whatever the caller's is. The first exception of a band reaches the caller. Nothing runs for 0 rows; 0 workers
// count as 1, and one worker gets all rows at once. Band functions may fan out themselves.
void DoThreadedPix(PixBandFunc func, void* firstMap, void* secondMap, uint32_t rows, void* params, uint32_t workers);
// The same from a start row on.
void DoThreadedPixZoom(PixBandFunc func, void* firstMap, void* secondMap, uint32_t rows, void* params, uint32_t workers,
                       uint32_t startRow);
// The same, adding every worker's partial sums to `sums` at the end.
void DoThreadedPixWithSumUpPart(PixBandFunc func, void* firstMap, void* secondMap, uint32_t rows, void* params,
                                uint32_t workers, std::vector<int32_t>& sums);

// Ends the threads that the calls above keep; the next call starts them anew. A library calls it before it is unloaded
// (what is left ends then). Not for band functions.
void ShutDownPixWorkers();

// The number of processors this process may use, at least 1.
uint32_t NumSysCores();

// Runs `body(firstRow, lastRow)` (inclusive) over row bands: DoThreadedPix for a callable with state.
template <class Body>
void ForRowBands(uint32_t rows, uint32_t workers, const Body& body) {
    DoThreadedPix(
        [](void* record) {
            auto band = static_cast<PixBandRecord*>(record);
            (*static_cast<const Body*>(band->params))(static_cast<int>(band->firstRow),
                                                      static_cast<int>(band->lastRow));
        },
        nullptr, nullptr, rows, const_cast<Body*>(&body), workers);
}
