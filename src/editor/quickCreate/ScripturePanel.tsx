import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { passageToHtml } from '../../content/scripture/passages.ts'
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
    <Dialog open onClose={onClose} maxWidth="sm" fullWidth aria-labelledby="scripture-panel">
      <DialogTitle id="scripture-panel">Insert scripture</DialogTitle>
      <DialogContent sx={{ display: 'grid', gap: 2, '&&': { pt: 1 } }}>
        <ScriptureReferenceInput value={reference} onChange={setReference} lookup={lookup} />
        <Typography
          role="status"
          color={error ? 'error' : passage ? 'textPrimary' : 'textSecondary'}
          sx={{ height: 200, overflowY: 'auto' }}
        >
          {error ?? passage?.text ?? 'Type a book, a chapter and the verses.'}
        </Typography>
      </DialogContent>
      <DialogActions>
        <Button color="inherit" onClick={onClose}>
          Cancel
        </Button>
        <Button variant="contained" disabled={!passage} onClick={insert}>
          Insert
        </Button>
      </DialogActions>
    </Dialog>
  )
}
