import { useCallback, useEffect, useSyncExternalStore } from 'react'
import { isDemandKind, outputDemandGate } from './outputDemandGate.ts'
import { ProviderRegistry } from './ProviderRegistry.ts'
import type { ItemBinding, OptionValues, Providers, ValueSource } from './records.ts'
import { runProviderAction } from './runActions.ts'
import { providersOfSource, valueOfSource } from './valueSources.ts'

/** What is selected must stay the same object while it doesn't change. */
export function useProviderRegistry<Selected>(select: (providers: Providers) => Selected): Selected {
  const read = () => select(ProviderRegistry.getState().providers)
  return useSyncExternalStore(ProviderRegistry.subscribe, read, read)
}
/** Another map after each change of any provider. */
export const useProviders = (): Providers => useProviderRegistry((providers) => providers)

/** Keeps clocks and timers ticking while the caller is shown. */
export function useProviderDemand(providerIds: readonly string[]): void {
  const kinds = [...new Set(providerIds.filter(isDemandKind))].join()
  useEffect(() => {
    const held = kinds.split(',').filter(isDemandKind)
    const ends = held.map((kind) => outputDemandGate.holdDemand(kind))
    return () => ends.forEach((end) => end())
  }, [kinds])
}

export function useProviderBinding(binding: ItemBinding | null | undefined) {
  const { providerId = '', actionId = '', feedbackId = '', variableId = '', options } = binding ?? {}
  useProviderDemand(variableId ? [providerId] : [])
  const provider = useProviderRegistry((all) => all.get(providerId))
  const action = useProviderRegistry((all) => all.get(providerId)?.actions.get(actionId))
  const feedback = useProviderRegistry((all) => all.get(providerId)?.feedbackValues.get(feedbackId))
  const variable = useProviderRegistry((all) => all.get(providerId)?.variables.get(variableId))
  const connected = useProviderRegistry((all) => all.get(providerId)?.status === 'ok')
  const execute = useCallback(
    (more?: OptionValues) => runProviderAction({ providerId, actionId, options: { ...options, ...more } }),
    [providerId, actionId, options],
  )
  return { provider, action, feedback, variable, connected, execute }
}

export function useValueSource(source: ValueSource | null | undefined): unknown {
  useProviderDemand(providersOfSource(source))
  return useProviderRegistry((providers) => valueOfSource(providers, source))
}
