import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { bindTo } from '../pour/pourItem.ts'
import {
  buildGridGroup,
  buildSafeFrame,
  createAccentBar,
  createHairline,
  createScreenWash,
  createScrimRect,
  thickness,
  type GridUnit,
} from './decorations.ts'
import { sampleContent as sample } from './sampleContent.ts'
import { familyMetrics, layoutTuning, type LayoutContext } from './style.ts'
import { createStyledTextLayer, plateKinds, plateMetrics, shrinkTo, type TextLayerSpec } from './styledText.ts'

const { textZ } = layoutTuning
const teamCount = 4
const rankCounts = { landscape: 10, portrait: 8, stage: 10, broadcast: 6 }

const lengthIn = (context: LayoutContext) => (share: number) =>
  Math.round(familyMetrics(context).unit * familyMetrics(context).boardScale * share)
const line = (context: LayoutContext, spec: TextLayerSpec) =>
  createStyledTextLayer(context, { fontWeight: 700, reflow: shrinkTo(1), ...spec })
const offStage = ({ family }: LayoutContext, layers: Layer[]) => (family === 'stage' ? [] : layers)
const figures = { colorToken: 'accent', tabular: true } as const

/** Heading and round, beside a bar. */
function buildBoardHeading(context: LayoutContext, rect: Rect, heading: string, round: string): Layer[] {
  const length = lengthIn(context)
  const bar = thickness(length(layoutTuning.leadBar), 3)
  const indent = context.family === 'stage' ? 0 : bar + length(layoutTuning.leadBarGap)
  const upper = {
    ...rect,
    x: rect.x + indent,
    width: rect.width - indent,
    height: Math.round(length(0.05) * 1.3),
    align: 'left',
  }
  const lower = { ...upper, y: rect.y + upper.height, height: rect.height - upper.height }
  return [
    line(context, {
      name: 'Heading',
      roleId: 'heading',
      content: heading,
      ...upper,
      fontSize: length(0.05),
      zIndex: textZ + 12,
    }),
    line(context, {
      name: 'Round',
      roleId: 'subheading',
      content: round,
      ...lower,
      fontSize: length(0.026),
      fontWeight: 600,
      tracked: true,
      zIndex: textZ + 11,
    }),
    ...offStage(context, [createAccentBar(context, 'Lead Bar', { ...rect, width: bar })]),
  ]
}

function buildClockChips(
  context: LayoutContext,
  right: number,
  y: number,
  [clock, timer]: readonly [string, string],
): Layer[] {
  const length = lengthIn(context)
  const fontSize = length(0.042)
  const width = Math.round(3.4 * fontSize)
  const chip = {
    content: '',
    y,
    width,
    height: 1.35 * fontSize,
    fontSize,
    tabular: true,
    plate: plateMetrics(length(1), plateKinds.chip),
    zIndex: textZ + 12,
  }
  return [
    line(context, {
      ...chip,
      name: clock,
      roleId: 'clock',
      x: right - width,
      muted: true,
      dataBinding: bindTo('{timer.primary.display}'),
    }),
    line(context, {
      ...chip,
      ...figures,
      name: timer,
      roleId: 'timer',
      x: right - 2 * width - length(0.055),
      dataBinding: bindTo('{orvane.poll.remaining}'),
    }),
  ]
}

interface Board {
  words: readonly [heading: string, round: string]
  clocks: readonly [clock: string, timer: string]
  name: string
  columns: number
  gap: number
  height: number
  units(area: Rect): GridUnit[]
}
function buildBoard(context: LayoutContext, board: Board): Layer[] {
  const { left: x, width, centre } = familyMetrics(context)
  const length = lengthIn(context)
  const heading = Math.round(length(0.05) * 1.3) + Math.round(length(0.026) * 1.6)
  const y = Math.round(centre * context.size.height - (heading + length(0.04) + board.height) / 2)
  const area = { x, y: y + heading + length(0.04), width, height: board.height }
  return [
    ...buildBoardHeading(
      context,
      { x, y, width: (context.family === 'portrait' ? 0.5 : 0.6) * width, height: heading },
      ...board.words,
    ),
    ...buildGridGroup({ ...board, ...area, zIndex: 1, units: board.units(area) }),
    ...buildClockChips(context, x + width, y, board.clocks),
    ...(context.family === 'broadcast' ? buildSafeFrame(context) : []),
    ...offStage(context, [createScreenWash(context)]),
  ]
}

function teamSizes(context: LayoutContext) {
  const isRow = context.family === 'portrait'
  const [name, score, inset] = (isRow ? [0.03, 0.052, 0.026] : [0.034, 0.135, 0.034]).map(lengthIn(context)) as [
    number,
    number,
    number,
  ]
  return {
    isRow,
    name,
    score,
    inset,
    height: Math.round((isRow ? score * 1.3 : name * 1.6 + score * 1.25) + 2 * inset),
  }
}
function buildTeam(context: LayoutContext, index: number, card: Rect): GridUnit {
  const length = lengthIn(context)
  const { isRow, name, score, inset } = teamSizes(context)
  const [number, team] = [index + 1, `Team ${index + 1}`]
  const [x, y] = [card.x + inset, card.y + inset]
  const nameBox = isRow
    ? { x, y, width: 0.6 * card.width - 2 * inset, height: score * 1.25, align: 'left' }
    : { x, y, width: card.width - 2 * inset, height: name * 1.6 }
  const scoreBox = isRow
    ? { x: x + 0.6 * card.width, y, width: 0.4 * card.width - 2 * inset, align: 'right' }
    : { ...nameBox, y: y + nameBox.height }
  const paint = {
    token: 'text' as const,
    opacity: layoutTuning.plateFillOpacity,
    radius: length(layoutTuning.plateRadius),
    zIndex: 1,
  }
  const rule = { ...card, height: thickness(length(layoutTuning.rule)) }
  const layers = [
    ...offStage(context, [
      createScrimRect(context, { name: `${team} Card`, ...card, ...paint }),
      createAccentBar(context, `${team} Rule`, rule),
    ]),
    line(context, {
      name: team,
      roleId: `option${number}`,
      content: sample.scoreboardTeams[index] ?? '',
      ...nameBox,
      fontSize: name,
      fontWeight: 600,
      tracked: true,
      zIndex: textZ + 9 - index,
    }),
    line(context, {
      name: `Score ${number}`,
      roleId: `score${number}`,
      content: '0',
      ...scoreBox,
      height: score * 1.25,
      fontSize: score,
      ...figures,
      dataBinding: bindTo(`{orvane.rank${number}.score}`),
      zIndex: textZ + 5 - index,
    }),
  ]
  return { name: team, ...card, layers }
}

/** A card for each team, with its score. */
export function buildScoreboardLayout(context: LayoutContext): Layer[] {
  const { isRow, height } = teamSizes(context)
  const gap = lengthIn(context)(0.018)
  const columns = isRow ? 1 : teamCount
  const units = (area: Rect) => {
    const width = Math.round((area.width - gap * (columns - 1)) / columns)
    const step = isRow ? { x: 0, y: height + gap } : { x: width + gap, y: 0 }
    return Array.from({ length: teamCount }, (_, at) =>
      buildTeam(context, at, { x: area.x + at * step.x, y: area.y + at * step.y, width, height }),
    )
  }
  const words = [sample.scoreboardHeading, sample.scoreboardSubtitle] as const
  return buildBoard(context, {
    name: 'Teams',
    words,
    clocks: ['Game Clock', 'Shot Clock'],
    columns,
    gap,
    height: (teamCount / columns) * (height + gap) - gap,
    units,
  })
}

function buildRank(
  context: LayoutContext,
  rank: number,
  row: Rect,
  fontSize: number,
  isLastOfColumn: boolean,
): GridUnit {
  const length = lengthIn(context)
  const [side, points, name] = [Math.round(0.68 * row.height), Math.round(0.22 * row.width), `Rank ${rank}`]
  const muted = rank > 3
  const badge = { x: row.x, y: row.y + (row.height - side) / 2, width: side, height: side }
  const hairline = thickness(length(layoutTuning.hairline))
  const ring = createScrimRect(context, {
    name: `${name} Ring`,
    ...badge,
    token: 'accent',
    opacity: 0.18,
    radius: side / 2,
    zIndex: 1,
  })
  const divider = createHairline(
    context,
    { ...row, y: row.y + row.height + length(0.004) - hairline, height: hairline },
    `${name} Divider`,
  )
  const player = {
    ...row,
    x: row.x + side + length(0.014),
    width: row.width - side - points - length(0.022),
    fontWeight: muted ? 500 : 700,
    align: 'left',
  }
  const score = { ...row, x: row.x + row.width - points, width: points, align: 'right', ...figures }
  const layers = [
    ...offStage(context, muted ? [] : [ring]),
    line(context, {
      name,
      roleId: 'label',
      content: String(rank),
      ...badge,
      fontSize: fontSize * (muted ? 0.85 : 0.95),
      ...figures,
      muted,
      dataBinding: bindTo(String(rank)),
      zIndex: textZ + 2,
    }),
    line(context, {
      name: `Player ${rank}`,
      roleId: `player${rank}`,
      content: sample.leaderboardPlayers[rank - 1] ?? '',
      ...player,
      fontSize,
      muted,
      dataBinding: bindTo(`{orvane.rank${rank}.name}`),
      zIndex: textZ + 1,
    }),
    line(context, {
      name: `Points ${rank}`,
      roleId: `score${rank}`,
      content: '0',
      ...score,
      fontSize,
      muted,
      dataBinding: bindTo(`{orvane.rank${rank}.score}`),
      zIndex: textZ,
    }),
    ...offStage(context, isLastOfColumn ? [] : [divider]),
  ]
  return { name, ...row, layers }
}

/** The best players, by their rank. */
export function buildLeaderboardLayout(context: LayoutContext): Layer[] {
  const length = lengthIn(context)
  const count = rankCounts[context.family]
  const columns = context.family === 'portrait' ? 1 : 2
  const [rows, between, gap, fontSize] = [
    Math.ceil(count / columns),
    length(0.045),
    length(0.008),
    length(columns > 1 ? 0.05 : 0.038),
  ]
  const height = Math.round(2.2 * fontSize)
  const units = (area: Rect) =>
    Array.from({ length: count }, (_, at) => {
      const width = Math.round((area.width - between * (columns - 1)) / columns)
      const row = {
        x: area.x + Math.floor(at / rows) * (width + between),
        y: area.y + (at % rows) * (height + gap),
        width,
        height,
      }
      return buildRank(context, at + 1, row, fontSize, at % rows === rows - 1)
    })
  const words = [sample.leaderboardHeading, sample.leaderboardSubtitle] as const
  return buildBoard(context, {
    name: 'Rows',
    words,
    clocks: ['Service Time', 'Round Time'],
    columns,
    gap,
    height: rows * (height + gap) - gap,
    units,
  })
}
