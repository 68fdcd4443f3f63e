import type { ManifestLicense, ManifestParamDef, ManifestPreset } from '../parameterSchemas.ts'

/** In the order of the menu. */
export const GENERATOR_GROUP_LABELS = {
  gradients: 'Gradients',
  atmosphere: 'Light & atmosphere',
  particles: 'Particles',
  patterns: 'Patterns',
  shapes: 'Shapes',
} as const
export type GeneratorGroup = keyof typeof GENERATOR_GROUP_LABELS

export interface GeneratorPreset extends ManifestPreset {
  /** 1 when absent. */
  speed?: number
}

/** The labels of the colours that each have a job, and then a run of interchangeable ones. */
export interface GeneratorPalette {
  fixed: readonly string[]
  list?: { label: string; min: number; max: number }
}

/** What a menu knows of a generator. What draws it lies in `src/renderer/generative` and loads when it is first shown. */
export interface GeneratorManifest {
  /** Stored in recipes: never rename one. */
  id: string
  label: string
  family: 'particles' | 'paper' | 'own'
  kind: 'particles' | 'field'
  group: GeneratorGroup
  version: number
  params: readonly ManifestParamDef[]
  /** The first is what a new fill shows. */
  presets: readonly GeneratorPreset[]
  defaultRenderScale: number
  palette?: GeneratorPalette
  license?: ManifestLicense
}

export type ManifestFields = Pick<GeneratorManifest, 'id' | 'label' | 'params' | 'presets'> & {
  palette: GeneratorPalette
}
