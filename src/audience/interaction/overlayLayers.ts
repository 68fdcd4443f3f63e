import { paintFill, platePart, wordsPart, type WordsSpec } from '../../content/components/parts.ts'
import { createFill } from '../../fills/createFill.ts'
import type { Fill } from '../../fills/fill.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { HeskSlide } from '../../model/records.ts'
import { buildClearedDeck } from '../../presenting/console/forAudience/index.ts'
import { canvasOf } from '../../services/orvane/snapshot/variants.ts'

export const CHAT_OVERLAY_LINES = 5
const card = { widthRatio: 0.2, heightRatio: 0.46, paddingRatio: 0.08 }

type Words = Omit<WordsSpec, 'paint' | 'fontWeight' | 'template'> & Partial<Pick<TextRecord, 'verticalAlign'>>
/** With a variable it shows the session's value, and is hidden while that is empty. */
function words(
  { verticalAlign = 'middle', ...spec }: Words,
  more: { role?: string; variable?: string; fontWeight?: number },
): Layer {
  const { role, variable, fontWeight = 600 } = more
  const layer = wordsPart({ ...spec, fontSize: Math.round(spec.fontSize), fontWeight, paint: { color: '#ffffff' } })
  const dataBinding = variable && {
    enabled: true,
    source: 'variable',
    template: `{orvane.${variable}}`,
    hideWhenEmpty: true,
  }
  return {
    ...layer,
    role,
    text: { ...layer.text!, fontFamily: 'Inter', verticalAlign, ...(dataBinding && { dataBinding }) },
  }
}
/** Ids that stay the same let outputs and receivers keep what they have drawn. */
const numbered = (name: string, layers: Layer[]): Layer[] =>
  layers.map((layer, zIndex) => ({ ...layer, id: `ov-${name}-${zIndex}`, zIndex }))

/** The session's code, as soon as there is one. */
function joinQrFill(): Fill {
  const image = { src: '', fit: 'contain', assetRef: { binding: { providerId: 'orvane', variableId: 'session.qr' } } }
  return createFill('image', { image })
}

export function buildJoinQrCardLayers({ width, height }: Size): Layer[] {
  const [wide, tall] = [width * card.widthRatio, height * card.heightRatio]
  const [left, top, padding] = [0.95 * width - wide, (height - tall) / 2, wide * card.paddingRatio]
  const [x, side] = [left + padding, wide - 2 * padding]
  const line = { x, width: side, align: 'center', lineHeight: 1.2 }
  return numbered('join', [
    {
      ...platePart(
        { name: 'Card', x: left, y: top, width: wide, height: tall },
        [paintFill({ color: '#0a0a0aff' }, { opacity: 0.88 })],
        0.06 * wide,
      ),
      role: 'scrim',
    },
    {
      ...platePart({ name: 'Join QR', x, y: top + padding, width: side, height: side }, [joinQrFill()], 0),
      role: 'qr',
    },
    words(
      {
        ...line,
        name: 'Join URL',
        y: top + 1.4 * padding + side,
        height: 0.2 * tall,
        fontSize: 0.075 * wide,
        verticalAlign: 'top',
      },
      { role: 'joinUrl', variable: 'session.joinLabel' },
    ),
    words(
      {
        ...line,
        name: 'Not Live',
        content: 'Not live yet',
        y: top + 0.3 * tall,
        height: 0.4 * tall,
        fontSize: 0.09 * wide,
      },
      { role: 'offlineLabel', variable: 'session.offlineLabel' },
    ),
  ])
}

/** The newest message is on the lowest line. */
export function buildChatOverlayLayers({ width, height }: Size): Layer[] {
  const [margin, line] = [0.03 * width, 0.052 * height]
  const step = 1.18 * line
  const lines = Array.from({ length: CHAT_OVERLAY_LINES }, (_, index) => {
    const y = height - margin - line - (CHAT_OVERLAY_LINES - 1 - index) * step
    const place = { name: `Chat line ${index + 1}`, x: margin, y, width: 0.6 * width, height: line }
    const look = { fontSize: 0.52 * line, align: 'left', lineHeight: 1.2, verticalAlign: 'bottom' as const }
    const layer = words({ ...place, ...look }, { role: 'chatLine', variable: `chat.line${index + 1}` })
    // A second line would stand on the message before.
    return { ...layer, text: { ...layer.text!, wrap: 'none' as const } }
  })
  return numbered('chat', lines)
}

export const REACTION_FADE_MS = 600
export function buildReactionOverlayLayers({ width, height }: Size): Layer[] {
  const box = { x: 0.75 * width, y: 0.83 * height, width: 0.22 * width, height: 0.14 * height }
  const look = { fontSize: 0.7 * box.height, align: 'right', lineHeight: 1, verticalAlign: 'bottom' as const }
  const layer = words(
    { name: 'Latest reaction', ...box, ...look },
    { role: 'reactionLine', variable: 'session.reactionOverlayText' },
  )
  const params = {
    'out.durationMs': REACTION_FADE_MS,
    'out.staggerMs': 0,
    'out.c.granularity': 'block',
    'out.c.alpha.from': 0,
  }
  return numbered('reaction', [{ ...layer, textBuild: { type: 'fade', params } }])
}

/** For a theme that has no template for it: a band at the foot, so that the slide above stays readable. */
export function buildQuestionOverlayLayers({ width, height }: Size): Layer[] {
  const across = (inset: number, y: number, tall: number) => ({
    x: inset * width,
    y: y * height,
    width: (1 - 2 * inset) * width,
    height: tall * height,
  })
  const question = words(
    { name: 'Question', ...across(0.08, 0.7, 0.17), fontSize: 0.04 * height, align: 'left' },
    { role: 'question', variable: 'question.text' },
  )
  return numbered('question', [
    platePart(
      { name: 'Card', ...across(0.05, 0.68, 0.26) },
      [paintFill({ color: '#0a0a0a' }, { opacity: 0.88 })],
      0.02 * height,
    ),
    { ...question, text: { ...question.text!, textFit: 'scale-down' } },
    words(
      { name: 'Author', ...across(0.08, 0.87, 0.05), fontSize: 0.03 * height, align: 'left' },
      { role: 'author', variable: 'question.author', fontWeight: 500 },
    ),
  ])
}

const countdownRow = ({ width, height }: Size, y: number, tall: number) => ({
  x: 0,
  y: Math.round(y * height),
  width,
  height: Math.round(tall * height),
  align: 'center',
})
function buildCountdownLabelLayer(size: Size): Layer {
  const row = countdownRow(size, 0.28, 0.12)
  return words(
    { name: 'Countdown Label', content: 'Get ready…', ...row, fontSize: 0.5 * row.height, lineHeight: 1.1 },
    { fontWeight: 700 },
  )
}
function buildCountdownNumberLayer(size: Size, seconds: number): Layer {
  const row = countdownRow(size, 0.42, 0.34)
  const content = String(Math.max(0, Math.round(seconds)))
  return words(
    { name: 'Countdown Number', content, ...row, fontSize: 0.85 * row.height, lineHeight: 1 },
    { fontWeight: 800 },
  )
}

/** What phones show before a game's first question. */
export function buildCountdownCard(formatId: string, seconds: number): HeskSlide {
  const size = canvasOf({ formats: [] }, formatId)
  const layers = numbered('countdown', [buildCountdownLabelLayer(size), buildCountdownNumberLayer(size, seconds)])
  return { ...buildClearedDeck(formatId, size, layers).slide, id: 'trivia-countdown', name: 'Trivia Countdown' }
}
