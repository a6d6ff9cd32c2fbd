// The generic font families of stylesheets. The numbers stand in stored styles and in the font metadata cache.
#pragma once

enum class GenericFontFamily : int {
    Any = 0, // in a style: inherited
    Serif = 1,
    SansSerif = 2,
    Cursive = 3,
    Fantasy = 4,
    Monospace = 5,
};
