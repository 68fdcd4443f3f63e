import { resolveColorRef } from '../../../fills/resolveValue.ts'
import { buildResolverContext } from '../../../hooks/editorStore/resolverContext.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { ResolvedTextBuild } from '../../../motion/resolved.ts'
import { textBuildRequestFor } from '../../../motion/resolveTextBuild.ts'
import { findUnits } from '../../../renderer/builds/pieces.ts'
import { isStyledUnitBuildsEnabled } from '../../../renderer/builds/styledUnitSwitch.ts'
import { resolveBuildUnitSupport } from '../../../renderer/builds/unitSupport.ts'
import { layoutTextLayer, measureStyleOf } from '../../../renderer/text/layoutTextLayer.ts'
import { isTextLayer, type TextLayer } from '../../../renderer/text/textLayout.ts'
import { computeLineBoxes } from '../../../renderer/text/textLines.ts'
import { cssFontShorthand } from '../../../services/fonts/canvasFont.ts'
import { hasFontBinary } from '../../../services/fonts/fontRegistry.ts'
import { getLayerColor, getLayerColorRef } from '../../properties/layerPaint.ts'

export interface PreviewBox {
  x: number
  y: number
  width: number
  height: number
}
/** One piece that moves. */
export interface PreviewTarget {
  runs: { text: string; x: number; baseline: number }[]
  box: PreviewBox
  /** It is seen only in here. */
  clip?: PreviewBox | undefined
}
export interface PreviewModel {
  targets: PreviewTarget[]
  /** Why the text moves as one although pieces were asked for. */
  degrade: string | null
  /** The larger pieces that it moves in. */
  step: string | null
  font: string
  letterSpacing: number
  color: string
  emPx: number
  width: number
  height: number
  fontMissing: boolean
}

/** As the engine will cut the text: the same layout, the same verdict, the same pieces. */
function splitAsTheEngine(layer: TextLayer, granularity: string | undefined) {
  const layout = layoutTextLayer(layer)
  const request = granularity ? { granularity } : null
  const verdict = resolveBuildUnitSupport(layer, request, layout, { styledUnits: isStyledUnitBuildsEnabled() })
  const units = request && verdict.units ? findUnits(layer, layout, verdict.granularity ?? request.granularity) : null
  return { layout, verdict, units }
}

export const countBuildUnits = (layer: Layer, granularity: string): number =>
  (isTextLayer(layer) && granularity !== 'block' && splitAsTheEngine(layer, granularity).units?.length) || 1

/** Whether outlines, shadows or patterns are what keeps the text in one piece. */
export function buildsAsOneBlockByStyle(layer: Layer): boolean {
  if (!isTextLayer(layer)) return false
  const verdictWith = (styledUnits: boolean) =>
    resolveBuildUnitSupport(layer, { granularity: 'word' }, layoutTextLayer(layer), { styledUnits }).units
  return !verdictWith(false) && verdictWith(true)
}

function colorOf(layer: TextLayer): string {
  const color = getLayerColor(layer)
  const context = buildResolverContext(useEditorStore.getState())
  return color && color !== 'transparent' ? resolveColorRef(getLayerColorRef(layer), color, context) : '#ffffff'
}

/** A face that is there measures otherwise than the two that would stand in for it. */
function isInstalled(family: string): boolean {
  const context = hasFontBinary(family) ? null : document.createElement('canvas').getContext('2d')
  const widthIn = (families: string) =>
    Object.assign(context!, { font: `40px ${families}` }).measureText('Wide mill').width
  return (
    !context ||
    ['serif', 'monospace'].some((other) => widthIn(`${JSON.stringify(family)}, ${other}`) !== widthIn(other))
  )
}

export function buildMotionPreviewModel(layer: TextLayer, build: ResolvedTextBuild): PreviewModel {
  const request = textBuildRequestFor(build)
  const { layout, verdict, units } = splitAsTheEngine(layer, request?.granularity)
  const { lines, lineAdvance: advance, fontSize: emPx, drawnBaselineOffset } = layout
  const width = Math.max(1, layout.inkWidth)
  const { lineSpaceBefore: spaceBefore, lineIndent: indent } = layout
  const lineWidths = lines.map(({ inkWidth }) => inkWidth)
  const boxes = computeLineBoxes({
    lineWidths,
    blockWidth: width,
    advance,
    spaceBefore,
    indent,
    align: layer.text.align,
    halfLeading: 0,
  })
  const whole = { x: 0, y: 0, width, height: (boxes.at(-1)?.y ?? 0) + advance }
  const clipOf = (box: PreviewBox) => {
    const side = request?.maskX ? emPx * 0.12 : width + emPx
    return request?.mask ? { ...box, x: box.x - side, width: box.width + 2 * side } : undefined
  }
  const runOf = (text: string, line: PreviewBox, x = 0) => ({
    text,
    x: line.x + x,
    baseline: line.y + drawnBaselineOffset,
  })
  const pieces = units?.map(({ lineIndex, text, x, width: own }) => {
    const line = boxes[lineIndex]!
    return {
      runs: [runOf(text, line, x)],
      box: { ...line, x: line.x + x, width: own },
      clip: clipOf(request?.mask === 'line' ? line : whole),
    }
  })
  const style = { ...measureStyleOf(layer.text), size: emPx }
  const isTooLong = verdict.units && !units && lines.some(({ text }) => text.trim())
  return {
    targets: pieces ?? [
      { runs: lines.map(({ text }, at) => runOf(text, boxes[at]!)), box: whole, clip: clipOf(whole) },
    ],
    degrade: isTooLong ? 'cap' : verdict.units ? null : verdict.reason,
    step: verdict.units && verdict.reason ? (verdict.granularity ?? null) : null,
    font: cssFontShorthand(style),
    letterSpacing: style.letterSpacing,
    color: colorOf(layer),
    emPx,
    width,
    height: whole.height,
    fontMissing: !!style.family && !isInstalled(style.family),
  }
}
