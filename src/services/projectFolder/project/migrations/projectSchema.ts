import { toSlug } from '../../fileNames.ts'
import { CURRENT_SCHEMA_VERSION, createProjectSettings } from '../projectLayout.ts'
import { isRecord, type Loose } from './looseRecords.ts'
import { addPictureBounds, cropToFillTransform, videoImageToFill } from './layerSteps.ts'

export interface MigrationResult {
  migrated: boolean
  fromVersion: unknown
  toVersion: unknown
  changes: string[]
}

/** Every layer list of a payload whose slides still live in `project.hesk`. */
function* layersOf(slides: unknown): Generator<Loose> {
  const all = Array.isArray(slides) ? slides : isRecord(slides) ? Object.values(slides) : []
  for (const slide of all.filter(isRecord)) {
    const variants = isRecord(slide.variants) ? Object.values(slide.variants).filter(isRecord) : []
    for (const holder of [slide, ...variants]) if (Array.isArray(holder.layers)) yield* holder.layers.filter(isRecord)
  }
}

function addFirstDefaults(data: Loose, changes: string[]): void {
  const note = (condition: unknown, change: string) => condition && changes.push(change)
  const addTo = (holder: Loose, field: string, value: unknown, change: string) => {
    if (holder[field]) return
    holder[field] = value
    changes.push(change)
  }
  addTo(data, 'arrangements', [], 'Added arrangements array')
  if (Array.isArray(data.slides)) {
    data.slides = data.slides.map((slide) => (isRecord(slide) ? { ...slide, variants: slide.variants ?? {} } : slide))
    changes.push('Normalized slide variants structure')
  }
  note(!data.schemaVersion, 'Added schemaVersion field')
  if (typeof data.name === 'string' && data.name) addTo(data, 'slug', toSlug(data.name), 'Generated slug from name')
  addTo(data, 'fonts', [], 'Added empty fonts array')
  const settings = isRecord(data.settings) ? data.settings : {}
  data.settings = settings
  const defaults = createProjectSettings()
  const designSize = data.canvasSize ?? defaults.defaultDesignSize
  addTo(settings, 'defaultDesignSize', designSize, 'Added default design size to settings')
  addTo(settings, 'defaultLanguage', defaults.defaultLanguage, 'Added default language')
  addTo(settings, 'availableLanguages', defaults.availableLanguages, 'Added available languages')
  addTo(settings, 'availableFormats', defaults.availableFormats, 'Added available formats')
  addTo(settings, 'autoSave', defaults.autoSave, 'Added auto-save settings')
}

const layerSteps = [
  { to: 3, step: cropToFillTransform },
  { to: 4, step: addPictureBounds },
  { to: 5, step: videoImageToFill },
]

/** Raises the payload of `project.hesk` to the current level; what is there already stays. */
export function migrateProjectSchema<T extends object>(payload: T): { data: T; result: MigrationResult } {
  const data = { ...payload } as Loose
  const fromVersion = data.schemaVersion || 1
  // A level that is no number ("draft") would skip every step and stay as it is.
  const level = Number(fromVersion) || 1
  const changes: string[] = []
  if (level >= CURRENT_SCHEMA_VERSION) {
    return { data: data as T, result: { migrated: false, fromVersion, toVersion: fromVersion, changes } }
  }
  if (level < 2) addFirstDefaults(data, changes)
  for (const { to, step } of layerSteps) {
    if (level >= to) continue
    for (const layer of layersOf(data.slides)) step(layer, changes)
  }
  data.schemaVersion = CURRENT_SCHEMA_VERSION
  return { data: data as T, result: { migrated: true, fromVersion, toVersion: CURRENT_SCHEMA_VERSION, changes } }
}
