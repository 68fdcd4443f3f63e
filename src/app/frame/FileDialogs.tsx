import { lazy, Suspense, useState } from 'react'
import { versionedPathOf } from '../../hooks/saving/restoreVersion.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { fileDialogs, useFileDialog, type FileDialog } from '../../projects/files/fileDialogs.ts'
import { filePorts } from '../../projects/files/filePorts.ts'
import { NewFileDialog } from './NewFileDialog.tsx'
import { handleCreateProject, openProjectAtPath, selectInDropbox } from '../../projects/files/openProject.ts'

const get = useEditorStore.getState
const { close } = fileDialogs
const DropboxDialog = lazy(async () => ({ default: (await import('./DropboxDialog.tsx')).DropboxDialog }))
const ManifestImportDialog = lazy(async () => ({
  default: (await import('./ManifestImportDialog.tsx')).ManifestImportDialog,
}))
const VersionHistoryDialog = lazy(async () => ({
  default: (await import('./versions/VersionHistoryDialog.tsx')).VersionHistoryDialog,
}))

function NewProject() {
  const { NewProjectDialog } = filePorts.use()
  const [isCreating, setCreating] = useState(false)
  const create = async (name: string, folder?: string) => {
    setCreating(true)
    if (await handleCreateProject(get, name, folder)) close()
    setCreating(false)
  }
  return (
    NewProjectDialog && (
      <NewProjectDialog
        open
        onClose={close}
        isCreating={isCreating}
        onCreateProject={(name, folder) => void create(name, folder)}
      />
    )
  )
}

function Versions({ fileId }: { fileId: string }) {
  const name = useEditorStore((state) => state.files.find((file) => file.id === fileId)?.name)
  const path = versionedPathOf(fileId)
  if (name === undefined || !path) return null
  return <VersionHistoryDialog onClose={close} filePath={path} fileId={fileId} fileName={name} />
}

function OpenDialog({ dialog }: { dialog: FileDialog }) {
  const { ImportProjectDialog, OpenProjectDialog } = filePorts.use()
  if (dialog.kind === 'open-project') return OpenProjectDialog && <OpenProjectDialog onClose={close} />
  if (dialog.kind === 'new-file') return <NewFileDialog kind={dialog.fileKind} onClose={close} />
  if (dialog.kind === 'new-project') return <NewProject />
  if (dialog.kind === 'versions') return <Versions fileId={dialog.fileId} />
  if (dialog.kind === 'manifest') return <ManifestImportDialog manifest={dialog.manifest} onClose={close} />
  if (dialog.kind === 'dropbox') {
    const select = (entry: { name: string }) => void selectInDropbox(dialog.mode, entry)
    return <DropboxDialog mode={dialog.mode} onSelect={select} onClose={close} />
  }
  const openImported = async (path: string) => {
    close()
    await openProjectAtPath(path)
  }
  return (
    ImportProjectDialog && (
      <ImportProjectDialog
        // Another package starts anew.
        key={dialog.path}
        isOpen
        filePath={dialog.path}
        onClose={close}
        onImported={(path) => void openImported(path)}
      />
    )
  )
}

export function FileDialogs() {
  const { dialog } = useFileDialog()
  return <Suspense fallback={null}>{dialog && <OpenDialog dialog={dialog} />}</Suspense>
}
