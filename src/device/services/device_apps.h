// The device's own applications, which take over the screen while the reader waits for them.
#pragma once

#include "core/text/string_classes.h"

// Runs the program until it ends, then redraws the screen. The path is the real one, see devicePath.
void qvLaunchWaitBinary(const char* path, const char* first = "", const char* second = "", const char* third = "");

void launchBrowser(const String32& url);
// Searches the web for a word of the book. The "[LANG]" of the template becomes the book's language, else the device's.
void launchSearchBrowser(const String32& urlTemplate, const String32& word);
// Its address. Nothing that the book says can change the site or reach a script unescaped.
String32 searchUrl(const String32& urlTemplate, const String32& bookLanguage, const String32& word);

bool isNetworkConnected();
bool qvNetwork(const char* mode); // "connect": has the device go online; true when it is then
