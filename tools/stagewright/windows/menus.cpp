// The windows that only lead to others.
#include "tools/stagewright/model/operations.h"
#include "tools/stagewright/windows/windows.h"

namespace stagewright {

namespace {

constexpr QSize kMenuButton(185, 25);
constexpr QMargins kMenuPadding(8, 2, 8, 2);
constexpr int kMenuWidth = 358;

QPushButton* menuEntry(QPushButton* button) {
    button->setMinimumSize(kMenuButton.expandedTo(button->sizeHint().grownBy(kMenuPadding)));
    return button;
}

class frmFac : public DeviceWindow {
public:
    explicit frmFac(DeviceWindow& parent) : DeviceWindow(parent, "Micro Stagewright (Factory use only)") {
        controls_->setMinimumWidth(kMenuWidth);
        lay({menuEntry(command("Version", [this] { showVersion(*this, Mode::edit); })),
             menuEntry(command("Piezo Settings", [this] { showPiezoData(*this); })),
             menuEntry(command("Spinstand Settings", [this] { showSpinstandData(*this, Mode::edit); }))},
            {kStretch, closeButton()});
    }
};

/// The main menu. The spinstand is open for as long as it is.
class frmOpen : public DeviceWindow {
public:
    frmOpen(QWidget* parent, Device& device, const std::filesystem::path& typeFile)
        : DeviceWindow(parent, device, "Micro Stagewright : Main Menu") {
        QPushButton* check = menuEntry(command("Operation Check", [this] { checkOperation(); }));
        QPushButton* positions = menuEntry(
            command("Measurement Position Settings", [this] { showMeasurementPositions(*this, Mode::edit); }));
        service_ = hiddenGroup(command("Service Operations", [this] { showServiceOperations(*this); }),
                               command("Service Settings", [=, this] { showServiceSettings(*this, typeFile); }));
        factory_ = hiddenGroup(command("Factory Settings", [this] { frmFac(*this).run(); }),
                               command("Piezo Adjust", [this] { showPiezoAdjust(*this); }));
        controls_->setMinimumWidth(kMenuWidth);
        lay({row(
            {column({check, positions, service_, factory_}), kStretch, column({closeButton("Close"), kStretch})})});
        setMenuSize();

        toggleOn(Qt::RightButton, Level::small, Level::middle);
        toggleOn(Qt::LeftButton, Level::middle, Level::full);
    }

private:
    enum class Level { small, middle, full };

    static QWidget* hiddenGroup(QPushButton* first, QPushButton* second) {
        auto* group = new QWidget;
        group->setLayout(column({menuEntry(first), menuEntry(second)}));
        group->layout()->setContentsMargins(0, group->fontMetrics().height() / 2, 0, 0);
        return group;
    }

    void toggleOn(Qt::MouseButton button, Level lower, Level higher) {
        const auto toggle = [=, this](bool isGesture) {
            if (!isGesture || (level_ != lower && level_ != higher)) return;
            level_ = level_ == lower ? higher : lower;
            setMenuSize();
        };
        widgets::onHiddenPress(*controls_, toggle, button);
    }

    void setMenuSize() {
        service_->setVisible(level_ >= Level::middle);
        factory_->setVisible(level_ == Level::full);
    }

    void checkOperation() {
        initializeOrReset(device);
        device.probeHeadLoader();
        showOperationCheck(*this);
    }

    void unload() override { device.call(&ISpinstand::Close); }

    Level level_ = Level::small;
    QWidget* service_;
    QWidget* factory_;
};

class frmTop : public Window {
public:
    explicit frmTop(const std::filesystem::path& typeFile) : Window(nullptr, "Micro Stagewright"), typeFile_(typeFile) {
        auto* resource = new QFormLayout;
        resource->addRow("Resource", txtRsrcString);
        resource->setContentsMargins(0, fontMetrics().height(), 0, fontMetrics().height() / 2);
        QPushButton* cmdOpen = command("Open", [this] { openSpinstand(); });
        controls_->setMinimumWidth(kMenuWidth);
        lay({widgets::heading("Micro Stagewright Utility", 1.6),
             row({new QLabel("K7849A"), kStretch, new QLabel("Corvane Instruments")}), resource},
            {kStretch, cmdOpen, closeButton("Exit")});
        cmdOpen->setFocus();
    }

private:
    void openSpinstand() {
        Device device;
        device.call(&ISpinstand::Open, txtRsrcString->text().toStdString());
        device.call(&Svc::SvcInit);
        frmOpen(this, device, typeFile_).run();
    }

    const std::filesystem::path typeFile_;
    QLineEdit* const txtRsrcString = new QLineEdit("VSP::K7849A");
};

} // namespace

std::unique_ptr<QDialog> makeStartWindow(const std::filesystem::path& typeFile) {
    return std::make_unique<frmTop>(typeFile);
}

} // namespace stagewright
