import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { ExportDialogFrame, ExportError, ExportProgressBar, useExportRun } from '../../../exports/dialogs/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import type { ExportMode } from '../../../services/proPresenter/design/analyzeLayer.ts'
import { writeToProPresenterLibrary } from '../../../services/proPresenter/writing/writeToLibrary.ts'
import {
  overwriteInLibrary,
  saveToProPresenterLibrary,
  type LibraryConflict,
  type SaveResult,
} from '../saveToLibrary.ts'
import { isSongOpen } from '../songProFile.ts'
import { MainButton, QuietButton } from '../../../ui/dialogs/buttons.tsx'
import { ExplainedChoice, modeOptions, reportSlides, type Option } from './choices.tsx'
import { LibraryFolderField } from './LibraryFolderField.tsx'
import { ProPresenterFileExistsDialog } from './ProPresenterFileExistsDialog.tsx'

const { getState } = useEditorStore
const close = () => getState().closeSaveToProPresenterDialog()

const kindOptions: readonly Option<'song' | 'active-deck'>[] = [
  {
    value: 'song',
    label: 'Song',
    hint: 'Its words with groups, arrangement, chords, key and CCLI number, without backgrounds.',
  },
  { value: 'active-deck', label: 'Slides', hint: 'The slides as they look here, with their backgrounds.' },
]

function describeOpen() {
  const state = getState()
  const file = state.files.find(({ id }) => id === state.activeFileId)
  const document = state.documents.find(({ id }) => id === state.activeDocumentId)
  return {
    name: file?.name ?? document?.name ?? '',
    isSong: isSongOpen(state),
    hasSlides: state.activeSlideId !== null,
  }
}

function useLibrarySave() {
  const { run, ...running } = useExportRun('ProPresenter')
  const [conflict, setConflict] = useState<LibraryConflict>()
  const save = (write: (onProgress: (done: number, total: number) => void) => Promise<SaveResult>) =>
    void run(async (report, signal) => {
      setConflict(undefined)
      getState().setPPSaveInProgress(true)
      const result = await write(reportSlides(report, signal)).finally(() => getState().setPPSaveInProgress(false))
      if (result.conflict) return setConflict(result.conflict)
      if (!result.success) throw new Error(result.message)
      toastService.success(result.message)
      close()
    })
  const question = conflict && (
    <ProPresenterFileExistsDialog
      filename={conflict.filename}
      onCancel={() => setConflict(undefined)}
      onSaveAsNew={() => save(() => writeToProPresenterLibrary(conflict.blob, conflict.filename, conflict.libraryPath))}
      onOverwrite={() => save(() => overwriteInLibrary(conflict))}
    />
  )
  return { ...running, save, question }
}

export function SaveToLibraryDialog() {
  const [open] = useState(describeOpen)
  const [name, setName] = useState(open.name)
  const [kind, setKind] = useState<'song' | 'active-deck'>(open.isSong ? 'song' : 'active-deck')
  const [mode, setMode] = useState<ExportMode>('editable-text')
  const { progress, error, cancel, save, question } = useLibrarySave()
  const submit = () => save((onProgress) => saveToProPresenterLibrary(kind, name, null, { mode, onProgress }))
  const actions = (
    <>
      <QuietButton onClick={progress ? cancel : close}>Cancel</QuietButton>
      <MainButton disabled={progress !== null} onClick={submit}>
        Save to Library
      </MainButton>
    </>
  )
  const status = progress ? <ExportProgressBar {...progress} /> : error && <ExportError>{error}</ExportError>
  return (
    <ExportDialogFrame
      title="Save to ProPresenter Library"
      Icon={SlideshowOutlined}
      isBusy={progress !== null}
      onClose={close}
      status={status}
      actions={actions}
    >
      <TextField
        autoFocus
        size="small"
        label="Name"
        value={name}
        onChange={({ target }) => setName(target.value)}
        onKeyDown={({ key }) => key === 'Enter' && submit()}
        sx={{ mt: 0.5 }}
      />
      <LibraryFolderField />
      {open.isSong && open.hasSlides && (
        <ExplainedChoice title="Save as" value={kind} options={kindOptions} onChange={setKind} />
      )}
      {kind !== 'song' && (
        <ExplainedChoice title="Editable in ProPresenter" value={mode} options={modeOptions} onChange={setMode} />
      )}
      {question}
    </ExportDialogFrame>
  )
}
