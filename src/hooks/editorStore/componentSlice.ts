import type { InteractiveComponent } from '../../content/components/componentGroup.ts'

import { createSwatch } from '../../fills/swatches.ts'
import {
  captureComponent,
  componentIdOf,
  componentOf,
  componentRefusal,
  instantiateComponentSwatch,
  linkToComponent,
  refreshComponentInstances,
  type ComponentDefinition,
  type RebuiltIds,
} from '../../layers/components.ts'
import { nextZIndex } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { getSlideTrivia, isInteractiveQuestionGroup } from '../../layers/questionGroups.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { StoreSlide } from '../../model/records.ts'
import { filterVariantKeys } from '../../model/variantKeys.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { getActiveCanvasSize } from './canvasSize.ts'
import { endLayerStep } from './layerSlice.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { writeSlidesOfFiles } from './swatchFills.ts'
import { withFileMutation } from './withFileMutation.ts'
import { writeLayers, writeLayersQuietly } from './write.ts'

type QuestionChange = (group: Layer, children: Layer[]) => Layer[]

/** Those that answer an id answer an empty text when nothing was done. */
export interface ComponentActions {
  /** Of a definition, or of one of the interactive presets by its id. */
  insertComponentGroup(definition: InteractiveComponent | string): Promise<string>
  /** The question of the open slide in all its variants, as one step; a wording only in the language that is open. */
  changeQuestion(this: void, change: QuestionChange, how?: { isWording: boolean }): void
  insertComponentInstance(swatchId: string): string
  saveSelectionAsComponent(name?: string): string
  /** Makes the selected instance the component, and builds all others anew. */
  updateComponentFromSelection(): void
}

function insertSet(set: EditorSet, get: EditorGet, built: readonly Layer[]): string {
  const [root] = built
  if (!root) return ''
  const first = nextZIndex(get().layers)
  const changes = built.map((layer, index) => ({
    kind: 'insert' as const,
    layer: { ...layer, zIndex: first + index },
  }))
  writeLayers(set, get, changes, { selectedLayerIds: [root.id] })
  endLayerStep(get)
  return root.id
}

/** A question that joins a slide which has settings for one takes those over. */
function withSlideTrivia(get: EditorGet, [root, ...others]: readonly Layer[]): Layer[] {
  if (!root) return []
  const trivia = isInteractiveQuestionGroup(root) ? getSlideTrivia(get()) : null
  return [trivia ? { ...root, group: { ...root.group, trivia } } : root, ...others]
}

async function insertGroup(set: EditorSet, get: EditorGet, given: InteractiveComponent | string): Promise<string> {
  const [{ findComponentPreset }, { buildComponentGroupLayers }] = await Promise.all([
    import('../../content/components/presets.ts'),
    import('../../content/components/componentGroup.ts'),
  ])
  const canvas = getActiveCanvasSize(get())
  const definition = typeof given === 'string' ? findComponentPreset(given, canvas) : given
  if (!definition) return ''
  const built = buildComponentGroupLayers(definition, canvas, { fitToCanvas: true })
  return insertSet(set, get, withSlideTrivia(get, built))
}

function changeQuestion(set: EditorSet, get: EditorGet, change: QuestionChange, isWording: boolean): void {
  get().saveCurrentLayersToVariant()
  const slide = get().slides.find(({ id }) => id === get().activeSlideId)
  if (!slide) return
  const keys = filterVariantKeys(slide.variants, isWording ? { languageCode: get().activeLanguageCode } : {})
  const changed = keys.reduce((current, key) => {
    const layers = getVariantLayers(slide, key)
    const group =
      layers.find(isInteractiveQuestionGroup) ??
      layers.find((one) => one.group?.['componentRole'] === 'trivia-question')
    if (!group) return current
    const next = change(
      group,
      layers.filter(({ parentId }) => parentId === group.id),
    )
    return withVariantLayers(
      current,
      key,
      layers.map((layer) => next.find(({ id }) => id === layer.id) ?? layer),
    )
  }, slide)
  const { selectedLayerIds } = get()
  writeSlidesOfFiles(set, get, 'Edit question', [changed])
  set({ selectedLayerIds })
  get().markCurrentThumbnailDirty()
}

function selectedHolder(get: EditorGet): { source: Layer; children: Layer[] } | null {
  const { layers, selectedLayerIds } = get()
  const source = layers.find((layer) => layer.id === selectedLayerIds[0])
  if (source?.type !== 'group' && source?.type !== 'frame') return null
  return { source, children: layers.filter((layer) => layer.parentId === source.id) }
}

function saveSelection(set: EditorSet, get: EditorGet, name?: string): string {
  const selected = selectedHolder(get)
  if (!selected) return ''
  const { source, children } = selected
  const refusal = componentRefusal(source, children)
  if (refusal) {
    toastService.error(refusal)
    return ''
  }
  const value = { version: 1, ...captureComponent(source, children) }
  const component = { kind: 'component', name: name || source.name, value } as const
  const swatch = createSwatch(component, { editable: true, replaceable: true }, get().swatches)
  get().addSwatch(swatch)
  // Nothing looks different, so it is no step of its own: an undo of it would seem to do nothing.
  const link = linkToComponent(source, swatch.id)
  writeLayersQuietly(
    set,
    get,
    get().layers.map((layer) => (layer.id === source.id ? { ...layer, ...link } : layer)),
  )
  return swatch.id
}

/** The slides whose instances are no longer as the component is, built anew. */
function slidesWithInstances(get: EditorGet, component: ComponentDefinition, former: Size): StoreSlide[] {
  const ids: RebuiltIds = new Map()
  return get().slides.flatMap((slide) => {
    const next = Object.keys(slide.variants).reduce((current, key) => {
      const layers = getVariantLayers(slide, key)
      const refreshed = refreshComponentInstances(layers, component, { rebuiltIds: ids, former })
      return refreshed.changed ? withVariantLayers(current, key, refreshed.layers) : current
    }, slide)
    return next === slide ? [] : [next]
  })
}

function updateFromSelection(set: EditorSet, get: EditorGet): void {
  const selected = selectedHolder(get)
  const stored = selected && componentOf(get().swatches[componentIdOf(selected.source) ?? ''])
  if (!selected || !stored) return
  const { source, children } = selected
  const refusal = componentRefusal(source, children)
  if (refusal) {
    toastService.error(refusal)
    return
  }
  const value = { version: stored.version + 1, ...captureComponent(source, children) }
  // The canvas is ahead of its slide's record.
  get().saveCurrentLayersToVariant()
  const changed = slidesWithInstances(get, { ...value, id: stored.id, name: stored.name }, stored)
  const label = `Update ${stored.name}`
  const { activeFileId } = get()
  const isOpen = ({ fileId }: StoreSlide) => !fileId || fileId === activeFileId
  // One step for both: an undo of the instances alone would leave the new look to the next one that is inserted.
  withFileMutation(get, activeFileId, label, () => {
    get().updateSwatch(stored.id, { value })
    writeSlidesOfFiles(set, get, label, changed.filter(isOpen))
  })
  // Whoever changed an instance in another file gets it back by undo there.
  writeSlidesOfFiles(
    set,
    get,
    label,
    changed.filter((slide) => !isOpen(slide)),
  )
  set({ selectedLayerIds: [source.id] })
  get().markCurrentThumbnailDirty()
}

export const createComponentSlice: SliceCreator<ComponentActions> = (set, get) => ({
  insertComponentGroup: (definition) => insertGroup(set, get, definition),
  changeQuestion: (change, how) => changeQuestion(set, get, change, how?.isWording ?? false),
  insertComponentInstance: (swatchId) => {
    const component = componentOf(get().swatches[swatchId])
    return component ? insertSet(set, get, instantiateComponentSwatch(component, getActiveCanvasSize(get()))) : ''
  },
  saveSelectionAsComponent: (name) => saveSelection(set, get, name),
  updateComponentFromSelection: () => updateFromSelection(set, get),
})
