#include "adapters/alignment/spinstand.h"

#include <cmath>

namespace adapters::align {
namespace {

constexpr double kBandCounts = 30;

} // namespace

CAlignSpinstand::CAlignSpinstand(const char* resource)
    : stageFunctions_{{alignment::StageFunctions::kLibrary, tkr7300_ERROR_FUNCTION_NOT_LOADED}} {
    check(tkr7840_init(resource, 1, 1, &session_));
    try {
        savedBand_ = ask(tkr7840_XBand_Q);
        setBands(kBandCounts);
    } catch (...) {
        tkr7840_close(session_);
        throw;
    }
}

CAlignSpinstand::~CAlignSpinstand() {
    kBorder.statusOf([this] { setBands(std::trunc(savedBand_)); });
    tkr7840_close(session_);
}

void CAlignSpinstand::setBands(double counts) const {
    call(tkr7840_XBand, counts);
    call(tkr7840_YBand, counts);
}

} // namespace adapters::align
