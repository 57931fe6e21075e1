// The parts of Qt that our windows are made of. It is compiled once for all programs (k7300_uses_widgets), so a file
// with windows includes this and adds only what is rare. Signals go to lambdas; no class needs the meta-object
// compiler.
#pragma once

#include <QApplication>
#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QFormLayout>
#include <QGridLayout>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QRadioButton>
#include <QStyle>
#include <QTimer>
