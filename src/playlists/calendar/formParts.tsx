import Box from '@mui/material/Box'
import TextField, { type TextFieldProps } from '@mui/material/TextField'
import { useState, type ReactNode } from 'react'
import { errorText } from '../../services/app/errorText.ts'

export const FieldRow = ({ children }: { children: ReactNode }) => (
  <Box sx={{ display: 'flex', alignItems: 'flex-start', gap: 1.5, '& > .MuiTextField-root': { flex: 1, minWidth: 0 } }}>
    {children}
  </Box>
)

type FieldProps = Omit<TextFieldProps, 'value' | 'onChange'> & {
  value: string | number | undefined
  onText: (text: string) => void
}
/** Dates and times have no empty look that a label could stand in. */
export const Field = ({ value = '', onText, ...look }: FieldProps) => (
  <TextField
    {...look}
    value={value}
    onChange={({ target }) => onText(target.value)}
    slotProps={{ inputLabel: { shrink: true } }}
  />
)

/** Saving or deleting from a dialog: it closes when that is done, and shows why when it isn't. */
export function useDialogWork(onDone: () => void) {
  const [{ isBusy, problem }, setState] = useState<{ isBusy?: boolean; problem?: string }>({})
  const run = async (work: () => Promise<unknown>, otherwise: string) => {
    setState({ isBusy: true })
    await work().then(onDone, (error: unknown) => setState({ problem: errorText(error, otherwise) }))
  }
  return { isBusy, problem, run }
}
