import { Container, Graphics } from 'pixi.js'
import { revealedLines } from '../../layers/buildSteps.ts'
import type { BuildContext, SettleSwap, TextBuildTargetSet, TextBuildUnit } from '../engine/types.ts'
import { paintGlyphs } from '../text/glyphPaint.ts'
import { buildUnitSheets, isRtlLayer, type PlacedSheet } from '../text/glyphSheet.ts'
import { measureStyleOf } from '../text/layoutTextLayer.ts'
import { measureLineWidth } from '../text/measureText.ts'
import { layoutFields, type TextLayer, type TextLayout } from '../text/textLayout.ts'
import { settleKeyOf, textBuildOf, type LayerBuild } from './layerBuild.ts'
import { readPose } from './poses.ts'
import { isStyledUnitBuildsEnabled } from './styledUnitSwitch.ts'
import { mergeLigatureUnits, splitLinesIntoBuildUnits, type UnitBox } from './unitBoxes.ts'
import { resolveBuildUnitSupport } from './unitSupport.ts'

interface Box {
  x: number
  y: number
  width: number
  height: number
}
interface Piece {
  nodes: Container[]
  box: Box
}

let epochs = 0

function anchorOf({ x, y, width, height }: Box, pivot: string | undefined): { x: number; y: number } {
  const shares: Record<string, [number, number]> = { top: [0.5, 0], bottom: [0.5, 1], left: [0, 0.5], right: [1, 0.5] }
  const [across, down] = shares[pivot ?? ''] ?? [0.5, 0.5]
  return { x: x + width * across, y: y + height * down }
}

/** Lets a node turn and grow about a point without moving what it draws. */
function moveAnchor(node: Container, anchor: { x: number; y: number }): void {
  const [dx, dy] = [anchor.x - node.x, anchor.y - node.y]
  const [cos, sin] = [Math.cos(node.rotation), Math.sin(node.rotation)]
  node.pivot.x += (dx * cos + dy * sin) / (node.scale.x || 1)
  node.pivot.y += (dy * cos - dx * sin) / (node.scale.y || 1)
  node.position.copyFrom(anchor)
}

function createUnit({ nodes, box }: Piece, pivot: string | undefined): TextBuildUnit {
  const anchor = anchorOf(box, pivot)
  nodes.forEach((node) => moveAnchor(node, anchor))
  return { nodes, rest: nodes.map(readPose) }
}

/** Offers pieces of a text to whoever plays its build. */
export function registerTextBuildTargets(
  ctx: Pick<BuildContext, 'claims'>,
  layer: TextLayer,
  { request, own }: LayerBuild,
  pieces: readonly Piece[],
  more: Pick<TextBuildTargetSet, 'emPx' | 'swap' | 'reveal'>,
): void {
  const filled = pieces.filter(({ nodes }) => nodes.length)
  if (!filled.length) return
  ctx.claims.textTargets.set(layer.id, {
    ...more,
    layerId: layer.id,
    units: filled.map((piece) => createUnit(piece, request.pivot)),
    epoch: ++epochs,
    settleKey: settleKeyOf(request),
    blurPx: request.blurPx,
    ...(own && { build: own }),
  })
}

const clipLabel = 'text-build-clip'
/** Letters that rise out of an invisible line; at the sides they are cut only when they come from there. */
function clip(into: Container, { x, y, width, height }: Box, clipsSides: boolean, emPx: number): void {
  const side = clipsSides ? emPx * 0.12 : width + emPx
  const mask = new Graphics({ label: clipLabel }).rect(x - side, y, width + 2 * side, height).fill('#ffffff')
  into.addChild(mask)
  into.mask = mask
}

/** The whole text as one piece. */
export function registerTextBlock(ctx: BuildContext, layer: TextLayer, content: Container, emPx: number): void {
  const build = textBuildOf(ctx, layer)
  if (!build || ctx.claims.textTargets.has(layer.id)) return
  const { width, height } = layer
  const box = { x: 0, y: 0, width, height }
  const nodes = content.children.filter((child) => child !== content.mask)
  const revealed = revealedLines(layer, ctx.buildStep)
  if (build.request.mask && nodes.length) {
    // The clip stands still while what it clips moves.
    const clipped = new Container({ children: nodes })
    content.addChild(clipped)
    clip(clipped, box, build.request.maskX ?? false, emPx)
  }
  registerTextBuildTargets(ctx, layer, build, [{ nodes, box }], {
    emPx,
    ...(revealed !== null && { reveal: { revealed } }),
  })
}

interface TextParts {
  layout: TextLayout
  sheet: PlacedSheet
  /** The letters as they are drawn at rest. */
  letters: Container
}

/** To which paragraph each line belongs. */
function paragraphsOf({ lines }: TextLayout): number[] {
  let paragraph = -1
  return lines.map((line) => (line.paragraphStart ? ++paragraph : Math.max(0, paragraph)))
}

function findUnits(layer: TextLayer, layout: TextLayout, granularity: string): UnitBox[] | null {
  const style = measureStyleOf(layer.text)
  const font = { ...style, size: layout.fontSize }
  const measure = (text: string) => measureLineWidth(text, { ...font, letterSpacing: 0 })
  const isRtl = (line: string) => isRtlLayer(layer, line)
  const units = splitLinesIntoBuildUnits(layout.lines, granularity, font, measure, isRtl)
  return units && granularity === 'char' ? mergeLigatureUnits(units) : units
}

/**
 * Draws the letters a second time in pieces, hidden until a build moves them, and offers those. Without pieces the text
 * moves as one.
 */
export async function appendTextUnits(ctx: BuildContext, layer: TextLayer, parts: TextParts): Promise<void> {
  const build = textBuildOf(ctx, layer)
  const { layout, sheet, letters } = parts
  if (!build || layoutFields(layer.text).chordDisplay?.show) return
  const styledUnits = isStyledUnitBuildsEnabled()
  const verdict = resolveBuildUnitSupport(layer, build.request, layout, { styledUnits })
  const found = verdict.units && findUnits(layer, layout, verdict.granularity ?? build.request.granularity)
  if (!found) return
  const paragraphs = paragraphsOf(layout)
  const revealed = revealedLines(layer, ctx.buildStep)
  const units = found.filter(({ lineIndex }) => revealed === null || paragraphs[lineIndex]! < revealed)
  const sheets = buildUnitSheets(layer, layout, sheet, units, ctx.scale)
  const painted = await Promise.all(sheets.map((one) => paintUnit(ctx, layer, one)))
  const split = new Container({ label: `text-build-units-${layer.id}`, visible: false })
  const emPx = layout.fontSize
  stackUnits(split, sheets, painted, build.request, emPx)
  const pieces = sheets.map(({ origin, boxWidth: width, boxHeight: height }, index) => ({
    nodes: painted[index]!,
    box: { ...origin, width, height },
  }))
  const reveal =
    revealed === null ? {} : { reveal: { revealed, groups: units.map((unit) => paragraphs[unit.lineIndex]!) } }
  registerTextBuildTargets(ctx, layer, build, pieces, { emPx, swap: hostBoth(letters, split), ...reveal })
}

async function paintUnit(ctx: BuildContext, layer: TextLayer, sheet: PlacedSheet): Promise<Container[]> {
  const into = new Container()
  await paintGlyphs(ctx, layer, sheet, into)
  // Bottom first; taken out all at once they would come in the opposite order.
  const nodes = [...into.children]
  into.removeChildren()
  into.destroy()
  return nodes
}

/** All shadows below all strokes below all fills, as in the whole text: no letter's shadow falls on its neighbour. */
function stackUnits(
  split: Container,
  sheets: readonly PlacedSheet[],
  painted: readonly Container[][],
  { mask, maskX = false }: LayerBuild['request'],
  emPx: number,
): void {
  const rows = Math.max(0, ...painted.map((nodes) => nodes.length))
  const lines = new Map<number, Container>()
  const boxOf = ({ origin, boxHeight, paintBox }: PlacedSheet): Box => {
    const { x, y, width, height } = paintBox!
    const whole = { x: origin.x + x, y: origin.y + y, width, height }
    return mask === 'line' ? { ...whole, y: origin.y, height: boxHeight } : whole
  }
  const hostOf = (sheet: PlacedSheet): Container => {
    if (!mask) return split
    const box = boxOf(sheet)
    let host = lines.get(box.y)
    if (!host) {
      host = new Container()
      clip(host, { ...box, y: box.y - emPx * 0.1, height: box.height + emPx * 0.2 }, maskX, emPx)
      lines.set(box.y, split.addChild(host))
    }
    return host
  }
  for (let row = 0; row < rows; row++)
    for (const [index, nodes] of painted.entries()) {
      const node = nodes[row]
      if (node) hostOf(sheets[index]!).addChild(node)
    }
}

function hostBoth(settled: Container, split: Container): SettleSwap {
  const host = new Container({ label: 'text-build-host' })
  const { parent } = settled
  parent?.addChildAt(host, parent.getChildIndex(settled))
  host.addChild(settled, split)
  return { host, split, settled, mix: 1 }
}
