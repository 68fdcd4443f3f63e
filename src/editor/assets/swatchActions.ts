import { defaultThemeMode } from '../../fills/swatches.ts'
import type { Swatch, SwatchRef } from '../../fills/swatchRef.ts'
import { diffLayerPatch } from '../../hooks/editorStore/write.ts'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { applyLibraryItemToLayer } from '../../layers/libraryItems.ts'
import type { SwatchScope } from '../../layers/swatches/swatchPanelLists.ts'
import { mapValueSpots, swatchIdOf, type Spot } from '../../layers/swatches/valueSpots.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { assetHashOf, shownPictureOf } from '../../services/projectFolder/assets/mediaSwatches.ts'

const { getState: get, setState: set } = useEditorStore

export const referenceTo = ({ id: swatchId }: Swatch, brandId?: string): SwatchRef =>
  brandId ? { swatchId, source: 'brand', brandId } : { swatchId, source: 'project' }

/** With its value beside the link, for when the swatch is gone; a value in use that is no swatch yet stays a plain one. */
function withValueOf(layer: Layer, { id, value, ephemeral }: Swatch): Layer {
  const follow = <Value>({ ref, value: held }: Spot<Value>, next = held) =>
    swatchIdOf(ref) === id ? { value: next, ref: ephemeral ? undefined : ref } : undefined
  return mapValueSpots({
    color: (spot) => follow(spot, value as string),
    picture: (spot) => follow(spot, assetHashOf({ value })),
    gradient: (spot) => follow(spot),
    font: (spot) => follow(spot),
  })(layer)
}

/** To the chosen layers, as one step for undo. */
export async function applySwatch(swatch: Swatch, brandId?: string): Promise<void> {
  const hash = shownPictureOf(swatch)
  const mediaSrc = hash && (await folderState.getState().projectService?.assetService.getAssetUrl(hash))
  const { layers, selectedLayerIds } = get()
  const chosen = layers.filter(({ id, locked }) => selectedLayerIds.includes(id) && !locked)
  if (!chosen.length) return toastService.info('Select a layer first, or drag the swatch onto one.')
  const edits = chosen
    .filter(({ text }) => swatch.kind !== 'font' || text)
    .flatMap((layer) => {
      const next = withValueOf(
        applyLibraryItemToLayer(layer, swatch, { ...(mediaSrc && { mediaSrc }), ...(brandId && { brandId }) }),
        swatch,
      )
      const changes = Object.entries(diffLayerPatch(layer, next)).filter(
        ([name, value]) => !jsonValuesEqual(value, layer[name as keyof Layer]),
      )
      return changes.length ? { id: layer.id, changes: Object.fromEntries(changes) } : []
    })
  if (!edits.length) return toastService.info(`“${swatch.name}” changes nothing on this layer.`)
  get().updateLayers(edits)
  get().pushHistory()
}

/** Shows a value on the canvas and in the pictures, until the swatch is saved or put back. */
export function previewSwatch({ id, kind }: Swatch, value: unknown): void {
  get().setSwatchModeValue(id, kind === 'gradient' ? defaultThemeMode : get().activeThemeMode, value)
  set(({ renderVersion }) => ({ renderVersion: renderVersion + 1 }))
}
export function putSwatchBack(original: Swatch): void {
  if (get().swatches[original.id] !== original) get().addSwatch(original)
  set(({ renderVersion }) => ({ renderVersion: renderVersion + 1 }))
}

export function saveSwatch(original: Swatch, { id, kind, name, value }: Swatch): void {
  // Undo must find the value from before the preview.
  putSwatchBack(original)
  const source = { label: 'assets panel' }
  get().updateSwatch(id, { name })
  if (kind === 'color') get().editColorSwatch(id, value as string, source)
  else if (kind === 'font') get().editFontSwatch(id, (value as { family: string }).family, source)
  else if (kind === 'gradient') get().editGradientSwatch(id, value)
  else get().updateSwatch(id, { value })
}

export function replaceSwatch(target: Swatch, replacement: Swatch, scope: SwatchScope): void {
  const [match, ref] = [{ swatchId: target.id }, { swatchId: replacement.id, source: 'project' as const }]
  const changed =
    target.kind === 'media'
      ? get().replaceRef({ scope, match, replacement: ref }).changed
      : get().replaceSwatchEverywhere(scope, target.id, replacement)
  if (changed) toastService.success(`Replaced “${target.name}” with “${replacement.name}”.`)
  else toastService.info(`Nothing here is linked to “${target.name}”.`)
}

export async function deleteSwatch({ id, name, kind }: Swatch): Promise<void> {
  const body =
    kind === 'media'
      ? 'The picture stays in the project and on its slides.'
      : 'Layers that use it keep their look, but no longer follow it.'
  if (await confirmService.confirm({ title: `Delete the swatch “${name}”?`, body, confirmLabel: 'Delete' }))
    get().deleteSwatch(id)
}
