import { errorText } from '../app/errorText.ts'
import { toastService } from '../app/toastService.ts'
import { isRecord } from '../../model/equality.ts'
import { findProvider } from './ProviderRegistry.ts'
import type { ProviderBinding } from './records.ts'

export const showControlPorts = {
  /** True when another machine drives the show and took the command. */
  relay: (_command: { id: string; args?: Record<string, unknown> }): boolean => false,
}

/** Of a stored list, those that are actions. */
export const readBindings = (stored: unknown): ProviderBinding[] =>
  (Array.isArray(stored) ? stored : [])
    .filter((action) => isRecord(action) && typeof action['actionId'] === 'string')
    .map((action) => ({ options: {}, ...(action as Omit<ProviderBinding, 'options'>) }))

export function describeAction({ providerId, actionId }: Omit<ProviderBinding, 'options'>): string {
  const provider = findProvider(providerId)
  if (!actionId) return 'Choose action...'
  return `${provider?.label ?? providerId}: ${provider?.actions.get(actionId)?.name ?? actionId}`
}

/** Never fails: the person is told what did not happen. False when it did not. */
export async function runProviderAction(action: ProviderBinding): Promise<boolean> {
  try {
    const provider = findProvider(action.providerId)
    if (!provider) throw new Error('It is not available here.')
    await provider.executeAction(action.actionId, action.options)
    return true
  } catch (error) {
    console.warn(`[ctrl] The action "${action.actionId}" failed:`, error)
    toastService.error(`"${describeAction(action)}" did not run. ${errorText(error)}`)
    return false
  }
}
