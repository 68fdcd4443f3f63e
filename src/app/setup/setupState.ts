import { readLocal, writeLocal } from '../../services/app/localValues.ts'

const key = 'hesk-editor-setup-assistant'

export interface SetupAssistantState {
  /** When the person finished or skipped the assistant. */
  answeredAt?: string
  skipped: string[]
  completed?: string[]
  /** When the system was made to ask for the local network. */
  localNetworkPrimedAt?: string
}

const textsOf = (value: unknown) =>
  Array.isArray(value) ? value.filter((one): one is string => typeof one === 'string') : null

export function readSetupAssistantState(): SetupAssistantState {
  const { answeredAt, skipped, completed, localNetworkPrimedAt } = readLocal<Record<string, unknown> | null>(key) ?? {}
  const done = textsOf(completed)
  return {
    skipped: textsOf(skipped) ?? [],
    ...(typeof answeredAt === 'string' && { answeredAt }),
    ...(typeof localNetworkPrimedAt === 'string' && { localNetworkPrimedAt }),
    ...(done && { completed: done }),
  }
}

const add = (list: readonly string[] | undefined, ids: readonly string[]) => [...new Set([...(list ?? []), ...ids])]
const change = (patch: (state: SetupAssistantState) => Partial<SetupAssistantState>) => {
  const state = readSetupAssistantState()
  writeLocal(key, { ...state, ...patch(state) })
}
/** What was skipped once and done later counts as done. */
export const markCompleted = (id: string): void =>
  change(({ completed, skipped }) => ({
    completed: add(completed, [id]),
    skipped: skipped.filter((one) => one !== id),
  }))
export const markSkipped = (ids: readonly string[]): void => change(({ skipped }) => ({ skipped: add(skipped, ids) }))
export const markAnswered = (): void => change(() => ({ answeredAt: new Date().toISOString() }))
export const markLocalNetworkPrimed = (): void => change(() => ({ localNetworkPrimedAt: new Date().toISOString() }))
