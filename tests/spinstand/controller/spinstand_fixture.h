// A controller library on the simulated spinstand of its type, and what the motion controller was told.
#pragma once

#include "platform/library.h"
#include "platform/visa/visa.h"
#include "rig/motion/motion_controller.h"
#include "spinstand/controller/control.h"
#include "tests/support/environment.h"
#include "tests/support/expect_status.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

namespace test {

constexpr char kLine[] = "ASRL1::INSTR";

class SpinstandTest : public ::testing::Test {
protected:
    ~SpinstandTest() override { powerOff(); }

    /// Puts a spinstand on the bench; `settings` are variables that differ, "M954=20,M13=0".
    void bench(const std::string& type, const std::string& settings = "") {
        powerOff(); // a bench stays as long as somebody uses it
        environment_.bench(std::string(kLine) + " K7840 type=" + type + (settings.empty() ? "" : " set=" + settings));
        ASSERT_EQ(viOpenDefaultRM(&manager_), VI_SUCCESS);
        machine = rig::instrument<rig::MotionController>(kLine);
        ASSERT_TRUE(machine);
    }

    /// What the library of a type says to the spinstand on the bench.
    std::int32_t get(const std::string& type) {
        release();
        library_ = platform::Library::load("k7840" + type + ".dll");
        return library_->function<decltype(&CControl_getClassPtr)>("CControl_getClassPtr")(kLine, 0, &control);
    }

    void release() {
        if (control) library_->function<decltype(&CControl_releaseClassPtr)>("CControl_releaseClassPtr")(&control);
    }

    /// A spinstand with its controller object, homed if wanted, its head lifted, and an empty log.
    void open(const std::string& type, const std::string& settings = "", bool homed = true) {
        bench(type, settings);
        ASSERT_EQ(get(type), 0);
        if (homed) home();
        machine->startLog();
    }

    /// The reset lowers the head at home, where no move may take it along.
    void home() {
        control->reset(true);
        control->headLoad(false);
    }

    /// The lines since the log began that were no mere questions.
    std::vector<std::string> sent() const {
        std::vector<std::string> lines = machine->log();
        std::erase_if(lines, [](const std::string& line) {
            return line.empty() ||
                   (line.find('=') == line.npos && std::string("IPQM").find(line[0]) != std::string::npos) ||
                   (line[0] == '#' && line.back() == 'P');
        });
        return lines;
    }

    template <typename Value>
    Value ask(void (CControl::*query)(Value*)) {
        Value value{};
        (control->*query)(&value);
        return value;
    }

    Environment environment_;
    std::shared_ptr<rig::MotionController> machine;
    CControl* control = nullptr;

private:
    void powerOff() {
        release();
        if (manager_) viClose(manager_);
        manager_ = VI_NULL;
    }

    ViSession manager_ = VI_NULL;
    std::shared_ptr<platform::Library> library_;
};

} // namespace test
