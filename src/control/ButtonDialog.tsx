import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { Suspense, useState, type KeyboardEvent } from 'react'
import type { ButtonAction, ControlButton } from '../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { AddPresentationDialog } from '../playlists/index.ts'
import { actionChoices, canRunAction, choiceOf, describeButtonAction } from './buttonActions.ts'
import { ctrlAddButton, ctrlRemoveButton, ctrlUpdateButton } from './controlPages.ts'

interface ActionProps {
  action: ButtonAction
  onChange: (action: ButtonAction) => void
}

function KindField({ action, onChange }: ActionProps) {
  const hasProPresenter = useEditorStore(
    (state) => state.ctrlBackendType !== 'freeshow' && state.ppStatus === 'connected',
  )
  const chosen = choiceOf(action)
  const offered = actionChoices.filter((one) => one === chosen || one.action.type !== 'propresenter' || hasProPresenter)
  return (
    <TextField
      select
      label="Action"
      value={chosen?.name ?? ''}
      helperText={!chosen && 'Its action is not available here. It is kept unless you choose another.'}
      onChange={({ target }) => onChange(offered.find(({ name }) => name === target.value)!.action)}
    >
      {offered.map(({ name }) => (
        <MenuItem key={name} value={name}>
          {name}
        </MenuItem>
      ))}
    </TextField>
  )
}

function PresentationField({ action, onChange }: ActionProps) {
  const [isChoosing, setChoosing] = useState(false)
  return (
    <>
      <Button variant="outlined" aria-haspopup="dialog" onClick={() => setChoosing(true)}>
        {action.presentationName ? `Presentation: ${action.presentationName}` : 'Choose presentation…'}
      </Button>
      <Suspense fallback={null}>
        {isChoosing && (
          <AddPresentationDialog
            playlistType={undefined}
            title="Choose Presentation"
            onPick={(presentationRef, presentationName) => {
              setChoosing(false)
              onChange({ ...action, presentationRef, presentationName })
            }}
            onCancel={() => setChoosing(false)}
          />
        )}
      </Suspense>
    </>
  )
}

const AddressField = ({ action, onChange, onKeyDown }: ActionProps & { onKeyDown: (event: KeyboardEvent) => void }) => (
  <TextField
    label="Address"
    value={action.httpUrl ?? ''}
    helperText="Begins with http:// or https://. Each press sends it one GET request."
    onChange={({ target }) => onChange({ ...action, httpUrl: target.value })}
    onKeyDown={onKeyDown}
  />
)

interface Props {
  pageId: string
  /** Without one, a button is added. */
  button: ControlButton | undefined
  onClose: () => void
}

/** The dialog stays open with what was typed when saving fails. */
function useButtonDraft({ pageId, button, onClose }: Props) {
  const [label, setLabel] = useState(button?.label ?? '')
  const [action, setAction] = useState(button?.action ?? actionChoices[0]!.action)
  const [isBusy, setBusy] = useState(false)
  const isActionKept = action === button?.action
  const canSave = !isBusy && (isActionKept || canRunAction(action))
  const finish = (saving: Promise<boolean>) => {
    setBusy(true)
    void saving.then((isSaved) => (isSaved ? onClose() : setBusy(false)))
  }
  const save = () => {
    if (!canSave) return
    if (button) finish(ctrlUpdateButton(pageId, button.id, { label: label.trim(), ...(!isActionKept && { action }) }))
    else finish(ctrlAddButton(pageId, { label: label.trim(), action }))
  }
  const remove = button && (() => finish(ctrlRemoveButton(pageId, button.id)))
  return { label, setLabel, action, setAction, canSave, save, remove }
}

export function ButtonDialog(props: Props) {
  const { label, setLabel, action, setAction, canSave, save, remove } = useButtonDraft(props)
  const saveByEnter = ({ key, nativeEvent }: KeyboardEvent) => key === 'Enter' && !nativeEvent.isComposing && save()
  return (
    <Dialog open onClose={props.onClose} maxWidth="xs" fullWidth aria-labelledby="control-button-title">
      <DialogTitle id="control-button-title">{props.button ? 'Edit Button' : 'New Button'}</DialogTitle>
      <DialogContent sx={{ display: 'grid', gap: 2, '&&': { pt: 1 } }}>
        <TextField
          autoFocus
          label="Label"
          value={label}
          placeholder={describeButtonAction(action)}
          onChange={({ target }) => setLabel(target.value)}
          onKeyDown={saveByEnter}
        />
        <KindField action={action} onChange={setAction} />
        {action.type === 'presentation' && <PresentationField action={action} onChange={setAction} />}
        {action.type === 'http' && <AddressField action={action} onChange={setAction} onKeyDown={saveByEnter} />}
      </DialogContent>
      <DialogActions>
        {remove && (
          <Button color="error" onClick={remove} sx={{ mr: 'auto' }}>
            Remove button
          </Button>
        )}
        <Button color="inherit" onClick={props.onClose}>
          Cancel
        </Button>
        <Button variant="contained" disabled={!canSave} onClick={save}>
          Save
        </Button>
      </DialogActions>
    </Dialog>
  )
}
