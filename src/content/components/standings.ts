import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { audienceComponent, type InteractiveComponent } from './componentGroup.ts'
import { componentPaints, paintFill, platePart, wordsPart, type Paint } from './parts.ts'

/** As many as the audience service tells of. */
const ranks = [1, 2, 3, 4, 5, 6, 7, 8, 9, 10]
const risers = [1, 2, 3]
const podiumPlaces = 3

type PaletteEntry = 'heading' | 'body' | 'danger' | 'fieldBadge' | 'badgeNumeralOnLight' | 'accentTitle' | 'background'
export type StandingsPalette = Record<PaletteEntry, Paint> & { podium: [Paint, Paint, Paint] }
export const standingsPalette: StandingsPalette = {
  heading: componentPaints.heading,
  body: componentPaints.body,
  danger: componentPaints.urgent,
  fieldBadge: { color: '#334155' },
  badgeNumeralOnLight: { color: '#0f172a' },
  accentTitle: { color: '#91a7ff', themeRole: 'accent-1' },
  background: { color: '#0f172a' },
  podium: [{ color: '#fcc419' }, { color: '#ced4da' }, { color: '#e8935a' }],
}

const rect = (x: number, y: number, width: number, height: number): Rect => ({ x, y, width, height })
const titleOf = (final: boolean) => (final ? 'Final Results' : 'Standings')

function buildStandingsTitle(box: Rect, final: boolean, { accentTitle: paint }: StandingsPalette): Layer {
  const look = { fontSize: 0.42 * box.height, fontWeight: 800, align: 'center', paint }
  const content = `${final ? '👑 ' : ''}${titleOf(final)}`
  return { ...wordsPart({ name: 'Title', ...box, content, ...look }), intent: 'headline' }
}

function buildRankBadge(rank: number, box: Rect, palette: StandingsPalette): Layer {
  const place = palette.podium[rank - 1]
  const spec = { name: `Rank ${rank} Badge`, ...box }
  const look = place
    ? { fontWeight: 800, paint: palette.badgeNumeralOnLight }
    : { fontWeight: 700, paint: palette.heading }
  const content = rank === 1 ? '👑' : String(rank)
  const label = wordsPart({ ...spec, ...look, content, fontSize: box.height / 2, align: 'center', lineHeight: 1 })
  return platePart(spec, [paintFill(place ?? palette.fieldBadge)], box.width / 2, label.text)
}

function buildRankNameText(rank: number, box: Rect, fontSize: number, palette: StandingsPalette): Layer {
  const look =
    rank <= podiumPlaces ? { fontWeight: 800, paint: palette.heading } : { fontWeight: 600, paint: palette.body }
  const template = ['name', 'score', 'points'].map((field) => `{orvane.rank${rank}.${field}}`).join('    ')
  return wordsPart({ name: `Rank ${rank}`, ...box, ...look, fontSize, align: 'left', template })
}

function buildRankPlate(rank: number, box: Rect, palette: StandingsPalette): Layer {
  const place = palette.podium[rank - 1]
  const fill = paintFill(place ?? palette.heading, { opacity: place ? 0.14 : 0.05 })
  const seam = Math.min(3, box.height * 0.04)
  const spec = { name: `Rank ${rank} Plate`, ...box, y: box.y + seam, height: box.height - 2 * seam }
  return platePart(spec, [fill], Math.min(24, box.height / 5))
}

const buildRisingRow = (place: number, box: Rect, fontSize: number, paint: Paint, more = '') => {
  const template = `{orvane.rising${place}.name}${more}`
  return wordsPart({ name: `Rising ${place}`, ...box, fontSize, fontWeight: 600, align: 'left', paint, template })
}
function buildRisingPair(place: number, box: Rect, fontSize: number, palette: StandingsPalette): Layer[] {
  const width = Math.round(0.22 * box.width)
  const gain = { name: `Rising ${place} Delta`, ...box, x: box.x + box.width - width, width }
  const template = `▲ +{orvane.rising${place}.delta}`
  return [
    buildRisingRow(place, { ...box, width: box.width - width }, fontSize, palette.heading),
    wordsPart({ ...gain, fontSize, fontWeight: 700, align: 'right', paint: palette.danger, template }),
  ]
}
const buildClimbingHeader = (box: Rect, fontSize: number, { danger: paint }: StandingsPalette) =>
  wordsPart({ name: 'Climbing', content: 'Climbing', ...box, fontSize, fontWeight: 700, align: 'left', paint })
const buildBackground = (size: Size, palette: StandingsPalette) =>
  platePart({ name: 'Background', x: 0, y: 0, ...size }, [paintFill(palette.background)], 0)

/** For a game whose file has no leaderboard slide of its own. */
export function buildStandingsInterstitial(size: Size, final: boolean): InteractiveComponent {
  const { width, height } = size
  const palette = standingsPalette
  const [row, line] = [(0.68 * height) / ranks.length, (0.2 * height) / (risers.length + 1)]
  const across = (y: number, tall: number) => rect(0.08 * width, y, 0.84 * width, tall)
  const gainOf = (place: number) => `    +{orvane.rising${place}.delta}`
  return {
    ...audienceComponent,
    id: 'ov-standings-generated',
    name: titleOf(final),
    description: 'Auto-generated standings interstitial (no authored Leaderboard slide found).',
    icon: 'Layers',
    componentRole: 'leaderboard',
    size: { width, height },
    children: [
      buildStandingsTitle(across(0, 0.12 * height), final, palette),
      ...ranks.map((rank) =>
        buildRankNameText(rank, across(0.12 * height + (rank - 1) * row, row), 0.42 * row, palette),
      ),
      buildClimbingHeader(across(0.8 * height, line), 0.4 * line, palette),
      ...risers.map((place) =>
        buildRisingRow(place, across(0.8 * height + place * line, line), 0.42 * line, palette.heading, gainOf(place)),
      ),
    ],
  }
}

export interface StandingsListOptions {
  /** Shares of the height. */
  titlePct: number
  climbingPct: number
  /** A podium row is as high as this many others. */
  podiumWeight: number
  final: boolean
}
export function layoutStandingsList(size: Size, palette: StandingsPalette, options: StandingsListOptions): Layer[] {
  const [title, climbing] = [size.height * options.titlePct, size.height * options.climbingPct]
  const [left, width] = [0.08 * size.width, 0.84 * size.width]
  const plain = (size.height - title - climbing) / (podiumPlaces * (options.podiumWeight - 1) + ranks.length)
  const tall = plain * options.podiumWeight
  const indent = 0.7 * tall + 0.04 * width
  const rows = ranks.flatMap((rank) => {
    const isPodium = rank <= podiumPlaces
    const y = title + (rank - 1) * plain + Math.min(rank - 1, podiumPlaces) * (tall - plain)
    const [height, side, fontSize] = isPodium ? [tall, 0.7 * tall, 0.32 * tall] : [plain, 0.6 * plain, 0.42 * plain]
    return [
      buildRankPlate(rank, rect(left - 0.02 * width, y, 1.04 * width, height), palette),
      buildRankBadge(rank, rect(left, y + (height - side) / 2, side, side), palette),
      buildRankNameText(rank, rect(left + indent, y, width - indent, height), fontSize, palette),
    ]
  })
  const line = climbing / (risers.length + 1)
  const risingRow = (index: number) => rect(left, size.height - climbing + index * line, width, line)
  return [
    buildBackground(size, palette),
    buildStandingsTitle(rect(0, 0, size.width, title), options.final, palette),
    ...rows,
    buildClimbingHeader(risingRow(0), 0.42 * line, palette),
    ...risers.flatMap((place) => buildRisingPair(place, risingRow(place), 0.42 * line, palette)),
  ]
}

const podiumCard = (rank: number, card: Rect, palette: StandingsPalette): Layer[] => {
  const { y, width, height } = card
  const x = card.x + 0.06 * width
  return [
    buildRankPlate(rank, card, palette),
    buildRankBadge(rank, rect(x, y + 0.08 * height, 0.32 * height, 0.32 * height), palette),
    buildRankNameText(rank, rect(x, y + 0.5 * height, 0.88 * width, 0.4 * height), 0.16 * height, palette),
  ]
}
const fieldRows = (field: number[], column: Rect, palette: StandingsPalette): Layer[] =>
  field.flatMap((rank, index) => {
    const { x, width } = column
    const height = column.height / field.length
    const [y, indent] = [column.y + index * height, 0.6 * height + 0.04 * width]
    return [
      buildRankPlate(rank, rect(x, y, width, height), palette),
      buildRankBadge(rank, rect(x, y + 0.2 * height, 0.6 * height, 0.6 * height), palette),
      buildRankNameText(rank, rect(x + indent, y, width - indent, height), 0.4 * height, palette),
    ]
  })

export function layoutStandingsPodium(size: Size, palette: StandingsPalette, final: boolean): Layer[] {
  const { height } = size
  const [margin, inner] = [0.05 * size.width, 0.9 * size.width]
  const card = (index: number) => rect(margin + index * 0.34 * inner, 0.14 * height, 0.32 * inner, 0.3 * height)
  const column = (index: number) => rect(margin + index * 0.515 * inner, 0.44 * height, 0.485 * inner, 0.36 * height)
  const strip = (x: number, width: number) => rect(margin + x * inner, 0.8 * height, width * inner, 0.2 * height)
  const gap = 0.02 * 0.82
  const pair = (0.82 - gap * (risers.length - 1)) / risers.length
  // A gain has a fifth of its pair's width, and must not break there.
  const fontSize = Math.min(0.36 * 0.2 * height, 0.07 * pair * inner)
  return [
    buildBackground(size, palette),
    buildStandingsTitle(rect(0, 0, size.width, 0.14 * height), final, palette),
    ...[2, 1, 3].flatMap((rank, index) => podiumCard(rank, card(index), palette)),
    ...fieldRows(ranks.slice(podiumPlaces, 7), column(0), palette),
    ...fieldRows(ranks.slice(7), column(1), palette),
    buildClimbingHeader(strip(0, 0.16), fontSize, palette),
    ...risers.flatMap((place) =>
      buildRisingPair(place, strip(0.18 + (place - 1) * (pair + gap), pair), fontSize, palette),
    ),
  ]
}
