// A plug-in that Qt loads into a program with windows, for runUntilWindow(). It prints the title of each window that
// shows, and ends the program's event loop at the one that it waits for.
#include <QEvent>
#include <QGenericPlugin>
#include <QGuiApplication>
#include <QTimer>
#include <QWindow>

#include <cstdio>
#include <cstdlib>

class WindowWatcher : public QGenericPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QGenericPluginFactoryInterface_iid FILE "window_watcher.json")

public:
    QObject* create(const QString&, const QString& title) override {
        awaited_ = title;
        qApp->installEventFilter(this);
        return new QObject; // Qt deletes it
    }

    bool eventFilter(QObject* receiver, QEvent* event) override {
        const auto* window = event->type() == QEvent::Show ? qobject_cast<QWindow*>(receiver) : nullptr;
        if (!window) return false;
        std::puts(qPrintable(window->title()));
        std::fflush(stdout);
        if (window->title() == awaited_)
            QTimer::singleShot(0, [] { QCoreApplication::exit(EXIT_SUCCESS); });
        else if (window->isModal())
            std::_Exit(EXIT_FAILURE); // nobody would answer it
        return false;
    }

private:
    QString awaited_;
};

#include "window_watcher.moc"
