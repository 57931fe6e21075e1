// Runs the rows of a driver's table "call, what the module gets, status". The simulated modules take their numbers from
// the drivers, so these tables hold them literally, as the manuals print them. Each row also shows that a null pointer
// in any place is refused, and what is recorded when the module refuses.
#pragma once

#include "rig/instrument.h"
#include "tests/support/expect_status.h"
#include "tests/support/instrument_log.h"

#include <bit>
#include <cstdint>
#include <functional>
#include <string>
#include <tuple>
#include <type_traits>

namespace test {

/// Stands for any output that a row doesn't look at.
inline struct Output {
    template <typename T>
    operator T*() {
        return reinterpret_cast<T*>(bytes);
    }
    alignas(double) unsigned char bytes[1 << 17];
} out;

/// A real number as the log shows its word.
inline std::string real(float value) { return std::to_string(std::bit_cast<std::int32_t>(value)); }

struct Call {
    static constexpr int kNone = -1;

    template <typename... Parameters>
    Call(const char* text, std::int32_t (*function)(std::uint32_t, Parameters...),
         std::type_identity_t<Parameters>... arguments)
        : text(text), pointers((0 + ... + std::is_pointer_v<Parameters>)) {
        run = [=](std::uint32_t session, int nulled) {
            [[maybe_unused]] auto pass = [&]<typename T>(T argument) {
                return std::is_pointer_v<T> && nulled-- == 0 ? T{} : argument;
            };
            return std::apply(function, std::tuple<std::uint32_t, Parameters...>{session, pass(arguments)...});
        };
    }

    const char* text;
    int pointers;
    std::function<std::int32_t(std::uint32_t session, int nulledPointer)> run;
};

class Traffic {
public:
    /// Looks at the lines of the module's log that begin with `start`, and shows them without it.
    Traffic(rig::Instrument& module, std::string start, ErrorQuery errors, std::uint32_t session)
        : module_(module), start_(std::move(start)), errors_(errors), session_(session) {}

    /// The call succeeds with these commands, "; " between them. With `refusedAs`, that is first seen to be the record
    /// when the module refuses the first one; a text that ends in "(" is followed by a line number.
    void sends(const Call& call, const std::string& commands, const std::string& refusedAs = "") const {
        SCOPED_TRACE(call.text);
        for (int pointer = 0; pointer < call.pointers; ++pointer)
            EXPECT_STATUS(call.run(session_, pointer), 0xBFFC0D13) << "null for pointer " << pointer;
        if (!refusedAs.empty()) {
            forgetErrors();
            module_.fail(rig::Fault::refuse, start_);
            EXPECT_NE(call.run(session_, Call::kNone), 0);
            expectRecord(refusedAs);
        }
        expect(call, 0, commands);
    }

    /// The call fails with this status and this record, after these commands.
    void fails(const Call& call, std::uint32_t status, const std::string& record,
               const std::string& commands = "") const {
        SCOPED_TRACE(call.text);
        forgetErrors();
        expect(call, status, commands);
        expectRecord(record);
    }

private:
    void expect(const Call& call, std::uint32_t status, const std::string& commands) const {
        module_.startLog();
        EXPECT_STATUS(call.run(session_, Call::kNone), status);
        std::string sent;
        for (const std::string& line : module_.log(start_))
            sent += (sent.empty() ? "" : "; ") + line.substr(start_.size());
        EXPECT_EQ(sent, commands);
    }
    void expectRecord(const std::string& expected) const {
        const std::string text = nextError(errors_, session_).text;
        EXPECT_EQ(expected.ends_with('(') ? text.substr(0, expected.size()) : text, expected);
    }
    void forgetErrors() const {
        while (nextError(errors_, session_).status != 0) {
        }
    }

    rig::Instrument& module_;
    const std::string start_;
    const ErrorQuery errors_;
    const std::uint32_t session_;
};

} // namespace test
