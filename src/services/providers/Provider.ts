import type {
  ControlSurfaceProvider,
  OptionValues,
  ProviderAction,
  ProviderFeedback,
  ProviderStatus,
  ProviderTopic,
  ProviderVariable,
} from './records.ts'

export interface ProviderOptions {
  id: string
  label: string
  type?: ControlSurfaceProvider['type']
  /** Runs one of the actions that were set. */
  run?: (actionId: string, options: OptionValues) => unknown
}

const byId = <Item extends { id: string }>(items: readonly Item[]) => new Map(items.map((item) => [item.id, item]))
const isSame = (a: object, b: object) => JSON.stringify(a) === JSON.stringify(b)

/** What every provider is made of. Its owner sets what it offers; listeners hear only of real changes. */
export class Provider implements ControlSurfaceProvider {
  readonly id: string
  readonly type: ControlSurfaceProvider['type']
  label: string
  status: ProviderStatus = 'ok'
  actions: ReadonlyMap<string, ProviderAction> = new Map()
  feedbacks: ReadonlyMap<string, ProviderFeedback> = new Map()
  feedbackValues: ReadonlyMap<string, { value: unknown }> = new Map()
  variables: ReadonlyMap<string, ProviderVariable> = new Map()
  private readonly run: ProviderOptions['run']
  private readonly listeners = new Set<{ topic: ProviderTopic; listener: () => void }>()

  constructor({ id, label, type = 'local', run }: ProviderOptions) {
    this.id = id
    this.label = label
    this.type = type
    this.run = run
  }

  async executeAction(actionId: string, options: OptionValues = {}): Promise<void> {
    const action = this.actions.get(actionId)
    if (!action || !this.run) throw new Error(`${this.label} has no action "${actionId}".`)
    await this.run(actionId, { ...defaultOptions(action), ...options })
  }
  subscribe(topic: ProviderTopic, listener: () => void): () => void {
    const entry = { topic, listener }
    this.listeners.add(entry)
    return () => void this.listeners.delete(entry)
  }
  private tell(changed: ProviderTopic): void {
    for (const { topic, listener } of Array.from(this.listeners)) if (topic === changed) listener()
  }

  setStatus(status: ProviderStatus, label = this.label): void {
    if (status === this.status && label === this.label) return
    this.status = status
    this.label = label
    this.tell('status')
  }
  setActions(actions: readonly ProviderAction[]): void {
    this.actions = byId(actions)
    this.tell('actions')
  }
  /** All that there are. */
  setFeedbacks(feedbacks: readonly (ProviderFeedback & { value?: unknown })[]): void {
    if (isSame(feedbacks, [...this.feedbacks.values()])) return
    this.feedbacks = byId(feedbacks)
    this.feedbackValues = new Map(feedbacks.flatMap(({ id, value }) => (value === undefined ? [] : [[id, { value }]])))
    this.tell('feedbacks')
  }
  /** All that there are. */
  setVariables(variables: readonly ProviderVariable[]): void {
    if (isSame(variables, [...this.variables.values()])) return
    this.variables = byId(variables)
    this.tell('variables')
  }
}

/** What the fields of an action show before anybody has chosen. */
export const defaultOptions = ({ options }: Pick<ProviderAction, 'options'>): OptionValues =>
  Object.fromEntries(options.flatMap((field) => (field.default === undefined ? [] : [[field.id, field.default]])))
