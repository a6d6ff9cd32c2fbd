// The settings outside the stylesheets that shape a layout: how pictures are scaled, and the modes of the whole
// process. The document hashes them to know whether its pages are still good.
#pragma once

#include <cstdint>

class ZRPropAccessor;

// How one kind of picture is scaled.
struct ImageScalingOptions {
    static constexpr int kModeNone = 0;
    static constexpr int kModeWholeSteps = 1;
    static constexpr int kModeFree = 2;

    // Takes the pair from the settings and resolves an automatic scale by the font size. True when it has changed.
    bool update(ZRPropAccessor& properties, int fontSize, bool zoomIn, bool isInline);

    bool operator==(const ImageScalingOptions&) const = default;

    int mode = kModeFree;
    int scale = 2; // the largest factor
};

struct DocumentImageScaling {
    uint32_t hash() const;

    ImageScalingOptions zoomInInline;
    ImageScalingOptions zoomInBlock;
    ImageScalingOptions zoomOutInline;
    ImageScalingOptions zoomOutBlock;
};

// How the spaces and letters of a justified line may give, in percent.
struct TextSpacing {
    bool operator==(const TextSpacing&) const = default;

    int spaceWidthScalePercent = 100;
    int spaceCondensingPercent = 50;
    int unusedSpaceThresholdPercent = 5;
    int maxAddedLetterSpacingPercent = 0;
};

// Of the font modes, the fonts that a document sees (-1: the system's only) and the resolution; on request also of the
// languages and hyphenation.
uint32_t renderSettingsHash(int documentId, bool withTextSettings);
