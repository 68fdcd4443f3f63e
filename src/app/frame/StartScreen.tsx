import ArrowForward from '@mui/icons-material/ArrowForward'
import CollectionsOutlined from '@mui/icons-material/CollectionsOutlined'
import CampaignOutlined from '@mui/icons-material/CampaignOutlined'
import MenuBookOutlined from '@mui/icons-material/MenuBookOutlined'
import MusicNoteOutlined from '@mui/icons-material/MusicNoteOutlined'
import CalendarMonthOutlined from '@mui/icons-material/CalendarMonthOutlined'
import FolderOpenOutlined from '@mui/icons-material/FolderOpenOutlined'
import InsertDriveFileOutlined from '@mui/icons-material/InsertDriveFileOutlined'
import NoteAddOutlined from '@mui/icons-material/NoteAddOutlined'
import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import CreateNewFolderOutlined from '@mui/icons-material/CreateNewFolderOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import type { ComponentType } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { findCommand, runCommand } from '../commands/registry.ts'
import { showKeys } from '../keys/chords.ts'
import { ProductMark } from './account/ProductMark.tsx'
import { WorkspaceProjects } from './projects/WorkspaceProjects.tsx'

interface Choice {
  Icon: ComponentType<{ sx?: object }>
  title: string
  text: string
  keys?: string | undefined
  act: () => unknown
}
const offered = [
  { id: 'new-file', Icon: NoteAddOutlined, title: 'New file', text: 'Start with an empty slide' },
  {
    id: 'new-project',
    Icon: CreateNewFolderOutlined,
    title: 'New project',
    text: 'A folder for a service or an event',
  },
  {
    id: 'open-file',
    Icon: InsertDriveFileOutlined,
    title: 'Open a file',
    text: 'A presentation that somebody sent you',
  },
  { id: 'open-folder', Icon: FolderOpenOutlined, title: 'Open a folder', text: 'A project on this computer' },
  { id: 'calendar', Icon: CalendarMonthOutlined, title: 'Calendar', text: 'Services, events and scheduled playback' },
  { id: 'browse-packs', Icon: CollectionsOutlined, title: 'Browse packs', text: 'Ready-made designs and motions' },
]

const cardLook = {
  bgcolor: 'var(--bg-paper)',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-lg)',
  '&:hover': { bgcolor: 'var(--bg-elevated)', borderColor: 'var(--border-strong)' },
  '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: 1 },
}
const ChoiceButton = ({ Icon, title, text, keys, act }: Choice) => (
  <ButtonBase
    onClick={() => void act()}
    sx={{
      justifyContent: 'flex-start',
      gap: 2,
      width: '100%',
      px: 2,
      py: 1.5,
      textAlign: 'left',
      ...cardLook,
    }}
  >
    <Icon sx={{ fontSize: 26, color: 'var(--accent-main)' }} />
    <Box sx={{ flex: 1 }}>
      <Typography variant="h6" component="span" sx={{ display: 'block' }}>
        {title}
      </Typography>
      <Typography component="span" sx={{ color: 'text.secondary' }}>
        {text}
      </Typography>
    </Box>
    {keys && (
      <Typography component="kbd" variant="caption" sx={{ fontFamily: 'inherit', color: 'text.secondary' }}>
        {showKeys(keys)}
      </Typography>
    )}
  </ButtonBase>
)

const quickKinds = [
  { type: 'lyrics', Icon: MusicNoteOutlined, title: 'Song' },
  { type: 'scripture', Icon: MenuBookOutlined, title: 'Scripture' },
  { type: 'announcement', Icon: CampaignOutlined, title: 'Announcement' },
]
const QuickCreateButtons = () => (
  <Box
    role="group"
    aria-label="Quick create"
    sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, 1fr)', gap: 1.25, mb: 1.25 }}
  >
    {quickKinds.map(({ type, Icon, title }) => (
      <ButtonBase
        key={type}
        onClick={() => void runCommand(`quick-create:${type}`)}
        sx={{ ...cardLook, flexDirection: 'column', gap: 0.5, py: 1.25 }}
      >
        <Icon sx={{ fontSize: 26, color: 'var(--accent-main)' }} />
        <Typography variant="h6" component="span">
          {title}
        </Typography>
      </ButtonBase>
    ))}
  </Box>
)

async function goOnWith(fileId: string): Promise<void> {
  const state = useEditorStore.getState()
  if (fileId === state.activeFileId) state.setEditorMode('design')
  else await state.setActiveFile(fileId)
}

/** The way back to every file of the project, the one being edited first. */
function OpenedProject() {
  const files = useEditorStore((state) => state.files)
  const activeFileId = useEditorStore((state) => state.activeFileId)
  if (!files.length) return null
  const isOpen = ({ id }: { id: string }) => id === activeFileId
  return (
    <Box
      component="nav"
      aria-label="Files of this project"
      // The half of a fourth file tells that there are more.
      sx={{ display: 'grid', gap: 1.25, mx: -0.5, mb: 0.75, p: 0.5, maxHeight: 276, overflowY: 'auto' }}
    >
      {files
        .toSorted((a, b) => Number(isOpen(b)) - Number(isOpen(a)))
        .map((file) => (
          <ChoiceButton
            key={file.id}
            Icon={isOpen(file) ? ArrowForward : SlideshowOutlined}
            title={`Go on with ${file.name || 'Untitled'}`}
            text={isOpen(file) ? 'The file that is open' : 'Another file of this project'}
            act={() => goOnWith(file.id)}
          />
        ))}
    </Box>
  )
}

/** Where everything begins: what there is already, and the few ways to something new. */
export function StartScreen() {
  const projectName = useEditorStore((state) => state.currentProjectName)
  const isEmpty = useEditorStore((state) => !state.files.length)
  const isNew = isEmpty && projectName && projectName !== 'Untitled'
  const choices = offered.flatMap(({ id, ...look }): Choice[] => {
    const command = findCommand(id)
    return command ? [{ ...look, keys: command.keys[0], act: () => runCommand(id) }] : []
  })
  return (
    <Box
      component="main"
      sx={{
        height: '100%',
        display: 'grid',
        // The projects come a moment later: nothing may move away from under the pointer then.
        alignContent: 'start',
        justifyItems: 'center',
        overflow: 'auto',
        p: 3,
        pt: 'clamp(24px, 12vh, 140px)',
      }}
    >
      <Box sx={{ width: '100%', maxWidth: 460 }}>
        <Box sx={{ display: 'flex', alignItems: 'center', gap: 2, mb: 3 }}>
          <ProductMark size={44} />
          <Typography variant="h1" sx={{ overflowWrap: 'anywhere' }}>
            {isNew ? `${projectName} is ready. What goes into it?` : 'What would you like to do?'}
          </Typography>
        </Box>
        <OpenedProject />
        <QuickCreateButtons />
        <Box sx={{ display: 'grid', gap: 1.25 }}>
          {choices.map((choice) => (
            <ChoiceButton key={choice.title} {...choice} />
          ))}
        </Box>
      </Box>
      <WorkspaceProjects />
    </Box>
  )
}
