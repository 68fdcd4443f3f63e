import type { AssetService } from '../projectFolder/assets/AssetService.ts'
import { deliveryPorts } from './deliveryPorts.ts'

/** Answers once the work waits its turn: a slide that shows the clip then knows that a rendition is coming. */
export async function startVideoRenditions(assets: AssetService, hash: string, { transcode = false } = {}) {
  if (!globalThis.desktopAPI?.ffmpeg) return
  void Promise.resolve(deliveryPorts.ensurePhoneRendition(assets, hash, 'background')).catch((error: unknown) => {
    console.warn('[slideMediaDrop] phone rendition failed to start', error)
  })
  try {
    if (transcode) await (await import('./videoRenditions.ts')).enqueueTranscodeForImportedVideo(assets, hash)
  } catch (error) {
    console.warn('[slideMediaDrop] transcode-on-import failed to start', error)
  }
}
