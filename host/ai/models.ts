import { createWriteStream } from 'node:fs'
import { mkdir, rename, rm, stat } from 'node:fs/promises'
import { availableParallelism, homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { InferenceSession } from 'onnxruntime-node'
import type { ModelProgress } from '../../bridge/areas/media.ts'

const repository = 'https://huggingface.co'
const sam2 = `${repository}/vietanhdev/segment-anything-2-onnx-models/resolve/main/sam2_hiera_tiny`
/** Two of them are slower on the graphics chip than on the processor. */
const MODEL_REGISTRY = {
  'rmbg-fp16': {
    filename: 'rmbg-1.4-fp16.onnx',
    expectedSize: 88_217_533,
    downloadUrl: `${repository}/briaai/RMBG-1.4/resolve/main/onnx/model_fp16.onnx`,
    executionProviders: ['cpu'],
  },
  'sam2-encoder': {
    filename: 'sam2-hiera-tiny-encoder.onnx',
    expectedSize: 134_000_000,
    downloadUrl: `${sam2}.encoder.onnx`,
  },
  'sam2-decoder': {
    filename: 'sam2-hiera-tiny-decoder.onnx',
    expectedSize: 15_000_000,
    downloadUrl: `${sam2}.decoder.onnx`,
  },
  'vitmatte-small': {
    filename: 'vitmatte-small.onnx',
    expectedSize: 103_885_865,
    downloadUrl: `${repository}/Xenova/vitmatte-small-composition-1k/resolve/main/onnx/model.onnx`,
    executionProviders: ['cpu'],
  },
}
export type ModelId = keyof typeof MODEL_REGISTRY
const SIZE_TOLERANCE = 0.05
const silenceMs = 60_000

/** HESK_MODEL_SAM2_DECODER and its like name another address, and after a blank the size of the file there. */
function modelOf(id: string) {
  if (!Object.hasOwn(MODEL_REGISTRY, id)) throw new Error(`There is no model "${id}".`)
  const entry: (typeof MODEL_REGISTRY)['sam2-encoder'] & { executionProviders?: string[] } =
    MODEL_REGISTRY[id as ModelId]
  const [address, size] = (process.env[`HESK_MODEL_${id.replaceAll('-', '_').toUpperCase()}`] ?? '').split(' ')
  const expectedSize = Number(size) || entry.expectedSize
  return {
    ...entry,
    expectedSize,
    downloadUrl: address || entry.downloadUrl,
    path: join(homedir(), '.vantry', 'ai-models', entry.filename),
    fits: (bytes: number) => Math.abs(bytes - expectedSize) <= SIZE_TOLERANCE * expectedSize,
  }
}

export async function isModelCached(id: string): Promise<boolean> {
  const { path, fits } = modelOf(id)
  const found = await stat(path).catch(() => null)
  if (found && !fits(found.size)) await rm(path, { force: true })
  return found !== null && fits(found.size)
}

async function downloadModel(modelId: ModelId, onProgress: (progress: ModelProgress) => void): Promise<void> {
  const { path, downloadUrl, expectedSize, fits } = modelOf(modelId)
  const unreachable = `Couldn't reach the model download server. Check your internet connection and try again. (${modelId})`
  const ends = new AbortController()
  const watch = setTimeout(() => ends.abort(new Error(unreachable)), silenceMs)
  const temporary = `${path}.download`
  try {
    await mkdir(dirname(path), { recursive: true })
    const answer = await fetch(downloadUrl, ends).catch((cause: unknown) =>
      Promise.reject(new Error(unreachable, { cause })),
    )
    if (!answer.ok || !answer.body) throw new Error(`Failed to download model ${modelId}: HTTP ${answer.status}`)
    const totalBytes = Number(answer.headers.get('content-length')) || expectedSize
    let [downloadedBytes, toldPercent] = [0, -1]
    async function* counting(chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        watch.refresh()
        downloadedBytes += chunk.length
        if (toldPercent !== (toldPercent = Math.floor((100 * downloadedBytes) / totalBytes)))
          onProgress({ modelId, downloadedBytes, totalBytes })
        yield chunk
      }
    }
    await pipeline(counting(answer.body), createWriteStream(temporary))
    if (!fits(downloadedBytes))
      throw new Error(
        `Downloaded model ${modelId} looks incomplete or corrupt (got ${downloadedBytes} bytes, expected ~${expectedSize}). Try again.`,
      )
    await rename(temporary, path)
  } finally {
    clearTimeout(watch)
    await rm(temporary, { force: true })
  }
}

export const loadRuntime = () =>
  import('onnxruntime-node').catch((error: unknown) =>
    Promise.reject(
      new Error(`The inference runtime failed to load: ${String(error)} Rebuild onnxruntime-node for this computer.`),
    ),
  )

/** Answers the path of its file. */
async function ensureModel(id: ModelId, onProgress: (progress: ModelProgress) => void): Promise<string> {
  if (!(await isModelCached(id))) await downloadModel(id, onProgress)
  return modelOf(id).path
}

/** The show needs the rest. */
const ORT_INTRA_OP_THREADS = Math.max(1, availableParallelism() - 2)
const usualProviders = [...({ darwin: ['coreml'], win32: ['dml'] }[process.platform as string] ?? []), 'cpu']
const getSessionOptions = (executionProviders = usualProviders): InferenceSession.SessionOptions => ({
  executionProviders,
  intraOpNumThreads: ORT_INTRA_OP_THREADS,
  graphOptimizationLevel: 'all',
})
const sessions = new Map<ModelId, Promise<InferenceSession>>()

/** Those who ask at the same time share one download. */
export function getSession(id: ModelId, onProgress: (progress: ModelProgress) => void): Promise<InferenceSession> {
  const create = async () => {
    const runtime = await loadRuntime()
    const path = await ensureModel(id, onProgress)
    return runtime.InferenceSession.create(path, getSessionOptions(modelOf(id).executionProviders))
  }
  const session = sessions.get(id) ?? create()
  sessions.set(id, session)
  session.catch(() => sessions.delete(id))
  return session
}
