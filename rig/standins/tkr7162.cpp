// Stands in for the driver library of the K7162 filter matrix. Its gain amplifies the read signal of the rig on its way
// to the instruments.
#include "tkr7162.h"

#include "rig/signal/signal_model.h"
#include "rig/standins/driver.h"

using namespace rig::standins;

namespace {

constexpr Status kNoFilter = status(0xBFFC0D31);

/// A plug-in filter; cut-off frequencies in Hz.
struct Filter {
    enum Kind : std::int16_t { none, through, fixedLowPass, programmableLowPass };
    Kind kind;
    std::int16_t poles, revision;
    double minimumCutoff, maximumCutoff;
    std::string_view name;
    std::string text; // the user's own
    double cutoff = maximumCutoff;
};

struct FilterMatrix {
    static constexpr std::array kErrorTexts{ErrorText{kNoFilter, "There is no such filter in the slot."}};
    static constexpr Identity kIdentity{"A", "A.02.01", "JP71620001"};

    explicit FilterMatrix(std::string name) : resource(std::move(name)) {
        rig::signalModel().setFilterGain(gain.value());
    }
    std::string resource;

    std::array<Filter, 4> filters{{
        {Filter::through, 0, 1, 0, 0, "THROUGH", "S0001"},
        {Filter::fixedLowPass, 5, 1, 1e8, 1e8, "LPF100M", "S0002"},
        {Filter::programmableLowPass, 7, 2, 5e6, 1e8, "PLPF", "S0003"},
        {Filter::none, 0, 0, 0, 0, "", ""},
    }};
    Setting<std::int16_t> filtSel{{0, 0, 3}};
    Setting<std::int16_t> gain{{12, 0, 32}}; // dB
    Limited<std::int16_t> port{1, 1, 6};

    Filter& filter(std::int16_t number) {
        if (!filtSel.limits().accepts(number)) throw Failure{kOutOfRange};
        return filters[number];
    }
    Filter& pluggedIn(std::int16_t number) {
        if (filter(number).kind == Filter::none) throw Failure{kNoFilter};
        return filter(number);
    }
    Filter& programmable(std::int16_t number) {
        if (filter(number).kind != Filter::programmableLowPass) throw Failure{kNoFilter};
        return filter(number);
    }
};

using Instrument = FilterMatrix;
Driver<Instrument> driver(0x71620001);

} // namespace

#define EXPORT(name) tkr7162_##name
#include "rig/standins/exports.inc"

int32_t tkr7162_filtSel(uint32_t session, int16_t filter) {
    return driver.call(session, [&](FilterMatrix& matrix) {
        matrix.pluggedIn(filter);
        matrix.filtSel.set(filter);
    });
}
int32_t tkr7162_filtSel_Q(uint32_t session, int16_t* filter) {
    return driver.get(session, &FilterMatrix::filtSel, filter);
}
int32_t tkr7162_filtStat_Q(uint32_t session, int16_t filter, uint16_t* state) {
    return driver.call(session, [&](FilterMatrix& matrix) { put(state, matrix.filter(filter).kind != Filter::none); });
}
int32_t tkr7162_filtInfo_Q(uint32_t session, int16_t filter, int16_t* kind, int16_t* poles, int16_t* revision,
                           double* minimumCutoff, double* maximumCutoff, char* name) {
    return driver.call(session, [&](FilterMatrix& matrix) {
        const Filter& info = matrix.filter(filter);
        put(kind, std::int16_t{info.kind});
        put(poles, info.poles);
        put(revision, info.revision);
        put(minimumCutoff, info.minimumCutoff);
        put(maximumCutoff, info.maximumCutoff);
        put(name, info.name);
    });
}
int32_t tkr7162_filtStr(uint32_t session, int16_t filter, const char* text) {
    return driver.call(session, [&](FilterMatrix& matrix) { matrix.pluggedIn(filter).text = text ? text : ""; });
}
int32_t tkr7162_filtStr_Q(uint32_t session, int16_t filter, char* text) {
    return driver.call(session, [&](FilterMatrix& matrix) { put(text, matrix.filter(filter).text); });
}
int32_t tkr7162_filtProg(uint32_t session, int16_t filter, double cutoff) {
    return driver.call(session, [&](FilterMatrix& matrix) {
        Filter& lowPass = matrix.programmable(filter);
        if (!(lowPass.minimumCutoff <= cutoff && cutoff <= lowPass.maximumCutoff)) throw Failure{kOutOfRange};
        lowPass.cutoff = cutoff;
    });
}
int32_t tkr7162_filtProg_Q(uint32_t session, int16_t filter, double* cutoff) {
    return driver.call(session, [&](FilterMatrix& matrix) { put(cutoff, matrix.programmable(filter).cutoff); });
}

int32_t tkr7162_gain(uint32_t session, int16_t gainDb) {
    return driver.call(session, [&](FilterMatrix& matrix) {
        matrix.gain.set(gainDb);
        rig::signalModel().setFilterGain(gainDb);
    });
}
int32_t tkr7162_gain_Q(uint32_t session, int16_t* gainDb) { return driver.get(session, &FilterMatrix::gain, gainDb); }
int32_t tkr7162_gainVal_Q(uint32_t session, double* gainDb) {
    return driver.call(session, [&](FilterMatrix& matrix) { put(gainDb, matrix.gain.value()); });
}
int32_t tkr7162_outpGainVal_Q(uint32_t session, int16_t port, double* gainDb) {
    return driver.call(session, [&](FilterMatrix& matrix) {
        if (!matrix.port.accepts(port)) throw Failure{kOutOfRange};
        put(gainDb, matrix.gain.value());
    });
}
