#include "tests/spinstand/cassette/fake_driver.h"

#include "tkr7840.h"

#include <algorithm>

FakeDriver* fakeDriver() {
    static FakeDriver driver;
    return &driver;
}

int32_t tkr7840_hcm_diskParam_Q(uint32_t, double* diskDiameter, double* hubDiameter) {
    *diskDiameter = fakeDriver()->diskDiameter;
    *hubDiameter = fakeDriver()->hubDiameter;
    return fakeDriver()->failure;
}

int32_t tkr7840_hcm_margin_Q(uint32_t, double* margin) {
    *margin = fakeDriver()->margin;
    return 0;
}

int32_t tkr7840_hcm_HGAInfo_Q(uint32_t, double* d1, double* d2, double* d3, double* d4, double* d5) {
    double* outputs[] = {d1, d2, d3, d4, d5};
    for (int i = 0; i < 5; ++i)
        *outputs[i] = fakeDriver()->hgaDim[i];
    return 0;
}

int32_t tkr7840_hcm_shroudForm_Q(uint32_t, double* first, double* second) {
    *first = fakeDriver()->shroudForm[0];
    *second = fakeDriver()->shroudForm[1];
    return 0;
}

int32_t tkr7840_hcm_checkShroudForm_Q(uint32_t, int16_t* on) {
    *on = fakeDriver()->checksShroud;
    return 0;
}

int32_t tkr7840_hcm_hgaCassetteOffset_Q(uint32_t, double* x, double* y) {
    *x = fakeDriver()->offset[0];
    *y = fakeDriver()->offset[1];
    return 0;
}

int32_t tkr7840_hcm_hgaCassetteForm_Q(uint32_t, int16_t* count, double* x, double* y) {
    *count = static_cast<int16_t>(fakeDriver()->formX.size());
    std::copy(fakeDriver()->formX.begin(), fakeDriver()->formX.end(), x);
    std::copy(fakeDriver()->formY.begin(), fakeDriver()->formY.end(), y);
    return fakeDriver()->failure;
}

int32_t tkr7840_hcm_moveHead(uint32_t, double x, double y, int32_t mode) {
    fakeDriver()->moves.push_back({x, y, mode});
    if (fakeDriver()->duringMove) fakeDriver()->duringMove();
    return 0;
}
