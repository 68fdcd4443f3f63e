import type { ResolveScope } from '../fills/resolveValue.ts'

const nothingLive: ResolveScope = { providers: new Map() }
let scope = nothingLive
let revision = 0

/** What clocks, timers and connected services publish in this window, for texts and shapes that follow it. */
export const liveValues = {
  scope: (): ResolveScope => scope,
  /** Rises with every change: whoever draws compares it. */
  revision: (): number => revision,
  /** By whoever publishes values: after each change of one, with all that there are. */
  publish(next: ResolveScope): void {
    scope = next
    revision++
  },
}
export const liveValueRevision = liveValues.revision
