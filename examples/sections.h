// The sections of the tour of the drivers that have a file of their own. Each prints what it does and throws a readable
// text when something fails.
#pragma once

void errorsBesideTheTrack();
/// A program of its own, under another name. It ends the process when something fails.
extern "C" int firstProgram();
void profileOfATrack();
void signalBesideTheTrack();
void tracksOfTheSpinstand();
