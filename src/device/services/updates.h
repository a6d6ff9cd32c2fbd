// Lets the updater of net/ work in this reader. Called once at start-up, before any timer runs.
#pragma once

void setUpUpdates();
