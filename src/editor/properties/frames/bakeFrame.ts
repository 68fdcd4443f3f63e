import { activePlace } from '../../../hooks/editorStore/canvasSize.ts'
import { endLayerStep } from '../../../hooks/editorStore/layerSlice.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { componentFrame, componentOf, type ComponentDefinition } from '../../../layers/components.ts'
import type { Layer } from '../../../layers/layer.ts'
import { bakeRepeater, collectDescendants, repeaterSettingsOf, type BakeResult } from '../../../layers/repeater.ts'
import { computeComponentTemplateHash } from '../../../layers/signatures.ts'
import { counted } from '../../../services/app/amountTexts.ts'
import { toastService } from '../../../services/app/toastService.ts'
import type { CatalogPack } from '../../../services/packs/catalogClient.ts'
import { placeKey } from '../../../model/variantPlaces.ts'
import { loadSiteCards } from '../../../website/index.ts'

export interface BakeCount {
  cards: number
  locked: number
}
const { getState } = useEditorStore

function refuse(reason: string): null {
  toastService.error(reason)
  return null
}

function chosenComponent(frame: Layer): ComponentDefinition | null {
  const { componentSwatchId } = repeaterSettingsOf(frame)
  if (!componentSwatchId) return refuse('Pick a component before baking.')
  const component = componentOf(getState().swatches[componentSwatchId])
  if (!component) return refuse('Card component not found in this project.')
  if (componentFrame(component)) return component
  return refuse("That component isn't a frame — repeaters need a frame-rooted component.")
}

/** The frame as it is now; nothing once the canvas shows something else, whose layers may have the same ids. */
function watchFrame(frameId: string): () => Layer | undefined {
  const shown = () => [getState().activeFileId, getState().activeSlideId, placeKey(activePlace(getState()))].join()
  const begun = shown()
  return () => (shown() === begun ? getState().layers.find(({ id }) => id === frameId) : undefined)
}

/** Null when the query is none that can be answered. */
async function matchingPacks(frame: Layer): Promise<CatalogPack[] | null> {
  const [{ loadCatalog }, { queryCatalog }] = await Promise.all([
    import('../../../hooks/packs/catalog.ts'),
    import('../../../services/packs/catalogQuery.ts'),
  ])
  await loadCatalog()
  const { catalogPacks, catalogError } = getState()
  if (catalogError && !catalogPacks.length) throw new Error(catalogError)
  return queryCatalog(catalogPacks, repeaterSettingsOf(frame).source, Date.now())
}

/** Into the layers as they are now: what was edited beside the frame meanwhile stays. */
function putCards(frame: Layer, { frame: { frame: record }, children }: BakeResult): void {
  const { layers } = getState()
  const replaced = new Set([frame, ...collectDescendants(layers, frame.id)])
  const baked = { ...frame, frame: { ...frame.frame!, layout: record!.layout, repeater: record!.repeater } }
  getState().setLayers([...layers.filter((layer) => !replaced.has(layer)), baked, ...children])
  getState().selectLayers([frame.id])
  endLayerStep(getState, true)
}

async function bakeCards(currentFrame: () => Layer | undefined, component: ComponentDefinition, packs: CatalogPack[]) {
  const { sitePouring, toSiteCatalogRow } = await loadSiteCards()
  const frame = currentFrame()
  if (!frame) return null
  const template = { component, siteComponentId: 'site-card', templateHash: computeComponentTemplateHash(component) }
  const result = await bakeRepeater(sitePouring, frame, template, packs.map(toSiteCatalogRow), {
    columns: repeaterSettingsOf(frame).columns,
    existingChildren: collectDescendants(getState().layers, frame.id),
  })
  const target = currentFrame()
  if (!target) return null
  putCards(target, result)
  const { rowCount: cards, skippedLockedCount: locked } = result
  if (getState().catalogError) toastService.info('Baked from the last cached catalog read.')
  if (locked) toastService.info(`${counted(locked, 'locked card')} left untouched.`)
  return { cards, locked }
}

/** Fills a repeater with a card for each pack of its source, as one undo step. Tells the person why when it can't. */
export async function bakeFrame(frameId: string): Promise<BakeCount | null> {
  const currentFrame = watchFrame(frameId)
  const frame = currentFrame()
  const component = frame && chosenComponent(frame)
  if (!frame || !component) return null
  try {
    const packs = await matchingPacks(frame)
    const { query } = repeaterSettingsOf(frame).source
    if (!packs) return refuse(`Repeater source "${query}" isn't recognized in this build — kept the existing cards.`)
    if (packs.length) return await bakeCards(currentFrame, component, packs)
    toastService.info('0 packs matched — kept the cards from the last bake.')
    return { cards: 0, locked: 0 }
  } catch (error) {
    console.warn('[repeater] the bake failed:', error)
    return refuse("Can't reach the catalog — check your connection and try again.")
  }
}
