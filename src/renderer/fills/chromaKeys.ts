import type { Container } from 'pixi.js'
import type { ChromaKeyFilter } from '../effects/chromaKey.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { own } from '../gpu/ownership.ts'
import { rendererPorts } from '../ports.ts'
import type { PaintJob } from './paintJob.ts'

type Settings = Record<string, unknown>
interface Key {
  filter: ChromaKeyFilter
  nodes: number
}
const chromaKeyFilters = new WeakMap<RenderEngine, Map<string, Key>>()

const createKey = (settings: Settings) =>
  rendererPorts.effects.adjustment('chroma-key', settings) as ChromaKeyFilter | null

/** A fill on stage keeps one filter through all its rebuilds, so that a moved slider changes numbers only. */
function keyOfFill(engine: RenderEngine, fillId: string, settings: Settings): Key | null {
  const ofEngine = chromaKeyFilters.get(engine) ?? new Map<string, Key>()
  chromaKeyFilters.set(engine, ofEngine)
  const known = ofEngine.get(fillId)
  if (known) {
    known.filter.update(settings)
    return known
  }
  const filter = createKey(settings)
  if (!filter) return null
  const key = { filter, nodes: 0 }
  ofEngine.set(fillId, key)
  filter.once('destroy', () => ofEngine.delete(fillId))
  return key
}

/** Makes the key colour of a video see-through. */
export function keyOut({ ctx }: PaintJob, fillId: string, node: Container, settings: Settings | undefined): void {
  if (!settings) return
  if (ctx.purpose !== 'live') {
    // A still may be of an older version: it must not change what is on stage.
    const filter = createKey(settings)
    if (filter) node.filters = [filter]
    own(node, filter)
    return
  }
  const key = keyOfFill(ctx.engine, fillId, settings)
  if (!key) return
  key.nodes++
  key.filter.blendMode = 'normal'
  node.filters = [key.filter]
  node.once('destroyed', () => queueMicrotask(() => --key.nodes || key.filter.destroy()))
}
