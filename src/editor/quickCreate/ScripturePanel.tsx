import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { passageToHtml } from '../../content/scripture/passages.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { ScriptureReferenceInput } from './ScriptureReferenceInput.tsx'
import { usePassageLookup } from './usePassageLookup.ts'

interface Props {
  reference: string
  onInsert: (html: string) => void
  onClose: () => void
}

/** Looks a passage up for a document. */
export function ScripturePanel({ reference: initial, onInsert, onClose }: Props) {
  const [reference, setReference] = useState(initial)
  const lookup = usePassageLookup(reference)
  const { passage, error } = lookup
  const insert = () => {
    onInsert(passageToHtml(passage!))
    onClose()
  }
  return (
    <DialogFrame
      title="Insert scripture"
      onClose={onClose}
      maxWidth="sm"
      contentSx={{ display: 'grid', gap: 2 }}
      actions={
        <>
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          <MainButton disabled={!passage} onClick={insert}>
            Insert
          </MainButton>
        </>
      }
    >
      <ScriptureReferenceInput value={reference} onChange={setReference} lookup={lookup} />
      <Typography
        role="status"
        color={error ? 'error' : passage ? 'textPrimary' : 'textSecondary'}
        sx={{ height: 200, overflowY: 'auto' }}
      >
        {error ?? passage?.text ?? 'Type a book, a chapter and the verses.'}
      </Typography>
    </DialogFrame>
  )
}
