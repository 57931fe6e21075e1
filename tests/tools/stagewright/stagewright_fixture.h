// The simulated micro spinstand (`device`), and the set-up tool's way to it (`stand`).
#pragma once

#include "tests/spinstand/micro/micro_fixture.h"
#include "tools/stagewright/model/operations.h"
#include "tools/stagewright/model/settings.h"

#include <fstream>
#include <iterator>
#include <optional>
#include <string>
#include <vector>

namespace stagewright {

using rig::Fault;
using test::DeviceState;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::StartsWith;

class StagewrightFixture : public test::MicroDevice {
protected:
    void SetUp() override {
        check(registerLibrary("vmxt7849_32.dll"));
        open();
    }

    /// With a new driver object, which knows only what the settings memory holds.
    void open() {
        stand.reset();
        stand.emplace();
        stand->call(&ISpinstand::Open, "VSP::K7849A");
        stand->call(&Svc::SvcInit);
        initializeOrReset(*stand);
        sent();
    }

    Values get(const Setting& setting) const { return setting.get(*stand); }
    template <typename Type>
    Type value(const Setting& setting, std::size_t index = 0) const {
        return std::get<Type>(get(setting).at(index));
    }
    void set(const Setting& setting, const Values& values) const { setting.set(*stand, values); }
    double headRadius() const { return std::get<1>(stand->askAll(&ISpinstand::GetPosition)).Radius; }

    static std::string contentOf(const std::filesystem::path& file) {
        std::ifstream stream(file, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    std::optional<Device> stand;
};

/// For the work without windows: it collects what would be shown in boxes.
class StagewrightWork : public StagewrightFixture {
protected:
    ~StagewrightWork() override { EXPECT_THAT(messages_, IsEmpty()); }
    std::vector<std::string> takeMessages() { return std::exchange(messages_, {}); }

    const Report report = [this](const Message& message) { messages_.push_back(message.title + ": " + message.text); };

private:
    std::vector<std::string> messages_;
};

} // namespace stagewright
