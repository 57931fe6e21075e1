// The driver's model of one K7167 read-channel module: parts that get the port handed in, and here the sequences that
// need several of them. Commands of a few numbers are rows of commands.h and need no part. A call of several exchanges
// holds the module, and a number that the module sends is checked before it sizes anything in a caller's memory.
#pragma once

#include "modules/common/module.h"
#include "modules/vmxt7167/board/diagnostics.h"
#include "modules/vmxt7167/board/information.h"
#include "modules/vmxt7167/board/read_channel.h"
#include "modules/vmxt7167/board/rom.h"
#include "modules/vmxt7167/data_segments.h"
#include "modules/vmxt7167/patterns.h"
#include "modules/vmxt7167/results.h"
#include "modules/vmxt7167/sequences.h"

#include <cstdint>
#include <tuple>

namespace modules::k7167 {

class CVmxt7167 : public CVmxt716x {
public:
    CVmxt7167(const char* resource, std::uint16_t idQuery, std::uint16_t reset);
    /// The session closes; also releases what the module keeps for it.
    void close();

    void reset();
    /// Ends with a reset, whose failure does not count.
    void self_test(std::int16_t* result, char* message);
    /// Selects a read channel definition, loads it and brings the module in line with it.
    void readChanInfoFileName(const char* name);

    auto parts() {
        return std::tie(dataSegments_, sequences_, results_, readChannel_, patterns_, rom_, information_, diagnostics_);
    }

private:
    void updateReadChanInfo();

    DataSegments dataSegments_{port_, visa_};
    Sequences sequences_{port_};
    Results results_{port_, dataSegments_};
    ReadChannel readChannel_{port_, visa_};
    Patterns patterns_{port_, readChannel_};
    Rom rom_{port_};
    BoardInformation information_{port_, rom_};
    Diagnostics diagnostics_{port_};
};

} // namespace modules::k7167
