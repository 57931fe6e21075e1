// A bench with one simulated spinstand for the service programs, and the traffic on its line.
#pragma once

#include "platform/visa/visa.h"
#include "rig/motion/motion_controller.h"
#include "tests/support/environment.h"

#include <fstream>
#include <iterator>
#include <string>

namespace test {

class SpinstandBench : public Environment {
public:
    /// `options` as in a bench file: "type=h set=P854=20".
    void powerOn(const std::string& options = "", const std::string& resource = "ASRL1::INSTR") {
        machine.reset();
        bench(resource + " K7840 " + options);
        ViSession manager = VI_NULL;
        viOpenDefaultRM(&manager);
        machine = rig::instrument<rig::MotionController>(resource);
        viClose(manager);
        machine->startLog();
    }

    /// The lines since the last call, joined by "|", without the empty ones that bring the line into step.
    std::string takeTraffic() {
        std::string traffic;
        for (const std::string& line : machine->log())
            if (!line.empty()) traffic.append(traffic.empty() ? "" : "|").append(line);
        machine->startLog();
        return traffic;
    }

    std::string path(const std::string& name) const { return directory() / name; }
    std::string read(const std::string& name) const {
        std::ifstream file(path(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::shared_ptr<rig::MotionController> machine;
};

} // namespace test
