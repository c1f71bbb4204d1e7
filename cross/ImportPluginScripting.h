#pragma once

#include "cross/Globals.h"

// Imports take part in recorded actions: each leaves a descriptor of the pictures it delivered, and a played-back one
// tells how to deliver them again. The file and its settings are not in it; the user chooses them each time. Where the
// host has no descriptors, nothing here does anything.

void ValidateParameters(Globals& globals);  // puts them back to their first values if that is asked

void OpenScriptParams(Globals& globals);   // at prepare: finds the list of pictures and whether windows are wanted
void ReadScriptParams(Globals& globals);   // at start: takes the next picture of the list
void CloseScriptParams(Globals& globals);  // ends the reading, and with it the list

void CreateDescriptor(Globals& globals);           // at finish: keeps what is to be recorded of the picture
void CheckAndWriteScriptParams(Globals& globals);  // at the end: hands all that was kept to the host
