import { create } from 'zustand'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { consolePorts } from '../../presenting/console/index.ts'
import { keepPendingSubmissions, loadFormsRegistry, refreshForms } from '../../services/forms/formsService.ts'
import { closeForm, listFormSubmissions, openForm, type FormSubmission } from '../../services/orvane/client/index.ts'
import { isStillLive, liveAccess, logFailure, sessionAccess } from '../session/access.ts'

const { getState, setState } = useEditorStore

export async function ovOpenForm(formId: string): Promise<void> {
  if (consolePorts.relay({ id: 'ov_form_open', args: { formId } })) return
  const access = liveAccess()
  const isMeant = ({ id }: { id: string }) => id === formId
  const form = (await loadFormsRegistry()).forms.find(isMeant) ?? (await refreshForms()).forms.find(isMeant)
  if (!form) throw new Error(`Unknown form: ${formId}`)
  const opened = { title: form.name, fields: form.fields }
  await openForm(access, formId, opened)
  if (isStillLive(access.sessionId))
    setState({ ovFormDefinitions: { ...getState().ovFormDefinitions, [formId]: opened } })
}

export async function ovCloseForm(formId: string): Promise<void> {
  await closeForm(liveAccess(), formId)
  const { [formId]: _closed, ...ovFormDefinitions } = getState().ovFormDefinitions
  setState({ ovFormDefinitions })
  await ovRefreshFormSubmissions()
}

/** The answers that were put aside last. Those that the disk refused are not among them, and are tried again. */
let kept = ''
/** Reads a session's answers, and puts aside those that are meant for Planning Center. */
export async function keepFormAnswers(sessionId: string): Promise<void> {
  try {
    const { submissions } = await listFormSubmissions(sessionAccess(sessionId))
    const { ovSession, ovFormSubmissions } = getState()
    if (ovSession?.id === sessionId && submissions.length !== ovFormSubmissions.length)
      setState({ ovFormSubmissions: submissions })
    const read = `${sessionId} ${submissions.length}`
    if (read === kept) return
    await keepPendingSubmissions(submissions)
    kept = read
  } catch (error) {
    logFailure('[ov] form submissions were not read:')(error)
  }
}
export async function ovRefreshFormSubmissions(): Promise<void> {
  const { ovSession } = getState()
  if (ovSession) await keepFormAnswers(ovSession.id)
}

/** Of the sessions before: the next one begins with an empty list, and nothing else here keeps them. */
export const useEarlierAnswers = create<{ submissions: readonly FormSubmission[] }>(() => ({ submissions: [] }))
export const setAnswersAside = (): void =>
  useEarlierAnswers.setState(({ submissions }) => ({ submissions: [...submissions, ...getState().ovFormSubmissions] }))

export const fieldValueText = (value: unknown): string =>
  Array.isArray(value)
    ? value.map(fieldValueText).join(', ')
    : typeof value === 'string'
      ? value
      : (JSON.stringify(value ?? undefined) ?? '')

function csvCell(given: string): string {
  // Anybody in the room can type into a form, and a spreadsheet would run a formula.
  const text = /^[=+\-@\t\r]/.test(given) ? `'${given}` : given
  return /[",\n\r]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
}
export function formSubmissionsCsv(submissions: readonly FormSubmission[]): string {
  const labels = [...new Set(submissions.flatMap(({ fields }) => fields.map(({ label }) => label)))]
  const rows = submissions.map(({ submittedAt, fields }) => [
    new Date(submittedAt).toISOString(),
    ...labels.map((label) =>
      fields
        .filter((field) => field.label === label)
        .map(({ value }) => fieldValueText(value))
        .join('; '),
    ),
  ])
  return [['Submitted At', ...labels], ...rows].map((cells) => cells.map(csvCell).join(',')).join('\n')
}
