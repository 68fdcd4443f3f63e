import type { Layer } from '../../layers/layer.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import { generateUuid } from '../../model/ids.ts'
import type { HeskFile } from '../../model/records.ts'
import { getVariantKey } from '../../model/variantKeys.ts'

export const siteBackground = '#101010'

export const siteFormat = (id: string, label: string, width: number, height: number): CanvasFormat => ({
  id,
  label,
  shortLabel: label,
  width,
  height,
  ratio: `${width}:${height}`,
  intent: 'presentation',
  isBuiltIn: false,
  isCustom: true,
})

export interface SiteLayout {
  format: CanvasFormat
  layers: Layer[]
}
/** A design file of one slide. The first layout is its primary one. */
export function createSiteDesign(name: string, layouts: readonly SiteLayout[], designRole?: string): HeskFile {
  const { format: primary, layers } = layouts[0]!
  const variants = layouts.map(({ format: { id, width, height }, layers }) => [
    getVariantKey('en', id, 'main'),
    { canvasSize: { width, height }, backgroundColor: siteBackground, layers },
  ])
  const place = { order: 0, primaryLanguage: 'en', primaryFormatId: primary.id, ...(designRole && { designRole }) }
  const slide = { id: generateUuid(), name, ...place, layers, variants: Object.fromEntries(variants) }
  const now = new Date().toISOString()
  return {
    heskVersion: 1,
    type: 'design',
    id: generateUuid(),
    name,
    createdAt: now,
    updatedAt: now,
    languages: ['en'],
    formats: layouts.map(({ format }) => format.id),
    defaultSize: { width: primary.width, height: primary.height },
    availableFormats: layouts.map(({ format }) => format),
    slides: [slide],
  }
}
