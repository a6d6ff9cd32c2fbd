// The numbers by which mathematical layout asks a font for its constants (LVFont::fontMetricByIndex).
// Their order is that of the MATH table of OpenType, behind four of the font itself.
#pragma once

enum MathMetric : int {
    MathXHeight,
    MathDigitWidth,
    MathFontSuperscriptOffset,
    MathFontSubscriptOffset,

    MathRuleThickness,
    MathAxisHeight,

    MathFractionRuleThickness,
    MathFractionNumeratorShiftUp,
    MathFractionNumeratorShiftUpDisplay,
    MathFractionNumeratorGapMin,
    MathFractionNumeratorGapMinDisplay,
    MathFractionDenominatorShiftDown,
    MathFractionDenominatorShiftDownDisplay,
    MathFractionDenominatorGapMin,
    MathFractionDenominatorGapMinDisplay,

    MathStackTopShiftUp, // a fraction without a rule
    MathStackTopShiftUpDisplay,
    MathStackBottomShiftDown,
    MathStackBottomShiftDownDisplay,
    MathStackGapMin,
    MathStackGapMinDisplay,

    MathScriptPercent, // these two are no lengths: ask for them with whole pixels off
    MathScriptScriptPercent,
    MathStretchedMinHeight,

    MathAccentBaseHeight,
    MathOverscriptGapMin,
    MathUnderscriptGapMin,
    MathOverscriptExtraAscender,
    MathUnderscriptExtraDescender,

    MathUpperLimitBaselineRiseMin,
    MathUpperLimitGapMin,
    MathStretchedOverscriptShiftUp,
    MathStretchedOverscriptGapMin,
    MathLowerLimitBaselineDropMin,
    MathLowerLimitGapMin,
    MathStretchedUnderscriptShiftDown,
    MathStretchedUnderscriptGapMin,

    MathSuperscriptShiftUp,
    MathSuperscriptShiftUpCramped,
    MathSuperscriptBottomMin,
    MathSuperscriptBaselineDropMax,
    MathSubscriptShiftDown,
    MathSubscriptTopMax,
    MathSubscriptBaselineDropMin,
    MathSubSuperscriptGapMin,
    MathSuperscriptBottomMaxWithSubscript,

    MathRadicalGap,
    MathRadicalGapDisplay,
    MathRadicalRuleThickness,
    MathRadicalExtraAscender,
    MathRadicalKernBeforeDegree,
    MathRadicalKernAfterDegree,
    MathRadicalDegreeRaisePercent,

    MathMetricCount
};
static_assert(MathMetricCount == 53);
