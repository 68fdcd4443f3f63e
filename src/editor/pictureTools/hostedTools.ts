import type { ImageEditAnswer } from '../../../bridge/areas/media.ts'
import { renderSlideToBlob } from '../../exports/index.ts'
import type { Point } from '../../fills/fill.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { SeparatedPart } from '../../hooks/editorStore/conversionSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLayerImageFill } from '../../layers/imagePlacement.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { generateUuid } from '../../model/ids.ts'
import { bytesOf } from '../../previews/stillFiles.ts'
import { loadConfig, updateConfig } from '../../services/app/config.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toSafeName } from '../../services/projectFolder/fileNames.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { Coverage } from '../canvas/areas/shapes.ts'
import { watchPicture } from './localTools.ts'
import { drawn, drawnWhite, fitWithinMaxSide, loadPicture, requireAi, sizeOfPicture } from './pixels.ts'

const { getState } = useEditorStore
/** A canvas of more pixels than this can't be drawn everywhere. */
const mostPixels = 8192 * 8192

/** Asked once; nothing leaves the computer without it. */
export async function hasUploadConsent(): Promise<boolean> {
  if ((await loadConfig()).aiSeparateLayersConsentGiven) return true
  const body =
    'Separate into Layers, Generative Expand and Remove use fal, an outside AI service. Only this layer’s picture, not the whole project, is uploaded there for processing. Photos of people in it leave this computer for that. You’ll only see this once. You can decline and nothing is sent.'
  const agrees = await confirmService.confirm({
    title: 'Send this picture?',
    body,
    confirmLabel: 'Continue',
    cancelLabel: 'Not now',
  })
  if (agrees) await updateConfig({ aiSeparateLayersConsentGiven: true })
  return agrees
}

/** Nobody is asked for a picture that the service wouldn't take from them. */
async function mayBeEdited(): Promise<boolean> {
  const refusal = await requireAi().briaRefusal()
  if (refusal) throw new Error(refusal)
  return hasUploadConsent()
}

async function importGeneratedImage(png: Blob, name: string): Promise<{ src: string; assetHash: string }> {
  const stored = await getProjectFileService().importImageFileWithHash(png, name)
  if (!stored) throw new Error('No project is open to save the generated image into')
  return { src: stored.url, assetHash: stored.assetHash }
}
const pngOf = (bytes: Uint8Array) => new Blob([Uint8Array.from(bytes)], { type: 'image/png' })

/** Answers how many pieces took the layer's place. */
export async function separateIntoLayers(
  layer: Layer,
  {
    numLayers,
    signal,
    onProgress,
  }: { numLayers: number; signal: AbortSignal; onProgress: (phase: string, elapsedMs: number) => void },
): Promise<number> {
  const [ai, stillThere, jobId] = [requireAi(), watchPicture(layer), `sep-${generateUuid()}`]
  if (!getCurrentProjectService())
    throw new Error('Separate into Layers needs an open project to save the results into.')
  const { parentId: _parent, masks: _masks, fx: _fx, effects: _effects, ...plain } = layer
  const alone: Layer = { ...plain, x: 0, y: 0, rotation: 0, opacity: 1, blendMode: 'normal', zIndex: 0 }
  const [width, height] = [Math.max(1, Math.round(layer.width)), Math.max(1, Math.round(layer.height))]
  const { scale } = fitWithinMaxSide({ width, height })
  const png = await renderSlideToBlob([alone], width, height, {
    imageFormat: 'png',
    quality: 100,
    scale,
    backgroundEnabled: false,
  })
  const bytes = await bytesOf(png)
  signal.throwIfAborted()
  const stop = ai.onSeparateLayersProgress(
    (progress) => progress.jobId === jobId && onProgress(progress.phase, progress.elapsedMs),
  )
  signal.addEventListener('abort', () => void ai.separateLayersCancel(jobId).catch(() => {}))
  const { images, meta } = await ai
    .separateLayers(jobId, bytes, { numLayers })
    .then(() => ai.separateLayersClaim(jobId))
    .finally(stop)
  const pieces: SeparatedPart[] = []
  for (const [at, name] of meta.names.entries()) {
    signal.throwIfAborted()
    pieces.push({
      name,
      ...(await importGeneratedImage(pngOf(images[at]!), `${toSafeName(stillThere().name, 'layer')} — ${name}`)),
    })
  }
  signal.throwIfAborted()
  getState().insertSeparatedLayerGroup(stillThere().id, pieces)
  return pieces.length
}

const sentences: [RegExp, string][] = [
  [/not signed in|unauthorized/i, 'You’ve been signed out of Vantry. Sign in again to use Separate into Layers.'],
  [/image tools are paused/i, 'Separate into Layers is temporarily paused for maintenance. Try again later.'],
  [/safety checker/i, 'This image was blocked by the AI service’s safety filter, so no layers were produced.'],
  [/timed out|timeout/i, 'Separating this image is taking longer than expected. Try again in a bit.'],
  [/failed to fetch|network/i, 'Couldn’t reach Vantry. Check your internet connection and try again.'],
  [
    /fal (proxy request|submit) failed|processing failed/i,
    'The AI layer-separation service had a problem on its end. Try again in a bit.',
  ],
]
export function separateLayersErrorMessage(error: unknown): string {
  const text = errorText(error)
  // Without a network, a failure's own words often say nothing of it.
  const told = navigator.onLine === false ? `${text} (network)` : text
  const [, sentence] = sentences.find(([pattern]) => pattern.test(told)) ?? []
  return sentence ?? (text || 'Separate into Layers failed. Try again in a bit.')
}

const pngBytesOf = async ({ canvas }: OffscreenCanvasRenderingContext2D) => bytesOf(await canvas.convertToBlob())

async function drawnAnswer(answer: ImageEditAnswer, size: Size) {
  if (!answer.ok) throw new Error(answer.message)
  const bitmap = await createImageBitmap(pngOf(answer.imagePng))
  const pen = drawn(bitmap, size)
  bitmap.close()
  return pen
}

/** Fills what is marked of the layer's picture with what could lie behind it. The rest keeps its own pixels. */
export async function removeFromPicture(layer: Layer, marked: Coverage): Promise<void> {
  const [stillThere, picture] = [watchPicture(layer), await loadPicture(getLayerImageFill(layer)!.src)]
  if (!getCurrentProjectService()) throw new Error('No project is open to save the generated image into')
  if (!(await mayBeEdited())) return
  const size = sizeOfPicture(picture)
  const sent = fitWithinMaxSide(size)
  const mask = await drawnWhite(marked, sent)
  Object.assign(mask, { globalCompositeOperation: 'destination-over', fillStyle: '#000000' })
  mask.fillRect(0, 0, sent.width, sent.height)
  const [imagePng, maskPng] = await Promise.all([drawn(picture, sent), mask].map(pngBytesOf))
  const filled = await drawnAnswer(await requireAi().briaErase({ imagePng: imagePng!, maskPng: maskPng! }), size)
  filled.globalCompositeOperation = 'destination-in'
  filled.drawImage((await drawnWhite(marked, size)).canvas, 0, 0)
  const pen = drawn(picture, size)
  pen.drawImage(filled.canvas, 0, 0)
  const png = await pen.canvas.convertToBlob()
  stillThere()
  const stored = await importGeneratedImage(png, 'remove')
  const pixels = { ...stored, naturalWidth: size.width, naturalHeight: size.height }
  if (!getState().replaceLayerImagePixels(stillThere().id, pixels))
    throw new Error('The new picture could not be put into this layer.')
}

/** The least size of that shape that holds the picture. */
const grownTo = ({ width, height }: Size, ratio: number): Size => ({
  width: Math.max(width, Math.round(height * ratio)),
  height: Math.max(height, Math.round(width / ratio)),
})

/** Where the picture stands in the larger one. */
const anchorPlacement = (size: Size, target: Size, anchor: Point): Rect => ({
  ...size,
  x: Math.round((target.width - size.width) * anchor.x),
  y: Math.round((target.height - size.height) * anchor.y),
})

/** What is sent is no larger than the service takes. */
function scaledExpandRequest(target: Size, place: Rect): { canvas: Size; placement: Rect } {
  const { scale, ...canvas } = fitWithinMaxSide(target)
  const scaled = (pixels: number) => Math.round(pixels * scale)
  const [width, height] = [scaled(place.width) || 1, scaled(place.height) || 1]
  return { canvas, placement: { x: scaled(place.x), y: scaled(place.y), width, height } }
}

/** Over whatever the service made of them. */
function pasteSourcePixels(pen: OffscreenCanvasRenderingContext2D, picture: HTMLImageElement, place: Rect): void {
  pen.clearRect(place.x, place.y, place.width, place.height)
  pen.drawImage(picture, place.x, place.y)
}

/** The picture keeps its own pixels; what lies around it is made up. */
async function generativeExpand(picture: HTMLImageElement, target: Size, place: Rect): Promise<Blob> {
  const request = scaledExpandRequest(target, place)
  const imagePng = await pngBytesOf(drawn(picture, request.placement))
  const pen = await drawnAnswer(await requireAi().briaExpand({ imagePng, ...request }), target)
  pasteSourcePixels(pen, picture, place)
  return pen.canvas.convertToBlob()
}

/** `wanted` is a size, or a width for each unit of height. `anchor` is where the old picture stays, from 0 to 1. */
export async function runGenerativeExpand(layer: Layer, wanted: Size | number, anchor: Point): Promise<void> {
  const [stillThere, picture] = [watchPicture(layer), await loadPicture(getLayerImageFill(layer)!.src)]
  const size = sizeOfPicture(picture)
  const target = typeof wanted === 'number' ? grownTo(size, wanted) : wanted
  const [roomX, roomY] = [target.width - size.width, target.height - size.height]
  if (Math.min(roomX, roomY) < 0 || roomX + roomY === 0)
    throw new Error(`Choose a format that is larger than the picture (${size.width} × ${size.height}).`)
  if (target.width * target.height > mostPixels || Math.max(target.width, target.height) > 16_384)
    throw new Error('That is more than can be drawn. Choose a smaller size.')
  if (!getCurrentProjectService()) throw new Error('No project is open to save the generated image into')
  if (!(await mayBeEdited())) return
  const place = anchorPlacement(size, target, anchor)
  const png = await generativeExpand(picture, target, place)
  stillThere()
  const stored = await importGeneratedImage(png, 'expand')
  const grow = { left: place.x, top: place.y, right: roomX - place.x, bottom: roomY - place.y }
  if (
    !getState().replaceLayerImagePixels(stillThere().id, {
      ...stored,
      naturalWidth: target.width,
      naturalHeight: target.height,
      grow,
    })
  )
    throw new Error('The larger picture could not be put into this layer.')
}
