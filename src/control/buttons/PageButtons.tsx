import Add from '@mui/icons-material/Add'
import EditOutlined from '@mui/icons-material/EditOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import { lazy, Suspense, useState } from 'react'
import type { ControlButton, ControlPage } from '../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { IconAction, oneLine, useChoiceMenu } from '../../presenting/console/screens/index.ts'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { useProviderRegistry } from '../../services/providers/index.ts'
import { showKeys } from '../../ui/keys/chords.ts'
import { pressedLook } from '../../ui/surface/primitives.tsx'
import { livePalette } from '../../ui/theme/livePalette.ts'
import { canRunAction, describeButtonAction, executeButtonAction, isActionOffered, labelOf } from './buttonActions.ts'

const ButtonDialog = lazy(async () => ({ default: (await import('./ButtonDialog.tsx')).ButtonDialog }))

const sizes = {
  row: { height: 28, maxWidth: 180, px: 1.25, py: 0, fontSize: 13, borderRadius: 'var(--radius-md)' },
  grid: { width: 128, height: 72, flexDirection: 'column', fontSize: 14 },
}
type Size = keyof typeof sizes

function ActionButton({ button, size, onEdit }: { button: ControlButton; size: Size; onEdit: () => void }) {
  const { action, hotkey, hasDesign, designPicture } = button
  const isOn = useEditorStore((state) => state.ovcActiveOverlayIds.includes(action.localTarget ?? ''))
  useLibraryRevision()
  const isOffered = useProviderRegistry(() => isActionOffered(action))
  const picture = hasDesign && designPicture
  return (
    <ButtonBase
      aria-label={labelOf(button)}
      aria-keyshortcuts={hotkey || undefined}
      title={[describeButtonAction(action), hotkey && `(${showKeys(hotkey)})`].join(' ').trim()}
      // With the focus, it would take the space bar that is meant for the next slide.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => void executeButtonAction(action)}
      onContextMenu={(event) => {
        event.preventDefault()
        onEdit()
      }}
      sx={{
        ...pressedLook,
        ...sizes[size],
        flex: 'none',
        display: 'flex',
        columnGap: 0.75,
        color: livePalette.textPrimary,
        bgcolor: isOn ? `${livePalette.error}38` : livePalette.surfaceElevated,
        opacity: canRunAction(action) && isOffered ? 1 : 0.5,
        ...(isOn && { borderColor: livePalette.error }),
        ...(picture && { p: 0 }),
      }}
    >
      {picture && <img src={picture} alt="" draggable={false} style={{ height: '100%' }} />}
      {!picture && (
        <Box component="span" sx={size === 'row' ? oneLine : null}>
          {labelOf(button)}
        </Box>
      )}
      {!picture && hotkey && (
        <Box component="kbd" sx={{ font: 'inherit', fontSize: 10, color: livePalette.textSecondary }}>
          {showKeys(hotkey)}
        </Box>
      )}
    </ButtonBase>
  )
}

/** A page's buttons, and the ways to add and edit one. As a row it takes two lines at most: the rest is the slides'. */
export function PageButtons({ page: { id, buttons }, size }: { page: ControlPage; size: Size }) {
  const [edited, setEdited] = useState<{ button?: ControlButton } | null>(null)
  const [openMenu, menu] = useChoiceMenu(() => [
    'Edit a button',
    ...buttons.map((button) => ({ label: labelOf(button), act: () => setEdited({ button }) })),
  ])
  const list = size === 'row' ? { gap: 0.5, maxHeight: 60 } : { gap: 1, maxHeight: '100%' }
  return (
    <>
      <Box sx={{ flex: 1, minWidth: 0, display: 'flex', flexWrap: 'wrap', overflowY: 'auto', ...list }}>
        {buttons.map((button) => (
          <ActionButton key={button.id} button={button} size={size} onEdit={() => setEdited({ button })} />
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
