import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import type { ChildProcess } from 'node:child_process'
import type { ImageEditAnswer, ModelProgress } from '../../bridge/areas/media.ts'
import { isPrivateOrLoopbackHost } from '../../bridge/webAddresses.ts'
import {
  BriaCodedError,
  erase,
  expand,
  findBriaRefusal,
  runSeparateLayersJob,
  type HostedJob,
} from '../ai/hostedModels.ts'
import type { PictureNetworks } from '../ai/pictureNetworks.ts'
import { findMakerServices } from '../makerServices.ts'
import { startOwnProcess } from '../ownProcess.ts'
import type { Sender } from '../shell/shell.ts'
import { sendIfAlive } from './router.ts'

const { ai } = desktopApi
type AiHost = Pick<Host, 'router' | 'files'>
interface Waiting {
  from: Sender
  resolve: (value: never) => void
  reject: (error: Error) => void
}

/** A network stops its process for seconds, and the host carries what is on air: they get one of their own. */
function registerNetworks({ router }: AiHost): void {
  const waiting = new Map<number, Waiting>()
  let child: ChildProcess | null = null
  let lastId = 0
  function start(): ChildProcess {
    const own = startOwnProcess('pictureNetworks', { carriesBytes: true })
    const end = () => {
      if (child !== own) return
      child = null
      for (const { reject } of waiting.values()) reject(new Error('The picture tool stopped unexpectedly. Try again.'))
      waiting.clear()
    }
    own.on('exit', end).on('error', end)
    return own.on(
      'message',
      ({ id, value, error, progress }: { id: number; value: never; error?: string; progress?: ModelProgress }) => {
        if (progress)
          return new Set(Array.from(waiting.values(), ({ from }) => from.win)).forEach((win) =>
            sendIfAlive(win, ai.onDownloadProgress, progress),
          )
        if (error === undefined) waiting.get(id)?.resolve(value)
        else waiting.get(id)?.reject(new Error(error))
        waiting.delete(id)
      },
    )
  }
  const call =
    <Name extends keyof PictureNetworks>(name: Name) =>
    (from: Sender, ...values: Parameters<PictureNetworks[Name]>) =>
      new Promise<Awaited<ReturnType<PictureNetworks[Name]>>>((resolve, reject) => {
        waiting.set(++lastId, { from, resolve, reject })
        child ??= start()
        child.send({ id: lastId, name, values })
      })

  router.handle(ai.isModelCached, call('isModelCached'))
  router.handle(ai.removeBackground, call('removeBackground'))
  router.handle(ai.sam2Encode, call('sam2Encode'))
  router.handle(ai.sam2Decode, call('sam2Decode'))
  router.handle(ai.sam2ClearEmbedding, call('sam2ClearEmbedding'))
  router.handle(ai.smartSelect, (from, request) =>
    call('smartSelect')(from, request).then(
      (alpha) => ({ ok: true as const, alpha }),
      (error: Error) => ({ ok: false as const, code: 'provider', message: error.message || 'Smart select failed.' }),
    ),
  )
}

/** Its signal also ends with the page that asked, and when the service stays silent. */
function withCancellableJob<Result>(
  files: AiHost['files'],
  { win }: Sender,
  work: (job: HostedJob) => Promise<Result>,
  ends = new AbortController(),
): Promise<Result> {
  const watch = setInterval(() => win.destroyed && ends.abort(), 1000).unref()
  const signal = AbortSignal.any([ends.signal, AbortSignal.timeout(600_000)])
  return work({ token: files.secrets.getWordPressBearerToken(), signal }).finally(() => clearInterval(watch))
}

function registerSeparateLayers({ router, files }: AiHost): void {
  const separations = new Map<string, { result: ReturnType<typeof runSeparateLayersJob>; ends: AbortController }>()
  router.handle(ai.separateLayers, (from, jobId, png, { numLayers }) => {
    if (separations.has(jobId)) return { jobId }
    const [ends, startedAt] = [new AbortController(), Date.now()]
    const onPhase = (phase: string) =>
      sendIfAlive(from.win, ai.onSeparateLayersProgress, { jobId, phase, elapsedMs: Date.now() - startedAt })
    const result = withCancellableJob(
      files,
      from,
      (job) => runSeparateLayersJob(png, numLayers, { ...job, onPhase }),
      ends,
    )
    result.catch(() => {})
    separations.set(jobId, { result, ends })
    return { jobId }
  })
  router.handle(ai.separateLayersClaim, (_from, jobId) => {
    const job = separations.get(jobId)
    if (!job) throw new Error(`Separate-into-layers job not found: ${jobId}`)
    return job.result.finally(() => separations.delete(jobId))
  })
  router.handle(ai.separateLayersCancel, (_from, jobId) => {
    separations.get(jobId)?.ends.abort()
    separations.delete(jobId)
  })
}

function toFailure(error: Error): ImageEditAnswer {
  if (error.name === 'AbortError') return { ok: false, code: 'cancelled', message: 'Cancelled.' }
  if (error.message === 'Failed to fetch')
    return { ok: false, code: 'offline', message: 'This needs an internet connection.' }
  const code = error instanceof BriaCodedError ? error.code : 'provider'
  return { ok: false, code, message: error.message || 'Generative fill failed' }
}
/** One that an installation runs itself is there without the internet. */
const isServiceNear = () => isPrivateOrLoopbackHost(new URL(findMakerServices().backend).hostname)

function registerBriaHandlers({ router, files }: AiHost): void {
  async function edit(
    from: Sender,
    name: string,
    work: (job: HostedJob) => ReturnType<typeof expand>,
  ): Promise<ImageEditAnswer> {
    const startedAt = Date.now()
    try {
      if (!isServiceNear() && (await from.win.run('navigator.onLine')) === false)
        throw new BriaCodedError('offline', `${name} needs an internet connection`)
      return { ok: true, ...(await withCancellableJob(files, from, work)), ms: Date.now() - startedAt }
    } catch (error) {
      return toFailure(error as Error)
    }
  }
  router.handle(ai.briaRefusal, () => findBriaRefusal(files.secrets.getWordPressBearerToken()))
  router.handle(ai.briaErase, (from, request) => edit(from, 'Remove', (job) => erase(request, job)))
  router.handle(ai.briaExpand, (from, request) => edit(from, 'Generative Expand', (job) => expand(request, job)))
}

export function registerAIHandlers(host: AiHost): void {
  registerNetworks(host)
  registerSeparateLayers(host)
  registerBriaHandlers(host)
}
