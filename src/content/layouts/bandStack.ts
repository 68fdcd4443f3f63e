import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import {
  buildBackdrop,
  buildCornerBrackets,
  createAccentBar,
  createHairline,
  grown,
  placeBlock,
  thickness,
} from './decorations.ts'
import { familyMetrics, layoutTuning, type LayoutContext } from './style.ts'
import { createStyledTextLayer, plateKinds, plateMetrics, type Plate } from './styledText.ts'
import type { BandOptions, TemplateBand } from './templateKinds.ts'

interface MeasuredBand {
  band: TemplateBand
  fontSize: number
  lead: number
  height: number
  plate: Plate | undefined
  zIndex: number
}
interface Row {
  bands: MeasuredBand[]
  gap: number
  /** The room of the line above it; 0 without one. */
  ruleBlock: number
  inset: number
  height: number
}

function lengthsOf(context: LayoutContext) {
  const { unit, scale, gapFactor } = familyMetrics(context)
  const scaled = unit * scale
  const rule = thickness(scaled * layoutTuning.rule)
  return {
    unit,
    scaled,
    gapUnit: scaled * gapFactor,
    rule,
    ruleBlock: Math.round(scaled * layoutTuning.ruleSpace * gapFactor) + rule,
  }
}

function measureRows(context: LayoutContext, all: readonly TemplateBand[]): Row[] {
  const { scaled, gapUnit, ruleBlock } = lengthsOf(context)
  const groups: MeasuredBand[][] = []
  for (const [index, band] of all.entries()) {
    if (band.omitOn?.includes(context.family)) continue
    const { lines = 1, lead = lines > 1 ? layoutTuning.looseLead : layoutTuning.tightLead } = band
    const fontSize = Math.max(12, Math.round(scaled * (band.familyEm?.[context.family] ?? band.em)))
    const plate = band.plate && plateMetrics(scaled, plateKinds[band.plate])
    const measured = {
      band,
      fontSize,
      lead,
      plate,
      height: Math.ceil(fontSize * lines * lead),
      zIndex: layoutTuning.textZ + all.length - index,
    }
    const joins =
      context.family === 'broadcast' && band.inlineGroup && band.inlineGroup === groups.at(-1)?.[0]!.band.inlineGroup
    if (joins) groups.at(-1)!.push(measured)
    else groups.push([measured])
  }
  return groups.map((bands, at) => ({
    bands,
    gap: at ? Math.round(gapUnit * (bands[0]!.band.gapBefore ?? 0.018)) : 0,
    ruleBlock: bands.some(({ band }) => band.rule) ? ruleBlock : 0,
    inset: Math.max(...bands.map(({ plate }) => plate?.padY ?? 0)),
    height: Math.max(...bands.map(({ height }) => height)),
  }))
}

const alignOf = ({ family }: LayoutContext, { align }: TemplateBand) =>
  align ?? (family === 'broadcast' ? 'left' : 'center')

function buildRule(context: LayoutContext, room: Rect, isLeft: boolean): Layer[] {
  const { scaled, rule } = lengthsOf(context)
  const [length, hairline] = [Math.round(scaled * layoutTuning.ruleLength), thickness(scaled * layoutTuning.hairline)]
  const middle = room.y + room.height / 2
  const x = isLeft ? room.x : room.x + (room.width - length) / 2
  return [
    createHairline(context, { ...room, y: middle - hairline / 2, height: hairline }),
    createAccentBar(context, 'Accent Rule', { x, y: middle - rule / 2, width: length, height: rule }),
  ]
}

function buildBand(context: LayoutContext, { band, fontSize, lead, plate, zIndex }: MeasuredBand, rect: Rect): Layer[] {
  const { scaled } = lengthsOf(context)
  const align = alignOf(context, band)
  const bar =
    band.leadBar && align === 'left' && context.family !== 'stage' ? thickness(scaled * layoutTuning.leadBar, 3) : 0
  const indent = bar && bar + Math.round(scaled * layoutTuning.leadBarGap)
  // A plate around the words of a left-aligned text would stand out over the margin too.
  const inset = plate && (!plate.scope || align === 'left') ? plate.padX : 0
  const box = { ...rect, x: rect.x + inset + indent, width: rect.width - 2 * inset - indent }
  const text = createStyledTextLayer(context, {
    ...band,
    ...box,
    colorToken: band.colorToken ?? 'text',
    fontSize,
    lineHeight: lead,
    align,
    plate,
    zIndex,
  })
  return bar ? [text, createAccentBar(context, 'Lead Bar', { ...rect, width: bar })] : [text]
}

function buildRow(context: LayoutContext, { bands }: Row, line: Omit<Rect, 'height'>): Layer[] {
  const between = Math.round(lengthsOf(context).scaled * 0.016)
  const flexOf = ({ band }: MeasuredBand) => band.flex ?? 1
  const share = (line.width - between * (bands.length - 1)) / bands.reduce((sum, one) => sum + flexOf(one), 0)
  let x = line.x
  return bands.flatMap((measured) => {
    const rect = { x, y: line.y, width: share * flexOf(measured), height: measured.height }
    x += rect.width + between
    return buildBand(context, measured, rect)
  })
}

/** Texts one above the other, set off by rules. The texts come first in the list, then what decorates them. */
export function layoutBandStack(
  context: LayoutContext,
  bands: readonly TemplateBand[],
  options: BandOptions = {},
): Layer[] {
  const rows = measureRows(context, bands)
  const block = placeBlock(
    context,
    rows.reduce((sum, row) => sum + row.gap + row.ruleBlock + row.height + 2 * row.inset, 0),
  )
  let y = block.y
  const stacked = rows.flatMap((row) => {
    const room = { ...block, y: y + row.gap, height: row.ruleBlock }
    const top = room.y + row.ruleBlock + row.inset
    y = top + row.height + row.inset
    const rule = row.ruleBlock ? buildRule(context, room, alignOf(context, row.bands[0]!.band) === 'left') : []
    return [...rule, ...buildRow(context, row, { ...block, y: top })]
  })
  const { unit } = lengthsOf(context)
  const outset = Math.min(Math.round(unit * layoutTuning.bracketOutset), block.x, block.y)
  const hasBrackets = options.brackets && context.family !== 'stage' && context.family !== 'broadcast'
  const primary = bands.find((band) => band.primary)?.name
  return [
    ...stacked.filter(({ text }) => text).sort((a, b) => Number(b.name === primary) - Number(a.name === primary)),
    ...(options.wash === false && context.family !== 'broadcast' ? [] : buildBackdrop(context, block)),
    ...stacked.filter(({ text }) => !text),
    ...(hasBrackets ? buildCornerBrackets(context, grown(block, outset), unit) : []),
  ]
}
