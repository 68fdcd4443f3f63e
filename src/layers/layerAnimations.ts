import type { Layer } from './layer.ts'

const settings = ['motion', 'build', 'leave'] as const

/** For viewers that show slides without motion. */
export const stripLayerAnimations = (layers: readonly Layer[]): Layer[] =>
  layers.map((layer) => {
    const still = { ...layer } as Layer & Record<string, unknown>
    for (const name of settings) delete still[name]
    return still
  })
