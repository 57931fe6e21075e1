#include "spinstand/component/vaq.h"

#include "platform/recovery.h"

#include <algorithm>
#include <cmath>

namespace spinstand::component {

namespace {

constexpr char kFile[] = ".\\Vaq";
constexpr std::size_t kPiezoPoints = 11;

/// Cuts two arrays to the count that the driver has filled.
void keepFirst(std::int32_t count, std::vector<double>& first, std::vector<double>& second) {
    first.resize(std::min(first.size(), static_cast<std::size_t>(std::max(count, 0))));
    second.resize(first.size());
}

struct SeekingParameters {
    explicit SeekingParameters(CVaq& vaq) {
        double unused = 0;
        vaq.call(tkr7840_seekingParam_Q, &area.InnerRadius, &unused, &unused, &unused, &spareRadius, &area.MaxTrack,
                 &area.Pitch, &spareCount);
    }

    SsDataArea area{};
    double spareRadius = 0;
    std::int32_t spareCount = 0;
};

} // namespace

CVaq::CVaq(const std::string& resource) {
    if (tkr7840_init(resource.c_str(), 0, 0, &session_) == 0) {
        if (tkr7840_reset_nohoming(session_) == 0) return;
        tkr7840_close(session_);
    }
    throw CSsErrorInfo(kNoResource, textOf(kNoResource), "", 0);
}

CVaq::~CVaq() { tkr7840_close(session_); }

void CVaq::raise(platform::Status status) const {
    const HRESULT result = resultOf(status);
    if (result < kDriverFailure && *textOf(result)) throw CSsErrorInfo(result, kFile);
    char text[kTextSize] = "";
    tkr7840_error_message(session_, status, text);
    throw CSsErrorInfo(result, text, kFile, __LINE__);
}

WholeRange CVaq::wholeRange(std::int32_t (*query)(std::uint32_t, double*, double*)) {
    Range range;
    call(query, &range.min, &range.max);
    return {static_cast<std::int32_t>(std::ceil(range.min)), static_cast<std::int32_t>(std::floor(range.max))};
}

Identification CVaq::identification() {
    char texts[4][kTextSize] = {};
    call(tkr7840_idn_Q, texts[0], texts[1], texts[2], texts[3]);
    return {texts[0], texts[1], texts[2], texts[3]};
}

Range CVaq::diskRadii() {
    Range radii;
    double unused = 0;
    call(tkr7840_diskSize_Q, &unused, &radii.min, &radii.max, &unused, &unused);
    return radii;
}

SsRadiusSkew CVaq::position() {
    SsRadiusSkew position{};
    call(tkr7840_seekPosition_Q, &position.Radius, &position.Skew);
    return position;
}

SsDataArea CVaq::dataArea() { return SeekingParameters(*this).area; }

void CVaq::dataArea(const SsDataArea& area) {
    std::lock_guard lock(mutex_);
    const SeekingParameters now(*this);
    call(tkr7840_seekingParam, area.InnerRadius, now.spareRadius, area.MaxTrack, area.Pitch, now.spareCount);
}

void CVaq::headLoad(Loader loader, bool lowered) {
    std::lock_guard lock(mutex_);
    call(tkr7840_headLoaderSelect, static_cast<std::int32_t>(loader));
    call(tkr7840_headLoad, lowered);
}

bool CVaq::headLoad_Q(Loader loader) {
    std::lock_guard lock(mutex_);
    call(tkr7840_headLoaderSelect, static_cast<std::int32_t>(loader));
    return ask(tkr7840_headLoad_Q) != 0;
}

bool CVaq::hasTiltLoader() {
    std::lock_guard lock(mutex_);
    std::int16_t supported = 0;
    return tkr7840_tiltLoadSupport_Q(session_, &supported) == 0 && supported != 0;
}

void CVaq::cassetteDimension(double offsetX, double offsetY, const Outline& outline) {
    std::lock_guard lock(mutex_);
    double formerX = 0, formerY = 0;
    call(tkr7840_hgaCassetteOffset_Q, &formerX, &formerY);
    call(tkr7840_hgaCassetteOffset, offsetX, offsetY);
    const auto points = static_cast<std::int16_t>(outline.x.size());
    platform::undoingOnFailure([&] { call(tkr7840_hgaCassetteForm, points, outline.x.data(), outline.y.data()); },
                               [&] { call(tkr7840_hgaCassetteOffset, formerX, formerY); });
}

Outline CVaq::cassetteDimension_Q(double* offsetX, double* offsetY) {
    std::lock_guard lock(mutex_);
    call(tkr7840_hgaCassetteOffset_Q, offsetX, offsetY);
    Outline outline{std::vector<double>(kOutlinePoints), std::vector<double>(kOutlinePoints)};
    std::int16_t count = 0;
    call(tkr7840_hgaCassetteForm_Q, &count, outline.x.data(), outline.y.data());
    keepFirst(count, outline.x, outline.y);
    return outline;
}

void CVaq::piezoCalibration(std::vector<double>& voltages, std::vector<double>& positions) {
    voltages.resize(kPiezoPoints);
    positions.resize(kPiezoPoints);
    std::int32_t count = 0;
    call(tkr7840_calDataPiez_Q, &count, voltages.data(), positions.data());
    keepFirst(count, voltages, positions);
}

} // namespace spinstand::component
