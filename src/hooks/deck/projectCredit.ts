import { createFill } from '../../fills/createFill.ts'
import { createTextLayer, nextZIndex } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { readSharingTerms } from '../../model/sharingTerms.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { getManifestStore, manifestPlace } from '../../services/projectFolder/project/manifestStore.ts'
import { folderKey } from '../../services/projectFolder/storage/scopeBackend.ts'

const credits = new Map<string, Promise<string>>()

function creditIn(manifest: ProjectManifest | null): string {
  const { showAttributionOnOutput, attributionText = '' } = readSharingTerms(manifest)
  return showAttributionOnOutput ? attributionText.trim() : ''
}

/** What the owner of a project wants to read on the screens that show it. The file is read once: a press must not wait for it. */
export function creditOfProject(projectPath: string | null): Promise<string> {
  const assets = getAssetServiceForProjectPath(projectPath)
  if (!projectPath || !assets) return Promise.resolve('')
  const key = folderKey(projectPath)
  if (!credits.has(key)) {
    const store = getManifestStore(manifestPlace(assets.getStorageBackend(), assets.getProjectPath()))
    store.subscribe((manifest) => credits.set(key, Promise.resolve(creditIn(manifest))))
    credits.set(
      key,
      store.read().then(creditIn, () => ''),
    )
  }
  return credits.get(key)!
}

const look = { fontSize: 0.022, margin: 0.025, padding: 0.35, width: 0.6 }
/** In the lower right corner, on a dark plate: it can be read on every picture. */
export function withCredit(layers: readonly Layer[], credit: string, { width, height }: Size): Layer[] {
  if (!credit) return [...layers]
  const fontSize = Math.round(Math.min(width, height) * look.fontSize)
  const pad = Math.round(fontSize * look.padding)
  const box = { width: Math.round(width * look.width), height: Math.round(fontSize * 1.4) }
  const margin = Math.round(Math.min(width, height) * look.margin)
  const layer = createTextLayer(width - margin - pad - box.width, height - margin - pad - box.height, credit)
  const plate = { color: '#000000', opacity: 0.45, scope: 'content', adjust: { padX: 2 * pad, padY: pad } } as const
  const fills = [createFill('color', plate), createFill('color', { color: '#ffffff', scope: 'glyph' })]
  const text = {
    ...layer.text!,
    fontSize,
    fills,
    align: 'right',
    resize: 'fixed' as const,
    textFit: 'scale-down' as const,
  }
  return [...layers, { ...layer, ...box, id: 'project-credit', name: 'Credit', zIndex: nextZIndex(layers), text }]
}
