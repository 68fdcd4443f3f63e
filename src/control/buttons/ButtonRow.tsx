import ArrowBack from '@mui/icons-material/ArrowBack'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { livePalette } from '../../ui/theme/livePalette.ts'
import { CONSOLE_PAGE_TYPE, type ControlButton } from '../../hooks/editorStore/controlPagesSlice.ts'
import { deckIdOfRef, loadedPlaylistItem } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { presentOpenFile } from '../../presenting/console/index.ts'
import { IconAction } from '../../presenting/console/screens/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { controlPagesFile, loadControlPages } from '../pages/controlPages.ts'
import { PageButtons } from './PageButtons.tsx'

/** In a playlist any row leads away from a button's presentation; without one, nothing else would. */
function BackToOpenFile({ buttons }: { buttons: ControlButton[] }) {
  const name = useEditorStore((state) => {
    const { ovcActivePresentationFileId: deckId, activeFileId, files } = state
    const isOfButton = buttons.some(({ action: { presentationRef: ref } }) => ref && deckIdOfRef(ref) === deckId)
    if (!isOfButton || deckId === activeFileId || loadedPlaylistItem(state)) return undefined
    return files.find(({ id }) => id === activeFileId)?.name
  })
  const goBack = () => void presentOpenFile().catch((error: unknown) => toastService.error(errorText(error)))
  return name && <IconAction label={`Back to ${name}`} Icon={ArrowBack} color="primary" onClick={goBack} />
}

/** The buttons of the console's control page. */
export function ButtonRow({ onHide }: { onHide: () => void }) {
  const page = useEditorStore((state) => state.ctrlPages.find(({ type }) => type === CONSOLE_PAGE_TYPE))
  const [isReadable, setReadable] = useState(true)
  useEffect(() => void loadControlPages().then(setReadable), [])
  return (
    <Box
      role="group"
      aria-label="Buttons"
      sx={{
        display: 'flex',
        alignItems: 'center',
        flexShrink: 0,
        minHeight: 37,
        px: 1,
        py: 0.5,
        color: livePalette.textSecondary,
        bgcolor: livePalette.zoneBg,
        borderTop: '1px solid var(--border-subtle)',
      }}
    >
      {isReadable && page && <BackToOpenFile buttons={page.buttons} />}
      {isReadable && page && <PageButtons page={page} size="row" />}
      {!isReadable && (
        <>
          <Box role="alert" sx={{ fontSize: 12 }}>{`Settings/${controlPagesFile} can't be read.`}</Box>
          <Button onClick={() => void loadControlPages().then(setReadable)}>Try again</Button>
        </>
      )}
      <Box sx={{ ml: 'auto' }}>
        <IconAction label="Hide buttons" Icon={ExpandMore} onClick={onHide} />
      </Box>
    </Box>
  )
}
