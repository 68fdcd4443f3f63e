import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import DialogContentText from '@mui/material/DialogContentText'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { ManifestDesign } from '../../hooks/editorStore/legacy/manifestAdapter.ts'
import { fetchManifestPictures } from '../../hooks/editorStore/legacy/manifestPictures.ts'
import { keepDraft, refuseUnsaved } from '../../hooks/saving/fileActions.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { pickFolder } from '../../services/app/pickFolder.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../../ui/dialogs/buttons.tsx'

const designsOf = (manifest: object): ManifestDesign[] => {
  const { designs } = manifest as { designs?: unknown }
  return Array.isArray(designs) ? (designs as ManifestDesign[]) : []
}
const isWebAddress = (place: string) => /^https?:/i.test(place)

/** Pages load files of the computer only by an address of the program. */
const addressOf = (place: string): string =>
  isWebAddress(place) ? place : (globalThis.desktopAPI?.asset?.toProtocolUrl?.(place) ?? place)

/** The list of a design names its pictures; where they lie, only the user knows. */
export function ManifestImportDialog({ manifest, onClose }: { manifest: object; onClose: () => void }) {
  const [place, setPlace] = useState('')
  const [chosen, setChosen] = useState<string | null>(null)
  const designs = designsOf(manifest)
  const choose = async () => {
    const picked = await pickFolder({ from: place.trim() || null })
    if (!picked) return null
    setPlace(picked)
    setChosen(picked)
    return picked
  }
  /** The host gives out pictures of the folders that a person chose in its own question, and of no typed ones. */
  const readablePlace = async () => {
    const typed = place.trim()
    const isReadable = isWebAddress(typed) || typed === chosen || !globalThis.desktopAPI?.showOpenDialog
    return isReadable ? typed : choose()
  }
  const [isBusy, setBusy] = useState(false)
  const load = async () => {
    const source = await readablePlace()
    if (!source) return
    setBusy(true)
    const address = addressOf(source)
    const { localAssetMap, missing } = await fetchManifestPictures(designs, address)
    // On the web it may be found later; a place on this computer means nothing to whoever opens the file elsewhere.
    const gone = isWebAddress(source) ? [] : missing.map((path) => [path, ''])
    const manifest = { designs, _localAssetMap: { ...Object.fromEntries(gone), ...localAssetMap } }
    const { getState: get, setState: set } = useEditorStore
    get().loadProPresenterManifest(manifest, address, null)
    const file = get().files.find(({ id }) => id === get().activeFileId)
    const project = getProjectFileService()
    // The pictures' addresses end with this window.
    if (file && project.projectPath !== null && !project.isReadOnly())
      try {
        await keepDraft({ get, set }, file.id, file.name)
        refuseUnsaved({ get, set }, file.id)
      } catch (error) {
        onClose()
        return toastService.error(errorText(error))
      }
    const imported = `Imported ${designs.length} ${designs.length === 1 ? 'slide' : 'slides'}`
    if (missing.length) toastService.warning(`${imported}, but these pictures were not found: ${missing.join(', ')}`)
    else toastService.success(imported)
    onClose()
  }
  return (
    <DialogFrame
      title="Import a design manifest"
      onClose={onClose}
      maxWidth="sm"
      onSubmit={load}
      actions={
        <SubmitButtons onCancel={onClose} disabled={!designs.length || !place.trim() || isBusy}>
          Import
        </SubmitButtons>
      }
    >
      <DialogContentText sx={{ mb: 2 }}>
        {designs.length
          ? 'The manifest names its pictures but does not hold them. Where are they?'
          : 'This manifest holds no designs.'}
      </DialogContentText>
      <Box sx={{ display: 'flex', gap: 1 }}>
        <TextField
          autoFocus
          fullWidth
          disabled={!designs.length}
          label="Folder or web address"
          value={place}
          slotProps={{ inputLabel: { shrink: true } }}
          onChange={({ target }) => setPlace(target.value)}
        />
        {globalThis.desktopAPI?.showOpenDialog && (
          <Button color="inherit" disabled={!designs.length} onClick={() => void choose()} sx={{ flexShrink: 0 }}>
            Choose…
          </Button>
        )}
      </Box>
    </DialogFrame>
  )
}
