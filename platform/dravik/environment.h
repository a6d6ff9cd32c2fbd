// What the stand-in is told from outside, and what it tells back:
//   DRAVIK_ROOT    the folder that stands for the device's "/"
//   DRAVIK_SCRIPT  a file of input (see script.h); with it there is no window
//   DRAVIK_LOG     a file that gets a line for each thing a person would notice; by default standard error
//
// DRAVIK_ROOT/dravik.ini describes the device, in lines like these, which are the defaults:
//   model=Quorvel 100A   firmware=U100A.6.11.1   hardware=desktop   width=1072   height=1448   depth=4
//   touch=1   multitasking=1   gyroscope=1   keyboard=0   display=0   battery=80   charging=0
//   orientation=0   global_orientation=-1   tilt_x=0   tilt_y=0   tilt_z=0
// and, without defaults, the actions of keys (key25=@KA_next, long25=@KA_nx10) and the texts of the theme.
#pragma once

#include <functional>
#include <string>

#include "dravik.h"

namespace dravik {

std::string environmentText(const char* name); // empty when it is not set
std::string pathInRoot(const std::string& path);
void makeParentFolders(const std::string& path);

DravikConfig* deviceFacts();
void reloadDeviceFacts();

// Line breaks in it are written as "\n".
void logLine(const std::string& line);
void logCall(const std::string& call);
void setLogListener(std::function<void(const std::string&)> listener);

} // namespace dravik
