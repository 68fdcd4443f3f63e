import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { copyLayerStyle, pasteLayerStyle, type LayerStylePayload } from '../../../layers/layerStylePayload.ts'
import { createLayerTree, listOutermost } from '../../../layers/layerTree.ts'
import { counted } from '../../../services/app/amountTexts.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { command, isOnCanvas } from '../../../ui/commands/command.ts'
import { fittedToCanvasWidth, liesOnCanvas, stretchedToCanvas } from './fitToCanvas.ts'

const { getState } = useEditorStore
/** It is this window's own, and never goes to the system's clipboard. */
let layerStyleClipboard: LayerStylePayload | null = null

const chosenIn = (state: EditorState): Layer[] =>
  isOnCanvas(state) && state.selectedLayerIds.length
    ? listOutermost(createLayerTree(state.layers), state.selectedLayerIds)
    : []
const loneIn = (state: EditorState) => (chosenIn(state).length === 1 ? chosenIn(state)[0] : undefined)
const stretchable = (state: EditorState) =>
  chosenIn(state).filter((layer) => !layer.text && liesOnCanvas(layer, state.layers))
const fittable = (state: EditorState) =>
  chosenIn(state).filter((layer) => layer.text && liesOnCanvas(layer, state.layers))

function changeAll(layers: readonly Layer[], changesOf: (layer: Layer) => Partial<Layer> | null): void {
  getState().updateLayers(layers.map((layer) => ({ id: layer.id, changes: changesOf(layer) ?? {} })))
  getState().pushHistory(true)
}

const stretchLayersToCanvas = (): void =>
  changeAll(stretchable(getState()), (layer) => stretchedToCanvas(layer, getActiveCanvasSize(getState())))
const fitTextLayersToCanvasWidth = (): void =>
  changeAll(fittable(getState()), (layer) => fittedToCanvasWidth(layer, getActiveCanvasSize(getState())))

async function saveLayerAsStyleSwatch(): Promise<void> {
  const layer = loneIn(getState())!
  const { styleKindOf, styleSwatchOf } = await import('./styleSwatches.ts')
  const swatch = styleSwatchOf(layer, styleKindOf(layer)!, getState().swatches)
  getState().addSwatch(swatch)
  toastService.success(`“${swatch.name}” is saved in this project.`)
}

async function savePalette(): Promise<void> {
  const { layers, selectedLayerIds } = getState()
  const tree = createLayerTree(layers)
  const isInside = (layer: Layer | null | undefined): boolean =>
    !!layer && (selectedLayerIds.includes(layer.id) || isInside(tree.parentOf(layer)))
  const { paletteSwatchesOf } = await import('./styleSwatches.ts')
  const swatches = paletteSwatchesOf(tree.parentsFirst.filter(isInside), getState().swatches)
  for (const swatch of swatches) getState().addSwatch(swatch)
  if (swatches.length) toastService.success(`${counted(swatches.length, 'color')} added to the project’s swatches.`)
  else toastService.info('The project has all of these colors already.')
}

export default [
  command({
    id: 'copy-layer-style',
    title: 'Copy Layer Style',
    menuAfter: 'edit:style',
    startsGroup: true,
    when: (state) => !!loneIn(state),
    run: () => (layerStyleClipboard = copyLayerStyle(loneIn(getState())!)),
  }),
  command({
    id: 'paste-layer-style',
    title: 'Paste Layer Style',
    menuAfter: 'edit:style',
    when: (state) => !!layerStyleClipboard && chosenIn(state).length > 0,
    run: () => changeAll(chosenIn(getState()), (layer) => pasteLayerStyle(layer, layerStyleClipboard!)),
  }),
  command({
    id: 'save-style-swatch',
    title: 'Save Style as Swatch',
    menuAfter: 'edit:style',
    when: (state) => ['text', 'shape', 'vector', 'image'].includes(loneIn(state)?.type ?? ''),
    run: saveLayerAsStyleSwatch,
  }),
  command({
    id: 'extract-palette',
    title: 'Add Colors to Swatches',
    menuAfter: 'edit:style',
    when: (state) => chosenIn(state).length > 0,
    run: savePalette,
  }),
  command({
    id: 'stretch-to-canvas',
    title: 'Stretch to Fill Canvas',
    menuAfter: 'edit:arrange',
    when: (state) => stretchable(state).length > 0,
    run: stretchLayersToCanvas,
  }),
  command({
    id: 'fit-text-to-width',
    title: 'Fit Text to Canvas Width',
    menuAfter: 'edit:arrange',
    when: (state) => fittable(state).length > 0,
    run: fitTextLayersToCanvasWidth,
  }),
]
