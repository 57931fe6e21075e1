// The entry of every controller library. K7840_TYPE names the record of the spinstand type that this one serves.
#include "spinstand/controller/ss_control.h"

#include <new>

std::int32_t CControl_getClassPtr(const char* resource, std::int16_t, CControl** control) {
    if (!control) return spinstand::kInvalidParameter;
    *control = nullptr;
    try {
        *control = new spinstand::CSsControl(resource, spinstand::K7840_TYPE);
        return 0;
    } catch (const spinstand::Failure& failure) {
        return failure.status;
    } catch (const std::bad_alloc&) {
        return spinstand::kOutOfMemory;
    } catch (...) {
        return spinstand::kCommunication;
    }
}

std::int32_t CControl_releaseClassPtr(CControl** control) {
    if (!control) return 0;
    delete *control;
    *control = nullptr;
    return 0;
}
