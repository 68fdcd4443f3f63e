import AddToDrive from '@mui/icons-material/AddToDrive'
import CloudOutlined from '@mui/icons-material/CloudOutlined'
import Computer from '@mui/icons-material/Computer'
import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Box from '@mui/material/Box'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { Suspense, useEffect, useState, type ComponentProps } from 'react'
import { CloudPicker } from '../../projects/onDemand.ts'
import { openDocumentFile } from '../../hooks/documents/openDocuments.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { googleDocType } from '../../services/document/drive/driveFiles.ts'
import type { CloudItem } from '../../services/google/googleDriveProvider.ts'
import { getMimeTypeFromFilename } from '../../services/projectFolder/assets/mediaTypes.ts'
import { isDropboxOffered } from '../../services/projectFolder/storage/dropbox/dropboxSettings.ts'
import { documentDialogs, useDocumentDialog, type ReuseAction } from '../documentDialogs.ts'
import { openDriveDocument } from '../drive/linkedDocuments.ts'
import { LinkedDocumentsList } from '../drive/LinkedDocumentsList.tsx'
import { saveActiveDocumentToDrive } from '../drive/saveToDrive.ts'
import { importDocumentFromPath, pickAndImportDocument } from '../import/importToProject.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { PlanningCenterSongsDialog } from '../import/PlanningCenterSongsDialog.tsx'
import { DocumentRow } from './DocumentRows.tsx'
import { foldForSearch } from '../../services/projectFolder/library/songTitles.ts'

const { open, close } = documentDialogs
const cancel = <QuietButton onClick={close}>Cancel</QuietButton>

function ImportSourceDialog() {
  const fromComputer = () => {
    close()
    void pickAndImportDocument()
  }
  const sources = [
    { Icon: Computer, title: 'This computer', text: 'Word, PDF, Markdown, HTML or text', choose: fromComputer },
    {
      Icon: AddToDrive,
      title: 'Google Drive',
      text: 'A Google Doc stays linked',
      choose: () => open({ kind: 'drive', mode: 'open' }),
    },
    ...(isDropboxOffered()
      ? [
          {
            Icon: CloudOutlined,
            title: 'Dropbox',
            text: 'A copy comes into the project',
            choose: () => open({ kind: 'dropbox' }),
          },
        ]
      : []),
    {
      Icon: FolderOutlined,
      title: 'This project',
      text: 'A document that is here already',
      choose: () => open({ kind: 'library' }),
    },
  ]
  return (
    <DialogFrame title="Import Document" onClose={close} actions={cancel}>
      {sources.map(({ Icon, title, text, choose }) => (
        <ListItemButton key={title} aria-label={title} onClick={choose} sx={{ gap: 2, borderRadius: 1 }}>
          <Icon sx={{ color: 'text.secondary' }} />
          <ListItemText primary={title} secondary={text} />
        </ListItemButton>
      ))}
    </DialogFrame>
  )
}

function ImportFromLibraryDialog() {
  const [search, setSearch] = useState('')
  const files = useEditorStore((state) => state.files)
  const found = files.filter(
    ({ fileType, name }) => fileType === 'document' && foldForSearch(name).includes(foldForSearch(search.trim())),
  )
  // Whichever way a document was opened from here, the dialog has done its work.
  useEffect(
    () =>
      useEditorStore.subscribe((state, previous) => state.activeDocumentId !== previous.activeDocumentId && close()),
    [],
  )
  return (
    <DialogFrame title="Import from library" onClose={close} actions={cancel}>
      <TextField
        autoFocus
        fullWidth
        size="small"
        placeholder="Search documents…"
        value={search}
        onChange={({ target }) => setSearch(target.value)}
      />
      <Box sx={{ maxHeight: 320, my: 1, overflowY: 'auto' }}>
        {found.map(({ id, name }) => (
          <DocumentRow key={id} name={name} onOpen={() => (close(), openDocumentFile(id))} />
        ))}
        {!found.length && (
          <Typography sx={{ p: 1, color: 'text.secondary' }}>No documents in this project yet.</Typography>
        )}
      </Box>
      <LinkedDocumentsList search={search} />
    </DialogFrame>
  )
}

interface ReuseProps {
  docTitle: string
  onResolve: (action: ReuseAction) => void
}
function DocumentReuseDialog({ docTitle, onResolve }: ReuseProps) {
  const answer = (action: ReuseAction) => () => {
    close()
    onResolve(action)
  }
  return (
    <DialogFrame
      title={`You’ve used “${docTitle}” before`}
      onClose={answer('cancel')}
      maxWidth="sm"
      actions={
        <>
          <QuietButton onClick={answer('cancel')}>Cancel</QuietButton>
          <QuietButton onClick={answer('add-new-copy')}>Add New Copy</QuietButton>
          <QuietButton onClick={answer('refresh')}>Refresh</QuietButton>
          <MainButton autoFocus onClick={answer('use-existing')}>
            Use Existing
          </MainButton>
        </>
      }
    >
      This document already has a presentation. Open it, refresh it with the document’s current text, or start a new,
      separate presentation from it.
    </DialogFrame>
  )
}

const isDriveDocument = ({ mimeType = '' }: CloudItem) => mimeType === googleDocType || mimeType.startsWith('text/')
const isNoMedium = ({ name }: CloudItem) => !/^(image|video|audio)\//.test(getMimeTypeFromFilename(name))

type PickerProps = Omit<ComponentProps<typeof CloudPicker>, 'onSelect' | 'onClose'> & {
  pick: (id: string, name: string) => unknown
}
function Picker({ pick, ...props }: PickerProps) {
  const select = ([item]: CloudItem[]) => {
    close()
    if (item) pick(item.id, item.name)
  }
  return (
    <Suspense>
      <CloudPicker {...props} onSelect={select} onClose={close} />
    </Suspense>
  )
}

export function DocumentDialogs() {
  const dialog = useDocumentDialog((state) => state.dialog)
  if (dialog?.kind === 'import') return <ImportSourceDialog />
  if (dialog?.kind === 'library') return <ImportFromLibraryDialog />
  if (dialog?.kind === 'planning-center') return <PlanningCenterSongsDialog onClose={close} />
  if (dialog?.kind === 'reuse') return <DocumentReuseDialog docTitle={dialog.docTitle} onResolve={dialog.resolve} />
  if (dialog?.kind === 'dropbox')
    return <Picker source="dropbox" title="Open from Dropbox" accepts={isNoMedium} pick={importDocumentFromPath} />
  if (dialog?.kind !== 'drive') return null
  if (dialog.mode === 'open')
    return (
      <Picker source="google-drive" title="Open from Google Drive" accepts={isDriveDocument} pick={openDriveDocument} />
    )
  return (
    <Picker
      source="google-drive"
      title="Save to Google Drive"
      mode="save"
      accepts={() => false}
      pick={(folderId) => saveActiveDocumentToDrive(folderId)}
    />
  )
}
