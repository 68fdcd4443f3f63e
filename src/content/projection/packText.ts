import {
  autofitFontSize,
  largestPassing,
  textFitsBox,
  type BreakPreference,
  type PackConstraints,
} from '../pour/textFit.ts'
import { measureInSlot, usableBox, type Measurer, type TextSlot } from '../pour/textSlots.ts'
import { cutBefore, splitSentences, tokenizeWords, type Span } from '../pour/wordTokens.ts'
import { isShownUnit, textOfUnit, trimUnit, type DegradedFlag, type Unit } from './prepareBlocks.ts'

export interface PackInput {
  /** One for each block, or for the part of it that is to be packed. */
  units: readonly Unit[]
  box: TextSlot
  constraints: PackConstraints
  measure: Measurer
  streaming: boolean
  /** Ids of blocks that begin a slide. */
  forcedBreaks?: ReadonlySet<string>
  /** So many blocks on each slide wherever they fit at all; 0 for all up to the next forced break. */
  blocksPerSlide?: number | undefined
}
export interface PackedSlide {
  /** One for each block, with the place of its words in `text`. */
  units: (Unit & { at: number })[]
  text: string
  fontSize: number
  lines: number
  flags: DegradedFlag[]
}

const slideCap = 500
/** Down to this share of the full size, words that belong together share a slide. */
const freshSlideShare = 0.75

/** Verses run on; every other block begins a line. */
function joinUnits(units: readonly Unit[]): Pick<PackedSlide, 'units' | 'text'> {
  const merged: Unit[] = []
  for (const unit of units) {
    const last = merged.at(-1)
    if (last?.block === unit.block) merged[merged.length - 1] = { ...last, end: unit.end }
    else merged.push(unit)
  }
  let text = ''
  const placed = merged.map((unit, index) => {
    if (index) text += ['verse', 'sentence'].includes(unit.block.kind) ? ' ' : '\n'
    const at = text.length
    text += textOfUnit(unit)
    return { ...unit, at }
  })
  return { units: placed, text }
}

const lineSpans = (text: string): Span[] =>
  Array.from(text.matchAll(/.*\S.*/g), ({ 0: line, index }) => ({ start: index, end: index + line.length }))
function wordSpans(text: string): Span[] {
  const tokens = tokenizeWords(text)
  return tokens.map((_, at) => ({ start: cutBefore(text, tokens, at), end: cutBefore(text, tokens, at + 1) }))
}
/** By the first of the ways that gives more than one piece. */
function finerUnits(unit: Unit, ways = [lineSpans, splitSentences, wordSpans]): Unit[] {
  for (const way of ways) {
    const spans = way(textOfUnit(unit))
    if (spans.length > 1)
      return spans.map(({ start, end }) => trimUnit({ ...unit, start: unit.start + start, end: unit.start + end }))
  }
  return [unit]
}

const beginsSlide = (unit: Unit | undefined, { forcedBreaks }: PackInput) =>
  unit !== undefined && !unit.block.text.slice(0, unit.start).trim() && Boolean(forcedBreaks?.has(unit.block.id))

/** The pieces that are kept on one slide where they can be. */
function groupUnits(units: readonly Unit[], input: PackInput): Unit[][] {
  const { blocksPerSlide, constraints } = input
  const preference: BreakPreference = constraints.breakPreference ?? 'line'
  if (blocksPerSlide === undefined && preference === 'word') return units.map((unit) => finerUnits(unit, [wordSpans]))
  if (blocksPerSlide === undefined && preference === 'sentence')
    return units.flatMap((unit) => finerUnits(unit, [splitSentences]).map((sentence) => [sentence]))
  const belongsTo = (group: Unit[], { block }: Unit) =>
    blocksPerSlide === undefined
      ? preference === 'verse' && block.group !== undefined && block.group === group[0]!.block.group
      : group.length < (blocksPerSlide || Infinity)
  const groups: Unit[][] = []
  for (const unit of units) {
    const last = groups.at(-1)
    if (last && !beginsSlide(unit, input) && belongsTo(last, unit)) last.push(unit)
    else groups.push([unit])
  }
  return groups
}

function fitTests({ box, constraints, measure }: PackInput) {
  const { autofitMin, autofitMax, maxLines, packThreshold } = constraints
  const fitsAt =
    (size: number, slot = box) =>
    (units: readonly Unit[]) =>
      textFitsBox(joinUnits(units).text, slot, size, measure, maxLines)
  return {
    atFullSize: fitsAt(autofitMax, { ...box, height: box.height - usableBox(box).h * (1 - packThreshold) }),
    onFreshSlide: fitsAt(Math.max(autofitMin, autofitMax * freshSlideShare)),
    atAll: fitsAt(autofitMin),
  }
}

function fillSlides(groups: readonly Unit[][], input: PackInput): Unit[][] {
  const fits = fitTests(input)
  const slides: Unit[][] = []
  let current: Unit[] = []
  const begin = (units: readonly Unit[]) => {
    if (current.length) slides.push(current)
    current = [...units]
  }
  const place = (group: readonly Unit[]): void => {
    if (slides.length > slideCap) return
    if (current.length && fits.atFullSize([...current, ...group])) return void current.push(...group)
    if (fits.onFreshSlide(group)) return begin(group)
    if (!input.streaming) return void current.push(...group)
    const pieces = group.length > 1 ? group : finerUnits(group[0]!)
    if (pieces.length > 1) return pieces.forEach((piece) => place([piece]))
    if (current.at(-1)?.block === group[0]!.block) return void current.push(...group)
    begin(group)
    if (!fits.atAll(group)) begin([])
  }
  for (const group of groups) {
    const isCounted = input.blocksPerSlide !== undefined
    if (isCounted || beginsSlide(group[0], input)) begin([])
    if (isCounted && fits.atAll(group)) begin(group)
    else place(group)
  }
  begin([])
  return slides
}

const sizeFor = (text: string, { box, measure, constraints }: PackInput) =>
  autofitFontSize(text, box, measure, { ...constraints, min: constraints.autofitMin, max: constraints.autofitMax })

function foldShortSlides(slides: Unit[][], input: PackInput): Unit[][] {
  const { minTrailingUnits, maxLines } = input.constraints
  if (!input.streaming || !minTrailingUnits || input.blocksPerSlide !== undefined) return slides
  const isShort = (units: Unit[]) => {
    const { text } = joinUnits(units)
    const size = sizeFor(text, input)
    return (size === null ? maxLines : measureInSlot(text, input.box, input.measure, size).lines) < minTrailingUnits
  }
  const canJoin = (first: Unit[], second: Unit[]) =>
    !beginsSlide(second[0], input) && fitTests(input).atAll([...first, ...second])
  const folded: Unit[][] = []
  for (const slide of slides) {
    const last = folded.at(-1)
    if (last && isShort(slide) && canJoin(last, slide)) last.push(...slide)
    else folded.push(slide)
  }
  const [first, second, ...rest] = folded
  return first && second && isShort(first) && canJoin(first, second) ? [[...first, ...second], ...rest] : folded
}

/** For words that fit at no size. */
function overflowing(text: string, { box, constraints, measure }: PackInput): { text: string; flag: DegradedFlag } {
  const { autofitMin, maxLines, unbreakableToken, overflow } = constraints
  const hasWideWord = measureInSlot(text, box, measure, autofitMin).inkWidth > usableBox(box).w + 0.25
  if (hasWideWord && unbreakableToken !== 'truncate') return { text, flag: 'overflow-truncated' }
  if (!hasWideWord && overflow !== 'truncate') return { text, flag: 'below-legibility-floor' }
  const letters = Array.from(text)
  const cut = (count: number) => `${letters.slice(0, count).join('').trimEnd()}…`
  const most = largestPassing(1, letters.length, (count) => textFitsBox(cut(count), box, autofitMin, measure, maxLines))
  return { text: cut(Math.max(1, most)), flag: 'overflow-truncated' }
}

function finishSlide(units: readonly Unit[], input: PackInput): PackedSlide {
  const joined = joinUnits(units)
  const size = sizeFor(joined.text, input)
  const { text, flag } = size === null ? overflowing(joined.text, input) : { ...joined, flag: null }
  const fontSize = size ?? input.constraints.autofitMin
  const { lines } = measureInSlot(text, input.box, input.measure, fontSize)
  return { units: joined.units, text, fontSize, lines, flags: flag ? [flag] : [] }
}

/** Which words go on which slide, and at which size. */
export function packBlocksIntoSlides(given: PackInput): PackedSlide[] {
  // Whoever asked for a number of lines gets it, however they wrap.
  const input =
    given.blocksPerSlide === undefined ? given : { ...given, constraints: { ...given.constraints, maxLines: Infinity } }
  const groups = groupUnits(input.units.filter(isShownUnit), input)
  const filled = foldShortSlides(fillSlides(groups, input), input)
  const slides = filled.slice(0, slideCap).map((units) => finishSlide(units, input))
  if (filled.length > slideCap) slides.at(-1)!.flags.push('overflow-truncated')
  return slides
}
