import { resolveInputReference } from '../../hooks/liveInputs/videoInputWatcher.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { liveInputKeysOfLayers, withOpenInputs } from '../../services/liveInputs/posters.ts'
import { runtimeVideoStatus } from '../../services/orvane/delivery/clips.ts'
import type { DeliveryContext, PictureRequest } from '../../services/orvane/delivery/context.ts'
import type { MediaOptions, SnapshotMediaResult } from '../../services/orvane/delivery/passes.ts'
import { uploaderFor } from '../../services/orvane/delivery/uploader.ts'
import type { LiveSnapshot } from '../../services/orvane/snapshot/records.ts'
import { getAssetServiceForProjectPath } from '../../services/projectFolder/assets/assetServices.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { baseUrl, isSessionLive, serviceAccess } from './access.ts'

const { getState, setState } = useEditorStore
const CLIP_NEWS_EVERY_MS = 400

const arrivalListeners = new Set<() => void>()
/** A clip has arrived at the service: whoever sent its picture can now send the clip. */
export const onClipArrival = (listener: () => void): void => void arrivalListeners.add(listener)

let [newsTimer, hasArrival]: [ReturnType<typeof setTimeout> | null, boolean] = [null, false]
function onClipChange(hasArrived: boolean): void {
  hasArrival ||= hasArrived
  newsTimer ??= setTimeout(() => {
    const tells = hasArrival
    ;[newsTimer, hasArrival] = [null, false]
    setState({ ovRuntimeVideo: runtimeVideoStatus() })
    if (tells) for (const listener of arrivalListeners) listener()
  }, CLIP_NEWS_EVERY_MS)
}

async function render(
  { layers, canvasSize, targetSize, mimeType, isOpaque }: PictureRequest,
  projectPath: string | null,
) {
  const { getThumbnailGenerator } = await import('../../previews/ThumbnailGenerator.ts')
  const background = isOpaque ? { backgroundColor: '#000000' } : { backgroundEnabled: false }
  const options = { mimeType, ...background, ...(projectPath && { sourceProjectPath: projectPath }) }
  // A camera that has just gone on air has no picture yet.
  return withOpenInputs(liveInputKeysOfLayers(layers, resolveInputReference), () =>
    getThumbnailGenerator().renderDisplayResBlob(layers, canvasSize, targetSize, options),
  )
}

async function withStills(layer: Layer, projectPath: string | null): Promise<Layer> {
  const { withPosterStills } = await import('../../previews/posterStills.ts')
  return (await withPosterStills([layer], projectPath ?? undefined))[0]!
}

function deliveryContext(projectPath: string | null): DeliveryContext {
  const { ovTokenUser, ovSession } = getState()
  return {
    account: `${baseUrl()} ${ovTokenUser?.id}`,
    uploader: uploaderFor(serviceAccess, isSessionLive() ? ovSession!.id : undefined),
    assets: getAssetServiceForProjectPath(projectPath ?? getProjectFileService().projectPath),
    render: (request) => render(request, projectPath),
    withStills: (layer) => withStills(layer, projectPath),
    onClipChange,
  }
}

/** Sends a snapshot's media, which lie in that project, and answers it with their public addresses. */
export async function resolveMedia(
  snapshot: LiveSnapshot,
  projectPath: string | null,
  options: MediaOptions,
): Promise<SnapshotMediaResult> {
  const { resolveSnapshotMedia } = await import('../../services/orvane/delivery/passes.ts')
  const { ovcWorkspace, ovFulfilledLanguageRequests: excludeLanguages, ovToken } = getState()
  if (!ovToken) throw new Error('not signed in to Orvane')
  const motions = Object.entries(ovcWorkspace?.backgroundMotionByFormat ?? {})
  const stillFormatIds = motions.filter(([, mode]) => mode === 'still').map(([formatId]) => formatId)
  return resolveSnapshotMedia(snapshot, deliveryContext(projectPath), { stillFormatIds, excludeLanguages, ...options })
}
