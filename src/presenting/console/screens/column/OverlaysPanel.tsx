import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import { useState } from 'react'
import { slideTitleIn } from '../../../../model/slides.ts'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { listOverlays } from '../../air/overlayBundle.ts'
import { ovcToggleOverlay } from '../../air/overlays.ts'
import { canEditDeck } from '../../deck/writeBack.ts'
import type { OverlayEntry } from '../../ports.ts'
import { caption, focusRing, oneLine, useChoiceMenu } from '../controls.tsx'
import type { PourSpec } from '../../../../hooks/editorStore/controlPagesSlice.ts'
import { confirmService } from '../../../../services/app/confirmService.ts'
import { toastService } from '../../../../services/app/toastService.ts'
import { ovcRunClear } from '../../air/clears.ts'
import { isOfLibrary, OverlayEdits } from '../../overlays/OverlayEdits.tsx'
import { removeLibraryOverlay } from '../../overlays/overlayLibrary.ts'
import { OverlayTemplateDialog } from '../../overlays/OverlayTemplateDialog.tsx'

const sourceLabels = { deck: 'This presentation', theme: 'Theme', added: 'Added' }

const add = async (spec: PourSpec) => (await import('../../overlays/pourOverlay.ts')).addOverlay(spec)

async function remove(slideId: string, name: string): Promise<void> {
  const question = { title: `Remove “${name}”?`, body: 'It is taken out of the overlay library.' }
  if (!(await confirmService.confirm({ ...question, confirmLabel: 'Remove', confirmColor: 'error' }))) return
  if (!(await removeLibraryOverlay(slideId))) toastService.error('The overlay library could not be saved.')
}

function OverlayRow({ entry, isOfDeck, canEdit }: { entry: OverlayEntry; isOfDeck: boolean; canEdit: boolean }) {
  const { slide, source } = entry
  const isShown = useEditorStore((state) => state.ovcActiveOverlayIds.includes(slide.id))
  const isLeaving = useEditorStore((state) => slide.id in state.ovcOverlayLeaving)
  const ownTitle = useEditorStore(
    ({ ovcActivePresentationFile: deck }) => isOfDeck && deck && slideTitleIn(deck.slides, slide.id),
  )
  const name = ownTitle || slide.name || slide.id
  const [openMenu, menu] = useChoiceMenu(() => [{ label: 'Remove…', isRisky: true, act: () => remove(slide.id, name) }])
  const origin = source === 'deck' && !isOfDeck ? 'Another presentation' : sourceLabels[source]
  return (
    <Box
      component="li"
      sx={{
        display: 'flex',
        alignItems: 'center',
        pr: 0.5,
        bgcolor: isShown ? `${livePalette.error}38` : livePalette.surfaceElevated,
        border: `1px solid ${isShown ? livePalette.error : 'transparent'}`,
        borderRadius: 'var(--radius-md)',
      }}
    >
      <ButtonBase
        aria-label={`${name} overlay`}
        aria-pressed={isShown}
        onClick={() => void ovcToggleOverlay(slide.id)}
        onContextMenu={isOfLibrary(entry) ? openMenu : undefined}
        sx={{ flex: 1, minWidth: 0, display: 'block', px: 1, py: 0.5, textAlign: 'left', ...focusRing }}
      >
        <Box sx={{ ...oneLine, fontSize: 13 }}>{name}</Box>
        <Box sx={{ ...caption, fontSize: 11 }}>{isLeaving ? 'Leaving…' : isShown ? 'On air' : origin}</Box>
      </ButtonBase>
      {(source !== 'deck' || (isOfDeck && canEdit)) && <OverlayEdits entry={entry} name={name} />}
      {menu}
    </Box>
  )
}

/** What can be put over the slide on air. */
export function OverlaysPanel() {
  const deck = useEditorStore((state) => state.ovcActivePresentationFile)
  const projectPath = useEditorStore((state) => state.ovcActivePresentationProjectPath)
  const canEdit = useEditorStore(canEditDeck) && deck !== null
  // One of another presentation is listed for as long as it is on.
  const shownIds = useEditorStore((state) => state.ovcActiveOverlayIds)
  useEditorStore((state) => state.ctrlOverlayLibrarySlides)
  useEditorStore((state) => state.ctrlPouredOverlaySlides)
  const [isAdding, setAdding] = useState(false)
  const overlays = listOverlays({ ovcActivePresentationFile: deck, ovcActivePresentationProjectPath: projectPath })
  return (
    <>
      <Box sx={{ display: 'flex', justifyContent: 'space-between', mt: -0.5, mb: 0.5 }}>
        <Button size="small" onClick={() => setAdding(true)}>
          Add overlay…
        </Button>
        <Button size="small" color="inherit" disabled={!shownIds.length} onClick={() => void ovcRunClear('overlays')}>
          Clear Overlays
        </Button>
      </Box>
      <Box
        component="ul"
        sx={{ display: 'grid', gridTemplateColumns: '100%', gap: 0.5, listStyle: 'none', m: 0, p: 0 }}
      >
        {overlays.map((entry) => (
          <OverlayRow
            key={entry.slide.id}
            entry={entry}
            isOfDeck={deck?.slides.includes(entry.slide) ?? false}
            canEdit={canEdit}
          />
        ))}
      </Box>
      {!overlays.length && (
        <Box sx={caption}>No overlays yet. Mark a slide as an overlay to add it here, or click Add overlay… above.</Box>
      )}
      {isAdding && <OverlayTemplateDialog onCreated={add} onClose={() => setAdding(false)} />}
    </>
  )
}
