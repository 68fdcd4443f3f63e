import EventNoteOutlined from '@mui/icons-material/EventNoteOutlined'
import MusicNote from '@mui/icons-material/MusicNote'
import NoteAddOutlined from '@mui/icons-material/NoteAddOutlined'
import UploadFileOutlined from '@mui/icons-material/UploadFileOutlined'
import { runCommand } from '../../ui/commands/registry.ts'
import { documentDialogs } from '../documentDialogs.ts'

const onNewDocument = () => runCommand('new-file:document')
const onNewSong = () => runCommand('new-song')
const onImportDocument = () => runCommand('import-document')
const onImportFromPco = () => documentDialogs.open({ kind: 'planning-center' })

export const waysToStart = [
  {
    label: 'New Document',
    subtitle: 'Sermon notes, outlines, scripts',
    Icon: NoteAddOutlined,
    act: onNewDocument,
  },
  { label: 'New Song', subtitle: 'Chord chart from scratch', Icon: MusicNote, act: onNewSong },
  {
    label: 'Import Document',
    subtitle: 'From Google Drive or file',
    Icon: UploadFileOutlined,
    act: onImportDocument,
  },
  {
    label: 'Import from Planning Center',
    subtitle: 'Songs and chord charts',
    Icon: EventNoteOutlined,
    act: onImportFromPco,
  },
]
