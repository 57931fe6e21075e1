#include "spinstand/component/elements.h"

#include "platform/clock.h"
#include "platform/code_table.h"

#include <chrono>

namespace spinstand::component {

using namespace std::chrono_literals;

namespace {

constexpr char kFile[] = ".\\Element";
constexpr auto kLoadTime = 4s;
constexpr auto kSensorPause = 1ms;

Ref<ISsIfModSensorCallback> sensorsOf(const Client& client) {
    if (!client.sensors) throw CSsErrorInfo(kNoSensorCallback, kFile);
    return client.sensors;
}

class CStdHeadLoader final : public IElemHeadLoader {
public:
    CStdHeadLoader(CVaq& vaq, Loader loader) : vaq_(vaq), loader_(loader) {}
    void headLoad(bool lowered) override { vaq_.headLoad(loader_, lowered); }
    bool headLoad_Q() override { return vaq_.headLoad_Q(loader_); }

private:
    CVaq& vaq_;
    const Loader loader_;
};

/// The loader of a spinstand that can't sense the loaded head itself.
class CNoVaQHeadLoader final : public IElemHeadLoader {
public:
    CNoVaQHeadLoader(CVaq& vaq, const Client& client) : vaq_(vaq), client_(client) {}

    void headLoad(bool lowered) override {
        const auto sensors = sensorsOf(client_);
        vaq_.headLoad(Loader::standard, lowered);
        const auto hasArrived = [&] {
            bool sensed = false;
            return sensors->QueryHeadLoad(&sensed) == S_OK && sensed == lowered;
        };
        if (!platform::pollUntil(kLoadTime, hasArrived, kSensorPause)) throw CSsErrorInfo(kTimeOut, kFile);
    }

    bool headLoad_Q() override {
        bool sensed = false;
        if (HRESULT result = sensorsOf(client_)->QueryHeadLoad(&sensed); failed(result))
            throw CSsErrorInfo(result, kFile);
        return sensed;
    }

private:
    CVaq& vaq_;
    const Client& client_;
};

bool sensesUpFace(CVaq& vaq) { return vaq.ask(tkr7840_headFaceDir_Q) == 1; }

bool tellFace(CVaq& vaq, bool up) {
    vaq.call(tkr7840_driveFace, !up);
    return up;
}

class CSsFaceSensor final : public IElemFaceSensor {
public:
    explicit CSsFaceSensor(CVaq& vaq) : vaq_(vaq) {}
    bool senseFace() override { return tellFace(vaq_, sensesUpFace(vaq_)); }

private:
    CVaq& vaq_;
};

class CSsIfModFaceSensor final : public IElemFaceSensor {
public:
    CSsIfModFaceSensor(CVaq& vaq, const Client& client) : vaq_(vaq), client_(client) {}

    bool senseFace() override {
        SsHeadFaceType face = SSHEADFACE_DOWNFACE;
        if (HRESULT result = sensorsOf(client_)->QueryHeadFace(&face); failed(result))
            throw CSsErrorInfo(result, ".\\CoDriver");
        return tellFace(vaq_, face == SSHEADFACE_UPFACE);
    }

private:
    CVaq& vaq_;
    const Client& client_;
};

std::vector<PiezoControlRow> oneBand(CVaq& vaq) {
    PiezoControlRow row{};
    vaq.call(tkr7840_dataPiezCont_Q, &row.tstep, &row.lstep, &row.ta);
    return {row};
}

std::vector<PiezoControlRow> twoBands(CVaq& vaq) {
    constexpr std::int32_t kTwoBandStrategy = 2, kValuesUsed = 6;
    std::int32_t strategy = 0, count = 0;
    double values[10] = {};
    vaq.call(tkr7840_piezoStrategy_Q, &strategy, &count, values);
    if (strategy != kTwoBandStrategy || count < kValuesUsed) throw CSsErrorInfo(E_FAIL, ".\\SsType");
    return {{.lth = 0, .ta = values[2], .ks = 0, .lstep = values[1], .tstep = values[0]},
            {.lth = values[5], .ta = values[3], .ks = values[4], .lstep = 0, .tstep = 0}};
}

constexpr CSsType kSsType10 = {.borrowsSensors = true,
                               .mayHaveTiltOrRamp = false,
                               .isLoaderLoweredAtHome = false,
                               .piezoControlData = oneBand,
                               .isResolutionPositive = [](CVaq& vaq) { return vaq.ask(tkr7840_driveFace_Q) == 0; }};
constexpr CSsType kSsType11 = {.borrowsSensors = false,
                               .mayHaveTiltOrRamp = false,
                               .isLoaderLoweredAtHome = false,
                               .piezoControlData = oneBand,
                               .isResolutionPositive = sensesUpFace};
constexpr CSsType kSsType13 = {.borrowsSensors = false,
                               .mayHaveTiltOrRamp = true,
                               .isLoaderLoweredAtHome = true,
                               .piezoControlData = twoBands,
                               .isResolutionPositive = [](CVaq&) { return true; }};

/// By the driver's code of the type.
constexpr platform::CodeRow<const CSsType*> kTypes[] = {{3, &kSsType10},  {4, &kSsType10},  {7, &kSsType11},
                                                        {13, &kSsType13}, {14, &kSsType13}, {17, &kSsType13},
                                                        {18, &kSsType13}};

} // namespace

const CSsType& CSsType::of(CVaq& vaq) {
    if (auto type = platform::lookUp(kTypes, vaq.ask(tkr7840_spinstandType_Q))) return **type;
    throw CSsErrorInfo(E_FAIL, ".\\Vaq");
}

Elements CSsType::createElements(CVaq& vaq, const Client& client) const {
    Elements elements;
    if (borrowsSensors) {
        elements.faceSensor = std::make_unique<CSsIfModFaceSensor>(vaq, client);
        elements.headLoader = std::make_unique<CNoVaQHeadLoader>(vaq, client);
    } else {
        elements.faceSensor = std::make_unique<CSsFaceSensor>(vaq);
        elements.headLoader = std::make_unique<CStdHeadLoader>(vaq, Loader::standard);
    }
    if (!mayHaveTiltOrRamp) return elements;
    if (vaq.hasTiltLoader()) elements.tiltLoader = std::make_unique<CStdHeadLoader>(vaq, Loader::tilt);
    try {
        elements.hasRamp = vaq.ask(tkr7840_ramploadSupport_Q) != 0;
    } catch (const Error& error) {
        throw Error{{kPartsNotBuilt}, error.description};
    }
    return elements;
}

} // namespace spinstand::component
