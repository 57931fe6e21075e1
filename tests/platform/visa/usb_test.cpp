// USB devices on the bench. A file of descriptors stands for the node of a real device, and this program's own ioctl()
// for the kernel behind it.
#include "platform/visa/usb.h"
#include "tests/support/environment.h"

#include <gmock/gmock.h>

#include <cstdarg>
#include <cstring>
#include <linux/usbdevice_fs.h>
#include <sys/ioctl.h>
#include <vector>

using platform::visa::openUsb;

namespace {

bool isClaimedByAnother = false;
std::vector<unsigned> endpointsUsed;

} // namespace

extern "C" [[gnu::visibility("default")]] int ioctl(int, decltype(USBDEVFS_BULK) request, ...) noexcept {
    if (request == USBDEVFS_CLAIMINTERFACE) return isClaimedByAnother ? -1 : 0;
    if (request != USBDEVFS_BULK) return -1;
    std::va_list arguments;
    va_start(arguments, request);
    const auto& bulk = *va_arg(arguments, usbdevfs_bulktransfer*);
    va_end(arguments);
    endpointsUsed.push_back(bulk.ep);
    if (bulk.ep == 0x04) return -1;
    if (bulk.ep < 0x80) return static_cast<int>(bulk.len);
    std::memset(bulk.data, 0xA5, 1);
    return 1;
}

TEST(UsbNode, PipesAreTheEndpointsOfTheFirstInterfaceInTheirOrder) {
    test::Environment environment;
    const auto descriptor = [](char length, char type, int third = 0) {
        std::string bytes = {length, type, static_cast<char>(third)};
        bytes.resize(length);
        return bytes;
    };
    const auto node =
        environment.write("node", descriptor(18, 1) + descriptor(9, 2) + descriptor(9, 4) + descriptor(7, 5, 0x81) +
                                      descriptor(7, 5, 0x86) + descriptor(7, 5, 0x02) + descriptor(7, 5, 0x04) +
                                      descriptor(9, 4) + descriptor(7, 5, 0x88));
    environment.bench(R"(\\.\K7849-0 node=)" + node.string() + "\n" + R"(\\.\gone node=/nowhere)");
    EXPECT_FALSE(openUsb(R"(\\.\gone)"));
    EXPECT_FALSE(openUsb(node.string())) << "only the bench names a node";

    const auto pipes = openUsb(R"(\\.\k7849-0)");
    ASSERT_TRUE(pipes);
    std::uint8_t buffer[3] = {};
    EXPECT_EQ(pipes->transfer(2, buffer), 3u);
    EXPECT_EQ(pipes->transfer(1, buffer), 1u);
    EXPECT_THAT(buffer, testing::ElementsAre(0xA5, 0, 0));
    EXPECT_FALSE(pipes->transfer(3, buffer));
    EXPECT_FALSE(pipes->transfer(4, buffer));
    EXPECT_THAT(endpointsUsed, testing::ElementsAre(0x02, 0x86, 0x04));

    isClaimedByAnother = true;
    EXPECT_FALSE(openUsb(R"(\\.\K7849-0)"));
}

TEST(UsbNode, WhatIsWrongInTheBenchIsTold) {
    test::Environment environment;
    for (const auto& [bench, reason] : {std::pair(R"(\\.\A)", ":1: a USB device has a model"),
                                        {R"(\\.\A node=/x baud=1)", ":1: a USB device has a model"},
                                        {R"(\\.\A K7849 node=/x)", "K7849 has no option node"},
                                        {"\\\\.\\A K7849\n\\\\.\\a K7849", ":2: a resource twice"}}) {
        environment.bench(bench);
        testing::internal::CaptureStderr();
        EXPECT_FALSE(openUsb(R"(\\.\A)"));
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(reason));
    }
}
