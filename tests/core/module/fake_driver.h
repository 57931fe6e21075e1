// A driver that does nothing but remember. It fills a function table of the core, so that a test sees exactly what a
// module class sends, and decides what comes back:
//
//     FakeDriver driver(dualCounFunctionSlots);
//     driver.answers["fetch_Q"] = {12, 34};
//     ...
//     EXPECT_THAT(driver.takeCalls(), ElementsAre("thr 0.8 -0.8", "trigSour 8"));
//
// A call is logged with its arguments, the session and results left out. Lists have as many values as the whole
// number before them says; packed bits are written as "0" and "1", a null list as "null".
#pragma once

#include "core/drivers/function_tables.h"

#include <concepts>
#include <cstdint>
#include <cstring>
#include <functional>
#include <map>
#include <sstream>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

class FakeDriver {
public:
    template <typename... Tables>
    explicit FakeDriver(Tables&... tables)
        : restore_([... table = &tables, ... before = tables] { ((*table = before), ...); }) {
        current_ = this;
        (fill(tables), ...);
    }
    ~FakeDriver() { restore_(); }
    FakeDriver(const FakeDriver&) = delete;
    FakeDriver& operator=(const FakeDriver&) = delete;

    /// By function: the status, the numbers and the texts that it returns. A handle that has no number here is new.
    std::map<std::string, std::uint32_t> statuses;
    std::map<std::string, std::vector<double>> answers;
    std::map<std::string, std::vector<std::string>> texts;
    std::vector<double> otherAnswers; // of the functions that have none above
    /// Runs in the middle of each call.
    std::function<void(const std::string& function)> during = [](const std::string&) {};

    std::vector<std::string> takeCalls() { return std::exchange(calls_, {}); }
    /// For `during`: the call as it is logged, and its session.
    const std::string& lastCall() const { return calls_.back(); }
    std::uint32_t lastSession() const { return session_; }

    template <typename... Arguments>
    static std::int32_t call(const char* function, Arguments... arguments) {
        return current_->receive(function, arguments...);
    }

private:
    class Call {
    public:
        Call(FakeDriver& driver, const std::string& function)
            : numbers_(driver.answers.contains(function) ? driver.answers[function] : driver.otherAnswers),
              texts_(driver.texts[function]), newHandle_(driver.newHandle_) {
            log << function;
        }

        template <typename T>
        void take(T argument) {
            if constexpr (std::is_same_v<T, const char*>)
                log << " '" << argument << "'";
            else if constexpr (std::is_same_v<T, char*>)
                std::strcpy(argument, text_ < texts_.size() ? texts_[text_++].c_str() : "");
            else if constexpr (std::is_integral_v<T>)
                log << ' ' << +argument, length_ = static_cast<int>(argument);
            else if constexpr (std::is_floating_point_v<T>)
                log << ' ' << argument;
            else if constexpr (std::is_pointer_v<T> && std::is_const_v<std::remove_pointer_t<T>>)
                list(argument);
            else if constexpr (std::is_pointer_v<T> && std::is_arithmetic_v<std::remove_pointer_t<T>>)
                answer(argument);
        }

        std::ostringstream log;

    private:
        void list(const std::uint8_t* bits) {
            log << ' ';
            for (int i = 0; i < length_; ++i)
                log << (bits[i / 8] >> (7 - i % 8) & 1);
        }
        template <typename T>
        void list(const T* values) {
            if (!values) return void(log << " null");
            log << " [";
            for (int i = 0; i < length_; ++i)
                log << (i ? " " : "") << +values[i];
            log << ']';
        }
        template <typename T>
        void answer(T* result) {
            if (number_ < numbers_.size())
                *result = static_cast<T>(numbers_[number_++]);
            else if constexpr (std::is_same_v<T, std::uint32_t>)
                *result = newHandle_++;
        }

        std::vector<double>& numbers_;
        std::vector<std::string>& texts_;
        std::uint32_t& newHandle_;
        std::size_t number_ = 0, text_ = 0;
        int length_ = 0; // of the next list
    };

    template <typename First, typename... Arguments>
    std::int32_t receive(const std::string& function, First first, Arguments... arguments) {
        Call call(*this, function);
        if constexpr (!std::is_same_v<First, std::uint32_t>) call.take(first); // not a session
        if constexpr (std::is_same_v<First, std::uint32_t>) session_ = first;
        (call.take(arguments), ...);
        calls_.push_back(call.log.str());
        during(function);
        return static_cast<std::int32_t>(statuses[function]);
    }

#define SLOT(name) table.name = [](auto... arguments) { return call(#name, arguments...); };
    // Templates, so that a test compiles only the tables that it fills.
    static void fill(std::same_as<core::tkr7161_Functions> auto& table) {
#include "core/slots/tkr7161.def"
    }
    static void fill(std::same_as<core::vmxt7161_Functions> auto& table) {
#include "core/slots/vmxt7161.def"
    }
    static void fill(std::same_as<core::tkr7162_Functions> auto& table) {
#include "core/slots/tkr7162.def"
    }
    static void fill(std::same_as<core::tkr7163_Functions> auto& table) {
#include "core/slots/tkr7163.def"
    }
    static void fill(std::same_as<core::vmxt7163_Functions> auto& table) {
#include "core/slots/vmxt7163.def"
    }
    static void fill(std::same_as<core::tkr7164_Functions> auto& table) {
#include "core/slots/tkr7164.def"
    }
    static void fill(std::same_as<core::tkr7167_Functions> auto& table) {
#include "core/slots/tkr7167.def"
    }
    static void fill(std::same_as<core::vmxt7167_Functions> auto& table) {
#include "core/slots/vmxt7167.def"
    }
    static void fill(std::same_as<core::vmxt7154_Functions> auto& table) {
#include "core/slots/vmxt7154.def"
    }
    static void fill(std::same_as<core::tkr7300dso_Functions> auto& table) {
#include "core/slots/tkr7300dso.def"
    }
    static void fill(std::same_as<core::tkr7300sa_Functions> auto& table) {
#include "core/slots/tkr7300sa.def"
    }
    static void fill(std::same_as<core::vmx7721_Functions> auto& table) {
#include "core/slots/vmx7721.def"
    }
    static void fill(std::same_as<core::tkr7300ss_Functions> auto& table) {
#include "core/slots/tkr7300ss.def"
    }
    static void fill(std::same_as<core::vsp_Functions> auto& table) {
#define OPTIONAL_SLOT SLOT
#include "core/slots/vsp.def"
#undef OPTIONAL_SLOT
    }
#undef SLOT

    static inline FakeDriver* current_ = nullptr;
    std::function<void()> restore_;
    std::vector<std::string> calls_;
    std::uint32_t newHandle_ = 1, session_ = 0;
};
