import { useMemo, useState } from 'react'
import {
  collectPourValues,
  listQuickCreateFields,
  type FieldValue,
  type QuickCreateField,
} from '../../content/quickCreate/fields.ts'
import {
  initialKindState,
  kindStateFromRequest,
  requestFromKindState,
  type KindState,
  type QuickCreateRequest,
} from '../../content/quickCreate/kindState.ts'
import type { ChosenMedia, QuickCreateSubmission, SourceOptions } from '../../content/quickCreate/submission.ts'
import { initialClocks } from '../../hooks/quickCreate/slideClocks.ts'
import { pourEmptyRole } from '../../hooks/quickCreate/submissionSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'
import { wantsVerseNumbers } from '../../services/scripture/scriptureService.ts'

/** What was entered for one type. */
interface Entered {
  values: Record<string, FieldValue>
  media: Record<string, ChosenMedia>
  options: SourceOptions
  /** Fields without a box that the user doesn't want on the slide. */
  leftOut: string[]
  /** What a source last said for each field, whether it was taken or not. */
  imported: Record<string, string>
  kindState: KindState | null
}
export interface QuickCreateForm extends Entered {
  fields: QuickCreateField[]
  submission: QuickCreateSubmission
  textOf: (key: string) => string
  fill: (texts: Record<string, string>) => void
  /** Words that the user typed stay, and the source's are offered beside them. */
  fillFromSource: (texts: Record<string, string>) => void
  setValue: (key: string, value: FieldValue) => void
  setOptions: (options: SourceOptions) => void
  setMedia: (key: string, media: ChosenMedia) => void
  setLeftOut: (key: string, isLeftOut: boolean) => void
  setKindState: (patch: Partial<KindState>) => void
}
export interface InitialDetails {
  initialOptions?: SourceOptions | undefined
  initialValues?: Record<string, string | FieldValue> | undefined
  initialMedia?: Record<string, ChosenMedia> | undefined
  initialRequest?: QuickCreateRequest | undefined
}
type Choice = Pick<QuickCreateSubmission, 'role' | 'themeId' | 'formatIds' | 'tier'>

function blankFor(role: string, given?: SourceOptions): Entered {
  const options = {
    verseNumbers: wantsVerseNumbers(),
    labels: { leader: 'Leader', all: 'All' },
    clocks: initialClocks(role),
    ...given,
  }
  return { values: {}, media: {}, options, leftOut: [], imported: {}, kindState: initialKindState(role) }
}
function prefilled(
  role: string,
  { initialOptions, initialValues = {}, initialMedia = {}, initialRequest }: InitialDetails,
): Entered {
  const values = Object.entries(initialValues).map(
    ([key, value]) => [key, typeof value === 'string' ? { literal: value } : value] as const,
  )
  return {
    ...blankFor(role, initialOptions),
    values: Object.fromEntries(values),
    media: initialMedia,
    ...(initialRequest && { kindState: kindStateFromRequest(initialRequest) }),
  }
}
const withTexts = (values: Entered['values'], texts: [string, string][]) => ({
  ...values,
  ...Object.fromEntries(texts.map(([key, literal]) => [key, { ...values[key], literal }])),
})

/** Each type keeps what was entered for it while the user looks at another. */
export function useQuickCreateForm(
  { role, themeId, formatIds, tier }: Choice,
  initial: InitialDetails,
): QuickCreateForm {
  const blank = useMemo(() => blankFor(role), [role])
  const [byRole, setByRole] = useState<Record<string, Entered>>(() => ({ [role]: prefilled(role, initial) }))
  const entered = byRole[role] ?? blank
  const change = (patch: (now: Entered) => Partial<Entered>) =>
    setByRole((all) => ({ ...all, [role]: { ...(all[role] ?? blank), ...patch(all[role] ?? blank) } }))

  const { unitCount } = entered.options
  const choice = useMemo(() => ({ role, themeId, formatIds, tier }), [role, themeId, formatIds, tier])
  const template = useLatestAnswer(
    useMemo(() => ({ ...choice, unitCount }), [choice, unitCount]),
    pourEmptyRole,
  )
  const layers = template.asked?.role === role ? template.answer?.slides[0]?.layers : undefined
  const fields = useMemo(() => listQuickCreateFields(role, layers), [role, layers])
  const submission = useMemo(() => {
    const { values, media, options, leftOut, kindState } = entered
    const shown = fields.filter(({ key, isUnplaced }) => !(isUnplaced && leftOut.includes(key)))
    const content = collectPourValues(shown, values, useEditorStore.getState().activeLanguageCode)
    const addedFields = shown.filter(({ isUnplaced }) => isUnplaced).map(({ key }) => key)
    const request = kindState?.kind === 'question' || kindState?.formId ? requestFromKindState(kindState) : undefined
    return { ...choice, content, fields: values, media, options, addedFields, request }
  }, [choice, entered, fields])

  return {
    ...entered,
    fields,
    submission,
    textOf: (key) => entered.values[key]?.literal ?? '',
    fill: (texts) => change(({ values }) => ({ values: withTexts(values, Object.entries(texts)) })),
    fillFromSource: (texts) =>
      change(({ values, imported }) => {
        const free = Object.entries(texts).filter(([key]) => ['', imported[key]].includes(values[key]?.literal ?? ''))
        return { values: withTexts(values, free), imported: texts }
      }),
    setValue: (key, value) => change(({ values }) => ({ values: { ...values, [key]: value } })),
    setOptions: (options) => change((now) => ({ options: { ...now.options, ...options } })),
    setMedia: (key, media) => change((now) => ({ media: { ...now.media, [key]: media } })),
    setLeftOut: (key, isLeftOut) =>
      change(({ leftOut }) => ({ leftOut: isLeftOut ? [...leftOut, key] : leftOut.filter((one) => one !== key) })),
    setKindState: (patch) => change(({ kindState }) => ({ kindState: { ...kindState!, ...patch } })),
  }
}
