/*
 * Sets up the shared empty cell before any dynamic initialisation.
 */
#include "core/ref.h"

constinit LVRefCell nullRefCell = {1, nullptr};
