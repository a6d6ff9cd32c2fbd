/*
 * Adjusts the rows and cells of a MathML table that has been laid out, so that fractions, scripts,
 * limits and accents sit where the math metrics put them. The id of the table's element picks one
 * of three placements; each measures the ink of its cells and then changes heights, baselines and
 * box positions together. Gaps are counted from the ink, not from the edges of the cells. The
 * first row's baseline serves as the table's, so it is settled only when the heights it depends on
 * are known. Notes left on the elements tell primes from other superscripts, and accents and large
 * or stretched operators from plain ones.
 */
#include "render/mathml/math_tables.h"

#include <optional>

#include "dom/document.h"
#include "dom/tree/render_box.h"
#include "graphics/fonts/font.h"
#include "render/drawing/node_drawing.h"
#include "render/mathml/formula_twins.h"
#include "render/mathml/math_element.h"
#include "render/mathml/math_names.h"
#include "render/mathml/operator_dictionary.h"
#include "render/table/table_layout.h"
#include "style/style_codes.h"
#include "style/style_metrics.h"

namespace {

using Ink = MathInk;

// Phantoms and spaces count.
std::optional<Ink> inkOf(const TableCell& cell, bool skipOwnBorder = false)
{
    // No value means that there is nothing to place, which callers keep apart from ink of zero
    // size.
    if (!cell.element)
        return std::nullopt;
    const auto measure = [&]() -> std::optional<Ink> {
        Rect insets;
        if (!measureNodeInk(cell.element, insets, true, false, skipOwnBorder))
            return std::nullopt;
        // In a cell 30 high with its baseline at 20, insets of 5 above and 4 below give an ascent
        // of 15 and a depth of 6. Depth is negative for ink that ends above the baseline. The last
        // number is how far right the cell must go for its ink to be centred.
        return Ink{cell.baseline - insets.top, cell.height - insets.bottom - cell.baseline,
                   (insets.right - insets.left) / 2};
    };
    // The border flag is part of the key, since the same cell has different ink with and without
    // its border.
    FormulaTwins* twins = cell.element->document()->formulaTwins();
    return twins && cell.twinLayout ? twins->recallOrMeasureInk(cell.twinLayout->with(skipOwnBorder), measure)
                                    : measure();
}

// Moves the box only. The numbers of the cell and its row stay, so a caller that moves content up
// or down has to adjust them itself.
void moveCell(const TableCell& cell, int right, int down)
{
    ldomRenderBoxAccess box(cell.element);
    box.setX(box.getX() + right);
    box.setY(box.getY() + down);
}

// Goes by the properties of the prefix entry, so a sign without one is no integral.
bool isIntegral(Char32 sign)
{
    const OperatorDictEntry* entry = findOperator({&sign, 1}, OperatorForm::Prefix);
    return entry && entry->properties & OperatorIntegral;
}

// How far the last character of the token leans out to the right. Where the font doesn't say, an integral sign still
// does by half its width; several in one sign lean like one.
int italicCorrectionOf(const ldomNode* token)
{
    constexpr int kItalicCorrection = 1;
    constexpr Char32 kIntegral = 0x222B;
    LVFont* font = token ? token->font() : nullptr;
    if (!font)
        return 0;
    const Char32 last = token->textContent().lastChar();
    // A correction that the font does give is final, even if it is zero; the width is used only
    // when the lookup fails.
    if (int correction = 0; font->lookupGlyph(kItalicCorrection, last, correction))
        return correction;
    GlyphMetrics glyph;
    return isIntegral(last) && font->glyphMetrics(kIntegral, glyph) ? glyph.width / 2 : 0;
}

// The base must have an element. Without the Memb note it is no embellished operator, and the null
// result then means no slant and no special limits.
ldomNode* operatorOf(const TableCell& base)
{
    return base.element->hasAttribute(AttributeId::Memb) ? mathmlCoreOperator(base.element) : nullptr;
}

// -- scripts ----------------------------------------------------------------------------------------------------------

// Distances count from the top of the table. A script is raised by lowering the base.
class ScriptPlacement {
public:
    ScriptPlacement(TableLayout& table, TableCell& base)
        : _table(table), _above(*table.rows[0]), _gap(*table.rows[1]), _below(*table.rows[2]), _base(base),
          _baseInk(inkOf(base).value_or(Ink{}))
    {
    }

    void run();

private:
    int metric(MathMetric which) const { return mathMetricOf(_base.element, which); }
    int baseline() const { return _base.alignmentHeight; }
    int subscriptBaseline() const { return _above.height + _gap.height + _below.baseline; }
    std::optional<Ink> scriptInkIn(const TableRow& row) const;

    bool hasPrimes() const;
    void placePrimes(const Ink& ink);
    void placeSuperscripts(const Ink& ink);
    void raiseSuperscriptsTo(int shift);
    void placeSubscripts(const Ink& ink, const Ink* superscripts);
    int closeUp(int distance, const Ink& superscripts, const Ink& subscripts);
    void keepApart(const Ink& superscripts, const Ink& subscripts);
    void tuckSubscriptsUnderBase();
    void lowerBase(int distance);
    void lowerSuperscripts(int distance);

    TableLayout& _table;
    TableRow& _above;
    TableRow& _gap;
    TableRow& _below;
    TableCell& _base;
    Ink _baseInk;
};

// Superscripts are placed against the base first, then subscripts, and only then is the gap
// between the two checked, as each step starts from the heights the last one left. Primes skip
// that check, since subscripts may move in under them.
void ScriptPlacement::run()
{
    _base.alignmentHeight = _base.baseline;
    _base.verticalAlignment = CellAlignment::baseline;

    const std::optional<Ink> superscripts = scriptInkIn(_above);
    const std::optional<Ink> subscripts = scriptInkIn(_below);
    const bool primes = superscripts && hasPrimes();
    if (primes)
        placePrimes(*superscripts);
    else if (superscripts)
        placeSuperscripts(*superscripts);
    if (subscripts)
        placeSubscripts(*subscripts, superscripts ? &*superscripts : nullptr);
    if (superscripts && subscripts && !primes)
        keepApart(*superscripts, *subscripts);

    // Until here this held the superscripts' baseline, which the steps above rely on. From now on
    // it is the table's.
    _above.baseline = baseline();
    // The rows together must be able to hold the base: for one 40 high over rows of 12, 0 and 15,
    // the gap gets 13.
    _gap.height += std::max(_base.height - (_above.height + _gap.height + _below.height), 0);
    tuckSubscriptsUnderBase();
}

// Takes the largest ascent and depth in the row. The base is left out because it is one of the
// first row's cells. No value means that the row has no scripts.
std::optional<Ink> ScriptPlacement::scriptInkIn(const TableRow& row) const
{
    std::optional<Ink> all;
    for (const TableCell& cell : row.cells) {
        if (const std::optional<Ink> ink = &cell == &_base ? std::nullopt : inkOf(cell))
            all = all ? Ink{std::max(all->ascent, ink->ascent), std::max(all->depth, ink->depth)} : *ink;
    }
    return all;
}

bool ScriptPlacement::hasPrimes() const
{
    return std::ranges::any_of(_above.cells, [](const TableCell& cell) {
        return cell.element && cell.element->attributeValue(AttributeId::MN) == kStandsAsInText;
    });
}

// On the baseline; the subscripts may use what is blank below them.
void ScriptPlacement::placePrimes(const Ink& ink)
{
    // The ink of primes usually ends above their baseline: with the baseline at 20 and a depth of
    // -8 the row is cut to 12, which leaves 8 for the subscripts to move into.
    _above.height = std::max(_above.baseline + ink.depth, 0);
    raiseSuperscriptsTo(0);
}

void ScriptPlacement::placeSuperscripts(const Ink& ink)
{
    const bool cramped = !_table.element->hasAttribute(AttributeId::MS);
    // The largest demand wins: the usual shift, enough to keep the foot of the ink clear of the
    // baseline, and enough not to hang too far below the top of the base. With base ink 30 high
    // and a largest drop of 4, the shift is at least 26.
    const int shift = std::max({metric(cramped ? MathSuperscriptShiftUpCramped : MathSuperscriptShiftUp),
                                ink.depth + metric(MathSuperscriptBottomMin),
                                _baseInk.ascent - metric(MathSuperscriptBaselineDropMax)});
    raiseSuperscriptsTo(shift);
}

void ScriptPlacement::raiseSuperscriptsTo(int shift)
{
    // With the baselines at 30 and 12 the scripts are raised by 18. If the shift is to be 10, they
    // go down by 8; if it is to be 25, the base goes down by 7. Nothing is moved up, so no height
    // gets smaller.
    const int tooHigh = baseline() - _above.baseline - shift;
    if (tooHigh > 0)
        lowerSuperscripts(tooHigh);
    else
        lowerBase(-tooHigh);
}

void ScriptPlacement::placeSubscripts(const Ink& ink, const Ink* superscripts)
{
    // Mirrors the superscripts: the usual shift, enough to keep the top of the ink from reaching
    // too far above the baseline, and enough to get below the foot of the base.
    const int shift = std::max({metric(MathSubscriptShiftDown), ink.ascent - metric(MathSubscriptTopMax),
                                _baseInk.depth + metric(MathSubscriptBaselineDropMin)});
    // If negative, the subscripts are too low by that much. Lowering the base cures this, but it
    // also raises the superscripts in relation to it, so closeUp is tried first when there are
    // any.
    const int tooHigh = shift - (subscriptBaseline() - baseline());
    if (tooHigh > 0)
        _gap.height += tooHigh;
    else
        lowerBase(superscripts ? closeUp(-tooHigh, *superscripts, ink) : -tooHigh);
}

// Moves the subscripts up into what is blank between both, or a lower base would leave the superscripts too high.
// Returns how much of the distance is left.
int ScriptPlacement::closeUp(int distance, const Ink& superscripts, const Ink& subscripts)
{
    // With 5 to close, 3 blank above and 4 blank below, the upper row gives 3, the lower 2, and
    // nothing is left for the base. Row height, baseline and the cells' alignment shrink together
    // in the lower row, or its cells would lose their common baseline.
    const int blankAbove = std::max(_above.height - std::max(_above.baseline + superscripts.depth, 0), 0);
    const int blankBelow = std::max(_below.baseline - subscripts.ascent, 0);
    const int fromAbove = std::min(distance, blankAbove);
    const int fromBelow = std::min(distance - fromAbove, blankBelow);
    _above.height -= fromAbove;
    _below.height -= fromBelow;
    _below.baseline -= fromBelow;
    for (TableCell& cell : _below.cells)
        cell.alignmentHeight -= fromBelow;
    return distance - fromAbove - fromBelow;
}

void ScriptPlacement::keepApart(const Ink& superscripts, const Ink& subscripts)
{
    const int superscriptFoot = _above.baseline + superscripts.depth;
    const int missing = metric(MathSubSuperscriptGapMin) - (subscriptBaseline() - subscripts.ascent - superscriptFoot);
    if (missing <= 0)
        return;
    const int roomToRise = metric(MathSuperscriptBottomMaxWithSubscript) - (baseline() - superscriptFoot);
    // The gap grows by all that is missing, while the base goes down only as far as the
    // superscripts may still rise. With 6 missing and room for 4, the superscripts rise by 4
    // against the base and the subscripts sink by 2. The early return keeps the bounds of the
    // clamp in order.
    lowerBase(std::clamp(roomToRise, 0, missing));
    _gap.height += missing;
}

void ScriptPlacement::tuckSubscriptsUnderBase()
{
    const int correction = italicCorrectionOf(operatorOf(_base));
    if (correction <= 0)
        return;
    for (const TableCell& cell : _below.cells) {
        // Scripts in columns before the base stand on its left, where the slant doesn't matter,
        // and stay where they are.
        if (cell.element && cell.firstColumn() >= _base.firstColumn())
            moveCell(cell, -correction, 0);
    }
}

// Height and alignment grow alike, so the new room lies above the base and what is below its
// baseline stays the same.
void ScriptPlacement::lowerBase(int distance)
{
    _base.alignmentHeight += distance;
    _base.height += distance;
}

void ScriptPlacement::lowerSuperscripts(int distance)
{
    _above.baseline += distance;
    _above.height += distance;
    for (TableCell& cell : _above.cells) {
        // The base shares this row but has an alignment of its own, against which the superscripts
        // are being moved.
        if (&cell != &_base)
            cell.alignmentHeight += distance;
    }
}

void placeScripts(TableLayout& table)
{
    std::vector<TableCell>& cells = table.rows.front()->cells;
    // The base is known by its rowspan alone. Without one, or with an empty one, the table stays
    // as it was laid out.
    const auto base = std::ranges::find_if(cells, [](const TableCell& cell) { return cell.rowspan > 1; });
    if (base != cells.end() && base->element)
        ScriptPlacement(table, *base).run();
}

// -- rows of one cell -------------------------------------------------------------------------------------------------

void growRow(TableRow& row, int distance)
{
    // The distance may be negative. The room is added or taken at the foot, so the baseline needs
    // no change.
    row.height += distance;
    row.cells.front().height += distance;
}

// -- fractions --------------------------------------------------------------------------------------------------------

class FractionPlacement {
public:
    explicit FractionPlacement(TableLayout& table)
        : _fraction(table.element), _upper(*table.rows[0]), _lower(*table.rows[1]), _numerator(_upper.cells.front()),
          _denominator(_lower.cells.front())
    {
    }

    void run();

private:
    // Each of these metrics is followed by its value for display style.
    int metric(MathMetric which) const
    {
        return mathMetricOf(_fraction, MathMetric(which + (_fraction->hasAttribute(AttributeId::MD) ? 1 : 0)));
    }
    void stackWithoutBar();
    void placeAroundBar(int thickness);
    static void growPart(TableRow& row, int distance);

    const ldomNode* _fraction;
    TableRow& _upper;
    TableRow& _lower;
    TableCell& _numerator;
    TableCell& _denominator;
};

void FractionPlacement::run()
{
    if (!_numerator.element || !_denominator.element)
        return;
    // The width of the border decides on the layout: a fraction whose denominator has no top
    // border is a plain stack.
    const int thickness = getBorderWidth(_denominator.element, kBorderTop);
    if (thickness < 1)
        stackWithoutBar();
    else
        placeAroundBar(thickness);
}

void FractionPlacement::stackWithoutBar()
{
    const int up = metric(MathStackTopShiftUp);
    const int shifts = up + metric(MathStackBottomShiftDown);
    const int least =
        inkOf(_numerator).value_or(Ink{}).depth + metric(MathStackGapMin) + inkOf(_denominator).value_or(Ink{}).ascent;
    // If the ink needs more than the usual shifts, the surplus is shared. With shifts of 10 up and
    // 8 down and 24 needed, the baselines end up 24 apart, and the table's lies 10 + 3 = 13 below
    // the numerator's.
    const int betweenBaselines = std::max(shifts, least);

    growPart(_upper, betweenBaselines - (_numerator.height - _numerator.baseline + _denominator.baseline));
    _upper.baseline = _numerator.baseline + up + (betweenBaselines - shifts) / 2;
}

// The bar is the top border of the denominator, and lies on the axis.
void FractionPlacement::placeAroundBar(int thickness)
{
    // Asked for without metric(), which might add one and so read the metric after it. With the
    // axis at 6 and a bar of 2, the top of the bar is 7 above the baseline.
    const int barTop = mathMetricOf(_fraction, MathAxisHeight) + thickness / 2; // above the baseline
    if (const std::optional<Ink> ink = inkOf(_numerator)) {
        // Counts from the numerator's baseline to the top of the bar, which is where the upper row
        // ends.
        const int aboveBar =
            std::max(metric(MathFractionNumeratorShiftUp) - barTop, ink->depth + metric(MathFractionNumeratorGapMin));
        growPart(_upper, aboveBar - (_numerator.height - _numerator.baseline));
    }
    // The border is left out of the ink, or the bar itself would count as the top of the
    // denominator.
    if (const std::optional<Ink> ink = inkOf(_denominator, true)) {
        // Counts from the top of the bar, so the thickness is added to the gap below it.
        const int belowBar = std::max(ink->ascent + metric(MathFractionDenominatorGapMin) + thickness,
                                      barTop + metric(MathFractionDenominatorShiftDown));
        const int distance = belowBar - _denominator.baseline;
        growPart(_lower, distance);
        ldomRenderBoxAccess box(_denominator.element);
        // The new room belongs between the bar and the content. The border stays at the top of the
        // box and only the inner part goes down.
        box.setInnerBoxY(box.getInnerBoxY() + distance);
    }
    // Has to follow the growth of the upper row, whose foot is the top of the bar.
    _upper.baseline = _upper.height + barTop;
}

// The box grows along with row and cell, so that all three keep the same foot.
void FractionPlacement::growPart(TableRow& row, int distance)
{
    growRow(row, distance);
    ldomRenderBoxAccess box(row.cells.front().element);
    box.setHeight(box.getHeight() + distance);
}

// -- limits and accents -----------------------------------------------------------------------------------------------

// Makes the row as high as its ink, which it returns.
Ink trimRowToInk(TableRow& row)
{
    TableCell& cell = row.cells.front();
    const std::optional<Ink> ink = inkOf(cell);
    if (!ink) {
        row.height = cell.height = 0;
        return {};
    }
    // In a cell 30 high with its baseline at 20, ink of 12 above and 3 below leaves 8 empty at the
    // top: the content moves up by 8, and the row becomes 15 high with its baseline at 12. The
    // cell's own baseline is not updated, so the ink can't be measured again afterwards and later
    // steps count from the row's.
    const int emptyAbove = cell.baseline - ink->ascent;
    growRow(row, ink->ascent + ink->depth - cell.height);
    row.baseline -= emptyAbove;
    moveCell(cell, 0, -emptyAbove);
    return *ink;
}

// Unlike growRow this puts the room at the top, so baseline and content go down with it.
void addRoomAbove(TableRow& row, int distance)
{
    growRow(row, distance);
    row.baseline += distance;
    moveCell(row.cells.front(), 0, distance);
}

// The token of a base that is one character.
const ldomNode* singleLetterOf(ldomNode* base)
{
    const ldomNode* text = base->firstTextDescendant();
    return text && text == base->lastTextDescendant() && text->textContent().length() == 1 ? text->parentNode()
                                                                                           : nullptr;
}

// Sets the scripts above and below one base, each in a row of one cell. The base row must have
// been trimmed to its ink beforehand, since its edges are taken for those of the ink.
class UnderOverPlacement {
public:
    UnderOverPlacement(const ldomNode* element, TableRow& baseRow)
        : _element(element), _baseRow(baseRow), _base(baseRow.cells.front()), _operator(operatorOf(_base)),
          _isLarge(_operator && _operator->hasAttribute(AttributeId::Mlargeop)),
          _isStretchy(_operator && _operator->attributeValue(AttributeId::Mtransform) == kStretchHorizontally)
    {
    }

    void placeOverscript(TableRow& row);
    void placeUnderscript(TableRow& row);

private:
    int metric(MathMetric which) const { return mathMetricOf(_element, which); }
    bool isAccent(uint16_t noteId, uint16_t attributeId) const
    {
        return _element->hasAttribute(noteId) || isMathAttributeTrue(_element, attributeId);
    }
    int slantShift(bool accent) const;
    int limitGap(int usualGap, MathMetric baselineShift, MathMetric gapMin, int inkTowardsBase) const;

    const ldomNode* _element;
    TableRow& _baseRow;
    TableCell& _base;
    const ldomNode* _operator;
    bool _isLarge;
    bool _isStretchy;
};

void UnderOverPlacement::placeOverscript(TableRow& row)
{
    const bool accent = isAccent(AttributeId::Maccent, AttributeId::accent);
    const Ink ink = trimRowToInk(row);
    const int depth = ink.depth;
    moveCell(row.cells.front(), slantShift(accent) + (accent ? ink.toMiddle : 0), 0); // a mark hangs over its left edge

    // Accents are meant for bases of a certain height, and a lower one gets the difference as a
    // gap: with 12 wanted and ink of 9 the gap is 3. Over a taller base 1 is left.
    int gap = accent ? std::max(metric(MathAccentBaseHeight) - _baseRow.baseline, 1) : metric(MathOverscriptGapMin);
    if (_isLarge)
        gap = limitGap(gap, MathUpperLimitBaselineRiseMin, MathUpperLimitGapMin, depth);
    else if (_isStretchy)
        gap = limitGap(gap, MathStretchedOverscriptShiftUp, MathStretchedOverscriptGapMin, depth);
    if (!accent)
        addRoomAbove(row, metric(MathOverscriptExtraAscender));
    addRoomAbove(_baseRow, gap);
    // Needs the final height of this row and the base row's baseline with the gap included, so it
    // stays last.
    row.baseline = row.height + _baseRow.baseline; // the first row's is the table's
}

void UnderOverPlacement::placeUnderscript(TableRow& row)
{
    const bool accent = isAccent(AttributeId::Maccentunder, AttributeId::accentunder);
    const int ascent = trimRowToInk(row).ascent;
    // The opposite way to an overscript: a correction of 6 moves the upper script 3 to the right
    // and the lower one 3 to the left.
    moveCell(row.cells.front(), -slantShift(accent), 0);

    int gap = accent ? 1 : metric(MathUnderscriptGapMin);
    if (_isLarge && !accent)
        gap = limitGap(gap, MathLowerLimitBaselineDropMin, MathLowerLimitGapMin, ascent);
    else if (_isStretchy && !accent)
        gap = limitGap(gap, MathStretchedUnderscriptShiftDown, MathStretchedUnderscriptGapMin, ascent);
    if (!accent)
        growRow(row, metric(MathUnderscriptExtraDescender));
    // The gap goes below the base, so the table's baseline, already set by an overscript, still
    // holds.
    growRow(_baseRow, gap);
}

// Scripts follow the slant of an operator, accents also that of a letter.
int UnderOverPlacement::slantShift(bool accent) const
{
    const ldomNode* token = _operator ? _operator : accent ? singleLetterOf(_base.element) : nullptr;
    return std::max(italicCorrectionOf(token) / 2, 0);
}

int UnderOverPlacement::limitGap(int usualGap, MathMetric baselineShift, MathMetric gapMin, int inkTowardsBase) const
{
    const int shift = metric(baselineShift);
    // The metric counts to the script's baseline, so the ink that reaches towards the base is
    // taken off: 10 with ink of 2 gives 8. With ink of 9 only 1 would be left, and a least gap of
    // 3 applies. A metric of zero stands for none, and the usual gap is used.
    return std::max(shift != 0 ? shift - inkTowardsBase : usualGap, metric(gapMin));
}

void placeUnderOver(TableLayout& table)
{
    if (std::ranges::any_of(table.rows, [](const auto& row) { return !row->cells.front().element; }))
        return;
    // An munder starts with its base; in the other two the overscript comes first.
    const size_t baseIndex = table.mathElementId == ElementId::munder ? 0 : 1;
    trimRowToInk(*table.rows[baseIndex]);

    UnderOverPlacement placement(table.element, *table.rows[baseIndex]);
    if (table.mathElementId != ElementId::munder)
        placement.placeOverscript(*table.rows.front());
    if (table.mathElementId != ElementId::mover)
        placement.placeUnderscript(*table.rows[baseIndex + 1]);
}

} // namespace

// The rows and cells that a placement indexes must exist. A table with any other id is left
// unchanged.
void mathmlPlaceTableCells(TableLayout& table)
{
    if (table.mathElementId == ElementId::mfrac)
        FractionPlacement(table).run();
    else if (isMathUnderOverId(table.mathElementId))
        placeUnderOver(table);
    else if (isMathScriptId(table.mathElementId))
        placeScripts(table);
}
