import { needsTvBake, tvBakeEditSignature, type ClipEdit } from '../../fills/videoBakeEdit.ts'
import type { AssetService } from '../projectFolder/assets/AssetService.ts'
import { registerRenditionFile } from '../projectFolder/assets/renditions.ts'
import { deliveryPorts } from './deliveryPorts.ts'
import { runMediaJob, type MediaJobFacts } from './mediaJobQueue.ts'

const known = new Map<string, string>()
const inFlight = new Map<string, Promise<void>>()
const keyOf = (sourceHash: string, edit: ClipEdit) => `${sourceHash}:${tvBakeEditSignature(edit)}`

const storedBake = async (assets: AssetService, sourceHash: string, edit: ClipEdit) =>
  (await assets.getAssetEntry(sourceHash))?.renditions?.tvBaked?.[tvBakeEditSignature(edit)]

async function runTvBake(assets: AssetService, sourceHash: string, edit: ClipEdit): Promise<string | null> {
  const [entry, inputPath] = [await assets.getAssetEntry(sourceHash), await assets.getAssetFilePath(sourceHash)]
  if (!entry || !inputPath) return null
  const { ffmpeg } = globalThis.desktopAPI!
  const editKey = tvBakeEditSignature(edit)
  const probe = await ffmpeg.probe(inputPath)
  const { width, height } = entry.dimensions ?? probe
  const outputPath = inputPath.replace(/[^\\/]*$/, `${sourceHash}.tvbake.${editKey}.mp4`)
  const [fps, totalDurationSec] = [probe.fps || 30, probe.duration || entry.duration || 0]
  const { hasAudio } = probe
  await ffmpeg.transcodeTvBake({ inputPath, outputPath, width, height, fps, totalDurationSec, hasAudio, edit })
  return registerRenditionFile(assets, sourceHash, { kind: 'tvBaked', editKey }, outputPath, { width, height })
}

/** The key of a film with the edit burnt in, made once for each clip and edit; null when there can be none. */
export async function bakeTvRendition(
  assets: AssetService,
  sourceHash: string,
  edit: ClipEdit,
  priority: MediaJobFacts['priority'] = 'next',
): Promise<string | null> {
  const stored = () => storedBake(assets, sourceHash, edit)
  const bake = async () => (await stored()) ?? runTvBake(assets, sourceHash, edit)
  try {
    const key = `tv-bake:${keyOf(sourceHash, edit)}`
    return (await stored()) ?? (await runMediaJob(key, { kind: 'tv-bake', sourceHash, priority }, bake))
  } catch (error) {
    console.error('[transcode] tv baked rendition failed for', sourceHash, error)
    return null
  }
}

async function bakeAndDeliverTvClip(sourceHash: string, edit: ClipEdit, assets: AssetService, context: unknown) {
  try {
    const assetHash = await bakeTvRendition(assets, sourceHash, edit)
    if (!assetHash) return
    known.set(keyOf(sourceHash, edit), assetHash)
    deliveryPorts.ensureRuntimeVideoUpload({ assetHash }, context, 'tv')
  } catch (error) {
    console.error('[ov] tv baked clip edit failed for', sourceHash, error)
  }
}

/**
 * A television plays a plain file and can't trim, flip or fade it. This bakes the edit in and sends the film on its
 * way; nobody has to wait for it, and it never fails.
 */
export async function ensureTvBakedVideo(sourceHash: string, edit: ClipEdit, assets: AssetService, context: unknown) {
  const key = keyOf(sourceHash, edit)
  if (!needsTvBake(edit)) return
  // Also for a known one: a new session has not been sent it yet.
  const run = inFlight.get(key) ?? bakeAndDeliverTvClip(sourceHash, edit, assets, context)
  inFlight.set(key, run)
  await run
  inFlight.delete(key)
}

export async function settleTvBakedVideos(
  assets: AssetService,
  context: unknown,
  edits: readonly { sourceHash: string; edit: ClipEdit }[],
): Promise<void> {
  await Promise.all(edits.map(({ sourceHash, edit }) => ensureTvBakedVideo(sourceHash, edit, assets, context)))
  await deliveryPorts.settleRuntimeVideoUploads()
}

/** Null until the baked film has arrived. */
export function knownTvBakedVideo(sourceHash: string, edit: ClipEdit, context: unknown): string | null {
  const assetHash = known.get(keyOf(sourceHash, edit))
  const upload = assetHash ? deliveryPorts.runtimeVideoUploadState({ assetHash }, 'tv', context) : undefined
  return (upload?.state === 'done' && upload.url) || null
}

export function __resetTvBakedClipEdits(): void {
  known.clear()
  inFlight.clear()
}
