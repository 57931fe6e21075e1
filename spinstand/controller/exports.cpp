// The entry of every controller library. K7840_TYPE names the record of the spinstand type that this one serves.
#include "spinstand/controller/ss_control.h"

std::int32_t CControl_getClassPtr(const char* resource, std::int16_t, CControl** control) {
    if (!control) return spinstand::kInvalidParameter;
    *control = nullptr;
    constexpr platform::Border kBorder = {.noMemory = spinstand::kOutOfMemory, .unexpected = spinstand::kCommunication};
    return kBorder.statusOf([&] { *control = new spinstand::CSsControl(resource, spinstand::K7840_TYPE); });
}

std::int32_t CControl_releaseClassPtr(CControl** control) {
    if (!control) return 0;
    delete *control;
    *control = nullptr;
    return 0;
}
