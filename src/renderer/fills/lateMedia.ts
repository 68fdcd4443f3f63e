import { renderAgain } from '../engine/fontArrivals.ts'
import type { BuildContext } from '../engine/types.ts'

/** How long a slide waits for its media. The room must not, when a disk or server is slow. */
const PATIENCE_MS = { live: 1500, prewarm: 15_000, detached: 15_000 }

/** What came late is kept until the new build has taken it, else that would wait for it again. */
const KEPT_MS = 10_000

const isStillShown = ({ scene, layers }: BuildContext) => layers.some(({ id }) => scene.media.prevLayerIds?.has(id))

/** For a layer that lacks something which can be had by now. */
export function buildAgain(ctx: BuildContext): void {
  ctx.claims.isOutdated = true
  if (ctx.purpose === 'live' && isStillShown(ctx)) renderAgain(ctx.engine, ctx.scene)
}

/**
 * What arrives in time; null for what doesn't or fails. A medium that comes late to a slide on stage is shown then:
 * its layer is built anew.
 */
export async function inTime<Medium extends object>(
  ctx: BuildContext,
  loading: Promise<Medium | null>,
  dispose: (late: Medium) => void = () => {},
): Promise<Medium | null> {
  let timer: ReturnType<typeof setTimeout>
  const timeout = new Promise<'late'>((resolve) => {
    timer = setTimeout(() => resolve('late'), PATIENCE_MS[ctx.purpose])
  })
  const first = await Promise.race([loading, timeout]).finally(() => clearTimeout(timer))
  if (first !== 'late') return first
  const arrive = (medium: Medium | null) => {
    if (!medium) return false
    setTimeout(() => dispose(medium), KEPT_MS)
    buildAgain(ctx)
    return true
  }
  // Its failure was told where it happened.
  ctx.claims.late = loading.then(arrive, () => false)
  return null
}
