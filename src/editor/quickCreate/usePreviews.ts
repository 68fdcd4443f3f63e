import { useMemo } from 'react'
import { hasContent, type QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { pourEmptyRole, pourSubmission, type SubmissionSlides } from '../../hooks/quickCreate/submissionSlides.ts'
import { renderPreviewWithTimeout } from '../../previews/contentPreviews.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'

/** The submission's slides in one format; its template's own words until something is entered. */
export function usePouredSlides(
  submission: QuickCreateSubmission,
  formatId: string,
  { delayMs = 120, mostSlides = Infinity } = {},
) {
  const question = useMemo(() => ({ ...submission, formatIds: [formatId] }), [submission, formatId])
  const pour = (asked: QuickCreateSubmission) =>
    hasContent(asked) ? pourSubmission(asked, mostSlides) : pourEmptyRole(asked)
  return useLatestAnswer(question, pour, delayMs)
}

/** The picture before stays until the next is drawn: the preview doesn't blink while the user types. */
export function useSlidePicture(poured: SubmissionSlides | null, index: number, sizePx: number) {
  const variant = Object.values(poured?.slides[index]?.variants ?? {})[0] ?? null
  return useLatestAnswer(variant, (shown, isWanted) =>
    renderPreviewWithTimeout(shown, { sizePx, lender: poured?.lender, isWanted }),
  )
}
