// Primitives, segments and sequences of the core, as values that delete what they name. Copies name the same object,
// and a whole keeps its parts alive, so a job may hold them in any order and gives all of them back on every path:
//
//     Segment reads(core, averages);
//     const std::uint32_t read = reads.add(primitives.readTaa);
//     Sequence sequence(core);
//     const ReadAddress at{sequence.add(reads), read};
//     sequence.setup();
#pragma once

#include "capi/meas/common.h"

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace capi {

class CoreObject {
public:
    std::uint32_t handle() const { return shared_->handle; }

protected:
    using Delete = void (Core::*)(std::uint32_t);
    using Add = void (Core::*)(std::uint32_t whole, std::uint32_t part, std::uint32_t* id);

    CoreObject(Core& core, Delete remove);

    Core& core() const { return shared_->core; }
    /// For the core to fill when it creates the object.
    std::uint32_t* newHandle() const { return &shared_->handle; }
    std::uint32_t addPart(Add add, const CoreObject& part) const;
    /// Ends the list of parts, unless that was done before.
    void endParts(Add add) const;

private:
    struct Shared {
        Shared(Core& core, Delete remove) : core(core), remove(remove) {}
        Shared(const Shared&) = delete;
        ~Shared();

        Core& core;
        Delete remove;
        std::uint32_t handle = 0;
        bool complete = false;
        std::vector<std::shared_ptr<Shared>> parts;
    };

    std::shared_ptr<Shared> shared_;
};

/// The part of a revolution or sector in which a primitive acts; the mode is one of gate::.
struct Gate {
    std::int16_t mode;
    double delay;
    double aperture = 0;
};

/// Whether a primitive acts once in a revolution or in each sector of its sequence.
enum class Acts : std::uint16_t { once = 0, inEachSector = 1 };

/// One step. The setters return the primitive, so that it is made and set up in one expression.
class Primitive : public CoreObject {
public:
    static Primitive move(Core&, std::int16_t module = instrument::kHeadInterface);
    static Primitive moveToReadOffset(Core&);
    static Primitive moveToWriteOffset(Core&);
    static Primitive erase(Core&, Acts = Acts::once);
    static Primitive write(Core&, std::int16_t dataPattern, std::int16_t module = instrument::kDataGenerator,
                           Acts = Acts::once);
    static Primitive read(Core&, std::int16_t dataPattern, std::int16_t module, std::int16_t measurement,
                          Acts = Acts::once);
    /// The data generator writes for 0.4 of the time, and the module reads as long in the middle of the rest.
    static Primitive writeRead(Core&, std::int16_t dataPattern, std::int16_t module, std::int16_t measurement, Acts);

    /// Gives one of parameter:: a value of its own.
    const Primitive& absolute(std::int16_t which, double value) const;
    /// Makes it that of the segment, plus a difference.
    const Primitive& relative(std::int16_t which, double difference) const;
    const Primitive& follows(std::int16_t which) const { return relative(which, 0); }
    const Primitive& followsStimulus() const;
    const Primitive& followsRegisters() const;

    const Primitive& gated(const Gate&) const;
    const Primitive& gated(const Gate& write, const Gate& read) const;

private:
    explicit Primitive(Core& core) : CoreObject(core, &Core::deletePrimitive) {}
};

/// Steps that are repeated `loops` times.
class Segment : public CoreObject {
public:
    explicit Segment(Core&, std::int16_t loops = 1, std::initializer_list<Primitive> steps = {});

    /// Gives the id under which the step's results are found.
    std::uint32_t add(const Primitive& step) const { return addPart(&Core::addPrimitive, step); }
    /// No more steps follow. A sequence sees to this when it takes the segment.
    void complete() const { endParts(&Core::addPrimitive); }

    std::int16_t loops() const { return loops_; }

    const Segment& value(std::int16_t which, double value) const;
    const Segment& sweep(std::int16_t which, double start, double stop) const;
    const Segment& list(std::int16_t which, std::span<const double> values) const;

private:
    std::int16_t loops_;
};

/// Where a read stands in its sequence: the ids that the two `add` gave.
struct ReadAddress {
    std::uint32_t segment = 0;
    std::uint32_t read = 0;

    bool operator==(const ReadAddress&) const = default;
};

/// What a read has measured, point after point, and the status of the measurement.
struct Readings {
    std::vector<double> values;
    std::size_t valuesPerPoint = 0;
    std::int32_t status = 0;

    std::size_t points() const { return valuesPerPoint ? values.size() / valuesPerPoint : 0; }
    double at(std::size_t point, std::size_t column = 0) const { return values.at(point * valuesPerPoint + column); }
};

class Sequence : public CoreObject {
public:
    explicit Sequence(Core&, std::int16_t sectors = 1);

    /// Of these segments, and set up. The delay is one of trigger_delay::.
    static Sequence of(Core&, const std::vector<Segment>&, std::int16_t triggerDelay = trigger_delay::kAutomatic);

    std::uint32_t add(const Segment&) const;
    /// Sets one of config::.
    void configure(std::int16_t item, double value) const;
    /// When the analyser listens. It does not heed the gate of its primitive.
    void gateAnalyser(const Gate&) const;
    /// Completes the sequence and loads it into the instruments.
    void setup() const;

    /// Of the last run. Raw points, traces and waveforms exist only for the last read of their kind.
    Readings results(const ReadAddress&) const;
    Readings subsegmentResults(const ReadAddress&, std::int16_t subsegment) const;
    /// One for each value of the results.
    std::vector<std::int32_t> statuses(const ReadAddress&) const;
    Readings wave(const ReadAddress&) const;
    std::int32_t wavePoints(const ReadAddress&) const;

    /// The core forgets results when another sequence runs. Those of the reads that were named can be kept here, from
    /// where `results` and `wave` give them until they are dropped.
    void nameRead(const ReadAddress& at) const { reads_->push_back({at}); }
    void keepResults() const;
    void dropResults() const;
    /// Until the next `dropResults`, those reads answer tkr7300_ERROR_DATA_CORRUPT, whatever the core has.
    void withholdResults() const;

private:
    struct NamedRead {
        ReadAddress at;
        std::optional<Readings> results = {}, wave = {};
        bool isWithheld = false;
    };

    const Readings* kept(const ReadAddress&, std::optional<Readings> NamedRead::*what) const;
    Readings roomForResults(const ReadAddress&) const;

    std::shared_ptr<std::vector<NamedRead>> reads_ = std::make_shared<std::vector<NamedRead>>();
};

} // namespace capi
