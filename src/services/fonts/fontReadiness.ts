import { fetchShippedFont } from './bundledFontFiles.ts'
import { storeEmbeddedFont } from './embeddedFonts.ts'
import { forgetFontAnswers, resolveFontBytes } from './fontBytes.ts'
import { fontFaceKey, isSlanted, normalizeFontWeight } from './fontFaceKey.ts'
import {
  forgetFace,
  hasRegisteredFace,
  loadFontParser,
  pageFaceWeight,
  raiseFontGeneration,
  registerFontBinary,
} from './fontRegistry.ts'
import type { ParsedFont } from './parsedFont.ts'
import { shippedFonts, type ShippedFont } from './shippedFontFiles.ts'
import { unpackWebFont } from './webFontFile.ts'

interface Face {
  family: string
  weight: number
  style: string
}
const ready = new Set<string>()
const underWay = new Map<string, Promise<boolean>>()

/** Lets the page draw the face. Every file of it, since each holds other characters. */
async function addPageFace(font: ParsedFont, { family, weight, style }: Face): Promise<void> {
  if (!globalThis.FontFace || !globalThis.document?.fonts) return
  const descriptors = { weight: pageFaceWeight(font, weight), style: isSlanted(style) ? 'italic' : 'normal' }
  const faces = font.files.map((file) => new FontFace(family, file as Uint8Array<ArrayBuffer>, descriptors))
  await Promise.all(faces.map((face) => face.load()))
  for (const face of faces) document.fonts.add(face)
  raiseFontGeneration()
}

async function register(face: Face, id: string, files: readonly Uint8Array[]): Promise<boolean> {
  const { family, weight, style } = face
  const font = await registerFontBinary(id, files, family, weight, style)
  if (!font) {
    console.warn(`[fontReadiness] the font file of "${family}" failed to parse`)
    return false
  }
  if (!isSlanted(style) && font.isItalic) {
    console.warn('[fontReadiness] resolved face for', `"${family}"`, `(${weight} ${style})`, 'is italic; rejecting')
    forgetFace(face)
    return false
  }
  await addPageFace(font, face).catch((error: unknown) =>
    console.warn('[fontReadiness] FontFace register failed for', `"${family}":`, error),
  )
  ready.add(fontFaceKey(face))
  return true
}

/** One attempt at a time for each face; who asks meanwhile shares it. */
function attempt(face: Face, make: (key: string) => Promise<boolean>): Promise<boolean> {
  const key = fontFaceKey(face)
  const running = underWay.get(key)
  if (running) return running
  if (ready.has(key) || hasRegisteredFace(face)) return Promise.resolve(true)
  const started = make(key)
    .catch(() => false)
    .finally(() => underWay.delete(key))
  underWay.set(key, started)
  return started
}

/** True once the face can be measured and drawn; false when there is none. Never fails. */
export function ensureFontReady(
  family: string | null | undefined,
  weight: number | string = 400,
  style = 'normal',
): Promise<boolean> {
  if (!family?.trim()) return Promise.resolve(false)
  const face = { family, weight: normalizeFontWeight(weight), style }
  return attempt(face, async (key) => {
    // Starts while the file is on its way.
    loadFontParser().catch(() => {})
    const data = await resolveFontBytes(family, weight, style)
    if (!data) return false
    return register(face, `provider:${key}`, await Promise.all(data.files.map(unpackWebFont)))
  })
}

async function loadShipped(font: ShippedFont): Promise<void> {
  const { family, weight, style } = font
  await attempt(font, async () => {
    try {
      return await register(font, `bundled:${family}-${weight}-${style}`, await fetchShippedFont(font))
    } catch (error) {
      console.warn(`[bundledFonts] FontFace register failed for ${family} ${weight}:`, error)
      return false
    }
  })
}

const quietWithinMs = 1000
const whenQuiet = () =>
  new Promise<unknown>((resolve) => {
    if ('requestIdleCallback' in globalThis) requestIdleCallback(resolve, { timeout: quietWithinMs })
    else setTimeout(resolve)
  })

/** Reading a font takes the page's thread: each waits until the window has painted and answered what was pressed. */
async function loadAllShipped(): Promise<void> {
  for (const font of shippedFonts) {
    await whenQuiet()
    await loadShipped(font)
  }
}

let loading: Promise<void> | null = null
/** Once per window: every font that ships with the program can be measured and drawn. */
export function loadBundledFonts(): Promise<void> {
  loading ??= loadAllShipped()
  return loading
}

/** A face that came inside a package. Text that was drawn without it is laid out again. Fails when it is no font. */
export async function registerEmbeddedFontFace(
  family: string,
  weight: number | string,
  style: string,
  bytes: Uint8Array,
): Promise<void> {
  const file = await unpackWebFont(bytes)
  const face = { family, weight: normalizeFontWeight(weight), style }
  const font = await registerFontBinary(`embedded:${fontFaceKey(face)}`, file, family, weight, style)
  if (!font) throw new Error(`The font file of "${family}" could not be read.`)
  storeEmbeddedFont(family, weight, style, file)
  forgetFontAnswers(family)
  await addPageFace(font, face)
  ready.add(fontFaceKey(face))
}
