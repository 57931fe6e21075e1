// Tests a module class that has two driver families. What a call does is one line of text: the driver functions with
// their arguments, then its result after "=" or its error after "!". Only the table of the module's own family is
// filled, so a call into the other one is missing from that line.
#pragma once

#include "core/drivers/resource.h"
#include "core/errors/error_info.h"
#include "tests/core/module/fake_driver.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <functional>
#include <initializer_list>
#include <optional>
#include <sstream>
#include <string>
#include <type_traits>

/// What a call does with the older driver, with the newer one, and without a module. Queries are answered 7, 8.
#define ROW(call, ...)                                                                                                 \
    Row {                                                                                                              \
#call, [&] { return outcome([&] { return module.call; }); }, __VA_ARGS__                                       \
    }
#define EXPECT_CALLS(call, text) EXPECT_EQ(outcome([&] { return module.call; }), text) << #call

inline constexpr char kRefused[] = "! 8000111f";
inline constexpr char kInvalid[] = "! 80001003";
inline constexpr const char* kSame = nullptr; // as with the older driver

template <typename Module, auto init, auto& olderTable, auto& newerTable>
class TwoFamilies : public testing::Test {
protected:
    struct Row {
        const char* call;
        std::function<std::string()> outcome;
        const char* older;
        const char* newer;
        const char* absent = "";
    };

    TwoFamilies(char olderRevision, char newerRevision) : older_(olderRevision), newer_(newerRevision) {}

    /// A fresh module and driver, not opened yet.
    void plugIn(char revision) {
        fake.reset();
        revision <= older_ ? fake.emplace(olderTable) : fake.emplace(newerTable);
        module = Module();
        record.revision = revision;
    }
    void open(char revision) {
        plugIn(revision);
        (module.*init)(record, 0, "");
        fake->takeCalls();
    }

    template <typename Call>
    std::string outcome(Call call) {
        std::ostringstream end;
        error = {};
        try {
            if constexpr (std::is_void_v<decltype(call())>)
                call();
            else
                end << "= " << static_cast<double>(call());
        } catch (const core::CTestErrorInfo& thrown) {
            error = thrown;
            end.str("");
            end << "! " << std::hex << error.qryCode() << (*error.qryDesc() ? " " : "") << error.qryDesc();
        }
        std::string text;
        for (const std::string& sent : fake->takeCalls())
            text += (text.empty() ? "" : "; ") + sent;
        return text + (text.empty() || end.str().empty() ? "" : " ") + end.str();
    }

    void expectRows(std::initializer_list<Row> rows) {
        for (const Row& row : rows) {
            for (char revision : {older_, newer_}) {
                open(revision);
                fake->otherAnswers = {7, 8};
                EXPECT_EQ(row.outcome(), revision == newer_ && row.newer ? row.newer : row.older)
                    << row.call << " on " << revision;
            }
            plugIn(older_);
            EXPECT_EQ(row.outcome(), row.absent) << row.call << " without a module";
        }
    }

    std::optional<FakeDriver> fake;
    Module module;
    core::RsrcType record;
    core::CTestErrorInfo error; // of the last outcome

private:
    char older_, newer_;
};
