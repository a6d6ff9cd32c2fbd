// The engine and the application have a version and a date each. The package takes its version from here, too.
#pragma once

inline constexpr char kEngineVersion[] = "3.2.59-1";
inline constexpr char kEngineDate[] = "2026-07-20";

inline constexpr char kApplicationVersion[] = "1.0.6";
inline constexpr char kApplicationDate[] = "2026-10-22";
