import { cutEvenly } from './evenCuts.ts'
import { roleCategoryOf } from './roles.ts'
import {
  decideLastBoxOverflow,
  largestFittingFontSize,
  largestPassing,
  legibilityFloor,
  sharedSlotScale,
  snapToHalfPoint,
  textFitsBox,
  textFitTuning,
} from './textFit.ts'
import { measureInSlot, slotCapacity, usableBox, type Measurer, type TextSlot } from './textSlots.ts'
import { cutBefore, splitSentences, tokenizeWords, type WordToken } from './wordTokens.ts'

/** Text to flow. */
export interface FlowBlock {
  text: string
  locale?: string
  structure?: { verses?: readonly { text: string; ref: string }[] }
}
export interface FlowSpec {
  id: string
  role: string
  members: readonly string[]
  overflow: 'shrink' | 'truncate' | 'newSlide'
  breakAt: 'word' | 'line' | 'sentence'
  split: 'capacity' | 'greedyFit'
}
export interface SlotFit {
  overflow: 'none' | 'shrunk' | 'truncated'
  fontSize: number
  droppedCharCount?: number
}
type BoxTexts = Record<string, string>
export interface FlowResult {
  perBox: BoxTexts
  newSlides: { perBox: BoxTexts; index: number }[]
  fit: Record<string, SlotFit>
  /** What is in no box. */
  leftOver: string
}
export interface FlowOptions {
  canvasHeight?: number
  hyphenate?: boolean
  epsilon?: number
  /** Rather small, as long as it can be read, than on a further slide. */
  forceShrinkToFloor?: boolean
}
export interface VerseChunk {
  text: string
  meta: { verseRefs: string[] }
}

const maxChunks = 500
const defaultEpsilon = 0.02
const defaultCanvasHeight = 1080

export function distributeTokensByCapacity(
  tokens: readonly WordToken[],
  slots: readonly TextSlot[],
  measure: Measurer,
  { epsilon = defaultEpsilon }: Pick<FlowOptions, 'epsilon'> = {},
): Record<string, WordToken[]> {
  let next = 0
  const shares = slots.map((slot, at) => {
    const [from, slotsAfter] = [next, slots.length - 1 - at]
    const room = Math.round(slotCapacity(slot) || 1) * (1 + epsilon)
    for (let used = 0; next < tokens.length; next++) {
      if (!slotsAfter) continue
      used += measureInSlot(tokens[next]!.text, slot, measure).inkWidth
      if (next > from && (Math.round(used) > room || tokens.length - next <= slotsAfter)) break
    }
    return [slot.slotKey, tokens.slice(from, next)] as const
  })
  return Object.fromEntries(shares)
}

/** A text that is handed out piece by piece, from its first token on. */
function createWordQueue(text: string, tokens: readonly WordToken[], breakAt: FlowSpec['breakAt'], measure: Measurer) {
  const cut = (index: number) => cutBefore(text, tokens, index)
  const sentenceEnds = new Set(breakAt === 'sentence' ? splitSentences(text).map(({ end }) => end) : [])
  const isGoodCut = (index: number) =>
    breakAt === 'word' || index === tokens.length || sentenceEnds.has(cut(index)) || text[cut(index) - 1] === '\n'
  let next = 0
  const upTo = (end: number) => text.slice(cut(next), cut(end)).trim()
  const take = (count: number) => {
    const taken = count ? upTo(next + count) : ''
    next += count
    return taken
  }
  return {
    take,
    rest: () => (next < tokens.length ? upTo(tokens.length) : ''),
    /** At least one token, so that every flow ends. */
    takeFitting(slot: TextSlot): string {
      if (next === tokens.length) return ''
      const fits = (end: number) => textFitsBox(upTo(end), slot, slot.fontSize, measure)
      // Doubling first: a whole book is not measured for each of its slides.
      let reach = 16
      while (next + reach < tokens.length && fits(next + reach)) reach *= 2
      const most = Math.max(next + 1, largestPassing(next + 1, Math.min(tokens.length, next + reach), fits))
      let end = most
      while (end > next && !isGoodCut(end)) end--
      return take((end > next ? end : most) - next)
    },
  }
}

/** Line breaks are the writer's and stay. */
const normalize = (text: string) =>
  text
    .split(/\r\n?|\n/)
    .map((line) => line.replace(/[ \t]+/g, ' ').trim())
    .join('\n')
    .trim()
const bySlot = <T>(slots: readonly TextSlot[], value: (slot: TextSlot) => T): Record<string, T> =>
  Object.fromEntries(slots.map((slot) => [slot.slotKey, value(slot)]))

function shrunkFits(slots: readonly TextSlot[], texts: BoxTexts, measure: Measurer): Record<string, SlotFit> {
  const ratio = Math.min(1, sharedSlotScale(slots, texts, measure))
  const overflow = ratio < 1 ? 'shrunk' : 'none'
  return bySlot(slots, (slot) => ({ overflow, fontSize: snapToHalfPoint(slot.fontSize * ratio) }))
}

export function flowTextIntoSlots(
  block: FlowBlock,
  flow: FlowSpec,
  slots: readonly TextSlot[],
  measure: Measurer,
  options: FlowOptions = {},
): FlowResult {
  const perBox = bySlot(slots, () => '')
  const fit = bySlot<SlotFit>(slots, ({ fontSize }) => ({ overflow: 'none', fontSize }))
  const result: FlowResult = { perBox, newSlides: [], fit, leftOver: '' }
  const text = normalize(block.text)
  const tokens = tokenizeWords(text, block.locale, options.hyphenate)
  const [first, last] = [slots[0], slots.at(-1)]
  if (!first || !last || !text) return { ...result, leftOver: text }
  if (!tokens.length || !Math.round(slots.reduce((sum, slot) => sum + slotCapacity(slot), 0))) {
    perBox[first.slotKey] = text
    if (tokens.length) Object.assign(fit[first.slotKey]!, { overflow: 'truncated', droppedCharCount: 0 })
    return result
  }
  const words = createWordQueue(text, tokens, flow.breakAt, measure)
  const shares = distributeTokensByCapacity(tokens, slots, measure, options)
  for (const { slotKey } of slots.slice(0, -1)) perBox[slotKey] = words.take(shares[slotKey]!.length)
  const { canvasHeight = defaultCanvasHeight } = options
  const floor = Math.min(legibilityFloor(roleCategoryOf(last.role), canvasHeight), last.fontSize)
  const residualText = words.rest()
  const decision = decideLastBoxOverflow({ residualText, lastBox: last, flow, canvasHeight, measure })
  const isForced = decision === 'split' && options.forceShrinkToFloor && textFitsBox(residualText, last, floor, measure)
  if (decision === 'shrink' || isForced) {
    perBox[last.slotKey] = residualText
    return { ...result, fit: shrunkFits(slots, perBox, measure) }
  }
  const kept = (perBox[last.slotKey] = words.takeFitting(last))
  const fontSize = largestFittingFontSize(kept, last, measure, floor)
  if (fontSize < snapToHalfPoint(last.fontSize)) fit[last.slotKey] = { overflow: 'shrunk', fontSize }
  if (decision === 'truncate' && words.rest())
    fit[last.slotKey] = { overflow: 'truncated', fontSize: last.fontSize, droppedCharCount: words.rest().length }
  while (decision === 'split' && words.rest() && result.newSlides.length < maxChunks - 1)
    result.newSlides.push({ perBox: bySlot(slots, (slot) => words.takeFitting(slot)), index: result.newSlides.length })
  return { ...result, leftOver: words.rest() }
}

/** One text for each slide. What is beyond the last slide that is made stays on it. */
export function chunkTextForSlot(
  block: FlowBlock,
  slot: TextSlot,
  measure: Measurer,
  breakAt: FlowSpec['breakAt'],
  canvasHeight = defaultCanvasHeight,
  hyphenate = false,
): string[] {
  const members = [slot.slotKey]
  const flow: FlowSpec = { id: 'chunk', role: slot.role, members, overflow: 'newSlide', breakAt, split: 'greedyFit' }
  const result = flowTextIntoSlots(block, flow, [slot], measure, { canvasHeight, hyphenate })
  const chunks = [result, ...result.newSlides].map(({ perBox }) => perBox[slot.slotKey]!).filter(Boolean)
  if (result.leftOver) return chunks.with(-1, `${chunks.at(-1)} ${result.leftOver}`)
  return breakAt === 'sentence' ? evenOut(chunks, (piece) => textFitsBox(piece, slot, slot.fontSize, measure)) : chunks
}

/** A sentence that is too long for a slide would else end with its last three words on one of their own. */
function evenOut(chunks: readonly string[], fits: (piece: string) => boolean): string[] {
  const runs: string[][] = [[]]
  for (const chunk of chunks) {
    runs.at(-1)!.push(chunk)
    if (/[.!?]["”’)]*$/.test(chunk)) runs.push([])
  }
  const isWords = (run: string[]) =>
    run.length > 1 && run.every((chunk) => !chunk.includes('\n')) && run[0]!.includes(' ')
  return runs.flatMap((run) => (isWords(run) && cutEvenly(run.join(' '), run.length, fits)) || run)
}

/** A text that fits stays one chunk, as it was written. Lists and songs are cut between their lines. */
export function chunkHighlightTextToBox(text: string, slot: TextSlot, role: string, measure: Measurer): string[] {
  if (textFitsBox(text, slot, slot.fontSize, measure)) return [text]
  return chunkTextForSlot(
    { text },
    slot,
    measure,
    ['lyrics', 'bullets', 'liturgy'].includes(role) ? 'line' : 'sentence',
  )
}

/** Whole verses while they fit; one that is too long for a slide is cut between its sentences. */
export function packVersesIntoChunks(
  block: FlowBlock,
  slot: TextSlot,
  measure: Measurer,
  options: { canvasHeight?: number; packThreshold?: number; hyphenate?: boolean } = {},
): VerseChunk[] {
  const { canvasHeight, hyphenate, packThreshold = textFitTuning.packThreshold } = options
  const cut = (text: string, verseRefs: string[]) =>
    chunkTextForSlot({ ...block, text }, slot, measure, 'sentence', canvasHeight, hyphenate).map((piece) => ({
      text: piece,
      meta: { verseRefs: [...verseRefs] },
    }))
  const verses = block.structure?.verses ?? []
  if (!verses.length || !block.text.trim()) return cut(block.text, [])
  const { w, h } = usableBox(slot)
  const heightOf = (text: string) => measure(text, slot, { w: Math.max(1, w), h: Math.max(1, h) }).inkHeight
  const chunks: VerseChunk[] = []
  let pending: VerseChunk | null = null
  for (const { ref, ...verse } of verses) {
    const text = normalize(verse.text)
    if (!text) continue
    if (h > 0 && heightOf(text) > h) {
      chunks.push(...cut(text, [ref]))
      pending = null
    } else if (pending && heightOf(`${pending.text} ${text}`) <= h * packThreshold) {
      pending.text += ` ${text}`
      pending.meta.verseRefs.push(ref)
    } else chunks.push((pending = { text, meta: { verseRefs: [ref] } }))
  }
  return chunks.slice(0, maxChunks)
}
