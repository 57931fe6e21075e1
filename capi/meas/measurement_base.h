// All that a job may use: the core, the job thread, the settings, the repertoire of primitives, and objects that
// outlive single jobs. It has no lock: the session touches it only while no job runs, and a job only while it runs.
#pragma once

#include "capi/meas/job_runner.h"
#include "capi/meas/primitive_set.h"
#include "capi/meas/settings/settings.h"

#include <memory>
#include <typeindex>
#include <utility>
#include <vector>

namespace capi {

class CTkr7300MeasBase {
public:
    Core& core;
    JobRunner runner;
    Settings settings;

    /// Fails with tkr7300_ERROR_NOT_INIT after a reset that could not make the set again.
    CMeasPrimitiveSet& primitives();

    /// The session's one object of a type, such as a standing job or the compensation. It is made from this object
    /// when it is first asked for, and lives until the next reset.
    template <typename Kept>
    Kept& kept() {
        if (Kept* present = keptIfAny<Kept>()) return *present;
        const auto made = std::make_shared<Kept>(*this);
        kept_.emplace_back(typeid(Kept), made);
        return *made;
    }
    template <typename Kept>
    Kept* keptIfAny() const {
        return static_cast<Kept*>(findKept(typeid(Kept)));
    }

    /// Where the narrow-band amplitude is taken.
    double narrowBandTaaFrequencyQ();
    double narrowBandTaaOptSaFrequencyQ();

protected:
    CTkr7300MeasBase(Core& core, JobRunner::ErrorSink errorSink) : core(core), runner(core, std::move(errorSink)) {}
    ~CTkr7300MeasBase() { releaseSharedObjects(); }

    void loadDefaults();
    /// Gives back all that lives in the core, which must happen before the core is reset or closed.
    void releaseSharedObjects() noexcept;

private:
    void* findKept(std::type_index) const;

    std::unique_ptr<CMeasPrimitiveSet> primitives_;
    std::vector<std::pair<std::type_index, std::shared_ptr<void>>> kept_; // each may use those before it
};

} // namespace capi
