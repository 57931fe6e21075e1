// A window on the open spinstand. It binds its controls to settings and sensors, and keeps no values of its own: what
// the operator commits is sent, and refresh() reads everything again.
#pragma once

#include "tools/stagewright/model/config_file.h"
#include "tools/stagewright/model/settings.h"
#include "tools/stagewright/model/states.h"
#include "tools/stagewright/windows/window.h"
#include "tools/widgets/fields.h"

#include <deque>
#include <span>
#include <vector>

namespace stagewright {

using widgets::Format;
using widgets::PropertyGrid;
using widgets::UserProperty;

inline const Format kMetresAsMm = {"mm", 0.001}, kMetresAsUm = {"um", 1e-6}, kMm = {"mm"}, kDegrees = {"deg"},
                    kRpm = {"rpm"};

inline constexpr char kSaveHint[] = "Changes take effect at once, but a reset drops those that are not saved.";

enum class Mode { edit, viewOnly };

/// What a commit in a field does.
enum class Commit {
    sendsAndReadsBack,
    sends, // and reads back only after a failure
    waitsForButton,
    locked,
};

PropertyGrid* newGrid();
void lock(UserProperty& field);
/// For a serial number or a revision.
void widen(UserProperty& field);
/// An editor without a caption, for a layout of one's own. `name` is what a screen reader calls it.
UserProperty* newCell(const QString& name, const Format& format = {}, const Action& changeValue = {});
UserProperty* newIndicator(const QString& name);
UserProperty* addIndicator(PropertyGrid* grid, const QString& caption, const Format& format = {});
void offer(widgets::ChoiceList& list, const Choices& choices);

class DeviceWindow;

/// The fields that show the values of one setting, added in their order. All are sent together.
class Fields {
public:
    Fields(DeviceWindow& window, Setting setting, Commit commit, Mode mode);

    Fields& add(PropertyGrid* grid, const QString& caption, const Format& format = {});
    UserProperty* addCell(const QString& name, const Format& format = {});
    /// The next value has no field, and goes back to the device as it came.
    Fields& skip();
    UserProperty& operator[](std::size_t index) const { return *fields_.at(index); }

    /// As the operator has left them.
    Values values() const;
    void send() const;
    /// What can't be read is left blank.
    void show();
    /// For what follows from the values: runs when they have been shown or entered.
    Action changed;

private:
    UserProperty* adopt(UserProperty* field);
    void put(const Values& values);
    void commit();

    DeviceWindow& window_;
    const Setting setting_;
    const Commit commit_;
    const bool isLocked_;
    std::vector<UserProperty*> fields_;
    Values shown_;
};

class DeviceWindow : public Window {
public:
    Device& device;
    const Mode mode;

    Fields& bind(const Setting& setting, Commit commit = Commit::sendsAndReadsBack);

protected:
    DeviceWindow(QWidget* parent, Device& device, const QString& title, Mode mode = Mode::edit);
    DeviceWindow(DeviceWindow& parent, const QString& title, Mode mode = Mode::edit)
        : DeviceWindow(&parent, parent.device, title, mode) {}

    /// The work of a handler that is one call of the driver.
    template <typename Method, typename... Arguments>
    Action calling(Method method, Arguments... arguments) {
        return [=, this] { device.call(method, arguments...); };
    }

    /// One of the driver's lists; empty after a failure, which is reported.
    Properties entriesOf(Properties (*list)(const Device&));
    PropertyGrid* gridOf(std::span<const Property> properties, int digits = Format().digits);
    QBoxLayout* twoColumnsOf(std::span<const Property> properties, int digits = Format().digits);
    /// Checked when the setting is `whenChecked`.
    widgets::CheckBox* checkBox(const QString& text, const Setting& setting, bool whenChecked = true);
    /// Gives the routine that shows the sensor's states in the indicators, as far as there are any.
    Action watch(const Sensor& sensor, const std::vector<UserProperty*>& indicators, const Report& onFailure);

    /// Adds a routine to those of refresh(), and gives it back in a form that reports its failure.
    Action display(const Action& routine);
    void refresh();
    const Action refreshing = [this] { refresh(); };
    void load() override { refresh(); }

    QPushButton* importButton(const Section& section);
    QPushButton* exportButton(const Section& section);
    /// Closes the window after it has put the settings back to what they are now.
    QPushButton* cancelButton(const std::vector<Setting>& settings);
    /// Lays out a window whose settings have a place in the settings memory, with all buttons that its mode allows.
    void layStored(Controls contents, const Section& section, HRESULT (Svc::*save)(), HRESULT (Svc::*recall)());

private:
    std::deque<Fields> fields_;
    std::vector<Action> displays_;
};

} // namespace stagewright
