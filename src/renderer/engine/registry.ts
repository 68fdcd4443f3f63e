import { RenderEngine } from './RenderEngine.ts'

type Slot = 'shared' | 'screen'
const engines = new Map<Slot, RenderEngine>()
/** Also those that are still ending: what they draw with must not be taken from them. */
const alive = new Set<RenderEngine>()

async function destroy(engine: RenderEngine): Promise<void> {
  await engine.destroy()
  alive.delete(engine)
}

/** One engine a slot. After a lost context or a destruction the next request makes a new one. */
function request(slot: Slot): RenderEngine {
  const current = engines.get(slot)
  if (current && !current.isDestroying && !current.contextLost) return current
  if (current) void destroy(current)
  const fresh = new RenderEngine()
  engines.set(slot, fresh)
  alive.add(fresh)
  return fresh
}
async function end(slot: Slot): Promise<void> {
  const engine = engines.get(slot)
  engines.delete(slot)
  if (engine) await destroy(engine)
}

/**
 * The window's one engine for canvas, thumbnails, exports and the edit player, lent in turn. Compare before each use:
 * it may be another one by now. A canvas with a parent element is taken.
 */
export const getSharedEngine = (): RenderEngine => request('shared')
export const destroySharedEngine = (): Promise<void> => end('shared')
/** The engine of a screen that shows one slide by itself, such as the fullscreen preview. */
export const getRenderEngine = (): RenderEngine => request('screen')
export const destroyRenderEngine = (): Promise<void> => end('screen')
export const hasLiveRenderEngines = (): boolean => alive.size > 0
