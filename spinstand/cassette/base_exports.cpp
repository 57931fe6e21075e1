// The functions hcp_* that both base libraries export.
#include "platform/ordinals.h"
#include "platform/text.h"
#include "spinstand/cassette/base_session.h"
#include "spinstand/cassette/call.h"

#include <cmath>

using namespace cassette;

namespace {

auto& sessions = *new platform::HandleTable<BaseSession>; // never destroyed, like those that use it

constexpr std::size_t kNameSize = 256;

} // namespace

std::int32_t hcp_init(std::uint32_t driverSession, const char* cassetteName, const char* const* nameList,
                      std::int32_t baseType, std::int32_t referencePoint, HcpHandle* handle) {
    return kBorder.statusOf([&] {
        requireArgument(cassetteName && nameList && handle);
        *handle = 0;
        *handle = sessions.add(
            std::make_shared<BaseSession>(driverSession, cassetteName, nameList, baseType, referencePoint));
    });
}

std::int32_t hcp_close(HcpHandle handle) { return sessions.remove(handle) ? 0 : kInvalidHandle; }

std::int32_t hcp_moveHead(HcpHandle handle, double headX, double headY, double targetX, double targetY,
                          std::int16_t faceFlag) {
    return call(sessions, handle, [&](BaseSession& session) {
        requireArgument(std::isfinite(headX) && std::isfinite(headY) && std::isfinite(targetX) &&
                        std::isfinite(targetY));
        session.moveHead({headX, headY}, {targetX, targetY}, faceFlag == 1);
    });
}

std::int32_t hcp_offset_Q(HcpHandle handle, double* x, double* y) {
    return call(sessions, handle, [&](BaseSession& session) {
        requireArgument(x && y);
        Point offset = session.headOffset();
        *x = offset.x;
        *y = offset.y;
    });
}

std::int32_t hcp_hgaCassette_Q(HcpHandle handle, char* name) {
    return call(sessions, handle, [&](BaseSession& session) {
        requireArgument(name);
        platform::copyText(name, kNameSize, session.name());
    });
}

std::int32_t hcp_hgaCassetteForm(HcpHandle handle, std::int16_t count, const double* x, const double* y) {
    return call(sessions, handle, [&](BaseSession& session) {
        requireArgument(count >= 0 && static_cast<std::size_t>(count) <= kMostOutlinePoints && x && y);
        std::vector<Point> outline;
        for (std::int16_t i = 0; i < count; ++i) {
            requireArgument(std::isfinite(x[i]) && std::isfinite(y[i]));
            outline.push_back({x[i], y[i]});
        }
        session.setOutline(std::move(outline));
    });
}

std::int32_t hcp_hgaCassetteForm_Q(HcpHandle handle, std::int16_t* count, double* x, double* y) {
    return call(sessions, handle, [&](BaseSession& session) {
        requireArgument(count && x && y);
        *count = 0;
        for (Point point : session.outline()) {
            x[*count] = point.x;
            y[(*count)++] = point.y;
        }
    });
}

std::int32_t hcp_hgaCassetteOffset(HcpHandle handle, double x, double y) {
    return call(sessions, handle, [&](BaseSession& session) {
        requireArgument(std::isfinite(x) && std::isfinite(y));
        session.setOffset({x, y});
    });
}

std::int32_t hcp_hgaCassetteOffset_Q(HcpHandle handle, double* x, double* y) {
    return call(sessions, handle, [&](BaseSession& session) {
        requireArgument(x && y);
        Point offset = session.offset();
        *x = offset.x;
        *y = offset.y;
    });
}

K7300_EXPORT_ORDINALS({1, "hcp_init"}, {2, "hcp_close"}, {3, "hcp_moveHead"}, {4, "hcp_offset_Q"},
                      {5, "hcp_hgaCassette_Q"}, {6, "hcp_hgaCassetteForm"}, {7, "hcp_hgaCassetteForm_Q"},
                      {8, "hcp_hgaCassetteOffset"}, {9, "hcp_hgaCassetteOffset_Q"})
