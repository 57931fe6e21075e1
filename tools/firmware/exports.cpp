#include "fwloader.h"

#include "tools/firmware/stages.h"
#include "tools/firmware/statuses.h"

using namespace firmware;

namespace {

platform::Status call(const char* rsrc, const char* dir, bool onlyVerifies) {
    return kBorder.statusOf([&] {
        platform::requirePointers(kFailed, rsrc, dir);
        runStages({.rsrc = rsrc, .path = dir, .onlyVerifies = onlyVerifies}, nullptr, EqualRevisions::writeIfDifferent);
    });
}

} // namespace

int32_t uptool_update(const char* rsrc, const char* dir) { return call(rsrc, dir, false); }
int32_t uptool_verify(const char* rsrc, const char* dir) { return call(rsrc, dir, true); }
