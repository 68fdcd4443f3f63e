import Dialog from '@mui/material/Dialog'
import { useState } from 'react'
import { opensQuickCreate } from '../../../../content/quickCreate/slideTypes.ts'
import { AddSlideCards, QuickCreateDialog } from '../../../../editor/quickCreate/index.ts'
import { pourEmptyRole, pourSubmission, type SubmissionSlides } from '../../../../hooks/quickCreate/submissionSlides.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { toastService } from '../../../../services/app/toastService.ts'
import { normalizeFormatId } from '../../../../services/projectFolder/model/canvasFormats.ts'
import { ovcToggleOverlay } from '../../air/overlays.ts'
import { crossThemeIntoSlides } from '../../deck/crossTheme.ts'
import { insertAt } from '../../deck/newSlides.ts'

const { getState } = useEditorStore

interface Props {
  /** Without it the person chooses the kind of slide first. */
  role?: string | undefined
  /** Its failure is shown, and what was entered stays. */
  onSlides: (poured: SubmissionSlides) => Promise<void>
  onClose: () => void
}

function deckChoice() {
  const { ovcActivePresentationFile: deck, ovcActiveFormatId, ovcPresentationFormats, activeThemeId } = getState()
  const formatIds = [ovcActiveFormatId, ...ovcPresentationFormats.map(({ id }) => id)].map(normalizeFormatId)
  return { themeId: deck?.themeId ?? activeThemeId, formatIds: [...new Set(formatIds)] }
}

/** Asks what kind of slide, and for its words. */
export function OrvaneAddSlideMenu({ role: given, onSlides, onClose }: Props) {
  const [role, setRole] = useState(given)
  const [choice] = useState(deckChoice)
  const add = async (pouring: Promise<SubmissionSlides>) => {
    const poured = await pouring
    if (!poured.slides.length) throw new Error('Nothing could be created from those details.')
    await onSlides(poured)
    onClose()
  }
  const pick = (picked: string) => {
    if (opensQuickCreate(picked)) return setRole(picked)
    add(pourEmptyRole({ role: picked, ...choice })).catch(() => toastService.error('Could not create this slide.'))
  }
  if (!role)
    return (
      <Dialog
        open
        onClose={onClose}
        maxWidth="sm"
        fullWidth
        slotProps={{ paper: { 'aria-label': 'Add a slide', sx: { p: 1 } } }}
      >
        <AddSlideCards themeId={choice.themeId} onPick={pick} onClose={onClose} />
      </Dialog>
    )
  return (
    <QuickCreateDialog
      title="Add slides"
      submitLabel="Add"
      initialType={role}
      initialThemeId={choice.themeId}
      formatIds={choice.formatIds}
      onClose={onClose}
      onCreate={(submission) => add(pourSubmission(submission))}
      onSkip={(submission) => add(pourEmptyRole(submission))}
    />
  )
}

/** As overlays they wait until they are switched on. */
export function AddSlidesToDeck({
  position,
  asOverlay,
  onClose,
}: {
  position: number
  asOverlay?: boolean
  onClose: () => void
}) {
  const [{ ovcActivePresentationFileId: fileId, ovcActivePresentationProjectPath: projectPath }] = useState(getState)
  const insert = async ({ slides, lender }: SubmissionSlides) => {
    const crossed = await crossThemeIntoSlides(slides, lender, projectPath)
    if (getState().ovcActivePresentationFileId !== fileId) throw new Error('Another presentation was loaded meanwhile.')
    const [id] = await insertAt(position, asOverlay ? crossed.map((slide) => ({ ...slide, tier: 'overlay' })) : crossed)
    if (!id) throw new Error('Could not create this slide.')
    if (asOverlay || crossed[0]!.tier !== 'overlay') return
    await ovcToggleOverlay(id)
    toastService.info(`“${crossed[0]!.name}” is on the Overlays tab and showing now.`)
  }
  return <OrvaneAddSlideMenu role={asOverlay ? 'nameplate' : undefined} onSlides={insert} onClose={onClose} />
}
