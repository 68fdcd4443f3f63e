import { randomUUID } from 'node:crypto'
import type { InferenceSession, Tensor } from 'onnxruntime-node'
import type { ModelProgress, PromptPoint, SmartSelectRequest } from '../../bridge/areas/media.ts'
import { getSession, isModelCached, loadRuntime, type ModelId } from './models.ts'
import {
  dilated,
  extractTopLeft1ch,
  gateComponentsByStroke,
  inverted,
  refineMaskWithImage,
  resizeChannels,
  threshold,
  toFloats,
  toGreyRgba,
  type Plane,
} from './planes.ts'

/** The sides of the squares that the networks take, and the longest side that the matting takes. */
const RMBG_SIZE = 1024
const SAM2_ENCODER_SIZE = 1024
const MATTE_SIZE = 1024
const TRIMAP_BAND = 12
const IMAGENET_MEAN = [0.485, 0.456, 0.406]
const IMAGENET_STD = [0.229, 0.224, 0.225]
/** A page that was reloaded never clears its own: the oldest go, and whoever misses one encodes again. */
const MOST_EMBEDDINGS = 4

async function tensor(values: ArrayLike<number>, shape: number[]): Promise<Tensor> {
  return new (await loadRuntime()).Tensor(
    'float32',
    values instanceof Float32Array ? values : Float32Array.from(values),
    shape,
  )
}
async function squareInput(picture: Plane, side: number, offset: number): Promise<Tensor> {
  const square = await resizeChannels(picture, side, side)
  return tensor(
    toFloats(square, 3, (x, y, plane) => square.data[(y * side + x) * 4 + plane]! / 255 + offset),
    [1, 3, side, side],
  )
}
/** The first map of an output, as bytes. */
function planeOf(outputs: InferenceSession.ReturnType, name: string, toByte = (value: number) => value * 255): Plane {
  const { dims, data } = outputs[name] ?? Object.values(outputs)[0]!
  const [height, width] = dims.slice(-2) as [number, number]
  return {
    data: new Uint8Array(Uint8ClampedArray.from((data as Float32Array).subarray(0, width * height), toByte).buffer),
    width,
    height,
  }
}

const padToMultipleOf32 = (side: number): number => Math.ceil(side / 32) * 32
function computeMatteTargetSize(picture: Plane) {
  const scale = Math.min(1, MATTE_SIZE / Math.max(picture.width, picture.height))
  const side = (length: number) => Math.max(32, Math.round(length * scale))
  const [width, height] = [side(picture.width), side(picture.height)]
  return { width, height, padded: { width: padToMultipleOf32(width), height: padToMultipleOf32(height) } }
}
/** 1 for what surely belongs to the mask, 0 for what surely doesn't, and 0.5 along its edge. */
function buildTrimap(mask: Plane): Float32Array {
  const [maybe, unsure] = [dilated(mask, TRIMAP_BAND), dilated(inverted(mask), TRIMAP_BAND)]
  return Float32Array.from(maybe.data, (value, at) => (value ? (unsure.data[at] ? 0.5 : 1) : 0))
}

/** What the networks on this computer do with pictures. They block their process while they run. */
export function createPictureNetworks(onProgress: (progress: ModelProgress) => void) {
  const embeddings = new Map<string, InferenceSession.ReturnType>()
  const session = (id: ModelId) => getSession(id, onProgress)
  const foregroundOf = async (picture: Plane) =>
    planeOf(await (await session('rmbg-fp16')).run({ input: await squareInput(picture, RMBG_SIZE, -0.5) }), 'output')

  async function matte(picture: Plane, rough: Plane): Promise<Plane> {
    const { width, height, padded } = computeMatteTargetSize(picture)
    const [small, mask] = [
      await resizeChannels(picture, width, height),
      threshold(await resizeChannels(rough, width, height)),
    ]
    const trimap = buildTrimap(mask)
    const floats = toFloats(padded, 4, (x, y, plane) => {
      const [at, isInside] = [y * width + x, x < width && y < height]
      if (plane === 3) return isInside ? trimap[at]! : 0
      return ((isInside ? small.data[at * 4 + plane]! : 0) / 255 - IMAGENET_MEAN[plane]!) / IMAGENET_STD[plane]!
    })
    const feeds = { pixel_values: await tensor(floats, [1, 4, padded.height, padded.width]) }
    const alphas = planeOf(await (await session('vitmatte-small')).run(feeds), 'alphas')
    return resizeChannels(extractTopLeft1ch(alphas, width, height), picture.width, picture.height)
  }

  async function runSmartSelect(request: SmartSelectRequest): Promise<Uint8Array> {
    const { image: data, stroke, width, height, radius } = request
    const found = threshold(await foregroundOf({ data, width, height }))
    const painted = threshold(await resizeChannels({ data: stroke, width, height }, found.width, found.height))
    const intersectAlphaWithStroke = () => {
      const near = dilated(painted, Math.round((1.5 * radius * (found.width / width + found.height / height)) / 2))
      return { ...found, data: found.data.map((value, at) => value & near.data[at]!) }
    }
    const rough = gateComponentsByStroke(found, painted) ?? intersectAlphaWithStroke()
    return (await matte({ data, width, height }, rough)).data
  }

  return {
    isModelCached,
    removeBackground: async (data: Uint8Array, width: number, height: number) =>
      toGreyRgba(
        refineMaskWithImage(await resizeChannels(await foregroundOf({ data, width, height }), width, height), data),
      ),
    smartSelect: runSmartSelect,

    async sam2Encode(data: Uint8Array, width: number, height: number) {
      const outputs = await (
        await session('sam2-encoder')
      ).run({ image: await squareInput({ data, width, height }, SAM2_ENCODER_SIZE, 0) })
      const embeddingId = randomUUID()
      embeddings.set(embeddingId, outputs)
      if (embeddings.size > MOST_EMBEDDINGS) embeddings.delete(embeddings.keys().next().value!)
      return { embeddingId, width, height }
    },
    async sam2Decode(embeddingId: string, points: PromptPoint[], width: number, height: number) {
      const encoded = embeddings.get(embeddingId)
      if (!encoded) throw new Error(`SAM 2 embedding not found: ${embeddingId}`)
      const decoder = await session('sam2-decoder')
      const embedding = encoded['image_embed'] ?? encoded['image_embeddings'] ?? Object.values(encoded)[0]!
      const offered: Record<string, Tensor> = {
        ...encoded,
        image_embed: embedding,
        image_embeddings: embedding,
        point_coords: await tensor(
          points.flatMap(({ x, y }) => [x * SAM2_ENCODER_SIZE, y * SAM2_ENCODER_SIZE]),
          [1, points.length, 2],
        ),
        point_labels: await tensor(
          points.map(({ label }) => label),
          [1, points.length],
        ),
        mask_input: await tensor(new Float32Array(256 * 256), [1, 1, 256, 256]),
        has_mask_input: await tensor([0], [1]),
        orig_im_size: await tensor([height, width], [2]),
      }
      const feeds = Object.fromEntries(Object.entries(offered).filter(([name]) => decoder.inputNames.includes(name)))
      const mask = planeOf(await decoder.run(feeds), 'masks', (value) => (value > 0 ? 255 : 0))
      return toGreyRgba(threshold(await resizeChannels(mask, width, height)))
    },
    sam2ClearEmbedding: (embeddingId: string) => Promise.resolve(void embeddings.delete(embeddingId)),
  }
}
export type PictureNetworks = ReturnType<typeof createPictureNetworks>
