import { lazy, Suspense, useState, type ReactNode } from 'react'
import { opensQuickCreate } from '../../content/quickCreate/slideTypes.ts'
import { isStillToLoad } from '../../hooks/saving/fileLoad.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { addSlide, enterSlidesOfDocument } from '../slides/fileSlides.ts'
import { openFileChoice } from './openFileChoice.ts'
import { openQuickCreateWizard } from './quickCreateState.ts'
import { runCommand } from '../../ui/commands/registry.ts'

const AddSlideCards = lazy(async () => ({ default: (await import('./AddSlideCards.tsx')).AddSlideCards }))
const { getState } = useEditorStore

async function addRoleSlide(role: string): Promise<void> {
  if (role === 'blank') return void addSlide()
  if (opensQuickCreate(role)) return openQuickCreateWizard({ type: role, into: 'open-file' })
  const { addToOpenFile, pourEmptyRole } = await import('../../hooks/quickCreate/submissionSlides.ts')
  await addToOpenFile(pourEmptyRole({ role, ...openFileChoice(getState()) }))
}

/** The cards that stand below the slides panel's list while they are shown. */
export function useAddSlideFlow(): { toggle: () => Promise<void>; cards: ReactNode } {
  const [isOpen, setOpen] = useState(false)
  const pick = (role: string) => {
    setOpen(false)
    addRoleSlide(role).catch(() => toastService.error('Could not create this slide.'))
  }
  return {
    async toggle() {
      const { activeFileId, activeSlideId } = getState()
      // A slide without a file would be saved by nobody.
      if (!activeFileId && !activeSlideId) return void runCommand('new-file')
      await enterSlidesOfDocument()
      setOpen(!isOpen && !isStillToLoad(getState().activeFileId))
    },
    cards: isOpen && (
      <Suspense fallback={null}>
        <AddSlideCards themeId={openFileChoice(getState()).themeId} onPick={pick} onClose={() => setOpen(false)} />
      </Suspense>
    ),
  }
}
