import type { Layer } from '../../layers/layer.ts'
import { DEFAULT_CANVAS_SIZE, type CanvasFormat } from '../../model/canvasFormats.ts'
import { isRecord } from '../../model/equality.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'

const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])
const distinct = (values: (string | undefined)[]) =>
  [...new Set(values)].filter((value): value is string => Boolean(value))

/** What the session last published, as a presentation. It is never written to the disk. Null when it lacks the slide on air. */
export function presentationFromPublishedSnapshot(
  snapshot: unknown,
  id: string,
  liveSlideId: string,
  name?: string,
): HeskFile | null {
  if (!isRecord(snapshot)) return null
  const known = recordsIn(snapshot['formats']).filter(
    ({ width, height }) => typeof width === 'number' && typeof height === 'number',
  ) as unknown as CanvasFormat[]
  const sizeOf = (formatId: string | undefined) => {
    const { width, height } = known.find((format) => format.id === formatId) ?? DEFAULT_CANVAS_SIZE
    return { width, height }
  }
  const entries = [
    ...recordsIn(snapshot['slides']),
    ...recordsIn(snapshot['overlaySlides']).map((slide) => ({ ...slide, tier: 'overlay' })),
  ] as Record<string, unknown>[]
  const slides = entries.flatMap((entry, order): HeskSlide[] => {
    if (typeof entry['id'] !== 'string') return []
    const variants = Object.entries(isRecord(entry['variants']) ? entry['variants'] : {}).flatMap(([key, variant]) => {
      if (!isRecord(variant)) return []
      const layers = [...recordsIn(variant['layers']), ...recordsIn(variant['overlayLayers'])] as unknown as Layer[]
      return [
        [
          key,
          {
            canvasSize: sizeOf(key.split('.')[1]),
            layers,
            ...(isRecord(variant['transition']) && { transition: variant['transition'] }),
          },
        ] as const,
      ]
    })
    // The room's design, not the phones'.
    const primary = variants.find(([key]) => key.split('.')[1] !== snapshot['phoneFormatId']) ?? variants[0]
    const [primaryLanguage = 'en', primaryFormatId = 'hd'] = primary?.[0].split('.') ?? []
    const own = { id: entry['id'], name: typeof entry['name'] === 'string' ? entry['name'] : '', tier: entry['tier'] }
    return [
      {
        ...own,
        order,
        primaryLanguage,
        primaryFormatId,
        variants: Object.fromEntries(variants) as HeskSlide['variants'],
      },
    ]
  })
  const live = slides.find((slide) => slide.id === liveSlideId)
  if (!live) return null
  const keys = slides.flatMap(({ variants }) => Object.keys(variants).map((key) => key.split('.')))
  const formats = distinct([live.primaryFormatId, ...keys.map(([, formatId]) => formatId)])
  const now = new Date().toISOString()
  return {
    heskVersion: 1,
    id,
    type: 'presentation',
    name: name ?? 'Live presentation',
    createdAt: now,
    updatedAt: now,
    languages: distinct([live.primaryLanguage, ...keys.map(([language]) => language)]),
    formats,
    availableFormats: formats.flatMap((formatId) => known.find((format) => format.id === formatId) ?? []),
    defaultSize: sizeOf(formats[0]),
    slides,
  }
}
