// Opens a test system's instruments through the core library, and measures the read signal beside a written track with
// the parametric module.
#include "core/drivers/loader.h"
#include "core/errors/error_info.h"
#include "core/module/parametric.h"
#include "examples/sections.h"
#include "rig/signal/signal_model.h"

#include <cstdio>
#include <iterator>
#include <stdexcept>

using namespace core;

namespace {

constexpr const char* kResources[] = {"VXI0::2::INSTR", "VXI0::3::INSTR",   "VXI0::4::INSTR",   "VXI0::5::INSTR",
                                      "VXI0::6::INSTR", "GPIB0::18::INSTR", "GPIB0::19::INSTR", "ASRL1::INSTR"};

/// The instruments with their drivers, as long as it lives.
class TestSystem {
public:
    TestSystem() {
        std::int32_t statuses[std::size(kResources)];
        std::int32_t status = loadRsrc(std::size(kResources), kResources, statuses, records, &manager_);
        if (status != 0) throw CTestErrorInfo(status, "", "core_modules.cpp", "TestSystem", __LINE__);
    }
    ~TestSystem() {
        freeAllLibrary(records);
        viClose(manager_);
    }
    TestSystem(const TestSystem&) = delete;
    TestSystem& operator=(const TestSystem&) = delete;

    RsrcTable records;

private:
    ViSession manager_ = VI_NULL;
};

/// Amplitude and pulse width, one after the other.
class SignalMeasurement {
public:
    explicit SignalMeasurement(RsrcType& record) : record_(record) {
        constexpr char revision[] = "C.01.00";
        module_.paramInit(record_, sizeof revision - 1, revision);
        const std::int16_t measurements[] = {module_.qryParamMeasType(ParamOptionType::taa),
                                             module_.qryParamMeasType(ParamOptionType::pulseWidth)};
        const double range = 0.8; // volts
        module_.setParamSegMeasPar(&segment_, std::size(measurements), measurements);
        module_.setParamSegRang(&segment_, 1, &range);
        module_.setParamSegBitRate(&segment_, 0, nullptr);
        module_.setParamSegRepPer(&segment_, 0, nullptr);
        module_.setParamSegTrigDel(&segment_, 0, nullptr);
        module_.setParamSegAper(&segment_, 0, nullptr);
        const std::int16_t points = std::size(measurements);
        module_.setParamSeq(&sequence_, 1, &points, &segment_.measPar.driverId, &segment_.bitRate.driverId,
                            &segment_.repPer.driverId, &segment_.aper.driverId, &segment_.trigDel.driverId,
                            &segment_.range.driverId);
    }
    ~SignalMeasurement() { module_.paramClose(record_); }
    SignalMeasurement(const SignalMeasurement&) = delete;
    SignalMeasurement& operator=(const SignalMeasurement&) = delete;

    void run(double& volts, double& seconds) {
        double positive[2], negative[2];
        module_.paramInitImm(&sequence_);
        module_.paramWai(&sequence_);
        module_.fetchParamResult(positive, negative);
        volts = positive[0] + negative[0];
        seconds = positive[1];
    }

private:
    RsrcType& record_;
    CParamModule module_;
    CParamSegId segment_;
    CTestSeqId sequence_;
};

} // namespace

void signalBesideTheTrack() try {
    TestSystem system;
    std::printf("Core library: %zu instruments with their drivers\n", std::size(kResources));
    RsrcType* parametric = nullptr;
    for (RsrcType& record : system.records) {
        if (!record.hModule) continue;
        std::printf("  %-17s %-6s %s\n", record.rsrcName, record.model, record.dllName->c_str());
        if (record.moduleType == InstrType::parametric) parametric = &record;
    }

    std::printf("Read signal beside a written track\n");
    rig::signalModel().reset();
    SignalMeasurement measurement(*parametric);
    for (int nanometres = 0; nanometres <= 200; nanometres += 50) {
        double volts = 0, seconds = 0;
        rig::signalModel().setHeadOffset(nanometres * 1e-9);
        measurement.run(volts, seconds);
        std::printf("  %3d nm off  %5.1f mV  pulses of %.2f ns\n", nanometres, volts * 1e3, seconds * 1e9);
    }
    rig::signalModel().setHeadOffset(0);
} catch (const CTestErrorInfo& error) {
    std::int32_t status = 0;
    char text[256];
    error.qryTestErrorDesc(status, text);
    throw std::runtime_error(text);
}
