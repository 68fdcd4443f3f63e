import { liveValues } from '../liveValues.ts'
import { outputDemandGate } from './outputDemandGate.ts'
import type { ControlSurfaceProvider, Providers, ProviderTopic } from './records.ts'

export interface RegistryState {
  providers: Providers
  /** Rises with every change of any provider. */
  _version: number
}
const topics: readonly ProviderTopic[] = ['actions', 'feedbacks', 'variables', 'status']

let state: RegistryState = { providers: new Map(), _version: 0 }
const listeners = new Set<() => void>()

function announce(providers: Providers, hasNewValues: boolean): void {
  state = { providers, _version: state._version + 1 }
  if (hasNewValues) {
    liveValues.publish({ providers })
    outputDemandGate.requestRepaint()
  }
  for (const listener of Array.from(listeners)) listener()
}

/** The providers of this window. Their variables reach the canvas and the outputs from here. */
export const ProviderRegistry = {
  getState: (): RegistryState => state,
  subscribe: (listener: () => void): (() => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
  /** Takes the place of one with the same id. Answers how to take it away again. */
  register(provider: ControlSurfaceProvider): () => void {
    const isRegistered = () => state.providers.get(provider.id) === provider
    const ends = topics.map((topic) =>
      provider.subscribe(topic, () => isRegistered() && announce(new Map(state.providers), topic === 'variables')),
    )
    announce(new Map(state.providers).set(provider.id, provider), true)
    return () => {
      for (const end of ends) end()
      if (isRegistered()) announce(new Map([...state.providers].filter(([id]) => id !== provider.id)), true)
    }
  },
}

export const findProvider = (id: string | undefined): ControlSurfaceProvider | undefined =>
  state.providers.get(id ?? '')
export const listControlSurfaceProviders = (): ControlSurfaceProvider[] => [...state.providers.values()]
