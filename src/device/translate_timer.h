// The dictionary looks a word up once the selection has rested on it for a second: QV_CMD_DICTIONARY_DONE is sent then.
// The dictionary's dialog starts the wait, the window manager ends it when the reader moves on.
#pragma once

void startTranslateTimer(); // anew, when it runs already
void cancelTranslateTimer();
