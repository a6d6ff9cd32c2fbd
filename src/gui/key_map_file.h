// Reads key maps from two UTF-8 files. The definitions give names to numbers; the map binds keys, a section a table:
//
//     KEY_NEXT=0x19          [main]
//     KEY_ONE='1'            KEY_NEXT=PAGE_FORWARD
//     PAGE_FORWARD=103       KEY_NEXT,1=PAGE_FORWARD,10      key, flags = command, parameter
//
// A line that begins with '#' is a comment. A last line without a line break may have been cut short and is not read.
// A line that makes no sense is logged and skipped.
#pragma once

class KeyAcceleratorTableList;
class LVStream;

void readKeyMapFiles(LVStream& definitions, LVStream& map, KeyAcceleratorTableList& tables);
