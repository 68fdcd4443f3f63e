import type { GenerativeRecipe } from '../fill.ts'
import { defaultParamsOf } from '../parameterSchemas.ts'
import { GENERATOR_GROUP_LABELS, type GeneratorGroup, type GeneratorManifest } from './manifest.ts'
import { ownFields } from './ownFields.ts'
import { paperGradients } from './paperGradients.ts'
import { paperPatterns } from './paperPatterns.ts'
import { paperShapes } from './paperShapes.ts'
import { particles } from './particles.ts'

const manifests = [...paperGradients, ...ownFields, ...particles, ...paperPatterns, ...paperShapes]

/** The first is what a new Motion fill shows. */
export const listGenerators = (): readonly GeneratorManifest[] => manifests

export const getGeneratorManifest = (id: string | undefined): GeneratorManifest | undefined =>
  manifests.find((manifest) => manifest.id === id)

export const listGeneratorGroups = (): { group: GeneratorGroup; label: string; generators: GeneratorManifest[] }[] =>
  Object.entries(GENERATOR_GROUP_LABELS).map(([group, label]) => ({
    group: group as GeneratorGroup,
    label,
    generators: manifests.filter((manifest) => manifest.group === group),
  }))

export type MotionRecipe = Required<Omit<GenerativeRecipe, 'still' | 'drift'>>

/** With the first preset unless one is named; a name that none has gives the plain defaults. */
export function createMotionRecipe(id: string, presetName?: string): MotionRecipe | undefined {
  const manifest = getGeneratorManifest(id)
  if (!manifest) return undefined
  const preset = manifest.presets.find(({ name }) => presetName === undefined || name === presetName)
  return {
    generator: id,
    version: manifest.version,
    seed: 1,
    speed: preset?.speed ?? 1,
    colors: (preset?.palette ?? []).map((color) => ({ color })),
    params: { ...defaultParamsOf(manifest.params), ...preset?.params },
    renderScale: manifest.defaultRenderScale,
  }
}
