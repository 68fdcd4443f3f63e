import { decodeHeicToRgba, decodeTiffToRgba, encodeRgbaImage, readPsdComposite } from './decodePictures.ts'
import { formatToConvert } from './mediaTypes.ts'

export type ImageConversion = { file: File } | { error: string }

/** Photos stay small as JPEG; the others may have transparent parts. */
const targetFormats: Record<string, 'jpeg' | 'png'> = { heic: 'jpeg', tiff: 'png', psd: 'png' }

export function imageConversionErrorMessage(fileName: string, code: string): string {
  if (code === 'unreadable')
    return `Couldn't read "${fileName}" — it may be an online-only file. Download it first, then try again.`
  const label = formatToConvert(fileName)?.toUpperCase() ?? 'image'
  return `Couldn't convert "${fileName}" — the ${label} file may be corrupted.`
}

async function decodeInPage(bytes: Uint8Array<ArrayBuffer>, format: string, target: 'jpeg' | 'png'): Promise<Blob> {
  if (format === 'psd') return encodeRgbaImage(await readPsdComposite(bytes), target)
  return encodeRgbaImage(await (format === 'heic' ? decodeHeicToRgba(bytes) : decodeTiffToRgba(bytes)), target)
}

/** By its name. Phones and chats also call their own photos ".jpg", and those would stay blank. */
async function formatOf(file: File): Promise<string | undefined> {
  const start = await file
    .slice(4, 12)
    .text()
    .catch(() => '')
  return formatToConvert(file.name) ?? (/^ftyphei[cmsx]$/.test(start) ? 'heic' : undefined)
}

/** Turns photos and designs that no page can show into pictures that it can; every other file comes back as it is. */
export async function convertUnsupportedImage(file: File): Promise<ImageConversion> {
  const format = await formatOf(file)
  if (!format) return { file }
  const bytes = await file.arrayBuffer().catch(() => null)
  if (!bytes) return { error: 'unreadable' }
  const target = targetFormats[format]!
  const converted = (picture: BlobPart) => {
    const name = file.name.replace(/\.[^.]+$/, target === 'jpeg' ? '.jpg' : '.png')
    return { file: new File([picture], name, { type: `image/${target}` }) }
  }
  const decodeImage = globalThis.desktopAPI?.image?.decodeImage
  if (decodeImage && format !== 'psd') {
    const answer = await decodeImage(new Uint8Array(bytes), file.name, target).catch(() => null)
    if (answer?.ok) return converted(new Uint8Array(answer.data))
    if (answer && answer.reason !== 'unsupported-platform') return { error: answer.reason }
  }
  try {
    return converted(await decodeInPage(new Uint8Array(bytes), format, target))
  } catch (error) {
    console.warn(`[convertUnsupportedImage] ${file.name}:`, error)
    return { error: 'decode-failed' }
  }
}
