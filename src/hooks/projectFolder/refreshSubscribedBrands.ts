import { loadBrandSubscriptions } from '../../services/brands/brandSubscriptions.ts'
import { folderState } from './folderState.ts'

/** Every colour picker that opens asks, and brands may lie on a slow drive. */
const leastIntervalMs = 30_000
let begunAtMs = -Infinity

/** Reads the brands of the workspace anew, so that a colour which one of them got meanwhile is offered. */
export async function refreshSubscribedBrands(): Promise<void> {
  const project = folderState.getState().projectService
  if (!project || performance.now() - begunAtMs < leastIntervalMs) return
  begunAtMs = performance.now()
  const subscriptions = await loadBrandSubscriptions(project.getScopedBackend())
  if (!subscriptions.length) return
  const { hydrateBrands } = await import('./hydrateBrands.ts')
  await hydrateBrands(project, subscriptions)
}
