#pragma once

#include <sched.h>

// Runs `check` on all cores and on a single one, where bands are cut in other ways.
template <class Check>
void OnManyCoresAndOne(const Check& check) {
    check();
    cpu_set_t all, one;
    sched_getaffinity(0, sizeof all, &all);
    CPU_ZERO(&one);
    CPU_SET(sched_getcpu(), &one);
    sched_setaffinity(0, sizeof one, &one);
    check();
    sched_setaffinity(0, sizeof all, &all);
}
