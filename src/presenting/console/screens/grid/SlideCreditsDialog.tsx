import { CreditsList } from '../../../../ui/notes/CreditsList.tsx'
import { rollUpCredits } from '../../../../content/credits.ts'
import type { HeskSlide } from '../../../../model/records.ts'
import { DialogFrame } from '../../../../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../../../../ui/dialogs/buttons.tsx'

export function SlideCreditsDialog({ slide, onClose }: { slide: HeskSlide; onClose: () => void }) {
  return (
    <DialogFrame
      title="Credits"
      subtitle={slide.name}
      onClose={onClose}
      data-testid="slide-credits-dialog"
      actions={<QuietButton onClick={onClose}>Close</QuietButton>}
    >
      <div data-testid="control-slide-credits">
        <CreditsList credits={rollUpCredits(slide)} />
      </div>
    </DialogFrame>
  )
}
