// What a crash still does: delete the registered clean-up file and leave a line in the log.
// Nothing in the reader calls it.
#pragma once

// Once per process; later calls do nothing.
void installFatalSignalHandlers();

// The handler: passes the signal on to the action that was there before.
void zr_sigaction(int signal);
