/** A field of a module's settings or of one of its actions. Conditions on it, which come as source text, are left out. */
export interface ModuleField {
  type: string
  id: string
  label: string
  default?: unknown
  choices?: { id: string | number; label: string }[]
  tooltip?: string
  value?: string
  min?: number
  max?: number
}
export interface AvailableModule {
  moduleId: string
  name: string
  version: string
}

/** What a person can change of an instance. */
export interface ModuleSettings {
  label: string
  enabled: boolean
  config: Record<string, unknown>
  /** Only those that were typed anew: they never go back to a page. */
  secrets: Record<string, unknown>
}
export interface NewModuleInstance extends Partial<Pick<ModuleSettings, 'label' | 'enabled'>> {
  instanceId: string
  moduleId: string
}
export interface ModuleDefinitions {
  configFields: ModuleField[]
  actions: { id: string; name: string; description?: string; options: ModuleField[] }[]
  feedbacks: { id: string; name: string }[]
  variables: { id: string; name: string }[]
}
export interface ModuleInstance extends Omit<ModuleSettings, 'secrets'> {
  instanceId: string
  moduleId: string
  status: 'ok' | 'connecting' | 'disconnected' | 'error'
  statusMessage: string | null
  /** Left out of an update that doesn't change them: some modules have thousands of choices. */
  definitions?: ModuleDefinitions
  variableValues: Record<string, unknown>
  feedbackValues: Record<string, boolean>
}
