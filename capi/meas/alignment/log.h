// The traces that alignments leave in the installation's "bin" directory: a line for each success in the log of its
// face, and error.log with all profiles of the searches of the last failure. They are for people and spreadsheets.
#pragma once

#include "alignment/stage.h"
#include "capi/meas/common.h"

#include <string>
#include <vector>

namespace capi {

class CAlignLog {
public:
    CAlignLog(Core&, alignment::CAlignStage&);

    void clearRecords();
    /// Goes into the records that follow.
    void estimate(alignment::Counts place) { estimate_ = place; }
    void appendRecord(const alignment::Peak&);

    // False when the file can't be opened or written.
    bool writeLog() const;
    bool writeErrorLog() const;
    /// As the installation's settings name it.
    std::string logPath() const;

private:
    struct Record {
        alignment::Peak peak;
        alignment::Counts stage, estimate, centre;
        double radius = 0, skew = 0;
    };

    std::string dataLine() const;
    std::string recordTable() const;

    Core& core_;
    alignment::CAlignStage& stage_;
    const std::string directory_;
    alignment::Counts estimate_;
    std::vector<Record> records_;
};

} // namespace capi
