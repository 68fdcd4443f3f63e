import { AlphaFilter, type Container } from 'pixi.js'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { SubScene } from '../engine/SubScene.ts'
import type { MixWeights } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { rendererPorts } from '../ports.ts'

interface MixFilters {
  /** Keeps the sum of both pictures apart from what lies below the scene. */
  isolation: AlphaFilter
  incoming: AlphaFilter
  outgoing: AlphaFilter
}
const filtersByTree = new WeakMap<Container, MixFilters>()

const weightFilter = () => new AlphaFilter({ alpha: 1, resolution: 'inherit', antialias: 'inherit' })

function filtersOf(tree: Container): MixFilters {
  const known = filtersByTree.get(tree)
  if (known) return known
  const filters = { isolation: weightFilter(), incoming: weightFilter(), outgoing: weightFilter() }
  // Two weighted pictures laid over each other would be darker than either in the middle of a dissolve.
  filters.outgoing.blendMode = 'add'
  filtersByTree.set(tree, filters)
  own(tree, ...Object.values(filters))
  return filters
}

/** After a GPU error mixes are suspended for a while, for one scene or for all. */
function isMixSuspended(engine: RenderEngine, scene: SubScene): boolean {
  const now = performance.now()
  const scopes = { scene: scene.transition, engine: engine.recovery }
  for (const [scope, state] of Object.entries(scopes)) {
    if (!state.mixSuppressionPending || now < state.mixSuppressedUntil) continue
    state.mixSuppressionPending = false
    const [surface, name] = [engine.surfaceLabel, scene.name]
    rendererPorts.health.record('transition.mixRestored', { surface, scene: name, scope })
  }
  return Object.values(scopes).some((state) => now < state.mixSuppressedUntil)
}

function setFilter(node: Container | null, filter: AlphaFilter | null): void {
  if (!node || node.destroyed) return
  const current = node.filters?.[0] ?? null
  if (current !== filter) node.filters = filter ? [filter] : null
}

/** False when the mix that is wanted can't run now, so that the change must be a cut. */
export function applyMix(engine: RenderEngine, scene: SubScene): boolean {
  const { bandGroup, mainContainer, transition, textBuilds } = scene
  const { mix, overlay } = transition
  const over = textBuilds.active?.over
  if (over && !over.destroyed) over.alpha = clamp(mix?.outgoing ?? 1)
  const isSuspended = isMixSuspended(engine, scene)
  // Without the old picture, the new one alone would come out of the dark.
  if (!mix || !overlay || isSuspended || !bandGroup || !mainContainer) {
    ;[bandGroup, mainContainer, overlay].forEach((node) => setFilter(node, null))
    return !(mix && isSuspended)
  }
  const filters = filtersOf(bandGroup)
  weigh(filters, mix)
  setFilter(bandGroup, filters.isolation)
  setFilter(mainContainer, filters.incoming)
  setFilter(overlay, filters.outgoing)
  overlay.alpha = 1
  return true
}

const clamp = (value: number) => Math.min(1, Math.max(0, value))
function weigh({ incoming, outgoing }: MixFilters, mix: MixWeights): void {
  incoming.alpha = clamp(mix.incoming)
  outgoing.alpha = clamp(mix.outgoing)
}
