// Downloads the motion and PLC programs of a spinstand's controller, or verifies them against their files: all of the
// spinstand's type, or one. The exit status is 0 after success, 1 after a failure, 2 for a wrong command line.
#include "rigcom.h"

#include <charconv>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace {

constexpr int kFailed = 1;
constexpr int kMisused = 2;

constexpr const char* kBanner = R"(Spinstand Firmware Update Utility
  product name    : K7300/K7301 Hard Disk Read/Write Test System Driver for Win32
  product version : C.01.00.01
  Corvane Instruments
)";

constexpr const char* kUsage = R"( Usages: motionflash [-vf] {COM1,COM2} (type) (num) (Program files path)
    ex)  C:\> motionflash COM1 ..\plc
    ex)  C:\> motionflash -f COM1 PROG 1 ..\plc\motion.pmc)";

struct Order {
    bool verifies = false;
    bool isSingle = false;
    std::string resource;
    std::int16_t isMotion = 0;
    std::int16_t number = 0;
    const char* path = nullptr; // the program's file, or the directory of all
};

std::optional<Order> orderIn(std::span<char*> arguments) {
    if (arguments.size() < 2) return std::nullopt;
    Order order;
    const std::string_view option = arguments[0];
    order.verifies = option == "-v" || option == "-vf";
    order.isSingle = option == "-f" || option == "-vf";
    if (order.verifies || order.isSingle) arguments = arguments.subspan(1);
    if (arguments.size() != (order.isSingle ? 4 : 2)) return std::nullopt;

    const std::string_view port = arguments[0];
    if (port != "COM1" && port != "COM2") {
        std::puts(" Error: Invalid Parameter(s)\n");
        return std::nullopt;
    }
    order.resource = std::string("ASRL") + port.back() + "::INSTR";
    order.path = arguments.back();
    if (!order.isSingle) return order;

    const std::string_view kind = arguments[1];
    const std::string_view number = arguments[2];
    order.isMotion = kind == "PROG";
    const auto error = std::from_chars(number.data(), number.data() + number.size(), order.number).ec;
    if ((kind != "PROG" && kind != "PLC") || error == std::errc::result_out_of_range) return std::nullopt;
    return order;
}

std::int32_t transfer(std::uint32_t session, const Order& order) {
    std::printf(" Now %s %s\n", order.verifies ? "Verify" : "Updating",
                order.isSingle ? order.path : "Spinstand Firmware");
    std::fflush(stdout);
    if (!order.isSingle) return order.verifies ? rigcomVerifyPrograms(session) : rigcomDownloadPrograms(session);
    const auto transferOne = order.verifies ? rigcomVerifyProgramEx : rigcomDownloadProgramEx;
    return transferOne(session, order.number, order.path, order.isMotion);
}

bool succeeded(std::int32_t status) {
    if (status == 0) return true;
    char text[256];
    rigcomErrorMessage(0, status, text);
    std::printf(" Error Occured.\n    err num: %X\n    err msg: %s\n\n", static_cast<unsigned>(status), text);
    return false;
}

} // namespace

int main(int argc, char** argv) {
    std::puts(kBanner);
    const auto order = orderIn({argv + 1, argv + argc});
    if (!order) {
        std::puts(kUsage);
        return kMisused;
    }

    std::uint32_t session = 0;
    if (!succeeded(rigcomSerialOpen(order->resource.c_str(), &session))) return kFailed;
    if (!succeeded(rigcomProgramFilePath(session, order->path)) || !succeeded(transfer(session, *order))) {
        rigcomSerialClose(session);
        return kFailed;
    }
    std::printf(" Spinstand Firmware %s Completed\n", order->verifies ? "Verifiable" : "Update");
    return succeeded(rigcomSerialClose(session)) ? 0 : kFailed;
}
