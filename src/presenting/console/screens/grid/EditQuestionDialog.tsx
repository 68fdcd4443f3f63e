import type { QuestionRequest } from '../../../../content/quickCreate/kindState.ts'
import { QuickCreateDialog } from '../../../../editor/quickCreate/index.ts'
import { crossThemeIntoSlides } from '../../../../hooks/deck/crossTheme.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { pourSubmission } from '../../../../hooks/quickCreate/submissionSlides.ts'
import type { HeskSlide } from '../../../../model/records.ts'
import { ovcReplaceQuestionSlide } from '../../deck/deckEdits.ts'
import { deckChoice } from './AddSlides.tsx'

/** The slide is laid out anew from what is entered. */
export function EditQuestionDialog({ slide, onClose }: { slide: HeskSlide; onClose: () => void }) {
  const request = slide.quickCreateQuestion as QuestionRequest
  const { themeId, formatIds } = deckChoice()
  return (
    <QuickCreateDialog
      title="Edit question"
      submitLabel="Save"
      initialType={request.mode === 'static' ? 'question' : request.mode}
      initialRequest={request}
      initialThemeId={themeId}
      formatIds={formatIds}
      onClose={onClose}
      onCreate={async (submission) => {
        const poured = await pourSubmission(submission)
        const slides = await crossThemeIntoSlides(
          poured.slides,
          poured.lender,
          useEditorStore.getState().ovcActivePresentationProjectPath,
        )
        if (slides.length !== 1) throw new Error('A slide holds one question.')
        await ovcReplaceQuestionSlide(slide.id, slides[0]!)
        onClose()
      }}
    />
  )
}
