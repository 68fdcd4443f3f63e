import { useMemo, useState } from 'react'
import { collectPourValues, listQuickCreateFields, type QuickCreateField } from '../../content/quickCreate/fields.ts'
import type { ChosenMedia, QuickCreateSubmission, SourceOptions } from '../../content/quickCreate/submission.ts'
import { pourEmptyRole } from '../../hooks/quickCreate/submissionSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { wantsVerseNumbers } from '../../services/scripture/scriptureService.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'

/** What was entered for one type. */
interface Entered {
  values: Record<string, string>
  media: Record<string, ChosenMedia>
  options: SourceOptions
  /** Fields without a box that the user doesn't want on the slide. */
  leftOut: string[]
}
export interface QuickCreateForm extends Entered {
  fields: QuickCreateField[]
  submission: QuickCreateSubmission
  fill: (values: Record<string, string>) => void
  setOptions: (options: SourceOptions) => void
  setMedia: (key: string, media: ChosenMedia) => void
  setLeftOut: (key: string, isLeftOut: boolean) => void
}
type Choice = Pick<QuickCreateSubmission, 'role' | 'themeId' | 'formatIds'>

/** Each type keeps what was entered for it while the user looks at another. */
export function useQuickCreateForm(
  { role, themeId, formatIds }: Choice,
  initial?: SourceOptions,
  initialValues: Entered['values'] = {},
): QuickCreateForm {
  const [blank] = useState<Entered>(() => {
    const options = { verseNumbers: wantsVerseNumbers(), labels: { leader: 'Leader', all: 'All' }, ...initial }
    return { values: {}, media: {}, options, leftOut: [] }
  })
  const [byRole, setByRole] = useState<Record<string, Entered>>({ [role]: { ...blank, values: initialValues } })
  const entered = byRole[role] ?? blank
  const change = (patch: (now: Entered) => Partial<Entered>) =>
    setByRole((all) => ({ ...all, [role]: { ...(all[role] ?? blank), ...patch(all[role] ?? blank) } }))
  const choice = useMemo(() => ({ role, themeId, formatIds }), [role, themeId, formatIds])
  const template = useLatestAnswer(choice, pourEmptyRole)
  const layers = template.asked?.role === role ? template.answer?.slides[0]?.layers : undefined
  const fields = useMemo(() => listQuickCreateFields(role, layers), [role, layers])
  const submission = useMemo(() => {
    const { values, media, options, leftOut } = entered
    const shown = fields.filter(({ key, isUnplaced }) => !(isUnplaced && leftOut.includes(key)))
    const content = collectPourValues(shown, values, useEditorStore.getState().activeLanguageCode)
    const addedFields = shown.filter(({ isUnplaced }) => isUnplaced).map(({ key }) => key)
    return { ...choice, content, media, options, addedFields }
  }, [choice, entered, fields])
  return {
    ...entered,
    fields,
    submission,
    fill: (values) => change((now) => ({ values: { ...now.values, ...values } })),
    setOptions: (options) => change((now) => ({ options: { ...now.options, ...options } })),
    setMedia: (key, media) => change((now) => ({ media: { ...now.media, [key]: media } })),
    setLeftOut: (key, isLeftOut) =>
      change(({ leftOut }) => ({ leftOut: isLeftOut ? [...leftOut, key] : leftOut.filter((one) => one !== key) })),
  }
}
