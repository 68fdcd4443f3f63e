import { existsSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { zipFolder } from '../archive/zipFolder.ts'
import type { SystemFolders } from '../systemFolders.ts'
import { canWriteInto } from '../writeProbe.ts'
import { buildRecordingDigest, type RecordingDigest } from './digest.ts'
import { extractSpoolSnapshots } from './traceLines.ts'
import { remuxWebmFile, transcribeWebmFile } from './video.ts'

export interface FinalizeRequest {
  dir: string
  metaJson: string
  readme: string
  filename: string
  saveDir?: string
}
export interface RecordingGround {
  systemFolders: SystemFolders
  ffmpeg: string | null
}

const warn = (text: string) => (error: unknown) => {
  console.warn(`[recording] ${text}`, error)
  return null
}

async function finishVideo(dir: string, { ffmpeg, systemFolders }: RecordingGround): Promise<void> {
  const video = join(dir, 'recording.webm')
  if (!existsSync(video)) return
  await remuxWebmFile(video, ffmpeg)
  const transcript = await transcribeWebmFile(video, ffmpeg, systemFolders.temp)
  if (!transcript.ok) return console.log('[recording] transcript skipped:', transcript.reason)
  if (transcript.txt) await writeFile(join(dir, 'transcript.txt'), transcript.txt)
  if (transcript.srt) await writeFile(join(dir, 'transcript.srt'), transcript.srt)
}

async function writeDigest(dir: string, filename: string, metaJson: string): Promise<RecordingDigest> {
  const digest = await buildRecordingDigest(dir, filename, metaJson)
  const { markerSnapshots: _inTheArchive, ...recording } = digest.recording
  await writeFile(join(dir, 'digest.json'), JSON.stringify({ ...digest, recording }, null, 2))
  return digest
}

export async function resolveRecordingSaveDir(preferred: string | undefined, downloads: string) {
  if (!preferred) return { savedDir: downloads, usedFallback: false }
  const savedDir = resolve(preferred)
  try {
    await mkdir(savedDir, { recursive: true })
    if (await canWriteInto(savedDir)) return { savedDir, usedFallback: false }
    throw new Error(`nothing can be written to ${savedDir}`)
  } catch (error) {
    console.warn('[recording] save folder unwritable, falling back to Downloads:', (error as Error).message)
    return { savedDir: downloads, usedFallback: true }
  }
}

/** A recording can't be made again: where its folder takes no archive, such as a full stick, the downloads do. */
async function writeArchiveOf(dir: string, name: string, saveDir: string | undefined, downloads: string) {
  const place = await resolveRecordingSaveDir(saveDir, downloads)
  const packInto = async ({ savedDir, usedFallback }: typeof place) => {
    const zipPath = join(savedDir, name)
    const { bytes } = await zipFolder({ sourceDir: dir, outputPath: zipPath })
    return { zipPath, bytes, savedDir, usedFallback }
  }
  return packInto(place).catch((error: Error) => {
    if (place.savedDir === downloads) throw error
    console.warn('[recording] archive not written, falling back to Downloads:', error.message)
    return packInto({ savedDir: downloads, usedFallback: true })
  })
}

/** Makes one archive of what a recording left in its spool folder, and removes the folder. */
export async function finalizeRecording(request: FinalizeRequest, ground: RecordingGround) {
  const { dir, metaJson, readme, saveDir } = request
  const filename = request.filename.split(/[/\\]/).pop()!
  await writeFile(join(dir, 'meta.json'), metaJson)
  await writeFile(join(dir, 'README.txt'), readme)
  await extractSpoolSnapshots(dir).catch(warn('snapshot extraction failed, archiving spool with snapshots inline'))
  await finishVideo(dir, ground)
  const digest = await writeDigest(dir, filename, metaJson).catch(warn('digest build failed'))
  const name = filename.replace(/[^\w.-]/g, '_')
  const written = await writeArchiveOf(dir, name, saveDir, ground.systemFolders.downloads)
  await rm(dir, { recursive: true, force: true }).catch(() => {})
  if (digest) digest.recording.sizeBytes = written.bytes
  return { ...written, digest }
}
