import { useEffect, useMemo, useState } from 'react'
import { hasContent, type QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { pourEmptyRole, pourSubmission, type QuickCreateBuildResult } from '../../hooks/quickCreate/submissionSlides.ts'
import { renderPreviewWithTimeout } from '../../previews/contentPreviews.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'
import { buildLayeredPreviewTile } from './layeredPreview.ts'

const pour = (asked: QuickCreateSubmission, mostSlides?: number) =>
  hasContent(asked) ? pourSubmission(asked, mostSlides) : pourEmptyRole(asked)

/** The submission's slides in one format; its template's own words until something is entered. */
export function usePouredSlides(
  submission: QuickCreateSubmission,
  formatId: string,
  { delayMs = 120, mostSlides = Infinity } = {},
) {
  const question = useMemo(() => ({ ...submission, formatIds: [formatId] }), [submission, formatId])
  return useLatestAnswer(question, (asked) => pour(asked, mostSlides), delayMs)
}

/** The picture before stays until the next is drawn: the preview doesn't blink while the user types. */
export function useSlidePicture(poured: QuickCreateBuildResult | null, index: number, sizePx: number) {
  const variant = Object.values(poured?.slides[index]?.variants ?? {})[0] ?? null
  return useLatestAnswer(variant, (shown, isWanted) =>
    renderPreviewWithTimeout(shown, { sizePx, lender: poured?.lender, isWanted }),
  )
}

/** The slide in all its formats, made once its picture is there and nobody waits. */
export function useLayeredTile(submission: QuickCreateSubmission, index: number, isIdle: boolean) {
  const [drawn, setDrawn] = useState<QuickCreateSubmission | null>(null)
  if (isIdle && drawn !== submission) setDrawn(submission)
  const question = useMemo(
    () => (drawn === submission && submission.formatIds.length > 1 ? { submission, index } : null),
    [drawn, submission, index],
  )
  const { answer, isPending } = useLatestAnswer(
    question,
    async (asked, isWanted) =>
      buildLayeredPreviewTile(await pour(asked.submission, asked.index + 1), asked.index, isWanted),
    400,
  )
  useEffect(() => () => answer?.dispose(), [answer])
  return isPending ? null : answer
}
