import { toastService } from '../../services/app/toastService.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { fetchPackMedia } from '../../services/transcode/proxyVideoHeal.ts'
import { getEditorStore } from '../collabDocument/editorStoreBridge.ts'

/** For a pack's medium that was placed as its preview: downloads it, and lets the slide show the real one. */
export async function hydrateRemoteClip(media: PlaceableMedia, slideId: string): Promise<void> {
  const { remotePending, library, src, name } = media
  if (!remotePending || !library?.packSlug) return
  try {
    const local = await fetchPackMedia(library)
    if (!local) throw new Error(`rendition still unresolvable: ${library.relPath}`)
    getEditorStore().getState().upgradeSlideMediaSrc(slideId, src, local)
  } catch (error) {
    console.warn('[remoteClipHydration] rendition download failed', error)
    toastService.errorWithAction(`Couldn't download "${name || 'clip'}" — showing the preview for now.`, {
      label: 'Retry',
      onClick: () => void hydrateRemoteClip(media, slideId),
    })
  }
}
