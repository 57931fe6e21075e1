#include "core/spinstand/component/driver_calls.h"

#include "core/spinstand/route.h"

namespace core {

using namespace interfaces;

void DriverCalls::check(HRESULT result) const {
    if (!failed(result)) return;
    source_.raise(CSsProgId::convHresult(result), takeErrorInfo().value_or(ErrorInfo{}).description.c_str());
}

bool DriverCalls::checkUnlessAbsent(HRESULT result) const {
    if (result == E_NOINTERFACE) return false;
    check(result);
    return true;
}

void DriverCalls::requireSound(bool sound) const {
    if (!sound) source_.raise(CSsProgId::convHresult(E_FAIL));
}

} // namespace core
