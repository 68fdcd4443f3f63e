import type { Size } from '../layers/mask.ts'
import { type CanvasFormat, getCanvasFormat } from './canvasFormats.ts'
import { withPresentationFormats } from './formatLists.ts'
import { formatForCanvasSize } from './formatOfSize.ts'
import { generateUuid } from './ids.ts'
import type { Arrangement, FileKind, HeskFile, HeskSlide, PresentationSettings, StoreSlide } from './records.ts'
import { toStoredSlides, type WriteOptions } from './slideConversion.ts'
import { getVariantKey } from './variantKeys.ts'

/** Kinds whose files are a `HeskFile` with slides. */
export const slideBearingKinds: ReadonlySet<FileKind> = new Set<FileKind>([
  'design',
  'presentation',
  'print',
  'video',
  'surface',
  'clip',
])
/** Kinds that are shown from start to end, and can be cut. */
export const timelineKinds: ReadonlySet<FileKind> = new Set<FileKind>(['presentation', 'video'])

type OptionalParts = Partial<Pick<HeskFile, 'themeId' | 'derivedFrom' | 'script' | 'page' | 'timeline'>>

export interface FileParts extends WriteOptions, OptionalParts {
  id: string
  name: string
  slides: readonly StoreSlide[]
  languages: string[]
  formats: string[]
  defaultSize: Size
  /** "design" by default. */
  type?: FileKind
  availableFormats?: CanvasFormat[]
  presentationSettings?: PresentationSettings
  arrangements?: Arrangement[]
}
type PresentationParts = Pick<
  FileParts,
  | 'id'
  | 'name'
  | 'slides'
  | 'languages'
  | 'formats'
  | 'defaultSize'
  | 'stripRuntime'
  | 'themeRegistry'
  | 'derivedFrom'
  | 'script'
>

const given = <T extends object>(parts: T): Partial<T> =>
  Object.fromEntries(Object.entries(parts).filter(([, value]) => value !== undefined && value !== null)) as Partial<T>

function fileHead(id: string, name: string, type: FileKind, languages: string[], formats: string[], size: Size) {
  const now = new Date().toISOString()
  const defaultSize = { width: size.width, height: size.height }
  return { heskVersion: 1 as const, id, name, type, createdAt: now, updatedAt: now, languages, formats, defaultSize }
}
const headOf = (parts: PresentationParts, type: FileKind) =>
  fileHead(parts.id, parts.name, type, parts.languages, parts.formats, parts.defaultSize)

/** The whole file from the editor's slides of it. */
export function buildFileManifest(parts: FileParts): HeskFile {
  const { type = 'design', availableFormats, presentationSettings, arrangements } = parts
  const { themeId, derivedFrom, script, page, timeline } = parts
  return {
    ...headOf(parts, type),
    slides: toStoredSlides(parts.slides, parts),
    ...given({ availableFormats, presentationSettings, arrangements, themeId, derivedFrom, script, page }),
    ...(timelineKinds.has(type) && given({ timeline })),
  }
}

export function buildPresentationManifest(parts: PresentationParts): HeskFile {
  const availableFormats = parts.formats.flatMap((id) => getCanvasFormat(id) ?? [])
  return {
    ...headOf(parts, 'presentation'),
    slides: toStoredSlides(parts.slides, parts),
    arrangements: [],
    groupOverrides: [],
    ...(availableFormats.length && { availableFormats }),
    ...given({ derivedFrom: parts.derivedFrom, script: parts.script }),
  }
}

const firstSlide = (canvasSize: Size, formatId: string): HeskSlide => ({
  id: generateUuid(),
  name: 'Slide 1',
  order: 0,
  primaryLanguage: 'en',
  primaryFormatId: formatId,
  variants: {
    [getVariantKey('en', formatId, 'main')]: {
      canvasSize: { width: canvasSize.width, height: canvasSize.height },
      backgroundColor: '#000000',
      layers: [],
    },
  },
})

export function createEmptyDesignManifest(name: string, canvasSize: Size): HeskFile {
  const format = formatForCanvasSize(canvasSize)
  return {
    ...fileHead(generateUuid(), name, 'design', ['en'], [format.id], canvasSize),
    slides: [firstSlide(canvasSize, format.id)],
    availableFormats: [format],
  }
}

export function createEmptyPresentationManifest(
  name: string,
  canvasSize: Size,
  presentationFormats?: readonly CanvasFormat[],
): HeskFile {
  const format = formatForCanvasSize(canvasSize)
  const formats = withPresentationFormats([format], presentationFormats)
  const ids = formats.map((entry) => entry.id)
  return {
    ...fileHead(generateUuid(), name, 'presentation', ['en'], ids, canvasSize),
    slides: [firstSlide(canvasSize, format.id)],
    arrangements: [],
    groupOverrides: [],
    availableFormats: formats,
  }
}
