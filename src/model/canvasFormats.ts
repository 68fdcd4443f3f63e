export type CanvasIntent = 'presentation' | 'broadcast' | 'signage' | 'stage' | 'social' | 'print' | 'lower-third'
export interface CanvasFormat {
  id: string
  label: string
  shortLabel: string
  width: number
  height: number
  /** For display only. */
  ratio: string
  intent: CanvasIntent
  isBuiltIn: boolean
  /** Absent means that layers keep their fixed places. */
  layoutMode?: 'fluid'
  print?: { dpi: number; unit: 'in' | 'mm' }
  /** Made from a size that the user chose. */
  isCustom?: boolean
}

type Row = [
  id: string,
  label: string,
  short: string,
  width: number,
  height: number,
  ratio: string,
  intent: CanvasIntent,
]
const preset = ([id, label, shortLabel, width, height, ratio, intent]: Row, more: Partial<CanvasFormat> = {}) =>
  Object.freeze({ id, label, shortLabel, width, height, ratio, intent, isBuiltIn: true, ...more }) as CanvasFormat
const inInches = { print: Object.freeze({ dpi: 300, unit: 'in' as const }) }
const inMillimetres = { print: Object.freeze({ dpi: 300, unit: 'mm' as const }) }

/** In an order that matters: an intent's format is the first preset that has it. */
export const CANVAS_FORMAT_PRESETS: readonly CanvasFormat[] = Object.freeze([
  preset(['hd', 'Presentation', 'HD', 1920, 1080, '16:9', 'presentation']),
  preset(['broadcast', 'Broadcast', 'Broadcast', 1920, 1080, '16:9', 'broadcast']),
  preset(['signage-landscape', 'Signage Landscape', 'Signage', 1920, 1080, '16:9', 'signage']),
  preset(['stage', 'Stage Screen', 'Stage', 1920, 1080, '16:9', 'stage']),
  preset(['uhd-4k', '4K UHD', '4K', 3840, 2160, '16:9', 'presentation']),
  preset(['ultrawide', 'Ultrawide', 'Ultrawide', 3840, 1080, '32:9', 'presentation']),
  preset(['vertical', 'Vertical / Story', 'Story', 1080, 1920, '9:16', 'social']),
  preset(['signage-portrait', 'Signage Portrait', 'Signage', 1080, 1920, '9:16', 'signage']),
  preset(['orvane-fluid', 'Orvane Device', 'Orvane', 1080, 1920, '9:16', 'presentation'], { layoutMode: 'fluid' }),
  preset(['square', 'Square', 'Square', 1080, 1080, '1:1', 'social']),
  preset(['portrait', 'Portrait', 'Portrait', 1080, 1350, '4:5', 'social']),
  preset(['letter', 'US Letter', 'Letter', 2550, 3300, '17:22', 'print'], inInches),
  preset(['a4', 'A4', 'A4', 2481, 3507, '~1:1.41', 'print'], inMillimetres),
  preset(['half-letter', 'Half Letter', 'Half Ltr', 1650, 2550, '11:17', 'print'], inInches),
  preset(['postcard', 'Postcard', 'Postcard', 1800, 1200, '3:2', 'print'], inInches),
  preset(['business-card', 'Business Card', 'Card', 1050, 600, '7:4', 'print'], inInches),
])

export const DEFAULT_CANVAS_SIZE = Object.freeze({ width: 1920, height: 1080 })

/** Names that other versions and other places use for a preset. */
const formatAliases: Record<string, string> = {
  widescreen: 'hd',
  '16:9': 'hd',
  '1080p': 'hd',
  '4k': 'uhd-4k',
  story: 'vertical',
}

/** Compare formats only by this: stored keys keep their own spelling and are never renamed. */
export const normalizeFormatId = (id: string | null | undefined): string => formatAliases[id ?? 'hd'] ?? id ?? 'hd'
export const sameFormat = (a: string | null | undefined, b: string | null | undefined): boolean =>
  normalizeFormatId(a) === normalizeFormatId(b)

/** Every id under which things of that format may have been stored, the canonical one first. */
export function formatIdAliases(id: string | null | undefined): string[] {
  const canonical = normalizeFormatId(id)
  return [canonical, ...Object.keys(formatAliases).filter((alias) => formatAliases[alias] === canonical)]
}

export const builtInCanvasFormat = (id: string): CanvasFormat | undefined => getCanvasFormat(id)

/** A built-in preset or one of the formats given, by its own id first and by its canonical one second. */
export function getCanvasFormat(id: string, own: readonly CanvasFormat[] = []): CanvasFormat | undefined {
  const all = [...own, ...CANVAS_FORMAT_PRESETS]
  return all.find((format) => format.id === id) ?? all.find((format) => sameFormat(format.id, id))
}

export const formatOfIntent = (intent: CanvasIntent): CanvasFormat =>
  CANVAS_FORMAT_PRESETS.find((format) => format.intent === intent)!

const inches = (pixels: number, dpi: number) => Number((pixels / dpi).toFixed(2))
const millimetres = (pixels: number, dpi: number) => Math.round((pixels / dpi) * 25.4)

/** How large a print format is on paper; null for formats of screens. */
export function formatPrintSize({ intent, print, width, height }: CanvasFormat): string | null {
  if (intent !== 'print' || !print) return null
  const { dpi, unit } = print
  const measure = { in: inches, mm: millimetres }[unit]
  if (!measure) return `${width} × ${height} px · ${dpi} DPI`
  return `${measure(width, dpi)} × ${measure(height, dpi)} ${unit} · ${dpi} DPI`
}

/** The first built-in format of a size; the usual one for a size that none has. */
export const formatIdOfSize = ({ width, height }: { width: number; height: number }): string =>
  normalizeFormatId(CANVAS_FORMAT_PRESETS.find((format) => format.width === width && format.height === height)?.id)
