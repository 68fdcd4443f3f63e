/** Something that a slide, a button or a macro runs. */
export interface ProviderBinding {
  providerId: string
  actionId: string
  options: Record<string, unknown>
}
/** What a slot follows or runs: one or more of the three ids. */
export interface ItemBinding {
  providerId: string
  actionId?: string
  feedbackId?: string
  variableId?: string
  options?: Record<string, unknown>
}
/** Where a widget's property comes from. */
export type ValueSource =
  | { type: 'static'; value: unknown }
  | { type: 'binding'; binding: ItemBinding }
  | { type: 'template'; template: string }

export type OptionValues = Record<string, unknown>
export interface OptionChoice {
  id: string | number
  label: string
}
export interface OptionField {
  /** "dropdown", "multidropdown", "textinput", "secret-text", "number", "checkbox", "duration", "static-text" … */
  type: string
  id: string
  label: string
  default?: unknown
  choices?: readonly OptionChoice[]
  /** What a list without choices says. */
  emptyText?: string
  tooltip?: string
  /** The words of a "static-text". */
  value?: string
  min?: number
  max?: number
  isVisible?: (values: OptionValues) => boolean
}

interface ProviderItem {
  id: string
  name: string
  /** 50 when absent; higher ones are suggested first. */
  priority?: number
  category?: string
}
export interface ProviderAction extends ProviderItem {
  description?: string
  /** Read it when it is needed: its choices follow the screens, timers and macros that there are. */
  readonly options: readonly OptionField[]
}
export type ProviderFeedback = ProviderItem
export interface ProviderVariable extends ProviderItem {
  /** Undefined while there is none: what is bound to it then shows its fallback. */
  value: unknown
  /** "text", "number", "boolean", "color" or "image". */
  shape?: string
}
export type ProviderTopic = 'actions' | 'feedbacks' | 'variables' | 'status'
export type ProviderStatus = 'ok' | 'connecting' | 'disconnected' | 'error'

/** A source of control: what can be run on it, and what it tells. Its maps are replaced, never changed. */
export interface ControlSurfaceProvider {
  readonly id: string
  readonly type: 'local' | 'api' | 'module'
  readonly label: string
  readonly status: ProviderStatus
  readonly actions: ReadonlyMap<string, ProviderAction>
  readonly feedbacks: ReadonlyMap<string, ProviderFeedback>
  readonly feedbackValues: ReadonlyMap<string, { value: unknown }>
  readonly variables: ReadonlyMap<string, ProviderVariable>
  /** Fails with a sentence for the user. */
  executeAction(actionId: string, options?: OptionValues): Promise<void>
  subscribe(topic: ProviderTopic, listener: () => void): () => void
}
export type Providers = ReadonlyMap<string, ControlSurfaceProvider>

export const LOCAL_PROVIDER = 'local'
