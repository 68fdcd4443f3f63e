import { withTriviaDefaults } from '../../model/presentationSettings.ts'
import { pollOptionKeys } from '../components/questionSlots.ts'

export type QuestionMode = 'static' | 'poll' | 'trivia'
export type OptionId = (typeof pollOptionKeys)[number]
export interface QuestionRow extends Record<OptionId, string> {
  prompt: string
  correct?: OptionId
  /** Wins over `correct`. */
  correctOptions?: OptionId[]
  /** To answer; without it the time of the whole game. */
  seconds?: number | undefined
}

/** What was entered for a type that is not poured into a template's boxes. */
export interface KindState {
  kind: 'form' | 'question'
  mode: QuestionMode
  name: string
  rows: QuestionRow[]
  formId: string | null
  defaultQuestionMs: number
  basePoints: number
  showResults: boolean
}
export type QuestionRequest = { kind: 'question' } & Omit<KindState, 'kind' | 'formId'>
export type QuickCreateRequest = { kind: 'form'; formId: string } | QuestionRequest

export const leastOptions = 2
export const emptyQuestionRow = (): QuestionRow => ({ prompt: '', a: '', b: '', c: '', d: '' })
export const correctOptionsOf = ({ correct, correctOptions }: QuestionRow): OptionId[] =>
  correctOptions ?? (correct ? [correct] : [])

const modes = new Map<string, QuestionMode>([
  ['question', 'static'],
  ['poll', 'poll'],
  ['trivia', 'trivia'],
])
const names = { static: 'Question', poll: 'Poll', trivia: 'Trivia' }

/** Null for a type that is made of fields. */
export function initialKindState(type: string): KindState | null {
  if (type !== 'form' && !modes.has(type)) return null
  const { defaultQuestionMs, basePoints } = withTriviaDefaults()
  return {
    kind: type === 'form' ? 'form' : 'question',
    mode: modes.get(type) ?? 'static',
    name: '',
    rows: [emptyQuestionRow()],
    formId: null,
    defaultQuestionMs,
    basePoints,
    showResults: true,
  }
}

export function requestFromKindState({ kind, formId, ...question }: KindState): QuickCreateRequest {
  if (kind === 'form') {
    if (!formId) throw new Error('No form picked')
    return { kind, formId }
  }
  const { mode, name, rows } = question
  const asked = mode === 'trivia' ? rows.filter(({ prompt }) => prompt.trim()) : [rows[0] ?? emptyQuestionRow()]
  return { ...question, kind, name: name.trim() || names[mode], rows: asked }
}

export function kindStateFromRequest(request: QuickCreateRequest): KindState {
  if (request.kind === 'form') return { ...initialKindState('form')!, ...request }
  return { ...request, formId: null, rows: request.rows.length ? request.rows : [emptyQuestionRow()] }
}

export function canCreateFromKindState({ kind, formId, mode, rows }: KindState): boolean {
  if (kind === 'form') return formId !== null
  if (mode === 'trivia') return rows.some(({ prompt }) => prompt.trim())
  const [row = emptyQuestionRow()] = rows
  return (
    row.prompt.trim() !== '' &&
    pollOptionKeys.filter((id) => row[id].trim()).length >= (mode === 'poll' ? leastOptions : 0)
  )
}
