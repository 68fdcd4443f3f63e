import type { EncoderOptions } from '../../bridge/areas/outputs.ts'
import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows } from '../ipc/router.ts'
import { findEncoder, probeFfmpegEncoders } from '../media/ffmpegEncoders.ts'
import { ffmpegProgram } from '../media/programs.ts'
import type { SinkOutputs } from '../orvane/sinkOutputs.ts'
import { validateEncodeCombo, type EncodeTarget } from './encodeArguments.ts'
import { attachEncodeSender } from './encodeOffscreen.ts'
import { createStreamKeyStore, kindOfComputer } from './streamKeyStore.ts'
import { endJoins, removeIfEmpty, reserveTakeFile } from './takeFile.ts'

const api = desktopApi.orvanePopout
/** The next start waits until this program has ended, and not for minutes. */
const joinsWithinMs = 15_000

/** ffmpeg would take anything else for a file, and name that after the key. */
function checkedIngest(url: string): string {
  const [, scheme, rest] = /^(rtmps?)(:\/\/[^\s/]\S*)$/i.exec(String(url).trim()) ?? []
  if (!scheme) throw new Error('The ingest URL must begin with rtmp:// or rtmps://.')
  return scheme.toLowerCase() + rest
}

function describeRunning(targets: EncodeTarget[]): string | null {
  const streams = targets.filter(({ kind }) => kind === 'rtmp').length
  const counted = (count: number, what: string) => (count === 1 ? [`a ${what}`] : count ? [`${count} ${what}s`] : [])
  const what = [...counted(streams, 'live stream'), ...counted(targets.length - streams, 'recording')].join(' and ')
  return what ? `${what[0]!.toUpperCase()}${what.slice(1)} ${targets.length === 1 ? 'is' : 'are'} running.` : null
}

/** Recordings and streams. */
export function registerEncodeOutputs(host: Host, sinks: SinkOutputs): void {
  const { shell, router, files } = host
  const streamKeys = createStreamKeyStore(files)
  const encodeOutputs = new Map<string, { target: EncodeTarget; startedAtMs: number }>()
  /** Also of those whose window went first: the program must not end before their files are whole. */
  const finishing = new Set<Promise<unknown>>()

  async function reportDeath(destinationId: string, target: EncodeTarget, reason: string): Promise<void> {
    let isMeant = false
    await sinks
      .stop(destinationId, () => (isMeant = encodeOutputs.get(destinationId)?.target === target))
      .catch(() => {})
    console.error(`[encode] ${destinationId} stopped: ${reason}`)
    const told = /No space left/i.test(reason) ? 'The disk is full. What was recorded until then is kept.' : reason
    if (isMeant) broadcastToAllWindows(shell, api.onEncoderStopped, { destinationId, reason: told })
  }

  async function startEncodeDestination(id: string, opts: EncoderOptions, findTarget: () => Promise<EncodeTarget>) {
    const answer = await sinks.start(id, opts, async ({ acquirer, onStats }) => {
      const program = ffmpegProgram()
      if (!program) throw new Error('ffmpeg is not installed: recordings and streams need it.')
      const encoder = await findEncoder(program, opts.videoCodec)
      const target = await findTarget()
      const tidy = () => (target.kind === 'file' ? removeIfEmpty(target.path) : Promise.resolve())
      const onDied = (reason: string) => void reportDeath(id, target, reason)
      const setup = { ...opts, ...sinks.captureOf(opts), program, encoder, target, onStats, onDied }
      const sender = await attachEncodeSender(acquirer(), setup).catch(async (error: unknown) => {
        await tidy()
        throw error
      })
      encodeOutputs.set(id, { target, startedAtMs: Date.now() })
      function close(): Promise<void> {
        encodeOutputs.delete(id)
        const closing = sender.close().finally(tidy)
        // Else the next take would lose its beginning, and nobody would hear in time that this one broke off.
        const settled: Promise<unknown> = closing
          .then(sender.finishFile)
          .catch(console.error)
          .then(() => finishing.delete(settled))
        finishing.add(settled)
        return closing
      }
      return { ...sender, close }
    })
    // One that runs on while the editor's page is loaded anew keeps its time.
    return { ...answer, startedAtMs: encodeOutputs.get(id)?.startedAtMs ?? Date.now() }
  }
  async function finalizeEncoders(): Promise<void> {
    await Promise.allSettled(Array.from(encodeOutputs.keys(), (id) => sinks.stop(id)))
    const hurrying = setInterval(endJoins, joinsWithinMs)
    await Promise.all(finishing).finally(() => clearInterval(hurrying))
  }

  router.handle(api.startRecord, async (_from, id, opts) => {
    const problem = validateEncodeCombo(opts)
    if (problem) throw new Error(problem)
    const findTarget = async () => ({
      kind: 'file' as const,
      path: await reserveTakeFile(opts.filePath, files.allowedPaths),
    })
    const answer = await startEncodeDestination(id, opts, findTarget)
    const target = encodeOutputs.get(id)?.target
    return { ...answer, filePath: target?.kind === 'file' ? target.path : opts.filePath }
  })
  router.handle(api.startRtmp, (_from, id, opts) =>
    startEncodeDestination(id, { ...opts, videoCodec: 'h264' }, async () => {
      await files.secrets.unlocked()
      const streamKey = streamKeys.get(opts.streamKeyRef)
      if (!streamKey)
        throw new Error(`Stream key not set on this ${kindOfComputer} — add it in this output’s settings.`)
      return { kind: 'rtmp', url: checkedIngest(opts.url), streamKey }
    }),
  )
  for (const stop of [api.stopRecord, api.stopRtmp]) router.handle(stop, (_from, id) => sinks.stop(id))
  router.handle(api.listEncoders, () => probeFfmpegEncoders(ffmpegProgram()))
  router.handle(desktopApi.streamKeys.set, async (_from, ref, key) => {
    await files.sealer.ready()
    return streamKeys.set(ref, key)
  })
  router.handle(desktopApi.streamKeys.has, (_from, ref) => streamKeys.has(ref))
  router.handle(desktopApi.streamKeys.clear, (_from, ref) => streamKeys.clear(ref))
  host.atShutdown('encoder', finalizeEncoders)
  host.warnBeforeClosing(() => describeRunning(Array.from(encodeOutputs.values(), ({ target }) => target)))
}
