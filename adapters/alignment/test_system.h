// The library's own session of the test system. It has no spinstand: the library drives that one itself.
#pragma once

#include "platform/imports.h"
#include "tkr7161.h"
#include "tkr7300_status.h"

#include <cstdint>
#include <optional>
#include <span>

namespace adapters::align {

class CAlignTestSystem {
public:
    explicit CAlignTestSystem(std::span<const char* const> resources);
    ~CAlignTestSystem();
    CAlignTestSystem(const CAlignTestSystem&) = delete;

    std::uint32_t session() const { return session_; }
    /// For the spinstands whose head is loaded by a head interface of revision A.
    std::uint16_t headLoadQuery();

private:
    struct OlderDriver : platform::Imports {
        OlderDriver() : Imports("tkr7161_32.dll", tkr7300_ERROR_FUNCTION_NOT_LOADED) {}

        K7300_IMPORT(tkr7161_headLoad_Q);
    };

    void checkHeadInterface(std::size_t resourceCount);
    void switchFinePositionerOn() const;

    std::uint32_t session_ = 0;
    std::uint32_t headInterfaceSession_ = 0;
    bool hasK7161A_ = false;
    std::optional<OlderDriver> olderDriver_;
};

} // namespace adapters::align
