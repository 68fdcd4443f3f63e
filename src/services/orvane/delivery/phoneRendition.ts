import type { AssetService } from '../../projectFolder/assets/AssetService.ts'
import { registerRenditionFile } from '../../projectFolder/assets/renditions.ts'
import { runMediaJob, type MediaJobFacts } from '../../transcode/mediaJobQueue.ts'

const LONGEST_PHONE_SIDE = 1280

async function makePhoneRendition(assets: AssetService, hash: string): Promise<string | null> {
  const [entry, inputPath] = [await assets.getAssetEntry(hash), await assets.getAssetFilePath(hash)]
  const ffmpeg = globalThis.desktopAPI?.ffmpeg
  if (!entry || !inputPath || !ffmpeg || entry.renditions?.phone) return entry?.renditions?.phone ?? null
  const probe = await ffmpeg.probe(inputPath)
  const { width, height } = entry.dimensions ?? probe
  const scale = Math.min(1, LONGEST_PHONE_SIDE / Math.max(width, height))
  const even = (side: number) => Math.max(2, Math.round((side * scale) / 2) * 2)
  const size = { width: even(width), height: even(height) }
  const outputPath = inputPath.replace(/[^\\/]*$/, `${hash}.phone.mp4`)
  const { hasAudio } = probe
  const timing = { fps: probe.fps || 30, totalDurationSec: probe.duration || entry.duration || 0 }
  await ffmpeg.transcodePhoneRendition({ inputPath, outputPath, ...size, ...timing, hasAudio })
  return registerRenditionFile(assets, hash, { kind: 'phone', hasAudio }, outputPath, size)
}

/** The key of a small copy of a clip, made once; null when there can be none. */
export async function ensurePhoneRendition(
  assets: AssetService,
  sourceHash: string,
  priority: MediaJobFacts['priority'] = 'next',
): Promise<string | null> {
  try {
    const made = (await assets.getAssetEntry(sourceHash))?.renditions?.phone
    const make = () => makePhoneRendition(assets, sourceHash)
    return made ?? (await runMediaJob(`phone:${sourceHash}`, { kind: 'phone', sourceHash, priority }, make))
  } catch (error) {
    console.error('[transcode] phone rendition failed for', sourceHash, error)
    return null
  }
}
