import type { ParamMap } from '../../fills/fill.ts'
import { splitPaletteColors, type PaletteManifest } from '../../fills/paletteColors.ts'
import type { ManifestParamDef } from '../../fills/parameterSchemas.ts'
import { numberOf } from '../effects/settings.ts'
import type { UniformValues } from './ShaderPicture.ts'

export interface ParamReader {
  /** Within the manifest's range, whatever the file says: a count of a billion must not hang an output. */
  num(key: string): number
  /** The place of the chosen option; that of the default when the stored one is none of them. */
  index(key: string): number
  choice(key: string): string
}

export function createParamReader(defs: readonly ManifestParamDef[], params: ParamMap = {}): ParamReader {
  const defOf = (key: string) => defs.find((def) => def.key === key)
  const index = (key: string) => {
    const { options = [], default: initial } = defOf(key) ?? {}
    const stored = typeof params[key] === 'boolean' ? (params[key] ? 'on' : 'off') : params[key]
    const places = [stored, initial].map((wanted) => options.findIndex(([value]) => value === wanted))
    return places.find((place) => place >= 0) ?? 0
  }
  return {
    num(key) {
      const def = defOf(key)
      return numberOf(params[key], numberOf(def?.default, 0), def?.min, def?.max)
    },
    index,
    choice: (key) => defOf(key)?.options?.[index(key)]?.[0] ?? '',
  }
}

/** Each parameter under its own name: `grainMixer` as `uGrainMixer`. Options count from `firstOption`. */
export const paramUniforms = (defs: readonly ManifestParamDef[], read: ParamReader, firstOption = 0): UniformValues =>
  Object.fromEntries(
    defs.map(({ key, type }) => [
      `u${key[0]!.toUpperCase()}${key.slice(1)}`,
      type === 'select' ? read.index(key) + firstOption : read.num(key),
    ]),
  )

/** The fixed colours under `names`, the others as `uColors`. */
export function colorUniforms(
  manifest: PaletteManifest,
  colors: readonly string[],
  names: readonly string[],
): UniformValues {
  const { fixed, list } = splitPaletteColors(colors, manifest)
  const named = names.map((name, slot) => [name, fixed[slot]])
  return { ...Object.fromEntries(named), uColors: list.flat(), uColorsCount: list.length }
}
