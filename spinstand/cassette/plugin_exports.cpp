// The functions tkr7840_hcp_* that the spinstand driver binds in every cassette plug-in.
#include "platform/ordinals.h"
#include "platform/text.h"
#include "spinstand/cassette/call.h"
#include "spinstand/cassette/cassette_plugin.h"

using namespace cassette;

namespace {

// Never destroyed: what is open when the process ends uses libraries that may be gone by then.
auto& plugins = *new platform::HandleTable<Plugin>;

constexpr std::size_t kNameSize = 256;

} // namespace

std::int32_t tkr7840_hcp_init(std::uint32_t driverSession, const char* cassetteName, HcpHandle* handle) {
    return kBorder.statusOf([&] {
        requireArgument(cassetteName && handle);
        *handle = 0;
        *handle = plugins.add(openPlugin(driverSession, cassetteName));
    });
}

std::int32_t tkr7840_hcp_close(HcpHandle handle) { return plugins.remove(handle) ? 0 : kInvalidHandle; }

std::int32_t tkr7840_hcp_moveHead(HcpHandle handle, double headX, double headY, double targetX, double targetY,
                                  std::int16_t faceFlag) {
    return call(plugins, handle, [&](Plugin& plugin) {
        plugin.moveHead({headX, headY}, {targetX, targetY}, faceFlag);
    });
}

std::int32_t tkr7840_hcp_offset_Q(HcpHandle handle, double* x, double* y) {
    return call(plugins, handle, [&](Plugin& plugin) {
        requireArgument(x && y);
        Point offset = plugin.headOffset();
        *x = offset.x;
        *y = offset.y;
    });
}

std::int32_t tkr7840_hcp_hgaCassette_Q(HcpHandle handle, char* name) {
    return call(plugins, handle, [&](Plugin& plugin) {
        requireArgument(name);
        platform::copyText(name, kNameSize, plugin.cassetteName());
    });
}

K7300_EXPORT_ORDINALS({1, "tkr7840_hcp_init"}, {2, "tkr7840_hcp_close"}, {3, "tkr7840_hcp_moveHead"},
                      {4, "tkr7840_hcp_offset_Q"}, {5, "tkr7840_hcp_hgaCassette_Q"})
