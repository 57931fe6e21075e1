// What the library tests load: a counter that shows whether two loads share one instance.
#include "platform/ordinals.h"

extern "C" {
#pragma GCC visibility push(default)
int sample_next() {
    static int count = 0;
    return ++count;
}
#pragma GCC visibility pop
}

K7300_EXPORT_ORDINALS({7, "sample_next"}, {8, "sample_missing"})
