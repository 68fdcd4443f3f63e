import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import CircularProgress from '@mui/material/CircularProgress'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { useRef, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useLibraryProjects } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { savePresentation, type SaveLocation } from './savePresentation.ts'

const close = () => useEditorStore.getState().closeSavePresentationDialog()

/** The projects that take files, the open one first. */
function useProjects() {
  const { projects } = useLibraryProjects()
  const openPath = useEditorStore((state) => state.currentProjectPath)
  return projects
    .filter(({ available, readOnly }) => available !== false && !readOnly)
    .toSorted((a, b) => Number(b.path === openPath) - Number(a.path === openPath) || a.name.localeCompare(b.name))
}

const locationOf = (place: string, projectName: string): SaveLocation => {
  if (place === 'library') return { kind: 'library' }
  return place === 'new' ? { kind: 'new', name: projectName } : { kind: 'project', folderPath: place }
}

interface ButtonsProps {
  isReady: boolean
  isSaving: boolean
  /** The button that Enter presses opens the editor. */
  prefersEditing: boolean
  save: (isToEdit: boolean) => void
}
function Buttons({ isReady, isSaving, prefersEditing, save }: ButtonsProps) {
  const emphasised = prefersEditing ? 'Save & Edit' : 'Save'
  return (
    <>
      {/* What is edited while the draft is copied would go with it. */}
      <QuietButton disabled={isSaving} onClick={close}>
        Cancel
      </QuietButton>
      <QuietButton disabled={!isReady} onClick={() => save(!prefersEditing)}>
        {prefersEditing ? 'Just Save' : 'Save & Edit'}
      </QuietButton>
      <MainButton
        type="submit"
        disabled={!isReady}
        startIcon={isSaving && <CircularProgress size={14} color="inherit" />}
      >
        {isSaving ? 'Saving…' : emphasised}
      </MainButton>
    </>
  )
}

/** A name and a place for a presentation that lives only in the editor. */
export function SavePresentationDialog() {
  const fileId = useEditorStore((state) => state.activeFileId)
  const prefersEditing = useEditorStore((state) => state.savePresentationOpenInEditor)
  const [name, setName] = useState(
    () => useEditorStore.getState().files.find(({ id }) => id === fileId)?.name || 'Untitled',
  )
  const [place, setPlace] = useState('library')
  const [projectName, setProjectName] = useState('')
  const projectField = useRef<HTMLInputElement>(null)
  const [isSaving, setSaving] = useState(false)
  const projects = useProjects()
  const isReady = Boolean(name.trim() && fileId && (place !== 'new' || projectName.trim())) && !isSaving
  const save = async (isToEdit: boolean) => {
    if (!isReady) return
    setSaving(true)
    const location = locationOf(place, projectName.trim())
    const isSaved = await savePresentation({ fileId: fileId!, name: name.trim(), location })
    setSaving(false)
    if (!isSaved) return
    close()
    if (isToEdit) useEditorStore.getState().setEditorMode('design')
  }
  return (
    <DialogFrame
      title="Save Presentation"
      Icon={SlideshowOutlined}
      isBusy={isSaving}
      onClose={close}
      onSubmit={() => save(prefersEditing)}
      actions={
        <Buttons
          isReady={isReady}
          isSaving={isSaving}
          prefersEditing={prefersEditing}
          save={(edit) => void save(edit)}
        />
      }
      contentSx={{ display: 'grid', gap: 2 }}
    >
      <TextField
        autoFocus
        label="Name"
        value={name}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
      />
      <TextField
        select
        label="Location"
        value={place}
        onChange={(event) => setPlace(event.target.value)}
        // Only then: the closing list gives the focus back to the field above.
        slotProps={{
          select: { MenuProps: { slotProps: { transition: { onExited: () => projectField.current?.focus() } } } },
        }}
      >
        <MenuItem value="library">Library</MenuItem>
        {projects.map((project) => (
          <MenuItem key={project.path} value={project.path}>
            {project.name}
          </MenuItem>
        ))}
        <MenuItem value="new">New project…</MenuItem>
      </TextField>
      {place === 'new' && (
        <TextField
          inputRef={projectField}
          label="New project name"
          value={projectName}
          onChange={(event) => setProjectName(event.target.value)}
        />
      )}
    </DialogFrame>
  )
}
