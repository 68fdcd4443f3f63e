import { errorText } from '../../services/app/errorText.ts'
import { Suspense, useState } from 'react'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { ThemeChip, ThemeChooserDialog } from '../../themes/index.ts'
import { flushShownDocument } from '../drive/linkedDocuments.ts'

const get = useEditorStore.getState

/** New slides take it; those that are there are restyled when the person agrees. */
async function chooseTheme(documentId: string, fileId: string | null, themeId: string): Promise<void> {
  flushShownDocument()
  await get().setCreationThemeForDocument(documentId, themeId)
  get().setActiveTheme(themeId)
  if (get().slides.some((slide) => slide.fileId === fileId))
    await get().applyThemeToPresentationFile(fileId!, { confirm: true })
}

export function ThemeChoice({ documentId, fileId }: { documentId: string; fileId: string | null }) {
  const themeId = useEditorStore((state) => {
    // A song is made in a theme that only its presentation knows.
    const ofSlides = state.files.find(({ id }) => id === fileId)?.themeId
    const chosen = findDocument(state, documentId)?.creationThemeId
    return state.getThemeById(chosen ?? ofSlides ?? null)?.id ?? state.getActiveTheme()?.id ?? null
  })
  const [isOpen, setOpen] = useState(false)
  const pick = (id: string) => {
    setOpen(false)
    chooseTheme(documentId, fileId, id).catch((error: unknown) =>
      toastService.error(`The theme could not be changed. ${errorText(error)}`),
    )
  }
  return (
    <>
      <Suspense>
        <ThemeChip themeId={themeId} onClick={() => setOpen(true)} />
      </Suspense>
      <Suspense>
        {isOpen && (
          <ThemeChooserDialog
            open
            onlyThemes
            isForSlides
            selectedProjectId={themeId}
            onPick={pick}
            onClose={() => setOpen(false)}
          />
        )}
      </Suspense>
    </>
  )
}
