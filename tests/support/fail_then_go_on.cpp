#include "tests/support/fail_then_go_on.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <iomanip>
#include <map>
#include <mutex>
#include <optional>
#include <sstream>
#include <sys/wait.h>
#include <unistd.h>

namespace test {

namespace {

constexpr std::size_t kRunsAtOnce = 4; // they mostly wait
constexpr unsigned kLongestRunSeconds = 120;

struct Exchange {
    std::size_t step;
    std::string resource, kind;
    int number; // among those of its kind in this step, from 0
    std::string text;

    bool isOfKind(const Exchange& other) const {
        return step == other.step && resource == other.resource && kind == other.kind;
    }
};

struct Disturbance {
    Exchange exchange;
    rig::Fault fault;
};

/// What the undisturbed run leaves for the others.
struct Record {
    std::vector<Exchange> exchanges;
    std::vector<std::vector<double>> readings; // after each step

    std::string toText() const {
        std::ostringstream out;
        out << std::setprecision(17) << exchanges.size() << ' ';
        for (const Exchange& each : exchanges)
            out << each.step << ' ' << std::quoted(each.resource) << std::quoted(each.kind) << each.number
                << std::quoted(each.text);
        for (const auto& values : readings) {
            out << values.size() << ' ';
            for (double value : values)
                out << value << ' ';
        }
        return out.str();
    }

    static Record fromText(const std::string& text) {
        Record record;
        std::istringstream in(text);
        std::size_t count = 0;
        in >> count;
        record.exchanges.resize(count);
        for (Exchange& each : record.exchanges)
            in >> each.step >> std::quoted(each.resource) >> std::quoted(each.kind) >> each.number >>
                std::quoted(each.text);
        while (in >> count)
            for (double& value : record.readings.emplace_back(count))
                in >> value;
        return record;
    }
};

/// Sees the exchanges of the step that runs, and lets the chosen one fail.
class Saboteur {
public:
    Saboteur(const Scenario& scenario, std::optional<Disturbance> disturbance)
        : scenario_(scenario), disturbance_(std::move(disturbance)) {}

    std::int32_t play(std::size_t step) {
        // A step may have opened the instruments anew.
        for (const std::string& resource : scenario_.resources)
            if (const auto instrument = rig::instrument(resource))
                instrument->failAs([this, resource](std::string_view text) { return see(resource, text); });
        enter(step);
        const std::int32_t status = scenario_.steps[step].call();
        enter(std::nullopt);
        if (printsTraffic_) std::printf("%s: 0x%08X\n", scenario_.steps[step].name.c_str(), unsigned(status));
        return status;
    }

    std::vector<Exchange> seen() const {
        std::lock_guard lock(mutex_);
        return seen_;
    }

private:
    void enter(std::optional<std::size_t> step) {
        std::lock_guard lock(mutex_);
        step_ = step;
        counts_.clear();
    }

    rig::Fault see(const std::string& resource, std::string_view text) {
        std::lock_guard lock(mutex_);
        const std::string kind = step_ ? scenario_.kindOf(text) : "";
        if (kind.empty()) return rig::Fault::none;
        const Exchange& now =
            seen_.emplace_back(Exchange{*step_, resource, kind, counts_[resource + kind]++, std::string(text)});
        const bool fails =
            disturbance_ && now.isOfKind(disturbance_->exchange) && now.number == disturbance_->exchange.number;
        if (printsTraffic_) std::printf("    %s %s%s\n", resource.c_str(), now.text.c_str(), fails ? "  <- fails" : "");
        return fails ? std::exchange(disturbance_, std::nullopt)->fault : rig::Fault::none;
    }

    const Scenario& scenario_;
    mutable std::mutex mutex_; // guards the four below
    std::optional<Disturbance> disturbance_;
    std::optional<std::size_t> step_;
    std::map<std::string, int> counts_;
    std::vector<Exchange> seen_;
    const bool printsTraffic_ = disturbance_ && std::getenv("K7300_ONLY_RUN");
};

/// A run in a process of its own. What fails there is printed there, and fails the test here.
class Run {
public:
    Run(std::string name, const std::function<std::string()>& body) : name_(std::move(name)), answer_(std::tmpfile()) {
        std::fflush(nullptr);
        process_ = fork();
        if (process_ != 0) return;
        alarm(kLongestRunSeconds);
        const testing::TestResult& result = *testing::UnitTest::GetInstance()->current_test_info()->result();
        const int earlierFailures = result.total_part_count();
        [&]() noexcept {
            SCOPED_TRACE(name_);
            std::fputs(body().c_str(), answer_);
        }();
        std::fflush(nullptr);
        _exit(result.total_part_count() == earlierFailures ? EXIT_SUCCESS : EXIT_FAILURE);
    }

    /// What the body has returned; nothing when the run has failed.
    std::optional<std::string> await() {
        int status = -1;
        if (process_ > 0) waitpid(process_, &status, 0);
        std::string answer;
        std::rewind(answer_);
        for (int each; (each = std::fgetc(answer_)) != EOF;)
            answer += static_cast<char>(each);
        std::fclose(answer_);
        if (status == 0) return answer;
        ADD_FAILURE() << name_
                      << (WIFEXITED(status)             ? ": see above"
                          : WTERMSIG(status) == SIGALRM ? ": hangs"
                                                        : ": crashes");
        return std::nullopt;
    }

private:
    std::string name_;
    std::FILE* answer_;
    pid_t process_;
};

Record playUndisturbed(const Scenario& scenario) {
    Environment environment;
    Saboteur saboteur(scenario, std::nullopt);
    Record record;
    scenario.prepare(environment);
    for (std::size_t step = 0; step < scenario.steps.size(); ++step) {
        const std::int32_t status = saboteur.play(step);
        EXPECT_EQ(status, 0) << scenario.steps[step].name << ": " << std::hex << status;
        auto& values = record.readings.emplace_back();
        for (const Reading& reading : scenario.observe()) {
            EXPECT_TRUE(std::isfinite(reading.value)) << reading.name;
            values.push_back(reading.value);
        }
    }
    record.exchanges = saboteur.seen();
    scenario.finish();
    return record;
}

bool standsAs(const std::vector<double>& expected, const std::vector<Reading>& readings, const std::string& step) {
    bool isSame = readings.size() == expected.size();
    EXPECT_TRUE(isSame) << "Other readings after " << step;
    for (std::size_t i = 0; i < std::min(readings.size(), expected.size()); ++i) {
        if (std::abs(readings[i].value - expected[i]) <= readings[i].tolerance) continue;
        ADD_FAILURE() << "After " << step << " has returned 0, " << readings[i].name << " is " << readings[i].value
                      << " and not " << expected[i];
        isSame = false;
    }
    return isSame;
}

void playDisturbed(const Scenario& scenario, const Disturbance& disturbance, const Record& undisturbed) {
    Environment environment;
    Saboteur saboteur(scenario, disturbance);
    scenario.prepare(environment);
    bool isComparable = true;
    for (std::size_t step = 0; step < scenario.steps.size(); ++step) {
        const std::string& name = scenario.steps[step].name;
        std::int32_t status = saboteur.play(step);
        if (status < 0) status = saboteur.play(step);
        for (const std::string& harm : environment.takeHarm())
            ADD_FAILURE() << "Harm in " << name << " at " << harm;
        isComparable = isComparable && status == 0 && standsAs(undisturbed.readings[step], scenario.observe(), name);
    }
    scenario.finish();
}

/// The first of each kind, and the last where it says something else: that one often puts back what the first has set.
std::vector<Exchange> worthFailing(const std::vector<Exchange>& all) {
    std::vector<Exchange> chosen;
    for (const Exchange& first : all) {
        if (first.number != 0) continue;
        chosen.push_back(first);
        const auto last = std::find_if(all.rbegin(), all.rend(), [&](const Exchange& e) { return e.isOfKind(first); });
        if (last->text != first.text) chosen.push_back(*last);
    }
    return chosen;
}

std::string nameOf(const Scenario& scenario, const Disturbance& disturbance) {
    const Exchange& exchange = disturbance.exchange;
    return "step " + std::to_string(exchange.step + 1) + " (" + scenario.steps[exchange.step].name + "), " +
           exchange.resource + " " + std::string(rig::nameOf(disturbance.fault)) + ":" + exchange.text;
}

} // namespace

std::string Scenario::usualKind(std::string_view command) {
    if (command.starts_with("in A") || command.starts_with("out A")) return "";
    if (const std::size_t equals = command.find('='); equals != command.npos)
        return std::string(command.substr(0, equals + 1));
    return std::string(command.substr(0, command.find(' ', command.starts_with("dsp ") ? 4 : 0)));
}

void failThenGoOn(const Scenario& scenario) {
    setenv("K7300_TIME_SCALE", scenario.timeScale, 1); // this process has not looked at the clock, and won't
    const auto recorded = Run("undisturbed", [&] { return playUndisturbed(scenario).toText(); }).await();
    if (!recorded) return;
    const Record undisturbed = Record::fromText(*recorded);
    ASSERT_FALSE(undisturbed.exchanges.empty()) << "The steps have no exchange that could fail";

    const char* only = std::getenv("K7300_ONLY_RUN");
    std::deque<Run> runs;
    const auto awaitAllBut = [&](std::size_t count) {
        for (; runs.size() > count; runs.pop_front())
            runs.front().await();
    };
    for (const Exchange& exchange : worthFailing(undisturbed.exchanges)) {
        for (rig::Fault fault : scenario.faults) {
            const Disturbance disturbance = {exchange, fault};
            const std::string name = nameOf(scenario, disturbance);
            if (only && name.find(only) == name.npos) continue;
            awaitAllBut(only ? 0 : kRunsAtOnce - 1);
            runs.emplace_back(name, [&] {
                playDisturbed(scenario, disturbance, undisturbed);
                return std::string();
            });
        }
    }
    awaitAllBut(0);
}

} // namespace test
