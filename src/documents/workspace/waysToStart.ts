import EventNoteOutlined from '@mui/icons-material/EventNoteOutlined'
import MusicNote from '@mui/icons-material/MusicNote'
import NoteAddOutlined from '@mui/icons-material/NoteAddOutlined'
import UploadFileOutlined from '@mui/icons-material/UploadFileOutlined'
import { runCommand } from '../../ui/commands/registry.ts'
import { documentDialogs } from '../documentDialogs.ts'

export const waysToStart = [
  {
    label: 'New Document',
    subtitle: 'Sermon notes, outlines, scripts',
    Icon: NoteAddOutlined,
    act: () => runCommand('new-file:document'),
  },
  { label: 'New Song', subtitle: 'Chord chart from scratch', Icon: MusicNote, act: () => runCommand('new-song') },
  {
    label: 'Import Document',
    subtitle: 'From Google Drive or file',
    Icon: UploadFileOutlined,
    act: () => runCommand('import-document'),
  },
  {
    label: 'Import from Planning Center',
    subtitle: 'Songs and chord charts',
    Icon: EventNoteOutlined,
    act: () => documentDialogs.open({ kind: 'planning-center' }),
  },
]
