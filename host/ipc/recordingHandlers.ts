import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { desktopApi } from '../../bridge/contract.ts'
import { ffmpegProgram } from '../media/programs.ts'
import { isFolder } from '../files/moveAndCopy.ts'
import type { Host } from '../host.ts'
import type { SendRequest } from '../net/putFile.ts'
import { finalizeRecording, type RecordingGround } from '../recording/finalize.ts'
import { appendToSpool, assertRecordingZipPath, assertSpoolDir, SPOOL_PREFIX } from '../recording/spool.ts'
import { assertUploadUrl, uploadRecordingZip } from '../recording/uploadRecording.ts'
import { transcribeWebmFile } from '../recording/video.ts'
import type { Win } from '../shell/shell.ts'
import { createSystemPermissions } from './permissionHandlers.ts'
import { sendIfAlive } from './router.ts'

type RecordingHost = Pick<Host, 'router' | 'files' | 'shell' | 'mainWindow' | 'warnBeforeClosing'>
interface RecordingOptions {
  ffmpeg?: string | null
  send?: SendRequest
}
const { recording } = desktopApi

function registerSpool(host: RecordingHost, ground: RecordingGround, written: Set<string>): void {
  const { router } = host
  const { temp, home } = ground.systemFolders
  let beingSaved = 0
  host.warnBeforeClosing(() => (beingSaved ? 'A recording is still being saved.' : null))
  router.handle(recording.spoolBegin, () => mkdtemp(join(temp, SPOOL_PREFIX)))
  router.handle(recording.spoolAppendText, (_from, dir, file, text) =>
    appendToSpool(assertSpoolDir(dir, temp), file, text),
  )
  router.handle(recording.spoolAppendBytes, (_from, dir, file, bytes) =>
    appendToSpool(assertSpoolDir(dir, temp), file, bytes),
  )
  router.handle(recording.spoolFinalize, async (_from, request) => {
    const dir = assertSpoolDir(request.dir, temp)
    beingSaved += 1
    const answer = await finalizeRecording({ ...request, dir }, ground).finally(() => (beingSaved -= 1))
    written.add(answer.zipPath)
    return answer
  })
  router.handle(recording.spoolDiscard, async (_from, { dir, zipPath }) => {
    const spool = dir && assertSpoolDir(dir, temp)
    if (spool) await rm(spool, { recursive: true, force: true }).catch(() => {})
    if (!zipPath) return
    try {
      await rm(assertRecordingZipPath(zipPath, home, written))
    } catch {
      // Not a recording, or gone already.
    }
  })
  router.handle(recording.transcribeWebm, async (_from, webmBytes) => {
    const folder = await mkdtemp(join(temp, 'hesk-transcribe-in-'))
    try {
      const video = join(folder, 'in.webm')
      await writeFile(video, webmBytes)
      return await transcribeWebmFile(video, ground.ffmpeg, temp)
    } finally {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  })
}

function registerUpload({ router, files }: RecordingHost, written: Set<string>, send?: SendRequest): void {
  const { home } = files.systemFolders
  router.handle(recording.uploadRecording, async ({ win }, request) => {
    const { uploadId, sizeBytes, contentType } = request
    const zipPath = assertRecordingZipPath(request.zipPath, home, written)
    const onPercent = (percent: number, uploadedBytes: number, totalBytes: number) =>
      sendIfAlive(win, recording.onUploadProgress, { uploadId, uploadedBytes, totalBytes, percent })
    const address = assertUploadUrl(request.url)
    return { ...(await uploadRecordingZip({ zipPath, address, sizeBytes, contentType, onPercent, send })) }
  })
}

/** The window that a person records is the one in which they pressed the button. */
async function findWindowSource(win: Win): Promise<{ id: string; name: string }> {
  const id = await win.captureSource(win)
  if (!id) throw new Error('No capture source available')
  return { id, name: String(await win.run('document.title')) }
}

/** Records a session for a bug report: the page streams it to the disk, the host makes an archive of it. */
export function registerRecordingHandlers(host: RecordingHost, options: RecordingOptions = {}): void {
  const { router, files } = host
  const { ffmpeg = ffmpegProgram(), send } = options
  const written = new Set<string>()
  const permissions = createSystemPermissions(host)
  registerSpool(host, { systemFolders: files.systemFolders, ffmpeg }, written)
  registerUpload(host, written, send)
  router.handle(recording.getWindowSource, ({ win }) =>
    findWindowSource(win).catch(async (error: unknown) => {
      throw await permissions.screenPermissionError(error)
    }),
  )
  router.handle(recording.capturePage, async ({ win }) =>
    win.destroyed ? null : (await win.capturePng()).toString('base64'),
  )
  router.handle(recording.getHostname, () => hostname())
  router.handle(recording.detectDropboxFolder, async () => {
    const folder = join(files.systemFolders.home, 'Library/CloudStorage/Dropbox/Hesk Editor')
    return (await isFolder(folder)) ? folder : null
  })
}
