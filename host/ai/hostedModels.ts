import { setTimeout as wait } from 'node:timers/promises'
import type { ExpandRequest } from '../../bridge/areas/media.ts'
import { SEPARATE_LAYERS_MAX_LAYERS, SEPARATE_LAYERS_MIN_LAYERS } from '../../bridge/separateLayers.ts'
import { findMakerServices } from '../makerServices.ts'

interface Picture {
  url?: string
  width?: number
  height?: number
}
interface Answer {
  error?: string
  detail?: string
  status?: string
  requestId?: string
  request_id?: string
  status_url?: string
  response_url?: string
  image?: Picture
  images?: Picture[]
  has_nsfw_concepts?: boolean | boolean[]
}
export interface HostedJob {
  /** Null when nobody is signed in. */
  token: string | null
  signal: AbortSignal
  onPhase?: (phase: string) => void
}
interface Pace {
  everyMs: number
  withinMs: number
  lateText: string
}
export class BriaCodedError extends Error {
  readonly code: string
  constructor(code: string, message: string) {
    super(message)
    this.code = code
  }
}

const MAX_INPUT_DIMENSION = 2048
const FAL_PROXY_PATH = '/api/fal/separate-layers'
const BRIA_ERASER_PROXY_PATH = '/api/fal/bria-eraser'
const BRIA_EXPAND_PROXY_PATH = '/api/fal/bria-expand'
const SEPARATE_LAYERS_POLL_INTERVAL_MS = 3000
const SEPARATE_LAYERS_POLL_TIMEOUT_MS = 300_000
const BRIA_POLL_INTERVAL_MS = 2000
const BRIA_POLL_TIMEOUT_MS = 120_000
/** Its code would be a third of what the host reads at the program's start. */
const readPicture = async (png: Uint8Array) => (await import('sharp')).default(png)
const toDataUri = (png: Uint8Array) => `data:image/png;base64,${Buffer.from(png).toString('base64')}`
const reach = (url: string, request: RequestInit) =>
  fetch(url, request).catch((error: unknown) =>
    Promise.reject(request.signal?.aborted ? error : new Error('Failed to fetch', { cause: error })),
  )

async function request(url: string, authorization: string, signal: AbortSignal, body?: object) {
  const headers = { Authorization: authorization, ...(body && { 'Content-Type': 'application/json' }) }
  const response = await reach(url, { headers, signal, ...(body && { method: 'POST', body: JSON.stringify(body) }) })
  return { response, answer: ((await response.json().catch(() => null)) ?? {}) as Answer }
}
/** Says what failed, with the status of the answer. */
type Failure = (status: number) => string
async function ask(failure: Failure, ...asked: Parameters<typeof request>): Promise<Answer> {
  const { response, answer } = await request(...asked)
  const reason = [answer.detail, answer.error].find((text) => typeof text === 'string')
  if (!response.ok) throw new Error(reason ?? failure(response.status))
  return answer
}

async function awaitCompletion(
  askStatus: () => Promise<Answer>,
  { signal, onPhase }: HostedJob,
  { everyMs, withinMs, lateText }: Pace,
) {
  onPhase?.('queued')
  for (const until = Date.now() + withinMs; Date.now() < until;) {
    await wait(everyMs, null, { signal })
    const { status, error } = await askStatus()
    onPhase?.('processing')
    if (status === 'COMPLETED') return
    if (status === 'FAILED' || status === 'ERROR') throw new Error(error || 'The AI service’s processing failed')
  }
  throw new Error(lateText)
}

async function runProxyJob(path: string, body: object, job: HostedJob, pace: Pace): Promise<Answer> {
  const fetchFalProxy = (query: Record<string, string>, sent?: object) =>
    ask(
      (status) => `fal proxy request failed: ${status}`,
      `${findMakerServices().backend}${path}?${new URLSearchParams(query)}`,
      `Bearer ${job.token}`,
      job.signal,
      sent,
    )
  const first = await fetchFalProxy({ action: 'submit' }, { action: 'submit', ...body })
  if (first.image || first.images) return first
  const requestId = first.requestId ?? first.request_id
  if (!requestId) throw new Error('The AI service did not return a request id')
  await awaitCompletion(() => fetchFalProxy({ action: 'status', requestId }), job, pace)
  return fetchFalProxy({ action: 'result', requestId })
}

async function runDirectJob(model: string, key: string, body: object, job: HostedJob, pace: Pace): Promise<Answer> {
  const queue = process.env.FAL_QUEUE_ADDRESS || 'https://queue.fal.run'
  // The key goes nowhere else, whatever an answer names.
  const own = (url = '') => {
    if (URL.parse(url)?.origin !== new URL(queue).origin) throw new Error('The AI service did not return a request id')
    return url
  }
  const authorization = `Key ${key}`
  const falSubmitDirect = () =>
    ask(
      (status) => `fal submit failed: ${status}`,
      own(`${queue}/fal-ai/bria/${model}`),
      authorization,
      job.signal,
      body,
    )
  const falPollAndFetchDirect = async ({ status_url: statusUrl, response_url: responseUrl }: Answer) => {
    // A look that the queue refuses says nothing of the job, which is paid for and goes on.
    await awaitCompletion(async () => (await request(own(statusUrl), authorization, job.signal)).answer, job, pace)
    return ask((status) => `fal result fetch failed: ${status}`, own(responseUrl), authorization, job.signal)
  }
  return falPollAndFetchDirect(await falSubmitDirect())
}

async function download(url: string, what: string, signal: AbortSignal): Promise<Uint8Array> {
  const response = await reach(url, { signal })
  if (!response.ok) throw new Error(`Failed to download ${what}: ${response.status}`)
  return new Uint8Array(await response.arrayBuffer())
}

async function computeOpaqueCoverage(png: Uint8Array): Promise<number> {
  const alpha = await (await readPicture(png)).ensureAlpha().extractChannel(3).raw().toBuffer()
  return alpha.reduce((count, value) => count + Math.sign(value), 0) / alpha.length
}
function nameLayers(coverages: number[]): string[] {
  const fullest = coverages.indexOf(Math.max(...coverages))
  return coverages.map((_share, at) => (at === fullest ? 'Background' : `Layer ${at < fullest ? at + 1 : at}`))
}

function parseFalResponse({ has_nsfw_concepts: unsafe, images }: Answer): Picture[] {
  if ([unsafe].flat().includes(true))
    throw new Error(
      'Layer separation was blocked by the safety checker — the run still cost money, but no layers were produced.',
    )
  if (!Array.isArray(images) || !images.length) throw new Error('No layers returned from the AI service')
  return images
}

export async function runSeparateLayersJob(png: Uint8Array, count: number, job: HostedJob) {
  const { width, height } = await (await readPicture(png)).metadata()
  if (Math.max(width, height) > MAX_INPUT_DIMENSION)
    throw new Error(
      `Image is ${width}×${height}px — Separate into Layers supports up to ${MAX_INPUT_DIMENSION}px on the longest side.`,
    )
  if (!job.token) throw new Error('Not signed in to Vantry — sign in to use Separate into Layers.')
  job.onPhase?.('uploading')
  const pace = {
    everyMs: SEPARATE_LAYERS_POLL_INTERVAL_MS,
    withinMs: SEPARATE_LAYERS_POLL_TIMEOUT_MS,
    lateText: 'Layer separation timed out',
  }
  const result = await runProxyJob(
    FAL_PROXY_PATH,
    {
      imageUrl: toDataUri(png),
      numLayers: Math.min(SEPARATE_LAYERS_MAX_LAYERS, Math.max(SEPARATE_LAYERS_MIN_LAYERS, count)),
    },
    job,
    pace,
  )
  const layers = parseFalResponse(result)
  job.onPhase?.('downloading')
  const images: Uint8Array[] = []
  for (const { url = '' } of layers) images.push(await download(url, 'layer', job.signal))
  return {
    images,
    meta: { names: nameLayers(await Promise.all(images.map(computeOpaqueCoverage))), numLayers: images.length },
  }
}

/** A key of one's own needs no account. */
export const findBriaRefusal = (token: string | null): string | null =>
  process.env.FAL_API_KEY || token ? null : 'Sign in to Vantry to use this feature.'

async function runBriaJob(
  { model, proxyPath }: { model: string; proxyPath: string },
  proxied: object,
  direct: object,
  job: HostedJob,
) {
  const [key, refusal] = [process.env.FAL_API_KEY, findBriaRefusal(job.token)]
  if (refusal) throw new BriaCodedError('tier', refusal)
  const pace = { everyMs: BRIA_POLL_INTERVAL_MS, withinMs: BRIA_POLL_TIMEOUT_MS, lateText: 'Request timed out' }
  const { image } = await (key
    ? runDirectJob(model, key, direct, job, pace)
    : runProxyJob(proxyPath, proxied, job, pace))
  if (!image?.url) throw new Error('The AI service returned no image')
  return {
    imagePng: await download(image.url, 'result', job.signal),
    width: image.width ?? 0,
    height: image.height ?? 0,
  }
}

export function erase({ imagePng, maskPng }: { imagePng: Uint8Array; maskPng: Uint8Array }, job: HostedJob) {
  const [imageUrl, maskUrl] = [imagePng, maskPng].map(toDataUri)
  return runBriaJob(
    { model: 'eraser', proxyPath: BRIA_ERASER_PROXY_PATH },
    { imageUrl, maskUrl },
    { image_url: imageUrl, mask_url: maskUrl, mask_type: 'manual' },
    job,
  )
}

export function expand(
  { imagePng, canvas, placement: { x, y, width, height }, prompt }: ExpandRequest,
  job: HostedJob,
) {
  const [imageUrl, canvasSize, size, place] = [
    toDataUri(imagePng),
    [canvas.width, canvas.height],
    [width, height],
    [x, y],
  ]
  const proxied = { imageUrl, canvasSize, originalImageSize: size, originalImageLocation: place, prompt }
  const direct = {
    image_url: imageUrl,
    canvas_size: canvasSize,
    original_image_size: size,
    original_image_location: place,
    prompt: prompt ?? '',
  }
  return runBriaJob({ model: 'expand', proxyPath: BRIA_EXPAND_PROXY_PATH }, proxied, direct, job)
}
