// The front light. Its brightness and its colour both run from 0 to 100; not every device has the colour.
#pragma once

class LVDocView;

// Looks for the functions that older libraries of the device lack.
void loadOptionalSdkFunctions();
bool colorFrontLightSupported();

// The setters take any value as the nearest valid one. A brightness of 0 switches the light off.
int getFrontLightBrightness();
void setFrontLightBrightness(int value);
int getFrontLightColor(); // these two only where it is supported
void setFrontLightColor(int value);

// Tells the view's status line how the light is now; true when that has changed.
bool updateFrontLightStatus(LVDocView& view);
