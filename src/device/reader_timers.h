// The work that is done between events, in slices short enough never to delay a page turn: saving the place, drawing
// the next page ahead, writing the book's cache file, watching the front light.
#pragma once

// -- the reading checkpoint -------------------------------------------------------------------------------------------

void scheduleReaderCheckpoint(); // 1.5 s after the last move, and at most 15 s after the first
void noteUnsavedBookmarks();     // counts as a move
void cancelReaderCheckpoint();
void saveReadingCheckpoint(); // now

// -- the neighbouring page --------------------------------------------------------------------------------------------

void schedulePagePrefetch();
void cancelPagePrefetch();

// -- the cache file ---------------------------------------------------------------------------------------------------

void scheduleCacheSaving();
void cancelCacheSaving();

// -- while the reader is shown ----------------------------------------------------------------------------------------

// The watches on the front light and on tilting, the saving of the cache and the look for updates.
void startStatusTimers();
void stopStatusTimers();
