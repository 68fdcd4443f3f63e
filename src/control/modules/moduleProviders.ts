import { create } from 'zustand'
import type { ModuleInstance } from '../../../bridge/moduleRecords.ts'
import { onWorkspaceRootChanged } from '../../services/app/workspaceRoot.ts'
import { Provider, ProviderRegistry } from '../../services/providers/index.ts'

/** The host's instances as it last told of them. */
export const useModuleInstances = create<{ instances: readonly ModuleInstance[] }>()(() => ({ instances: [] }))
const { getState, setState } = useModuleInstances

const providers = new Map<string, { provider: Provider; unregister: () => void }>()

function providerOf({ instanceId, label }: ModuleInstance): Provider {
  const known = providers.get(instanceId)?.provider
  if (known) return known
  const provider = new Provider({
    // No file of the workspace can take the place of a provider that is built in.
    id: `module-${instanceId}`,
    type: 'module',
    label,
    run: (actionId, options) => globalThis.moduleHost!.executeAction(instanceId, actionId, options),
  })
  providers.set(instanceId, { provider, unregister: ProviderRegistry.register(provider) })
  return provider
}

function take(update: ModuleInstance): void {
  const { instances } = getState()
  const at = instances.findIndex(({ instanceId }) => instanceId === update.instanceId)
  const entry = { ...update, definitions: update.definitions ?? instances[at]?.definitions }
  setState({ instances: at < 0 ? [...instances, entry] : instances.with(at, entry) })
  const { actions = [], variables = [], feedbacks = [] } = entry.definitions ?? {}
  const provider = providerOf(entry)
  provider.setStatus(entry.status, entry.label)
  if (update.definitions) provider.setActions(actions)
  provider.setVariables(variables.map((variable) => ({ ...variable, value: entry.variableValues[variable.id] })))
  provider.setFeedbacks(feedbacks.map((feedback) => ({ ...feedback, value: entry.feedbackValues[feedback.id] })))
}

function forget(instanceId: string): void {
  providers.get(instanceId)?.unregister()
  providers.delete(instanceId)
  setState({ instances: getState().instances.filter((entry) => entry.instanceId !== instanceId) })
}

/** Makes a provider of each instance that the host runs, for the life of the window. */
export function followModuleInstances(): void {
  const host = globalThis.moduleHost
  if (!host) return
  const read = () =>
    void host.listInstances().then(
      (instances) => instances.forEach(take),
      (error: unknown) => console.warn('[ModuleHost] The instances could not be listed:', error),
    )
  host.onInstanceAdded(take)
  host.onInstanceUpdated(take)
  host.onInstanceRemoved(forget)
  onWorkspaceRootChanged(read)
  read()
}
