import Box from '@mui/material/Box'
import { useState } from 'react'
import type { ProviderBinding } from '../../../../services/providers/index.ts'
import { ActionList } from '../../../../ui/actions/ActionList.tsx'
import { MainButton, QuietButton } from '../../../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../../../ui/dialogs/DialogFrame.tsx'
import { caption } from '../controls.tsx'

interface Props {
  slideName: string
  actions: ProviderBinding[]
  onSave: (actions: ProviderBinding[]) => unknown
  onClose: () => void
}

/** What runs when a slide goes on air. */
export function SlideActionsDialog({ slideName, actions, onSave, onClose }: Props) {
  const [chosen, setChosen] = useState(actions)
  const save = () => {
    onSave(chosen)
    onClose()
  }
  const buttons = (
    <>
      <QuietButton onClick={onClose}>Cancel</QuietButton>
      <MainButton onClick={save}>Save</MainButton>
    </>
  )
  const title = slideName ? `Actions — ${slideName}` : 'Slide Actions'
  return (
    <DialogFrame title={title} maxWidth="sm" ignoresBackdrop onClose={onClose} actions={buttons}>
      <Box sx={{ ...caption, mb: 1.5 }}>They run in this order each time the slide goes on air.</Box>
      <ActionList initial={actions} onChange={setChosen} />
    </DialogFrame>
  )
}
