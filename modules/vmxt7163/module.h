// The driver's model of one K7163 data generator. Commands of a few numbers are rows of commands.h, run by the port;
// what is more than that has a member of its own. Every failure is recorded with a text that names the member. One
// thread at a time uses a session, but for abort, wait, error query and close.
#pragma once

#include "modules/common/module.h"
#include "modules/common/sequences/module_store.h"
#include "modules/common/sequences/segment_kind.h"
#include "modules/common/sequences/seq_set.h"
#include "modules/vmxt7163/commands.h"

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <span>
#include <string>

namespace modules::k7163 {

class CVmxt7163 : public CVmxt716x {
public:
    CVmxt7163(const char* resource, std::uint16_t idQuery, std::uint16_t reset);
    ~CVmxt7163() { close(); }
    /// Ends what the module puts out: here and now, since another session may open at once, while a call that still
    /// runs keeps this object.
    void close();

    void reset();
    /// User data change together with the function only.
    void setErrorCallback(CErrorSys::Callback callback, void* userData);

    // Settings with more to them (settings.cpp)
    void chan_bit_rate_imm(double bitRate);
    void chan_bit_rate_rang_Q(double* lowest, double* highest) const {
        give({kLowestBitRate, maxBitRate_}, lowest, highest);
    }
    void vco_freq(double hertz);
    void vco_freq_div(std::int16_t divider);
    void pre_patt(std::int16_t period, std::int16_t wordLength);
    /// `pattern` has a character "0" or "1" for each bit, first bit first.
    void block_patt(std::int32_t bits, const char* pattern);
    void block_patt_Q(std::int32_t* bits, char* pattern) const;
    void data_del_offset(double seconds);
    void data_aper_offset(double seconds);

    // Data segments (data_segments.cpp). Packed bits stand eight a byte, highest bit first.
    std::int16_t seg(const Command* kind, Values values) { return defineSegment(*kind, values, {}); }
    Values seg_Q(const Command& kind, std::int16_t dataSegment);
    std::int16_t seg_bloc(std::int32_t bits, const std::uint8_t* packedBits);
    void seg_bloc_Q(std::int16_t dataSegment, std::int32_t* bits, std::uint8_t* packedBits);
    void seg_chan_bit_data_Q(std::int16_t dataSegment, std::int32_t* bits, std::uint8_t* packedBits);

    // Sequences and output (sequences.cpp)
    /// Handles of segments, one array for each kind in the order of the lists below.
    template <typename Handle>
    using SegmentArrays = std::array<Handle*, 6>;
    std::uint32_t seq(std::int16_t steps, const std::int16_t* points, SegmentArrays<const std::uint32_t> segments);
    void seq_Q(std::uint32_t sequence, std::int16_t* steps, std::int16_t* points,
               SegmentArrays<std::uint32_t> segments);
    void seq_del(std::uint32_t sequence);
    void trig_count(std::int32_t count);
    std::int32_t trig_count_Q() const { return triggerCount_; }
    void init_imm();
    void init_imm_seq(std::uint32_t sequence);
    void init_cont(bool on);
    bool init_cont_seq_Q() const { return trigger_.initCont_Q(); }
    void init_frun();
    void abort_frun();
    void abort();

    // Service (service.cpp)
    struct Diagnosis {
        std::int16_t result; // 0: nothing found
        std::string text;
    };
    /// Runs the diagnoses up to the first one that fails.
    Diagnosis diagnose();
    void cal_skew_exec(double bitRate, std::int32_t count);
    void cal_skew_res_Q(std::int16_t* state, std::int32_t* firstResult, std::int32_t* secondResult,
                        std::int32_t* firstIndex, std::int32_t* lastIndex, std::uint32_t* values);
    void cal_skew_list_Q(std::int32_t* state, std::int32_t* count, double* delays, std::int32_t* firstValues,
                         std::int32_t* secondValues);
    void caldata_progdel(std::int32_t count, const std::int32_t* settings, const double* delays);
    void caldata_progdel_Q(std::int32_t* count, std::int32_t* settings, double* delays);
    double dc_bus_Q(std::int16_t channel);
    void stat_LED(std::int16_t state) { port_.showState(state, "stat_LED() "); }
    void pat_mem(std::int32_t count, std::int32_t address, const std::uint32_t* words);
    void pat_mem_Q(std::int32_t count, std::int32_t address, std::uint32_t* words);

private:
    bool isRevisionC() const { return hardware_rev_Q().starts_with('C'); }

    std::int16_t defineSegment(const Command& kind, Values values, CommandPort::Words words);
    CDspExecParam askSegment(const Command& kind, std::int16_t dataSegment);
    /// A number that sizes something in a caller's memory; one outside 0 to `most` is the module's fault.
    std::int32_t takeCount(CDspExecParam& list, std::int32_t most, const Command& command);
    template <typename Change>
    void flagging(std::atomic<bool>& flag, bool value, Change change);
    void startOutput(const char* text, std::function<platform::Status()> routine);
    platform::Status startImmediate();

    const double maxBitRate_; // bit/s
    ModuleStore store_{dsp_, kStore};

public:
    // The segment kinds of a sequence. They outlive the sequences.
    SegmentKind<double> bitRateSegments;
    SegmentKind<std::int16_t> dataSegments;
    SegmentKind<double> gateDelaySegments, gateApertureSegments, dataDelaySegments, dataApertureSegments;

private:
    CSeqSet seqSet_;

    std::string blockPattern_ = "0101";
    std::uint32_t blockPatternHandle_ = 0; // the module's number of it, 0 for none

    std::atomic<std::int32_t> triggerCount_ = 1; // -1: endless
    std::atomic<bool> isInitiated_ = false;      // from a start to the next abort, also when the output has ended
    std::atomic<bool> isFreeRunning_ = false;
};

} // namespace modules::k7163
