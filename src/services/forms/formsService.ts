import { SettingsRegistry } from '../app/settingsRegistry.ts'
import { isRecord, jsonValuesEqual } from '../../model/equality.ts'
import { generateUuid } from '../../model/ids.ts'

export const formFieldTypes = {
  text: 'Short text',
  textarea: 'Long text',
  email: 'Email',
  phone: 'Phone',
  choice: 'Choice',
  checkbox: 'Checkboxes',
} as const
export type FormFieldType = keyof typeof formFieldTypes
export const takesOptions = (type: FormFieldType): boolean => type === 'choice' || type === 'checkbox'

export interface FormField {
  id: string
  type: FormFieldType
  label: string
  options?: string[]
  required: boolean
}
/** Where the answers go: they stay here, or go on to a form in Planning Center. */
export type FormDestination = { kind: 'hesk' } | { kind: 'pco'; formId: string; formName: string }
/** A short questionnaire that the audience fills in on their phones. */
export interface FormDefinition {
  id: string
  name: string
  fields: FormField[]
  /** Absent in forms that were written by hand; their answers stay here. */
  destination?: FormDestination
  createdAt: number
  updatedAt: number
}
export interface FormsRegistry {
  forms: FormDefinition[]
  /** Answers that still have to reach Planning Center. */
  pending: unknown[]
}

export const createFormField = (): FormField => ({ id: generateUuid(), type: 'text', label: '', required: false })
export const createEmptyForm = (): FormDefinition => ({
  id: generateUuid(),
  name: '',
  fields: [createFormField()],
  destination: { kind: 'hesk' },
  createdAt: 0,
  updatedAt: 0,
})

const isForm = (value: unknown): value is FormDefinition =>
  isRecord(value) && typeof value.name === 'string' && Array.isArray(value.fields) && value.fields.every(isRecord)

const registry = new SettingsRegistry<FormsRegistry>({
  fileName: 'forms.json',
  owner: 'formsService',
  createSeed: () => ({ forms: [], pending: [] }),
  parse: (value) =>
    isRecord(value) && Array.isArray(value.forms) && value.forms.every(isForm)
      ? { ...value, forms: value.forms, pending: Array.isArray(value.pending) ? value.pending : [] }
      : null,
})

export const loadFormsRegistry = (): Promise<FormsRegistry> => registry.load()
export const refreshForms = (): Promise<FormsRegistry> => registry.refresh()
export const subscribeForms = (listener: (registry: FormsRegistry) => void): (() => void) =>
  registry.subscribe(listener)

const changeForms = (edit: (forms: FormDefinition[]) => FormDefinition[]) =>
  registry.change((known) => ({ ...known, forms: edit(known.forms) }))

export const createForm = (form: FormDefinition): Promise<FormsRegistry> =>
  changeForms((forms) => [
    // A second click while the first is being written must not list it twice.
    ...forms.filter(({ id }) => id !== form.id),
    { ...form, createdAt: Date.now(), updatedAt: Date.now() },
  ])
export const updateForm = (id: string, form: FormDefinition): Promise<FormsRegistry> =>
  changeForms((forms) => forms.map((one) => (one.id === id ? { ...form, id, updatedAt: Date.now() } : one)))
export const deleteForm = (id: string): Promise<FormsRegistry> =>
  changeForms((forms) => forms.filter((form) => form.id !== id))

/** Puts aside, once each, the answers to forms whose destination is Planning Center. */
export async function keepPendingSubmissions(submissions: readonly { formId?: string }[]): Promise<void> {
  const missingIn = ({ forms, pending }: FormsRegistry) =>
    submissions.filter(
      (answer) =>
        forms.some(({ id, destination }) => id === answer.formId && destination?.kind === 'pco') &&
        !pending.some((kept) => jsonValuesEqual(kept, answer)),
    )
  const known = await registry.load()
  // Without the forms nobody can tell where the answers are to go.
  if (!registry.current) throw new Error("The forms can't be read now")
  if (missingIn(known).length)
    await registry.change((now) => ({ ...now, pending: [...now.pending, ...missingIn(now)] }))
}
