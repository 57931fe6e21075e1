#include "core/sequencer/user/primitives.h"

#include "core/sequencer/user/lookup.h"

#include <utility>

namespace core {
namespace {

constexpr const ErrorSource& kSource = kSequencerSource;

bool isReadChannel(const CTestModule& module) { return module.qryModule()->qryTestModule() == TestModule::readChannel; }

void setGate(CTestModule& module, const UserGate& gate) {
    module.setTestProperty(TestProperty::gateMode, gate.mode);
    if (gate.usesDelay()) module.setTestProperty(TestProperty::triggerDelay, gate.delay);
    if (gate.usesAperture()) module.setTestProperty(TestProperty::aperture, gate.aperture);
}

UserGate gateOf(const CTestModule& module) {
    UserGate gate{module.qryGateMode()};
    if (gate.usesDelay()) module.qryTestProperty(TestProperty::triggerDelay, gate.delay);
    if (gate.usesAperture()) module.qryTestProperty(TestProperty::aperture, gate.aperture);
    return gate;
}

std::pair<CTestModule&, CTestModule&> writerAndReaderOf(const CTestPrimitive& primitive, std::int32_t otherwise) {
    CTestModule* writer = primitive.searchTestModule(TestOperation::write, nullptr);
    CTestModule* reader = primitive.searchTestModule(TestOperation::read, nullptr);
    if (!writer || !reader) kSource.raise(otherwise);
    return {*writer, *reader};
}

} // namespace

void UserPrimitives::begin(std::uint32_t* handle) {
    context_.abort();
    *handle = 0;
}

UserPrimitives::Module UserPrimitives::makeModule(TestOperation operation, std::int16_t instrument) const {
    Module module = std::make_unique<CTestModule>(&context_.environment, operation);
    module->setModule(&moduleInfoOf(context_, instrument));
    return module;
}

UserPrimitives::Module UserPrimitives::makeModule(TestOperation operation, std::int16_t instrument,
                                                  std::int16_t pattern) const {
    Module module = makeModule(operation, instrument);
    module->setTestProperty(TestProperty::dataPattern,
                            isReadChannel(*module) ? &bertPatterns_.byCode(pattern) : &patterns_.byCode(pattern));
    return module;
}

UserPrimitives::Module UserPrimitives::makeReader(std::int16_t instrument, std::int16_t pattern,
                                                  std::int16_t option) const {
    Module module = makeModule(TestOperation::read, instrument, pattern);
    module->setTestProperty(TestProperty::option, optionOf(option));
    return module;
}

std::vector<Parameter*> UserPrimitives::defaultsOf(TestOperation operation) const {
    auto& delays = context_.precompDelays;
    auto& stimuli = context_.senseStimuli;
    switch (operation) {
    case TestOperation::erase:
        return {&context_.bitRate, &context_.eraseCurrent};
    case TestOperation::write:
        return {
            &context_.bitRate, &context_.writeCurrent, &context_.readTrackOffset, &delays[0], &delays[1], &delays[2],
            &delays[3]};
    case TestOperation::read:
        return {&context_.bitRate, &stimuli[0], &stimuli[1], &stimuli[2]};
    default:
        return {};
    }
}

// From here on the environment owns the primitive and its modules.
CTestPrimitive& UserPrimitives::assemble(bool sectored, Module first, Module second) {
    auto primitive = std::make_unique<CTestPrimitive>(&context_.environment, sectored);
    try {
        primitive->addTestModule(first.get());
        if (second) primitive->addTestModule(second.get());
        primitive->addTestModule(nullptr);
        for (const CTestModule* module : primitive->qryTestModuleList())
            for (Parameter* setting : defaultsOf(module->qryTestOperation()))
                primitive->setTestParameter(setting->qryType(), setting);
    } catch (const CTestErrorInfo& error) {
        kSource.raiseAgain(error);
    }
    first.release();
    second.release();
    return *primitive.release();
}

void UserPrimitives::createMove(std::int16_t instrument, Parameter& offset, std::uint32_t* handle) {
    begin(handle);
    CTestPrimitive& primitive = assemble(false, makeModule(TestOperation::move, instrument));
    primitive.setTestParameter(offset.qryType(), &offset);
    *handle = primitive.qryObjHndl();
}

void UserPrimitives::createPrimitiveErase(bool sectored, std::int16_t instrument, std::uint32_t* handle) {
    begin(handle);
    *handle = assemble(sectored, makeModule(TestOperation::erase, instrument, pattern::kErase)).qryObjHndl();
}

void UserPrimitives::createPrimitiveWrite(std::int16_t pattern, bool sectored, std::int16_t instrument,
                                          std::uint32_t* handle) {
    begin(handle);
    *handle = assemble(sectored, makeModule(TestOperation::write, instrument, pattern)).qryObjHndl();
}

void UserPrimitives::createPrimitiveRead(std::int16_t pattern, bool sectored, std::int16_t instrument,
                                         std::int16_t option, std::uint32_t* handle) {
    begin(handle);
    *handle = assemble(sectored, makeReader(instrument, pattern, option)).qryObjHndl();
}

void UserPrimitives::createPrimitiveWriteRead(bool sectored, std::int16_t writePattern, std::int16_t writeInstrument,
                                              double writeAperture, std::int16_t readPattern,
                                              std::int16_t readInstrument, std::int16_t readOption, double readAperture,
                                              std::uint32_t* handle) {
    begin(handle);
    const double readDelay = writeAperture + (1 - writeAperture - readAperture) * 0.5;
    kSource.require(writeAperture <= readDelay);
    kSource.require(writeInstrument != instrument::kReadChannel && readInstrument != instrument::kReadChannel);
    kSource.require(readOption != option::kSpectrum);

    Module writer = makeModule(TestOperation::write, writeInstrument, writePattern);
    setGate(*writer, {TestGateMode::fractions, 0.0, writeAperture});
    Module reader = makeReader(readInstrument, readPattern, readOption);
    setGate(*reader, {TestGateMode::fractions, readDelay, readAperture});
    *handle = assemble(sectored, std::move(writer), std::move(reader)).qryObjHndl();
}

void UserPrimitives::deletePrimitive(std::uint32_t handle) {
    context_.abort();
    const CTestPrimitive& primitive = getTestPrimitive(context_, handle);
    if (primitive.isUsed()) kSource.raise(tkr7300_ERROR_INV_BAS_HNDL);
    const std::vector<CTestModule*> modules = primitive.qryTestModuleList();
    delete &primitive;
    for (const CTestModule* module : modules)
        if (!module->isUsed()) delete module;
}

CTestModule& UserPrimitives::onlyModuleOf(std::uint32_t primitive) const {
    const auto& modules = getTestPrimitive(context_, primitive).qryTestModuleList();
    if (modules.size() != 1) kSource.raise(tkr7300_ERROR_INV_BAS_HNDL);
    return *modules.front();
}

void UserPrimitives::requireGateSetting(const CTestModule& module) const {
    if (isReadChannel(module) && !context_.system.qryBertGateSettingSupport()) kSource.raise(tkr7300_ERROR_NSUP_FUNC);
}

void UserPrimitives::prmGateConfig(std::uint32_t primitive, std::int16_t mode, double delay, double aperture) {
    context_.abort();
    CTestModule& module = onlyModuleOf(primitive);
    kSource.require(gate::kOff <= mode && mode <= gate::kDelayOnly);
    requireGateSetting(module);
    if (isReadChannel(module)) {
        if (module.qryTestOperation() != TestOperation::write) kSource.raise(tkr7300_ERROR_INV_BAS_HNDL);
        kSource.require(mode == gate::kOff || mode == gate::kTimes);
    }
    setGate(module, UserGate::checked(mode, delay, aperture));
}

void UserPrimitives::prmGateConfigQ(std::uint32_t primitive, std::int16_t* mode, double* delay,
                                    double* aperture) const {
    const CTestModule& module = onlyModuleOf(primitive);
    requireGateSetting(module);
    gateOf(module).copyTo(mode, delay, aperture);
}

void UserPrimitives::prmWriteReadGateConfig(std::uint32_t primitive, std::int16_t writeMode, double writeDelay,
                                            double writeAperture, std::int16_t readMode, double readDelay,
                                            double readAperture) {
    context_.abort();
    const auto [writer, reader] = writerAndReaderOf(getTestPrimitive(context_, primitive), tkr7300_ERROR_INV_BAS_HNDL);
    kSource.require(writeMode != gate::kOff && readMode != gate::kOff);
    const UserGate writeGate = UserGate::checked(writeMode, writeDelay, writeAperture);
    const UserGate readGate = UserGate::checked(readMode, readDelay, readAperture);
    setGate(writer, writeGate);
    setGate(reader, readGate);
}

void UserPrimitives::prmWriteReadGateConfigQ(std::uint32_t primitive, std::int16_t* writeMode, double* writeDelay,
                                             double* writeAperture, std::int16_t* readMode, double* readDelay,
                                             double* readAperture) const {
    const auto [writer, reader] = writerAndReaderOf(getTestPrimitive(context_, primitive), tkr7300_ERROR_INV_PARAMETER);
    gateOf(writer).copyTo(writeMode, writeDelay, writeAperture);
    gateOf(reader).copyTo(readMode, readDelay, readAperture);
}

void UserPrimitives::prmProperty(std::uint32_t primitive, std::int16_t property, double) {
    context_.abort();
    prmPropertyQ(primitive, property);
}

double UserPrimitives::prmPropertyQ(std::uint32_t primitive, std::int16_t) const {
    getTestPrimitive(context_, primitive);
    kSource.raise(tkr7300_ERROR_INV_PARAMETER);
}

} // namespace core
