#pragma once

// What a test may ask of the memory broker and learn from it. The library hands out the record that it uses through
// its entry `SurfaceTest`; nobody else touches it, and as it stands here it changes nothing.
struct SurfaceTestRecord {
    bool refuseKey = false;
    int refuseGrant = 0;  // counted down by every GetSurface; the call that reaches 0 is refused
    int lent = 0;         // blocks that are lent now
    int unreturned = 0;   // blocks that were still lent at the last EndSurface
};
using SurfaceTestEntry = SurfaceTestRecord*();
