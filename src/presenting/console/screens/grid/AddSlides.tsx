import { useState } from 'react'
import { opensQuickCreate } from '../../../../content/quickCreate/slideTypes.ts'
import { AddSlideCards, QuickCreateDialog } from '../../../../editor/quickCreate/index.ts'
import {
  pourEmptyRole,
  pourSubmission,
  type QuickCreateBuildResult,
} from '../../../../hooks/quickCreate/submissionSlides.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { toastService } from '../../../../services/app/toastService.ts'
import { normalizeFormatId } from '../../../../model/canvasFormats.ts'
import { ovcToggleOverlay } from '../../air/overlays.ts'
import { crossThemeIntoSlides } from '../../../../hooks/deck/crossTheme.ts'
import { ovcUpdateHeskPresentationSettings } from '../../deck/deckEdits.ts'
import { insertAt } from '../../deck/newSlides.ts'
import type { PourSpec } from '../../../../hooks/editorStore/controlPagesSlice.ts'
import { addOverlay } from '../../overlays/pourOverlay.ts'
import { DialogFrame } from '../../../../ui/dialogs/DialogFrame.tsx'

const { getState } = useEditorStore

interface Props {
  /** Its failure is shown, and what was entered stays. */
  onSlides: (poured: QuickCreateBuildResult) => Promise<void>
  /** Takes over a role whose slide is an overlay. */
  onOverlay?: (spec: PourSpec) => Promise<void>
  onClose: () => void
}

export function deckChoice() {
  const { ovcActivePresentationFile: deck, ovcActiveFormatId, ovcPresentationFormats, activeThemeId } = getState()
  const formatIds = [ovcActiveFormatId, ...ovcPresentationFormats.map(({ id }) => id)].map(normalizeFormatId)
  return { themeId: deck?.themeId ?? activeThemeId, formatIds: [...new Set(formatIds)] }
}

/** Asks what kind of slide, and for its words. */
export function OrvaneAddSlideMenu({ onSlides, onOverlay, onClose }: Props) {
  const [role, setRole] = useState<string>()
  const [choice] = useState(deckChoice)
  const add = async (pouring: Promise<QuickCreateBuildResult>, submission?: PourSpec) => {
    const poured = await pouring
    if (!poured.slides.length) throw new Error('Nothing could be created from those details.')
    await (onOverlay && submission && poured.slides[0]!.tier === 'overlay' ? onOverlay(submission) : onSlides(poured))
    onClose()
  }
  const pick = (picked: string) => {
    if (opensQuickCreate(picked)) return setRole(picked)
    add(pourEmptyRole({ role: picked, ...choice })).catch(() => toastService.error('Could not create this slide.'))
  }
  if (!role)
    return (
      <DialogFrame title="Add a slide" maxWidth="md" onClose={onClose} paperSx={{ height: 620 }}>
        <AddSlideCards isRoomy themeId={choice.themeId} onPick={pick} onClose={onClose} />
      </DialogFrame>
    )
  return (
    <QuickCreateDialog
      title="Add slides"
      submitLabel="Add"
      initialType={role}
      initialThemeId={choice.themeId}
      formatIds={choice.formatIds}
      onClose={onClose}
      onCreate={(submission) => add(pourSubmission(submission), submission)}
      onSkip={(submission) => add(pourEmptyRole(submission), { ...submission, content: {}, media: {} })}
    />
  )
}

/** An overlay is no part of the presentation: it goes into the library, and on air. */
async function showNewOverlay(spec: PourSpec): Promise<void> {
  const { slideId, slideName } = await addOverlay(spec)
  await ovcToggleOverlay(slideId)
  toastService.info(`“${slideName}” is on the Overlays tab and showing now.`)
}

export function AddSlidesToDeck({ position, onClose }: { position: number; onClose: () => void }) {
  const [{ ovcActivePresentationFileId: fileId, ovcActivePresentationProjectPath: projectPath }] = useState(getState)
  const insert = async ({ slides, lender, presentationSettings }: QuickCreateBuildResult) => {
    const crossed = await crossThemeIntoSlides(slides, lender, projectPath)
    if (getState().ovcActivePresentationFileId !== fileId) throw new Error('Another presentation was loaded meanwhile.')
    if (!(await insertAt(position, crossed)).length) throw new Error('Could not create this slide.')
    if (presentationSettings) await ovcUpdateHeskPresentationSettings(presentationSettings)
  }
  return <OrvaneAddSlideMenu onSlides={insert} onOverlay={showNewOverlay} onClose={onClose} />
}
