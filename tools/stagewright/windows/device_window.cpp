#include "tools/stagewright/windows/device_window.h"

#include "tools/widgets/dialogs.h"

#include <optional>
#include <stdexcept>
#include <utility>

namespace stagewright {

using widgets::Acts;

namespace {

constexpr char kFileFilter[] = "Text Files(*.csv);;All Files(*)";

void showState(UserProperty& indicator, const State& state) {
    if (indicator.value() == Variant(state.text)) return;
    indicator.setValue(state.text);
    QPalette colours;
    colours.setBrush(QPalette::Base, colours.window());
    if (state.tone != Tone::plain) {
        colours.setColor(QPalette::Base, state.tone == Tone::alarm ? QColor(kAlarmColour) : QColor(0xFFD54F));
        colours.setColor(QPalette::Text, state.tone == Tone::alarm ? Qt::white : Qt::black);
    }
    indicator.text().field().setPalette(colours);
}

} // namespace

PropertyGrid* newGrid() { return new PropertyGrid(Acts::forProgramToo); }

void lock(UserProperty& field) {
    field.setLocked(true);
    field.text().field().setFocusPolicy(Qt::ClickFocus); // to copy from; Tab passes it by
}

void widen(UserProperty& field) {
    constexpr int kLongestText = 32; // of the settings memory
    field.text().field().setMinimumWidth(widgets::digitsWide(kLongestText));
}

UserProperty* newCell(const QString& name, const Format& format, const Action& changeValue) {
    auto* cell = new UserProperty(format, Acts::forProgramToo, changeValue);
    cell->text().field().setAccessibleName(name);
    cell->list().setAccessibleName(name);
    return cell;
}

UserProperty* newIndicator(const QString& name) {
    UserProperty* indicator = newCell(name);
    lock(*indicator);
    return indicator;
}

UserProperty* addIndicator(PropertyGrid* grid, const QString& caption, const Format& format) {
    UserProperty& indicator = grid->add(caption, format);
    lock(indicator);
    return &indicator;
}

void offer(widgets::ChoiceList& list, const Choices& choices) {
    for (const auto& [id, name] : choices)
        list.add(QString::fromStdString(name), id);
}

Fields::Fields(DeviceWindow& window, Setting setting, Commit commit, Mode mode)
    : window_(window), setting_(std::move(setting)), commit_(setting_.set ? commit : Commit::locked),
      isLocked_(commit_ == Commit::locked || mode == Mode::viewOnly) {}

Fields& Fields::add(PropertyGrid* grid, const QString& caption, const Format& format) {
    adopt(&grid->add(caption, format, [this] { commit(); }));
    return *this;
}

UserProperty* Fields::addCell(const QString& name, const Format& format) {
    return adopt(newCell(name, format, [this] { commit(); }));
}

Fields& Fields::skip() {
    fields_.push_back(nullptr);
    return *this;
}

UserProperty* Fields::adopt(UserProperty* field) {
    if (isLocked_) lock(*field);
    return fields_.emplace_back(field);
}

Values Fields::values() const {
    if (shown_.empty()) throw std::runtime_error("The values have not been read from the spinstand.");
    Values values = shown_;
    for (std::size_t i = 0; i < fields_.size(); ++i)
        if (fields_[i]) values[i] = fields_[i]->value();
    return values;
}

void Fields::send() const { setting_.set(window_.device, values()); }

void Fields::show() {
    attempt(window_.report, [this] {
        try {
            put(setting_.get(window_.device));
        } catch (...) {
            put(Values(fields_.size())); // an entry that stayed would look as if the device had taken it
            shown_.clear();
            throw;
        }
        if (changed) changed();
    });
}

void Fields::put(const Values& values) {
    if (values.size() < fields_.size()) throw std::runtime_error("The driver gave too few values.");
    shown_ = values;
    for (std::size_t i = 0; i < fields_.size(); ++i)
        if (fields_[i]) fields_[i]->setValue(values[i]);
}

void Fields::commit() {
    if (commit_ == Commit::locked) return;
    if (shown_.empty()) return window_.act([this] { show(); });
    if (commit_ == Commit::waitsForButton) {
        if (changed) attempt(ignore, changed);
        return;
    }
    bool isTaken = false;
    const Action work = [&] {
        send();
        isTaken = true;
    };
    window_.act(work, [&] {
        if (!isTaken || commit_ == Commit::sendsAndReadsBack) show();
    });
}

DeviceWindow::DeviceWindow(QWidget* parent, Device& device, const QString& title, Mode mode)
    : Window(parent, title), device(device), mode(mode) {}

Fields& DeviceWindow::bind(const Setting& setting, Commit commit) {
    Fields& fields = fields_.emplace_back(*this, setting, commit, mode);
    display([&fields] { fields.show(); });
    return fields;
}

Properties DeviceWindow::entriesOf(Properties (*list)(const Device&)) {
    Properties properties;
    attempt(report, [&] { properties = list(device); });
    return properties;
}

PropertyGrid* DeviceWindow::gridOf(std::span<const Property> properties, int digits) {
    PropertyGrid* grid = newGrid();
    for (const auto& [name, setting, unit, choices] : properties) {
        const Format format = {.unit = QString::fromStdString(unit), .digits = digits};
        offer(bind(setting).add(grid, QString::fromStdString(name), format)[0].list(), choices);
    }
    return grid;
}

QBoxLayout* DeviceWindow::twoColumnsOf(std::span<const Property> properties, int digits) {
    const std::size_t left = (properties.size() + 1) / 2;
    return sideBySide({gridOf(properties.first(left), digits), gridOf(properties.subspan(left), digits)});
}

widgets::CheckBox* DeviceWindow::checkBox(const QString& text, const Setting& setting, bool whenChecked) {
    auto* box = new widgets::CheckBox(text, Acts::forProgramToo, [=, this](bool isChecked) {
        act([&] { setting.set(device, {isChecked == whenChecked}); });
    });
    box->setEnabled(mode == Mode::edit);
    display([=, this] { box->choose(setting.get(device).at(0) == Variant(whenChecked)); });
    return box;
}

Action DeviceWindow::watch(const Sensor& sensor, const std::vector<UserProperty*>& indicators,
                           const Report& onFailure) {
    return display([=, this] {
        // The indicators first: they must not show what is past behind the message.
        std::optional<Message> failure;
        const States states = sensor.read(device, [&](const Message& message) { failure = message; });
        for (std::size_t i = 0; i < indicators.size(); ++i)
            showState(*indicators[i], states.at(i));
        if (failure) onFailure(*failure);
    });
}

Action DeviceWindow::display(const Action& routine) {
    return displays_.emplace_back([this, routine] { attempt(report, routine); });
}

void DeviceWindow::refresh() {
    for (const Action& routine : displays_)
        routine();
}

QPushButton* DeviceWindow::importButton(const Section& section) {
    return command("Import", [this, &section] {
        const auto file = widgets::askFileToOpen(this, QString("Import ") + section.subject, kFileFilter);
        if (!file) return;
        importConfigFile(device, section, file->toStdString(), report);
        refresh();
    });
}

QPushButton* DeviceWindow::exportButton(const Section& section) {
    return command("Export", [this, &section] {
        const auto file = widgets::askFileToSave(this, QString("Export ") + section.subject, kFileFilter, "csv",
                                                 widgets::Existing::isAddedTo);
        if (file) exportConfigFile(device, section, file->toStdString(), report);
    });
}

QPushButton* DeviceWindow::cancelButton(const std::vector<Setting>& settings) {
    std::vector<std::pair<Setting, Values>> kept;
    attempt(report, [&] {
        for (const Setting& setting : settings)
            kept.emplace_back(setting, setting.get(device));
    });
    return widgets::button("Cancel", [this, kept] {
        act([&] {
            for (const auto& [setting, values] : kept)
                setting.set(device, values);
        });
        reject();
    });
}

void DeviceWindow::layStored(Controls contents, const Section& section, HRESULT (Svc::*save)(),
                             HRESULT (Svc::*recall)()) {
    if (mode == Mode::viewOnly) return lay(contents, {hint("View only"), kStretch, closeButton()});
    contents.push_back(hint(kSaveHint));
    lay(contents, {importButton(section), exportButton(section), kStretch,
                   command("Recall", calling(recall), refreshing), command("Save", calling(save)), closeButton()});
}

} // namespace stagewright
