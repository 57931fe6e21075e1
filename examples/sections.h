// The sections of the demonstration that have a file of their own. Each prints what it does and throws a readable text
// when something fails.
#pragma once

void errorsBesideTheTrack();
void signalBesideTheTrack();
void tracksOfTheSpinstand();
