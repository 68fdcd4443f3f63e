import Add from '@mui/icons-material/Add'
import ArrowBack from '@mui/icons-material/ArrowBack'
import EditOutlined from '@mui/icons-material/EditOutlined'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { lazy, Suspense, useEffect, useState } from 'react'
import { livePalette } from '../app/index.ts'
import { CONSOLE_PAGE_TYPE, type ControlButton, type ControlPage } from '../hooks/editorStore/controlPagesSlice.ts'
import { deckIdOfRef, loadedPlaylistItem } from '../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { presentOpenFile } from '../presenting/console/index.ts'
import { IconAction, oneLine, useChoiceMenu } from '../presenting/console/screens/index.ts'
import { errorText } from '../services/app/errorText.ts'
import { toastService } from '../services/app/toastService.ts'
import { onWorkspaceRootChanged } from '../services/app/workspaceRoot.ts'
import { canRunAction, describeButtonAction, executeButtonAction } from './buttonActions.ts'
import { controlPagesFile, loadControlPages } from './controlPages.ts'

const ButtonDialog = lazy(async () => ({ default: (await import('./ButtonDialog.tsx')).ButtonDialog }))
const labelOf = ({ label, action }: ControlButton) => label || describeButtonAction(action)
const buttonLook = {
  flexShrink: 0,
  maxWidth: 160,
  height: 28,
  color: livePalette.textPrimary,
  bgcolor: livePalette.surfaceElevated,
  border: '1px solid var(--border-strong)',
}

const ActionButton = ({ button, onEdit }: { button: ControlButton; onEdit: () => void }) => (
  <Button
    title={describeButtonAction(button.action)}
    // With the focus, it would take the space bar that is meant for the next slide.
    onMouseDown={(event) => event.preventDefault()}
    onClick={() => void executeButtonAction(button.action)}
    onContextMenu={(event) => {
      event.preventDefault()
      onEdit()
    }}
    sx={{ ...buttonLook, opacity: canRunAction(button.action) ? 1 : 0.5 }}
  >
    <Box component="span" sx={oneLine}>
      {labelOf(button)}
    </Box>
  </Button>
)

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

function PageButtons({ page: { id, buttons } }: { page: ControlPage }) {
  const [edited, setEdited] = useState<{ button?: ControlButton } | null>(null)
  const [openMenu, menu] = useChoiceMenu(() => [
    'Edit a button',
    ...buttons.map((button) => ({ label: labelOf(button), act: () => setEdited({ button }) })),
  ])
  return (
    <>
      <BackToOpenFile buttons={buttons} />
      {/* Two lines at most: the rest of the height is the slides'. */}
      <Box sx={{ flex: 1, minWidth: 0, display: 'flex', flexWrap: 'wrap', gap: 0.5, maxHeight: 60, overflowY: 'auto' }}>
        {buttons.map((button) => (
          <ActionButton key={button.id} button={button} onEdit={() => setEdited({ button })} />
        ))}
        {!buttons.length && (
          <Button color="inherit" startIcon={<Add />} onClick={() => setEdited({})} sx={{ height: 28 }}>
            Add button
          </Button>
        )}
      </Box>
      {buttons.length > 0 && (
        <>
          <IconAction label="Add button" Icon={Add} onClick={() => setEdited({})} />
          <IconAction label="Edit a button" Icon={EditOutlined} aria-haspopup="menu" onClick={openMenu} />
        </>
      )}
      {menu}
      <Suspense fallback={null}>
        {edited && <ButtonDialog pageId={id} button={edited.button} onClose={() => setEdited(null)} />}
      </Suspense>
    </>
  )
}

/** The buttons of the console's control page. */
export function ButtonRow({ onHide }: { onHide: () => void }) {
  const page = useEditorStore((state) => state.ctrlPages.find(({ type }) => type === CONSOLE_PAGE_TYPE))
  const [isReadable, setReadable] = useState(true)
  useEffect(() => {
    const load = () => void loadControlPages().then(setReadable)
    load()
    return onWorkspaceRootChanged(load)
  }, [])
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
      {isReadable && page && <PageButtons page={page} />}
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
