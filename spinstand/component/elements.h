// What differs between the types of spinstand: who senses the head's face and its load, which loaders there are, and
// how the piezo is described. `CSsType` is the record of one type, and builds its elements.
#pragma once

#include "interfaces/event_source.h"
#include "spinstand/component/vaq.h"

#include <memory>
#include <vector>

namespace spinstand::component {

/// What the client has lent the component. It outlasts a Close.
struct Client {
    ISpinstand* source; // of the events
    EventSource events = {};
    Ref<ISsIfModSensorCallback> sensors = {};

    HRESULT cast(SsEventType event) const { return events.cast(source, event); }
};

class IElemHeadLoader {
public:
    virtual ~IElemHeadLoader() = default;
    virtual void headLoad(bool lowered) = 0;
    virtual bool headLoad_Q() = 0;
};

class IElemFaceSensor {
public:
    virtual ~IElemFaceSensor() = default;
    /// True for the up face. The driver is told, too: its geometry follows the face.
    virtual bool senseFace() = 0;
};

struct Elements {
    std::unique_ptr<IElemFaceSensor> faceSensor;
    std::unique_ptr<IElemHeadLoader> headLoader;
    std::unique_ptr<IElemHeadLoader> tiltLoader; // null without one
    bool hasRamp = false;
};

/// One control band of the piezo.
struct PiezoControlRow {
    double lth, ta, ks, lstep, tstep;
};

struct CSsType {
    bool borrowsSensors;    // face and load are sensed by the client's head interface module
    bool mayHaveTiltOrRamp; // the driver is asked for them
    bool isLoaderLoweredAtHome;
    std::vector<PiezoControlRow> (*piezoControlData)(CVaq&);
    /// Whether the head moves with the fine positioner, and not against it.
    bool (*isResolutionPositive)(CVaq&);

    /// Throws E_FAIL for a type that the component does not serve.
    static const CSsType& of(CVaq& vaq);
    Elements createElements(CVaq& vaq, const Client& client) const;
};

} // namespace spinstand::component
