import { Container, Graphics } from 'pixi.js'
import { revealedLines } from '../../layers/buildSteps.ts'
import type { BuildContext, SettleSwap, TextBuildTargetSet, TextBuildUnit } from '../engine/types.ts'
import { paintGlyphs } from '../text/glyphPaint.ts'
import { buildUnitSheets, isRtlLayer, type PlacedSheet } from '../text/glyphSheet.ts'
import { measureStyleOf } from '../text/layoutTextLayer.ts'
import { measureStyledText } from '../text/measureText.ts'
import { layoutFields, type TextLayer, type TextLayout } from '../text/textLayout.ts'
import { settleKeyOf, textBuildOf, type LayerBuild } from './layerBuild.ts'
import { postBuildNotice, watchBuildFrames } from './plates/bakeLog.ts'
import { collectBakeRows, createPlateSprites, plateKeyOf } from './plates/mount.ts'
import { buildStyledUnits, type HeldPlates } from './plates/styledUnits.ts'
import { readPose } from './poses.ts'
import { isStyledUnitBuildsEnabled } from './styledUnitSwitch.ts'
import { mergeLigatureUnits, splitLinesIntoBuildUnits, type UnitBox } from './unitBoxes.ts'
import { resolveBuildUnitSupport } from './unitSupport.ts'
import { computeTextLineBlockBounds } from './lineBounds.ts'
import { prepareBuildBlur } from './blurBank.ts'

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
  ctx.claims.textBuildTargets.set(layer.id, {
    ...more,
    layerId: layer.id,
    layerName: layer.name,
    units: filled.map((piece) => createUnit(piece, request.pivot)),
    epoch: ++epochs,
    settleKey: settleKeyOf(request),
    blurDemand: request.blurPx,
    ...(own && { build: own }),
  })
}

const clipLabel = 'text-build-clip'
/** Letters that rise out of an invisible line; at the sides they are cut only when they come from there. */
function clip(into: Container, box: Box, sides: boolean, emPx: number): void {
  const line = { lines: [], lineTop: () => box.y, inkTop: 0, inkHeight: box.height, lineBoxes: [box] }
  const blockWidth = Math.abs(box.x) + box.width + emPx
  const { x, y, width, height } = computeTextLineBlockBounds({ ...line, pad: 0, sides, blockWidth, emPx })
  const mask = new Graphics({ label: clipLabel }).rect(x, y, width, height).fill('#ffffff')
  into.addChild(mask)
  into.mask = mask
}

/** The whole text as one piece. */
export function registerTextBlock(ctx: BuildContext, layer: TextLayer, content: Container, emPx: number): void {
  const build = textBuildOf(ctx, layer)
  if (!build || ctx.claims.textBuildTargets.has(layer.id)) return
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

export function findUnits(layer: TextLayer, layout: TextLayout, granularity: string): UnitBox[] | null {
  const style = measureStyleOf(layer.text)
  const font = { ...style, size: layout.fontSize }
  const unspaced = { ...font, letterSpacing: 0 }
  const measure = (text: string) => measureStyledText(text, unspaced).width
  const isRtl = (line: string) => isRtlLayer(layer, line)
  const units = splitLinesIntoBuildUnits(layout.lines, granularity, font, measure, isRtl)
  return units && granularity === 'char' ? mergeLigatureUnits(units) : units
}

/**
 * Offers the letters in pieces, hidden until a build moves them. Without pieces the text moves as one. Rich text is cut
 * into pieces on the GPU; what can't be cut, and plain text, is painted a second time.
 */
export async function appendTextUnits(ctx: BuildContext, layer: TextLayer, parts: TextParts): Promise<void> {
  const build = textBuildOf(ctx, layer)
  const { layout, sheet } = parts
  if (!build || layoutFields(layer.text).chordDisplay?.show) return
  const styledUnits = isStyledUnitBuildsEnabled()
  const verdict = resolveBuildUnitSupport(layer, build.request, layout, { styledUnits })
  if (!verdict.units) return
  const granularity = verdict.granularity ?? build.request.granularity
  if (verdict.via === 'plates' && (await appendPlates(ctx, layer, build, parts, granularity))) return
  const found = findUnits(layer, layout, granularity)
  if (!found) {
    const message = 'builds as one block (no per-unit plates fit)'
    if (verdict.via === 'plates') postBuildNotice(`${layer.id}|block`, layer.name, message)
    return
  }
  const isShown = revealTest(layer, layout, ctx.buildStep)
  const units = found.filter(isShown)
  const sheets = buildUnitSheets(layer, layout, sheet, units, ctx.scale)
  const painted = await Promise.all(sheets.map((one) => paintUnit(ctx, layer, one)))
  offerUnits(ctx, layer, build, parts, { units, sheets, painted })
}

/** Whether a piece belongs to a paragraph that is shown. */
function revealTest(layer: TextLayer, layout: TextLayout, buildStep: number | null): (unit: UnitBox) => boolean {
  const revealed = revealedLines(layer, buildStep)
  const paragraphs = paragraphsOf(layout)
  return ({ lineIndex }) => revealed === null || paragraphs[lineIndex]! < revealed
}

interface PaintedUnits {
  units: readonly UnitBox[]
  sheets: readonly PlacedSheet[]
  /** By piece, then by row, the lowest first. */
  painted: readonly (readonly (Container | undefined)[])[]
}
function offerUnits(
  ctx: BuildContext,
  layer: TextLayer,
  build: LayerBuild,
  { layout, letters }: TextParts,
  { units, sheets, painted }: PaintedUnits,
): Container {
  const split = new Container({ label: `text-build-units-${layer.id}`, visible: false })
  const emPx = layout.fontSize
  stackUnits(split, sheets, painted, build.request, emPx)
  const pieces = sheets.map(({ origin, boxWidth: width, boxHeight: height }, index) => ({
    nodes: painted[index]!.filter((node) => node !== undefined),
    box: { ...origin, width, height },
  }))
  const revealed = revealedLines(layer, ctx.buildStep)
  const paragraphs = paragraphsOf(layout)
  const reveal =
    revealed === null ? {} : { reveal: { revealed, groups: units.map((unit) => paragraphs[unit.lineIndex]!) } }
  registerTextBuildTargets(ctx, layer, build, pieces, { emPx, swap: hostBoth(letters, split), ...reveal })
  return split
}

const bakeModes = { live: 'cached', prewarm: 'sliced', detached: 'now' } as const

/** False when there is nothing cut, and nothing to come. */
async function appendPlates(
  ctx: BuildContext,
  layer: TextLayer,
  build: LayerBuild,
  parts: TextParts,
  granularity: string,
): Promise<boolean> {
  const { layout, sheet, letters } = parts
  const show = (held: HeldPlates) => {
    const { granularity: cutBy, plates } = held
    const found = findUnits(layer, layout, cutBy)!
    const sheets = buildUnitSheets(layer, layout, sheet, found, ctx.scale)
    const { units: painted, residuals } = createPlateSprites(plates)
    const isShown = revealTest(layer, layout, ctx.buildStep)
    const shown = [...found.keys()].filter((index) => isShown(found[index]!) && painted[index]!.some(Boolean))
    const pick = <Item>(items: readonly Item[]) => shown.map((index) => items[index]!)
    const split = offerUnits(ctx, layer, build, parts, {
      units: pick(found),
      sheets: pick(sheets),
      painted: pick(painted),
    })
    if (found.every(isShown) && residuals.length) split.addChildAt(new Container({ children: residuals }), 0)
    // Later than the sprites: they still draw with them.
    split.once('destroyed', () => queueMicrotask(() => held.release()))
    watchBuildFrames(split, layer.name)
  }
  const held = await buildStyledUnits({
    renderer: ctx.engine.app!.renderer,
    root: letters,
    rows: collectBakeRows(ctx, layer, letters),
    granularity,
    cacheKey: plateKeyOf(ctx, layer, letters),
    resolution: ctx.scale,
    glyphOrigin: sheet.origin,
    layerId: layer.id,
    layerName: layer.name,
    piecesAt(cutBy) {
      const found = findUnits(layer, layout, cutBy)
      return found && buildUnitSheets(layer, layout, sheet, found, ctx.scale)
    },
    mode: bakeModes[ctx.purpose],
    onBaked(late) {
      if (!takeBlockBack(ctx, layer.id, letters)) return late.release()
      replaceBlock(ctx, layer.id, () => show(late))
      void prepareBuildBlur(ctx)
    },
  })
  if (held && held !== 'baking') show(held)
  return held !== null
}

/** False when the text has left, or a build already moves it as one. */
function takeBlockBack({ claims, engine }: BuildContext, layerId: string, letters: Container): boolean {
  const block = claims.textBuildTargets.get(layerId)
  if (!block || block.claimed || engine.isDestroying || letters.destroyed || !letters.parent) return false
  const mask = letters.parent.mask
  if (mask instanceof Graphics && mask.label === clipLabel) {
    letters.parent.mask = null
    mask.destroy()
  }
  return true
}

/** The slide may be on stage by now, where its pieces are looked for. */
function replaceBlock({ claims, scene }: BuildContext, layerId: string, offer: () => void): void {
  const { targets } = scene.textBuilds
  const isOnStage = targets.get(layerId) === claims.textBuildTargets.get(layerId)
  offer()
  if (isOnStage) targets.set(layerId, claims.textBuildTargets.get(layerId)!)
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
  painted: PaintedUnits['painted'],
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
