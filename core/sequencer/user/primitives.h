// The steps of the user's segments: move, erase, write, read, or write and read in one turn, and their gates.
// A new primitive follows the sequencer's settings until it is given a value of its own.
#pragma once

#include "core/sequencer/patterns/bert_patterns.h"
#include "core/sequencer/patterns/data_patterns.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace core {

class UserPrimitives {
public:
    UserPrimitives(SequencerContext& context, const DataPatterns& patterns, const BertPatterns& bertPatterns)
        : context_(context), patterns_(patterns), bertPatterns_(bertPatterns) {}

    // A creation that fails gives the handle 0 and leaves nothing behind.
    void createPrimitiveMove(std::int16_t instrument, std::uint32_t* handle) {
        createMove(instrument, context_.readTrackOffset, handle);
    }
    void createPrimitiveMoveReadOffset(std::int16_t instrument, std::uint32_t* handle) {
        createMove(instrument, context_.readTrackOffset, handle);
    }
    void createPrimitiveMoveWriteOffset(std::int16_t instrument, std::uint32_t* handle) {
        createMove(instrument, context_.writeTrackOffset, handle);
    }
    void createPrimitiveErase(bool sectored, std::int16_t instrument, std::uint32_t* handle);
    void createPrimitiveWrite(std::int16_t pattern, bool sectored, std::int16_t instrument, std::uint32_t* handle);
    void createPrimitiveRead(std::int16_t pattern, bool sectored, std::int16_t instrument, std::int16_t option,
                             std::uint32_t* handle);
    /// The apertures are parts of a sector. The write begins it, and the read lies in the middle of the rest.
    void createPrimitiveWriteRead(bool sectored, std::int16_t writePattern, std::int16_t writeInstrument,
                                  double writeAperture, std::int16_t readPattern, std::int16_t readInstrument,
                                  std::int16_t readOption, double readAperture, std::uint32_t* handle);
    void deletePrimitive(std::uint32_t primitive);

    void prmGateConfig(std::uint32_t primitive, std::int16_t mode, double delay, double aperture);
    void prmGateConfigQ(std::uint32_t primitive, std::int16_t* mode, double* delay, double* aperture) const;
    void prmWriteReadGateConfig(std::uint32_t primitive, std::int16_t writeMode, double writeDelay,
                                double writeAperture, std::int16_t readMode, double readDelay, double readAperture);
    void prmWriteReadGateConfigQ(std::uint32_t primitive, std::int16_t* writeMode, double* writeDelay,
                                 double* writeAperture, std::int16_t* readMode, double* readDelay,
                                 double* readAperture) const;

    // No primitive has a property yet, so every number is refused.
    void prmProperty(std::uint32_t primitive, std::int16_t property, double value);
    double prmPropertyQ(std::uint32_t primitive, std::int16_t property) const;

private:
    using Module = std::unique_ptr<CTestModule>;

    void begin(std::uint32_t* handle);
    Module makeModule(TestOperation operation, std::int16_t instrument) const;
    Module makeModule(TestOperation operation, std::int16_t instrument, std::int16_t pattern) const;
    Module makeReader(std::int16_t instrument, std::int16_t pattern, std::int16_t option) const;
    std::vector<Parameter*> defaultsOf(TestOperation operation) const;
    CTestPrimitive& assemble(bool sectored, Module first, Module second = nullptr);
    void createMove(std::int16_t instrument, Parameter& offset, std::uint32_t* handle);
    CTestModule& onlyModuleOf(std::uint32_t primitive) const;
    void requireGateSetting(const CTestModule& module) const;

    SequencerContext& context_;
    const DataPatterns& patterns_;
    const BertPatterns& bertPatterns_;
};

} // namespace core
