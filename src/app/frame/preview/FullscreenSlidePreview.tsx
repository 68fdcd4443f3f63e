import Box from '@mui/material/Box'
import { lazy, Suspense, useEffect } from 'react'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { onKeys } from '../../../ui/keys/keyRouter.ts'
import { nameOfKey } from '../../../ui/keys/chords.ts'

/** The slides that the arrows step through: those of the open file, in their order. */
const steppedSlides = ({ slides, activeFileId }: Pick<EditorState, 'slides' | 'activeFileId'>) =>
  slides.filter(({ fileId }) => (fileId ?? activeFileId) === activeFileId).toSorted((a, b) => a.order - b.order)

function slideAfter(state: Pick<EditorState, 'slides' | 'activeFileId' | 'activeSlideId'>, step: number) {
  const slides = steppedSlides(state)
  const at = slides.findIndex(({ id }) => id === state.activeSlideId)
  return slides[(at + step + slides.length) % slides.length]
}

const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }
/** The picture follows the active slide. */
function step(by: number): void {
  const next = slideAfter(useEditorStore.getState(), by)
  if (next) void useEditorStore.getState().setActiveSlide(next.id)
}
const close = () => useEditorStore.getState().setFullscreenPreviewOpen(false)
const hint = { position: 'fixed', fontSize: 13, color: 'rgba(255,255,255,0.45)', pointerEvents: 'none' } as const

/** With the render engine, which takes a moment: the preview lies over the slide, and takes its keys, before that. */
const PreviewPicture = lazy(async () => ({ default: (await import('./PreviewPicture.tsx')).PreviewPicture }))

export function FullscreenSlidePreview() {
  const count = useEditorStore((state) => steppedSlides(state).length)
  const position = useEditorStore((state) => steppedSlides(state).findIndex(({ id }) => id === state.activeSlideId) + 1)
  const hasSteps = useEditorStore((state) => state.slidesEnabled) && count > 1

  useEffect(
    () =>
      onKeys('overlay', (event) => {
        // Those work the buttons of the preview itself.
        if (['Tab', 'Enter', ' '].includes(event.key)) return false
        if (event.key === 'Escape' || nameOfKey(event) === 'f') close()
        else if (event.key in steps) {
          if (hasSteps) step(steps[event.key]!)
        }
        // Whatever else is pressed must not change the slide behind.
        return true
      }),
    [hasSteps],
  )
  return (
    <Box
      role="dialog"
      aria-modal
      aria-label="Slide preview"
      onClick={close}
      sx={{ position: 'fixed', inset: 0, zIndex: 'modal', display: 'grid', placeItems: 'center', bgcolor: '#000000' }}
    >
      <Suspense fallback={null}>
        <PreviewPicture />
      </Suspense>
      {hasSteps && <Box sx={{ ...hint, bottom: 24 }}>{`${position} / ${count}`}</Box>}
      <Box sx={{ ...hint, top: 16, right: 20 }}>{`ESC or F to close${hasSteps ? '  ·  ← → to navigate' : ''}`}</Box>
    </Box>
  )
}
