import type { MediaSource } from '../../fills/fill.ts'
import { layerBox } from '../../geometry/transform.ts'
import { createFill } from '../../fills/createFill.ts'
import { resolveColorRef } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import { resolveLayersToLiteralRefs } from '../../layers/resolvedState.ts'
import { convertShapeToPath, shapePathMessage, shapePathRefusal } from '../../layers/shapeConversion.ts'
import { buildTextOutlinePaths, textOutlineRefusal } from '../../renderer/text/outlines.ts'
import { collectTextFontFaces } from '../../renderer/text/textFaces.ts'
import { toastService } from '../../services/app/toastService.ts'
import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'
import { generateUuid } from '../../model/ids.ts'
import { endLayerStep } from './layerSlice.ts'
import { outlineLayers, pick } from './outlineLayers.ts'
import { buildResolverContext } from './resolverContext.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { textEditTarget } from './textEditing.ts'
import { writeLayers, type LayerChange } from './write.ts'

/** A picture that was cut out of another and is saved among the project's media. */
export interface SeparatedPart extends MediaSource {
  name: string
}
/** Each answers the id of the resulting layer, or an empty text when nothing was converted. */
export interface ConversionActions {
  /** Waits for the text's fonts. */
  convertTextLayerToOutlines(layerId: string): Promise<string>
  convertShapeLayerToPath(layerId: string): string
  insertSeparatedLayerGroup(layerId: string, parts: readonly SeparatedPart[]): string
}

const refuse = (message: string): '' => {
  toastService.error(message)
  return ''
}
const find = (get: EditorGet, id: string) => get().layers.find((layer) => layer.id === id)
const insert = (layer: Layer): LayerChange => ({ kind: 'insert', layer })

/** The new layers, and what becomes of the old one, as one step. */
function replace(set: EditorSet, get: EditorGet, changes: LayerChange[], resultId: string): string {
  writeLayers(set, get, changes, { selectedLayerIds: [resultId] })
  endLayerStep(get, true)
  return resultId
}
const setAside = (layer: Layer): Partial<Layer> => ({ visible: false, name: `${layer.name} (original)` })

/** The first family that can't be had. */
async function missingFont(layer: Layer): Promise<string | null> {
  const faces = collectTextFontFaces(layer)
  const found = await Promise.all(faces.map(({ family, weight, style }) => ensureFontReady(family, weight, style)))
  return faces[found.indexOf(false)]?.family ?? null
}

async function convertText(set: EditorSet, get: EditorGet, layerId: string): Promise<string> {
  const before = find(get, layerId)
  if (!before) return ''
  const refusal = textOutlineRefusal(before)
  if (refusal) return refuse(refusal)
  if (textEditTarget(get()) === layerId) get().endTextEdit()
  const missing = await missingFont(before)
  // What was typed meanwhile is converted too.
  const layer = find(get, layerId)
  if (!layer) return ''
  const context = buildResolverContext(get())
  const resolveColor = (reference: unknown, literal: string) => resolveColorRef(reference, literal, context)
  // The words that the slide shows, of a text in several languages.
  const { content } = resolveLayersToLiteralRefs([layer], context)[0]!.text!
  const outlines = buildTextOutlinePaths({ ...layer, text: { ...layer.text!, content } }, undefined, resolveColor)
  if (!outlines?.runs.length)
    return refuse(
      missing
        ? `Convert to Outlines needs the font "${missing}", which couldn't be loaded.`
        : `Convert to Outlines produced no shapes for "${layer.name}".`,
    )
  const added = outlineLayers(layer, outlines, get().layers)
  const aside: LayerChange = { kind: 'patch', id: layerId, patch: setAside(layer) }
  return replace(set, get, [...added.map(insert), aside], added[0]!.id)
}

function convertShape(set: EditorSet, get: EditorGet, layerId: string): string {
  const layer = find(get, layerId)
  if (!layer) return ''
  const refusal = shapePathRefusal(layer)
  if (refusal) return refuse(shapePathMessage(refusal, layer.name))
  const conversion = convertShapeToPath(layer, get().layers)
  if (!conversion) return refuse(shapePathMessage('no-geometry', layer.name))
  const { added, converted, resultId } = conversion
  const layers = get().layers.map((one) => (one === layer ? converted : one))
  return replace(set, get, [{ kind: 'list', layers: [...layers, ...added] }], resultId)
}

const shown = { rotation: 0, visible: true, opacity: 1, locked: false }
function separatedLayer(source: Layer, part: SeparatedPart, parentId: string, zIndex: number): Layer {
  const { src, assetHash, assetRef } = part
  const image = { src, fit: 'fill', ...(assetHash && { assetHash }), ...(assetRef && { assetRef }) }
  return {
    id: generateUuid(),
    type: 'shape',
    name: part.name,
    ...shown,
    // The parts were cut out of the picture as it is before it is turned.
    ...pick(source, ['x', 'y', 'width', 'height', 'rotation', 'pivotOverride']),
    parentId,
    zIndex,
    shape: {
      type: 'rect',
      cornerRadius: 0,
      stroke: 'transparent',
      strokeWidth: 0,
      fills: [createFill('image', { image })],
    },
  }
}

function insertSeparated(set: EditorSet, get: EditorGet, layerId: string, parts: readonly SeparatedPart[]): string {
  const source = find(get, layerId)
  if (!source || !parts.length) return ''
  const base = get().layers.reduce((top, layer) => Math.max(top, layer.zIndex), 0)
  const id = generateUuid()
  const { parentId } = source
  const group: Layer = {
    id,
    type: 'group',
    name: `${source.name} — Separated`,
    ...shown,
    ...layerBox(source),
    zIndex: base + 1,
    // Else what lies in a frame would jump to the slide's corner.
    ...(parentId && { parentId }),
  }
  const layers = parts.map((part, index) => separatedLayer(source, part, id, base + 2 + index))
  const aside: LayerChange = { kind: 'patch', id: layerId, patch: { ...setAside(source), parentId: id } }
  return replace(set, get, [insert(group), ...layers.map(insert), aside], id)
}

export const createConversionSlice: SliceCreator<ConversionActions> = (set, get) => ({
  convertTextLayerToOutlines: (layerId) => convertText(set, get, layerId),
  convertShapeLayerToPath: (layerId) => convertShape(set, get, layerId),
  insertSeparatedLayerGroup: (layerId, parts) => insertSeparated(set, get, layerId, parts),
})
