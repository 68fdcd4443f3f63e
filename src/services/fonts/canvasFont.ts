import { axisTags, featureTags, type FontAxisMap, type FontFeatureMap } from '../../text/fontOptions.ts'
import { isSlanted, normalizeFamily, normalizeFontWeight, type FontFaceSpec } from './fontFaceKey.ts'
import { fontGeneration, getRegisteredParsedFont, noteFontUse, raiseFontGeneration } from './fontRegistry.ts'

/** What text of one style is measured and drawn with. */
export interface FontSpec extends FontFaceSpec {
  size: number
}
type Pen = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

/** Stands after every family. It ships with the program, so a missing font looks the same on every machine. */
const standIn = 'Arial, sans-serif'
const generics = new Set(['serif', 'sans-serif', 'monospace', 'cursive', 'fantasy', 'system-ui'])
const quoted = (family: string) => `"${family.replace(/["\\]/g, '')}"`

function canvasFontFamilies(family: string): string {
  const name = family.trim()
  noteFontUse(name)
  if (!name || name === 'sans-serif') return standIn
  if (generics.has(name)) return name
  // A face with settings loads a moment later than the plain one.
  const plain = name.replace(/ __v\d+$/, '')
  return [...new Set([name, plain])].map(quoted).join(', ') + `, ${standIn}`
}
/** The font of a drawing pen. */
export const cssFontShorthand = ({ family, size, weight, style }: FontSpec): string =>
  `${isSlanted(style) ? 'italic ' : ''}${normalizeFontWeight(weight)} ${size}px ${canvasFontFamilies(family)}`

/** Without these a pen rounds advances at small sizes, and text drawn larger would not fit what was measured. */
export function preparePen<T extends Pen>(pen: T): T {
  pen.fontKerning = 'normal'
  pen.textRendering = 'geometricPrecision'
  return pen
}

let measuringPen: Pen | null | undefined
function measurePen(): Pen | null {
  if (measuringPen === undefined) {
    const pen = globalThis.OffscreenCanvas ? new OffscreenCanvas(1, 1).getContext('2d') : null
    measuringPen = pen && preparePen(pen)
  }
  return measuringPen
}

const hasLoadedFace = (family: string): boolean =>
  Array.from(globalThis.document?.fonts ?? []).some(
    (face) => face.status === 'loaded' && normalizeFamily(face.family.replace(/^["']|["']$/g, '')) === family,
  )

const availability = new Map<string, boolean>()
let availabilityGeneration = -1

/** Whether the page draws the family itself: two different stand-ins then give one width. */
export function isPageFontAvailable(family: string): boolean {
  const pen = measurePen()
  const key = normalizeFamily(family)
  if (!pen || !key) return false
  if (generics.has(key)) return true
  if (availabilityGeneration !== fontGeneration()) availability.clear()
  availabilityGeneration = fontGeneration()
  let available = availability.get(key)
  if (available === undefined) {
    const widths = ['monospace', 'serif', 'sans-serif'].map((generic) => {
      pen.font = `72px ${quoted(family)}, ${generic}`
      return pen.measureText('mmmWlli10&אب').width
    })
    available = (widths[0] === widths[1] && widths[1] === widths[2]) || hasLoadedFace(key)
    availability.set(key, available)
  }
  return available
}

/** What the page draws for this text now, stand-ins included; nothing where there is no page. */
export function measurePageText(text: string, spec: FontSpec): number | undefined {
  const pen = measurePen()
  if (!pen) return undefined
  pen.font = cssFontShorthand(spec)
  return pen.measureText(text).width
}
/** The width in the font itself; nothing while the page can't draw it. */
export const measureWithLoadedFace = (text: string, spec: FontSpec): number | undefined =>
  isPageFontAvailable(spec.family) ? measurePageText(text, spec) : undefined

export interface CanvasFontMetrics {
  ascent: number
  /** Positive. */
  descent: number
  capHeight: number
}
/** Of the stand-in where the font is missing: what is drawn then. */
export function measurePageFontMetrics(spec: FontSpec): CanvasFontMetrics | undefined {
  const pen = measurePen()
  if (!pen) return undefined
  pen.font = cssFontShorthand(spec)
  const box = pen.measureText('Hg')
  const ascent = box.fontBoundingBoxAscent ?? box.actualBoundingBoxAscent
  const descent = box.fontBoundingBoxDescent ?? box.actualBoundingBoxDescent
  if (!(ascent > 0)) return undefined
  const cap = pen.measureText('H').actualBoundingBoxAscent
  return { ascent, descent, capHeight: cap > 0 ? cap : 0.7 * ascent }
}
/** Nothing for a font that the page can't draw. */
export const measureCanvasFontMetrics = (spec: FontSpec): CanvasFontMetrics | undefined =>
  isPageFontAvailable(spec.family) ? measurePageFontMetrics(spec) : undefined

const settingsText = (tags: Record<string, number>): string =>
  Object.entries(tags)
    .map(([tag, value]) => `"${tag}" ${value}`)
    .join(', ')

export function buildCssFontSettings(spec: FontSpec, features?: FontFeatureMap, axes?: FontAxisMap) {
  return {
    font: cssFontShorthand(spec),
    featureSettings: settingsText(featureTags(features)),
    variationSettings: settingsText(axisTags(axes)),
  }
}

const aliases = new Map<string, string>()
let aliasNumber = 0
let aliasLoads: Promise<unknown> = Promise.resolve()
/** For pictures that are drawn once: every face with settings that was asked for can be drawn. */
export const whenFontSettingsLoaded = (): Promise<unknown> => aliasLoads

/** A pen takes no font features, so a face that carries them gets a family name of its own. */
export function fontFamilyWithSettings(
  family: string,
  featureSettings = '',
  variationSettings = '',
  face: Omit<FontFaceSpec, 'family'> = {},
): string {
  if (!featureSettings && !variationSettings) return family
  const { weight, style } = face
  const key = [normalizeFamily(family), featureSettings, variationSettings, normalizeFontWeight(weight), style].join(
    '|',
  )
  const known = aliases.get(key)
  if (known) return known
  const files = getRegisteredParsedFont(family, weight, style)?.files
  if (!files || !globalThis.FontFace || !globalThis.document?.fonts) return family
  const alias = `${family} __v${++aliasNumber}`
  aliases.set(key, alias)
  for (const file of files) {
    const descriptors = { featureSettings, variationSettings } as FontFaceDescriptors
    const pageFace = new FontFace(alias, file as Uint8Array<ArrayBuffer>, descriptors)
    document.fonts.add(pageFace)
    const load = pageFace.load().then(raiseFontGeneration, () => {})
    aliasLoads = Promise.all([aliasLoads, load])
  }
  return alias
}

/** The same font under the name that carries the settings. */
export function withFontSettings(spec: FontSpec, features?: FontFeatureMap, axes?: FontAxisMap): FontSpec {
  if (!features && !axes) return spec
  const { featureSettings, variationSettings } = buildCssFontSettings(spec, features, axes)
  return { ...spec, family: fontFamilyWithSettings(spec.family, featureSettings, variationSettings, spec) }
}
