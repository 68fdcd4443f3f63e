import type { ResolveScope } from '../fills/resolveValue.ts'
import type { LiveValue } from '../layers/renderState.ts'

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
  /** In a window without providers: the values that came with a picture, beside those of its other pictures. */
  receive(values: readonly LiveValue[]): void {
    const news = values.filter(
      (one) => scope.providers.get(one.providerId)?.variables.get(one.variableId)?.value !== one.value,
    )
    if (!news.length) return
    const providers = new Map(scope.providers)
    for (const { providerId, variableId, value } of news)
      providers.set(providerId, { variables: new Map(providers.get(providerId)?.variables).set(variableId, { value }) })
    liveValues.publish({ providers })
  },
}
export const liveValueRevision = liveValues.revision
