import type { Point } from '../../fills/fill.ts'
import { layerBox, unionOfRects, type Rect } from '../../geometry/transform.ts'
import { copyLayersInto, shiftTrees, withFreshFillIds, type LayerCopies } from '../../layers/copies.ts'
import { createLayerTree, listOutermost } from '../../layers/layerTree.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { getActiveCanvasSize } from './canvasSize.ts'
import { editorTuning } from './constants.ts'
import { followAnchors } from './layerPatch.ts'
import { endLayerStep } from './layerSlice.ts'
import type { EditorGet, EditorSet, EditorState, SliceCreator } from './state.ts'
import { writeLayers } from './write.ts'

const copiedStyles = ['fontFamily', 'fontSize', 'fontWeight', 'fontStyle', 'textDecoration'] as const
export type TextStyleClipboard = Partial<Pick<TextRecord, (typeof copiedStyles)[number]>> &
  Partial<Pick<TextRecord, 'letterSpacing' | 'lineHeight' | 'fills'>> & { textAlign?: string }

export interface ClipboardSlice {
  clipboard: Layer[]
  /** Where the frames stand in which copied layers lay, by layer: on a slide without them that is their place. */
  clipboardCorners: Record<string, Point>
  textStyleClipboard: TextStyleClipboard | null
  copyLayers(layerIds?: string[]): void
  cutLayers(layerIds?: string[]): void
  pasteLayers(): void
  duplicateLayers(layerIds?: string[]): void
  /** Answers each copy's id by the old one; the caller ends the step. */
  duplicateLayersInPlace(layerIds: string[]): Record<string, string> | null
  copyTextStyle(layerId?: string): void
  pasteTextStyle(layerIds?: string[]): void
}

/** Bottom first, as copies are stacked in their order: the list may have another. */
const pick = (layers: readonly Layer[], ids: readonly string[]) =>
  layers.filter((layer) => ids.includes(layer.id)).toSorted((a, b) => a.zIndex - b.zIndex)

/** How far a pasted box moves: a little, but never off the canvas. */
export function pasteOffset(box: Rect, canvas: Size): { dx: number; dy: number } {
  const step = editorTuning.pasteOffset
  const isOutside =
    box.x + box.width + step <= 0 ||
    box.x + step >= canvas.width ||
    box.y + box.height + step <= 0 ||
    box.y + step >= canvas.height
  const along = (start: number, length: number, room: number) => {
    if (isOutside) return Math.round((room - length) / 2) - start
    let offset = step
    if (start + length + offset > room && length <= room) offset = room - start - length
    return start + offset < 0 && length <= room ? -start : offset
  }
  return { dx: along(box.x, box.width, canvas.width), dy: along(box.y, box.height, canvas.height) }
}

function frameCorners(layers: readonly Layer[], copied: readonly Layer[]): Record<string, Point> {
  const tree = createLayerTree(layers)
  const outermost = listOutermost(
    tree,
    copied.map(({ id }) => id),
  )
  const corners = outermost.map((layer): [string, Point] => {
    const [corner, seen] = [{ x: 0, y: 0 }, new Set<Layer>()]
    for (let holder = tree.parentOf(layer); holder && !seen.has(holder); holder = tree.parentOf(holder)) {
      seen.add(holder)
      if (holder.type !== 'frame') continue
      const { x, y } = layerBox(holder)
      corner.x += x
      corner.y += y
    }
    return [layer.id, corner]
  })
  return Object.fromEntries(corners)
}

/** What lay in a frame that this slide doesn't have stands on the canvas by itself. */
function releaseFromFrames({ copies, ids }: LayerCopies, corners: Record<string, Point>): Layer[] {
  const tree = createLayerTree(copies)
  return Object.entries(corners).reduce((placed, [oldId, { x, y }]) => {
    const root = tree.byId.get(ids.get(oldId) ?? '')
    if (!root || root.parentId || (!x && !y)) return placed
    const own = new Set([root, ...tree.descendantsOf([root.id])].map(({ id }) => id))
    const moved = new Map(
      shiftTrees(
        placed.filter(({ id }) => own.has(id)),
        x,
        y,
      ).map((layer) => [layer.id, layer]),
    )
    return placed.map((layer) => moved.get(layer.id) ?? layer)
  }, copies)
}

const boxOf = (layer: Layer) => layerBox({ ...layer, width: layer.width || 100, height: layer.height || 100 })

/** In one change; copies that follow a layer keep the distance they were put at. */
function insertCopies(set: EditorSet, get: EditorGet, copies: Layer[], other: Partial<EditorState> = {}): void {
  const ids = new Set(copies.map((layer) => layer.id))
  const placed = followAnchors([...get().layers, ...copies], ids).filter((layer) => ids.has(layer.id))
  const changes = placed.map((layer) => ({ kind: 'insert' as const, layer }))
  writeLayers(set, get, changes, other)
}

function pasteLayers(set: EditorSet, get: EditorGet): void {
  const { clipboard, clipboardCorners, layers } = get()
  if (!clipboard.length) return
  const made = copyLayersInto(clipboard, layers)
  const { roots } = made
  const copies = releaseFromFrames(made, clipboardCorners)
  const box = unionOfRects(copies.filter((layer) => roots.has(layer.id)).map(boxOf))
  const { dx, dy } = pasteOffset(box, getActiveCanvasSize(get()))
  insertCopies(set, get, shiftTrees(copies, dx, dy), { selectedLayerIds: [...roots] })
  endLayerStep(get)
}

function duplicateLayers(set: EditorSet, get: EditorGet, given: readonly string[]): void {
  const { layers } = get()
  const below = createLayerTree(layers).descendantsOf(given)
  const originals = pick(layers, [...given, ...below.map((layer) => layer.id)])
  if (!originals.length) return
  const { copies, ids } = copyLayersInto(originals, layers)
  const selected = given.flatMap((id) => ids.get(id) ?? [])
  const named = copies.map((layer) => (selected.includes(layer.id) ? { ...layer, name: `${layer.name} copy` } : layer))
  const shifted = shiftTrees(named.map(withFreshFillIds), editorTuning.pasteOffset, editorTuning.pasteOffset)
  insertCopies(set, get, shifted, { selectedLayerIds: selected })
  endLayerStep(get)
}

function duplicateInPlace(set: EditorSet, get: EditorGet, given: readonly string[]): Record<string, string> | null {
  const originals = pick(get().layers, given)
  if (!originals.length) return null
  const { copies, ids, roots } = copyLayersInto(originals, get().layers)
  const named = copies.map((layer) => (roots.has(layer.id) ? { ...layer, name: `${layer.name} copy` } : layer))
  insertCopies(set, get, named.map(withFreshFillIds))
  return Object.fromEntries(ids)
}

function styleOf(text: TextRecord): TextStyleClipboard {
  const { letterSpacing, lineHeight, align, fills } = text
  return {
    ...Object.fromEntries(copiedStyles.map((name) => [name, text[name]])),
    ...(letterSpacing !== undefined && { letterSpacing }),
    ...(lineHeight !== undefined && { lineHeight }),
    ...(align && { textAlign: align }),
    ...(fills && { fills: structuredClone(fills) }),
  }
}

function withStyle(text: TextRecord, style: TextStyleClipboard): TextRecord {
  const filled = copiedStyles.filter((name) => style[name]).map((name) => [name, style[name]])
  return {
    ...text,
    ...Object.fromEntries(filled),
    ...(style.textAlign && { align: style.textAlign }),
    ...(style.letterSpacing !== undefined && { letterSpacing: style.letterSpacing }),
    ...(style.lineHeight !== undefined && { lineHeight: style.lineHeight }),
    ...(style.fills && { fills: structuredClone(style.fills) }),
  }
}

export const createClipboardSlice: SliceCreator<ClipboardSlice> = (set, get) => ({
  clipboard: [],
  clipboardCorners: {},
  textStyleClipboard: null,
  copyLayers: (given) => {
    const { layers, selectedLayerIds } = get()
    const ids = given ?? selectedLayerIds
    const below = createLayerTree(layers).descendantsOf(ids)
    const copied = pick(layers, [...ids, ...below.map((layer) => layer.id)])
    if (copied.length) set({ clipboard: structuredClone(copied), clipboardCorners: frameCorners(layers, copied) })
  },
  cutLayers: (given) => {
    const ids = given ?? get().selectedLayerIds
    const cut = pick(get().layers, ids)
    if (!cut.length) return
    // Exactly these: what stays on the slide would otherwise come back a second time.
    set({ clipboard: structuredClone(cut), clipboardCorners: frameCorners(get().layers, cut) })
    writeLayers(set, get, { kind: 'remove', ids }, { selectedLayerIds: [] })
    endLayerStep(get, true)
  },
  pasteLayers: () => pasteLayers(set, get),
  duplicateLayers: (ids) => duplicateLayers(set, get, ids ?? get().selectedLayerIds),
  duplicateLayersInPlace: (ids) => duplicateInPlace(set, get, ids),
  copyTextStyle: (layerId) => {
    const id = layerId ?? get().selectedLayerIds[0]
    const layer = get().layers.find((candidate) => candidate.id === id)
    if (layer?.type === 'text' && layer.text) set({ textStyleClipboard: styleOf(layer.text) })
  },
  pasteTextStyle: (layerIds) => {
    const { textStyleClipboard: style, layers, selectedLayerIds } = get()
    const targets = pick(layers, layerIds ?? selectedLayerIds).filter((layer) => layer.type === 'text' && layer.text)
    if (!style || !targets.length) return
    get().updateLayers(targets.map((layer) => ({ id: layer.id, changes: { text: withStyle(layer.text!, style) } })))
    get().pushHistory()
  },
})
