// The whole bench, once with each generation of the read channel. Link k7300rig; NEEDS whole_bench tkr7167_32.
#pragma once

#include "rig/signal/signal_model.h"
#include "tests/capi/answers.h"
#include "tests/capi/fixture.h"

#include <algorithm>
#include <cmath>
#include <string_view>

namespace test {

enum Channel { kOlder = 1, kNewer = 2 };
inline constexpr int kBoth = kOlder | kNewer;

/// For Pointwise: as equal as numbers are that have travelled as floats.
MATCHER(Alike, "") { return std::abs(std::get<0>(arg) - std::get<1>(arg)) <= 1e-6 * std::abs(std::get<1>(arg)); }

class BothChannels : public SessionTest, public testing::WithParamInterface<Channel> {
public:
    static std::string nameOf(const testing::TestParamInfo<Channel>& info) {
        return info.param == kOlder ? "Older" : "Newer";
    }

protected:
    void SetUp() override { openAnew(); }
    void openAnew() {
        tkr7300_close(session, statuses);
        std::vector<const char*> resources = kWholeBench;
        if (isOn(kOlder)) *std::ranges::find(resources, std::string_view(kReadChannel)) = kOlderReadChannel;
        rig::signalModel().reset();
        open(resources);
    }
    bool isOn(int channels) const { return GetParam() & channels; }
};

} // namespace test
