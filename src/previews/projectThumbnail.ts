import type { Rect } from '../geometry/transform.ts'
import type { Size } from '../layers/mask.ts'
import { fileThumbnailName, splitFilePath } from '../services/projectFolder/project/projectLayout.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import { webpBlob } from './stillFiles.ts'

const side = 512
const gap = 2
type Cell = Rect & { clip?: [number, number][] }

/** Where each picture goes: two share the area along its diagonal, more stand beside and below each other. */
function collageCells(count: number, { width, height }: Size): Cell[] {
  const half = height / 2
  const whole = { x: 0, y: 0, width, height }
  if (count <= 1) return [whole]
  if (count === 2) {
    const corners: [number, number][] = [
      [width, 0],
      [0, height],
    ]
    return [
      { ...whole, clip: [[0, 0], ...corners] },
      { ...whole, clip: [[width, height], ...corners] },
    ]
  }
  const column = count === 3 ? Math.round(width * 0.6) : width / 2
  const [right, low, inner] = [width - column - gap / 2, half + gap / 2, half - gap / 2]
  const rightCells = [0, low].map((y) => ({ x: column + gap / 2, y, width: right, height: inner }))
  const left = { x: 0, width: column - gap / 2 }
  if (count === 3) return [{ ...left, y: 0, height }, ...rightCells]
  return [0, low].flatMap((y, row) => [{ ...left, y, height: inner }, rightCells[row]!])
}

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D
/** Fills the cell; what is too wide or too high is cut off evenly. */
function drawInto(context: Context, image: Size & CanvasImageSource, cell: Cell): void {
  const scale = Math.max(cell.width / image.width, cell.height / image.height)
  const [width, height] = [image.width * scale, image.height * scale]
  const outline = new Path2D()
  if (cell.clip) for (const [x, y] of cell.clip) outline.lineTo(x, y)
  else outline.rect(cell.x, cell.y, cell.width, cell.height)
  context.save()
  context.clip(outline)
  context.drawImage(image, cell.x + (cell.width - width) / 2, cell.y + (cell.height - height) / 2, width, height)
  context.restore()
}

export function drawCollage(context: Context, images: readonly (Size & CanvasImageSource)[], size: Size): void {
  context.fillStyle = '#111'
  context.fillRect(0, 0, size.width, size.height)
  const cells = collageCells(images.length, size)
  images.forEach((image, index) => drawInto(context, image, cells[index]!))
  if (images.length !== 2) return
  Object.assign(context, { strokeStyle: 'rgba(0, 0, 0, 0.4)', lineWidth: gap })
  context.beginPath()
  context.moveTo(size.width, 0)
  context.lineTo(0, size.height)
  context.stroke()
}

function encodeCollage(images: readonly ImageBitmap[]): Promise<Blob> {
  const canvas = new OffscreenCanvas(side, side)
  drawCollage(canvas.getContext('2d')!, images, { width: side, height: side })
  return canvas.convertToBlob({ type: 'image/webp', quality: 0.85 })
}

const maxPictures = 4
/** The project's cover: the pictures of its first designs. Without any, what is there stays. */
export async function generateProjectThumbnail(): Promise<void> {
  const service = getProjectFileService()
  const designs = service.manifest?.files.filter((file) => file.type === 'design') ?? []
  if (service.projectPath === null || service.isReadOnly() || !designs.length) return
  const project = service.getProjectBackend()
  const images: ImageBitmap[] = []
  try {
    for (const { filename } of designs) {
      if (images.length === maxPictures) break
      const { stem, folder } = splitFilePath(filename)
      const bytes = await service.readThumbnail(`files/${fileThumbnailName(stem, folder)}`).catch(() => null)
      const image = bytes?.length ? await createImageBitmap(webpBlob(bytes)).catch(() => null) : null
      if (image) images.push(image)
    }
    if (images.length) await project.writeFile('thumbnail.webp', await encodeCollage(images))
  } finally {
    for (const image of images) image.close()
  }
}

const halves = [0, 0.5].map((x) => ({ x, y: 0, width: 0.5, height: 1 }))
const quarters = [0, 0.5].flatMap((y) => [0, 0.5].map((x) => ({ x, y, width: 0.5, height: 0.5 })))
const cellsFor = (count: number) => [[], [{ x: 0, y: 0, width: 1, height: 1 }], halves][count] ?? quarters

/** One square of up to four pictures. */
export async function composeStillGrid(images: readonly (Blob | null)[], size = 512): Promise<Blob | null> {
  const shown = images.filter((image): image is Blob => Boolean(image?.size)).slice(0, 4)
  if (!shown.length || typeof OffscreenCanvas === 'undefined') return shown[0] ?? null
  const canvas = new OffscreenCanvas(size, size)
  const context = canvas.getContext('2d')!
  const bitmaps = await Promise.all(shown.map((image) => createImageBitmap(image)))
  for (const [index, { x, y, width, height }] of cellsFor(bitmaps.length).slice(0, bitmaps.length).entries()) {
    drawInto(context, bitmaps[index]!, { x: x * size, y: y * size, width: width * size, height: height * size })
    bitmaps[index]!.close()
  }
  return canvas.convertToBlob({ type: 'image/webp', quality: 0.85 })
}
