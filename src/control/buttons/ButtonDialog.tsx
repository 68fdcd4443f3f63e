import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { ButtonAction, ControlButton } from '../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { loadOverlayPouring } from '../../presenting/console/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { ctrlAddButton, ctrlRemoveButton, ctrlUpdateButton } from '../pages/controlPages.ts'
import { actionFields, type ActionProps } from './actionFields.tsx'
import { actionChoices, canRunAction, choiceOf, describeButtonAction } from './buttonActions.ts'
import { ctrlStartButtonDesign } from './buttonDesign.ts'
import { KeyField } from './KeyField.tsx'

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

/** From then on the button shows the library's overlay, which can be edited as a slide. */
async function saveToOverlays({ pourSpec, ...action }: ButtonAction): Promise<ButtonAction> {
  const { slideId, slideName } = await (await loadOverlayPouring()).createOverlaySlideFromTemplate(pourSpec!)
  toastService.success(`“${slideName}” is on the Overlays tab now.`)
  return { ...action, localAction: 'toggleOverlay', localTarget: slideId }
}

interface Props {
  pageId: string
  /** Without one, a button is added. */
  button: ControlButton | undefined
  onClose: () => void
}

/** The dialog stays open with what was typed when saving fails. */
function useButtonDraft({ pageId, button, onClose }: Props) {
  const [draft, setDraft] = useState<ControlButton>(
    () => button ?? { id: crypto.randomUUID(), label: '', action: actionChoices[0]!.action },
  )
  const [isBusy, setBusy] = useState(false)
  const finish = async (saving: Promise<boolean>) => {
    setBusy(true)
    const isSaved = await saving.catch((error: unknown) => toastService.error(errorText(error)))
    if (isSaved) onClose()
    else setBusy(false)
    return isSaved
  }
  const store = (more: Partial<ControlButton> = {}) => {
    const next = { ...draft, label: draft.label.trim(), ...more }
    const changed = Object.entries(next).filter(([name, value]) => value !== button?.[name as keyof ControlButton])
    return button ? ctrlUpdateButton(pageId, button.id, Object.fromEntries(changed)) : ctrlAddButton(pageId, next)
  }
  return {
    draft,
    change: (patch: Partial<ControlButton>) => setDraft({ ...draft, ...patch }),
    canSave: !isBusy && (draft.action === button?.action || canRunAction(draft.action)),
    save: () => finish(store()),
    design: async () => (await finish(store())) && ctrlStartButtonDesign(pageId, draft.id),
    keepOverlay: () => finish(saveToOverlays(draft.action).then((action) => store({ action }))),
    remove: () => finish(ctrlRemoveButton(pageId, draft.id)),
  }
}

export function ButtonDialog(props: Props) {
  const { draft, change, canSave, save, design, keepOverlay, remove } = useButtonDraft(props)
  const { action } = draft
  const { fields } = choiceOf(action) ?? {}
  const Fields = fields && actionFields[fields]
  const field = { action, onChange: (changed: ButtonAction) => change({ action: changed }) }
  const buttons = (
    <>
      {props.button && (
        <Button color="error" onClick={() => void remove()} sx={{ mr: 'auto' }}>
          Remove button
        </Button>
      )}
      <QuietButton onClick={props.onClose}>Cancel</QuietButton>
      <MainButton type="submit" disabled={!canSave}>
        Save
      </MainButton>
    </>
  )
  return (
    <DialogFrame
      title={props.button ? 'Edit Button' : 'New Button'}
      ignoresBackdrop
      onClose={props.onClose}
      onSubmit={() => canSave && save()}
      actions={buttons}
      contentSx={{ display: 'grid', gridTemplateColumns: '100%', gap: 2 }}
    >
      <TextField
        autoFocus
        label="Label"
        value={draft.label}
        placeholder={describeButtonAction(action)}
        onChange={({ target }) => change({ label: target.value })}
      />
      <KindField {...field} />
      {Fields && <Fields {...field} />}
      <KeyField buttonId={draft.id} keys={draft.hotkey ?? ''} onChange={(hotkey) => change({ hotkey })} />
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        <Button disabled={!canSave} onClick={() => void design()}>
          Design…
        </Button>
        {draft.hasDesign && (
          <Button onClick={() => change({ hasDesign: false, designPicture: '' })}>Use the label</Button>
        )}
        {action.pourSpec && (
          <Button disabled={!canSave} onClick={() => void keepOverlay()}>
            Save to Overlays…
          </Button>
        )}
      </Box>
    </DialogFrame>
  )
}
