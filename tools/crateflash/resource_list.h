// The VXI modules that one session of crateflash has found, in VISA's order. Between scans it holds nothing open.
#pragma once

#include "crateflash.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace crateflash {

class CVxiRsrcList {
public:
    /// Throws VISA's status when there is no module to find.
    CVxiRsrcList();

    /// Gives the number of records.
    std::int32_t scan();
    /// The first record from `start` on that has what is asked for, or -1.
    std::int32_t find(std::optional<std::int32_t> manufacturer, std::optional<std::int32_t> model,
                      std::int32_t start) const;
    /// Null for an index without a record.
    const VxiRsrcRecord* at(std::int32_t index) const;

private:
    std::vector<VxiRsrcRecord> records_;
};

} // namespace crateflash
