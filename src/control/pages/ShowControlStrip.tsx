import Add from '@mui/icons-material/Add'
import AnimationOutlined from '@mui/icons-material/AnimationOutlined'
import BoltOutlined from '@mui/icons-material/BoltOutlined'
import MoreHoriz from '@mui/icons-material/MoreHoriz'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { lazy, Suspense, useState, type MouseEvent } from 'react'
import { ownControlPage, type ControlPage } from '../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { IconAction, useChoiceMenu } from '../../presenting/console/screens/index.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { macroRegistry } from '../../services/providers/index.ts'
import { NameDialog } from '../../ui/dialogs/NameDialog.tsx'
import { livePalette } from '../../ui/theme/livePalette.ts'
import { ctrlAddPage, ctrlRemovePage, ctrlUpdatePage } from './controlPages.ts'
import { GlobalMotionEditor } from './GlobalMotionEditor.tsx'
import { stripButton, TimersButton } from './TimersButton.tsx'

const MacrosDialog = lazy(async () => ({ default: (await import('../macros/MacrosDialog.tsx')).MacrosDialog }))
const { getState } = useEditorStore

async function removePage({ id, name }: ControlPage): Promise<void> {
  const question = { title: `Delete "${name}"?`, body: 'Its layout and its buttons go with it.' }
  if (await confirmService.confirm({ ...question, confirmLabel: 'Delete', confirmColor: 'error' }))
    await ctrlRemovePage(id)
}
/** The dialog keeps the name that could not be saved. */
const orFail = async (saving: Promise<boolean>) => (await saving) || Promise.reject(new Error('Not saved'))
/** With the focus, a tab would take the arrow keys that are meant for the slides. */
const keepFocus = (event: MouseEvent) => event.preventDefault()

function PageTabs() {
  const pages = useEditorStore((state) => state.ctrlPages)
  const activeId = useEditorStore((state) => state.ctrlActivePageId)
  const own = useEditorStore(ownControlPage)
  const isEditing = useEditorStore((state) => state.ctrlLayoutDraft !== null)
  const [naming, setNaming] = useState<'new' | 'rename' | null>(null)
  const [openMenu, menu] = useChoiceMenu(() => [
    { label: 'Edit Layout', act: () => getState().ctrlToggleEditLayout() },
    { label: 'Rename…', act: () => setNaming('rename') },
    { label: 'Delete page…', isRisky: true, act: () => removePage(own!) },
  ])
  const close = () => setNaming(null)
  return (
    <>
      <Tabs
        aria-label="Pages"
        variant="scrollable"
        scrollButtons={false}
        value={pages.some(({ id }) => id === activeId) && activeId}
        onChange={(_, id: string) => getState().ctrlSetActivePage(id)}
        sx={{ minHeight: 30 }}
      >
        {pages.map(({ id, name }) => (
          <Tab
            key={id}
            value={id}
            label={name}
            disabled={isEditing && id !== activeId}
            onMouseDown={keepFocus}
            sx={{ minHeight: 30, minWidth: 0, px: 1.5, py: 0, fontSize: 12, textTransform: 'none' }}
          />
        ))}
      </Tabs>
      {own && (
        <IconAction
          label="Page options"
          Icon={MoreHoriz}
          aria-haspopup="menu"
          disabled={isEditing}
          onClick={openMenu}
        />
      )}
      <IconAction label="Add page" Icon={Add} disabled={isEditing} onClick={() => setNaming('new')} />
      {menu}
      {naming === 'new' && (
        <NameDialog title="New Page" label="Name" onClose={close} onSubmit={(name) => orFail(ctrlAddPage(name))} />
      )}
      {naming === 'rename' && own && (
        <NameDialog
          title="Rename Page"
          label="Name"
          submitLabel="Rename"
          defaultValue={own.name}
          onClose={close}
          onSubmit={(name) => orFail(ctrlUpdatePage(own.id, { name }))}
        />
      )}
    </>
  )
}

/** Along the bottom of the Present screen: its pages, and what concerns the whole show. */
export function ShowControlStrip() {
  const [opened, open] = useState<'motion' | 'macros' | null>(null)
  const close = () => open(null)
  return (
    <Box
      role="toolbar"
      aria-label="Show control"
      sx={{
        flex: '0 0 31px',
        display: 'flex',
        alignItems: 'center',
        gap: 0.25,
        px: 0.5,
        color: livePalette.textSecondary,
        bgcolor: livePalette.zoneBg,
        borderTop: '1px solid var(--border-subtle)',
      }}
    >
      <PageTabs />
      <Button
        {...stripButton}
        title="Global transitions"
        startIcon={<AnimationOutlined />}
        onClick={() => open('motion')}
        sx={{ ...stripButton.sx, ml: 'auto' }}
      >
        Transitions
      </Button>
      <Button
        {...stripButton}
        startIcon={<BoltOutlined />}
        onClick={() => void macroRegistry.refresh().then(() => open('macros'))}
      >
        Macros
      </Button>
      <TimersButton />
      {opened === 'motion' && <GlobalMotionEditor onClose={close} />}
      <Suspense>{opened === 'macros' && <MacrosDialog onClose={close} />}</Suspense>
    </Box>
  )
}
