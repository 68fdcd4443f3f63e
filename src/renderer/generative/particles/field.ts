import type { GeneratorManifest } from '../../../fills/generators/manifest.ts'
import { createSeededRandom } from '../../../fills/repeaterLayout.ts'
import type { Look } from '../generator.ts'
import { createParamReader } from '../paramReader.ts'
import { falling } from './falling.ts'
import type { Particle, ParticleKind } from './kind.ts'
import { bokeh, embers, lights, starStreaks } from './lights.ts'
import { rain, snow } from './weather.ts'

const kinds: Record<string, ParticleKind> = { snow, falling, bokeh, embers, lights, rain, 'star-streaks': starStreaks }

export const kindOf = ({ id }: GeneratorManifest): ParticleKind => kinds[id]!

/** Equal for looks that have the same particles. */
export function seedingKey(manifest: GeneratorManifest, { seed, params, colors }: Look): string {
  const { liveParams } = kindOf(manifest)
  return JSON.stringify([seed, colors, Object.entries(params).filter(([key]) => !liveParams.includes(key))])
}

/** The far ones first. */
export function seedField(manifest: GeneratorManifest, { seed, params, colors }: Look): Particle[] {
  const [draw, read] = [createSeededRandom(seed), createParamReader(manifest.params, params)]
  return Array.from({ length: Math.round(read.num('count')) }, (_, index) => {
    // Moved on with each particle, so that every tint shows also where a kind asks for one slot only.
    const slot = (k: number) => colors[(index + 3 - k) % colors.length] ?? '#ffffff'
    return kindOf(manifest).init({ draw, read, slot })
  }).sort((one, other) => one.depth - other.depth)
}
