// The head amplifier and its buffer board: what they are, their properties, registers and channels.
#pragma once

#include "core/sequencer/context.h"
#include "platform/text.h"

#include <cstddef>
#include <cstdint>
#include <string>

namespace core {

class HeadAmpSettings {
public:
    explicit HeadAmpSettings(SequencerContext& context) : context_(context), system_(context.system) {}

    double headAmpGainQ() const { return system_.qryHeadAmpGain(); }
    double headAmpInputImpedanceQ() const { return system_.qryHeadAmpInputImpedance(); }
    void headAmpNameQ(char* name) const { system_.qryHeadAmpName(name); }
    void headAmpSerialNumberQ(char* number) const { system_.qryHeadAmpSerialNumber(number); }
    void headAmpBufferNameQ(char* name) const { system_.qryHeadAmpBufferName(name); }
    void headAmpBufferSerialNumberQ(char* number) const { system_.qryHeadAmpBufferSerialNumber(number); }
    void headAmpIcNameQ(char* name, char* description) const { system_.qryHeadAmpIcName(name, description); }
    void headAmpFaultStatQ(std::uint16_t* fault) const { system_.qryHeadAmpFaultStat(fault); }
    void updateHeadAmp() { system_.updateHeadAmp(); }

    void headAmpProperty(std::int32_t property, double value) {
        context_.abort();
        system_.setHeadAmpProperty(property, value);
    }
    void headAmpPropertyQ(std::int32_t property, double* value) const { system_.qryHeadAmpProperty(property, value); }

    void headAmpRegister(std::int16_t address, std::int16_t upperBit, std::int16_t lowerBit, std::int32_t value) {
        system_.setHeadAmpReg(address, upperBit, lowerBit, value);
    }
    void headAmpRegisterQ(std::int16_t address, std::int16_t upperBit, std::int16_t lowerBit,
                          std::int32_t* value) const {
        system_.qryHeadAmpReg(address, upperBit, lowerBit, value);
    }

    void headAmpActiveChannel(std::int16_t channel) {
        kSequencerSource.require(rangeOf(system_, &CSysModule::qryHeadAmpChannelRange).holds(channel));
        context_.abort();
        system_.setHeadAmpChannel(channel);
    }
    std::int16_t headAmpActiveChannelQ() const { return system_.qryHeadAmpChannel(); }
    void headAmpActiveChannelRangeQ(std::int16_t* min, std::int16_t* max) const {
        system_.qryHeadAmpChannelRange(min, max);
    }

    void headAmpInfoFile(const char* path) {
        kSequencerSource.require(path != nullptr);
        system_.setHeadAmpInfoFile(path);
        infoFile_ = path;
    }
    void headAmpInfoFileQ(char* path) const { platform::copyText(path, kPathSize, infoFile_); }
    void forgetInfoFile() { infoFile_.clear(); }

private:
    static constexpr std::size_t kPathSize = 512;

    SequencerContext& context_;
    CSysModule& system_;
    std::string infoFile_;
};

} // namespace core
