import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import TextField from '@mui/material/TextField'
import Tooltip from '@mui/material/Tooltip'
import { useState, type KeyboardEvent, type ReactNode } from 'react'
import { counted } from '../../../services/app/amountTexts.ts'
import { confirmService } from '../../../services/app/confirmService.ts'
import { errorText } from '../../../services/app/errorText.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { useCommittedText } from '../useCommittedText.ts'

export const saving = (change: Promise<unknown>): Promise<unknown> =>
  change.catch((error: unknown) => toastService.error(`That could not be saved. ${errorText(error)}`))

/** The count says where it was taken: other files and projects may use it too. */
export const confirmDelete = (name: string, count: number, unit: 'slide' | 'layer'): Promise<boolean> =>
  confirmService.confirm({
    title: `Delete "${name}"?`,
    body: `It is used by ${counted(count, unit)} ${unit === 'slide' ? 'of the files that are open now' : 'of the open slide'}. Others were not counted. They all keep their content, and only lose this name.`,
    confirmLabel: 'Delete',
    confirmColor: 'error',
  })

const compact = { '& input': { py: 0.625, px: 1 } }

interface NameProps {
  label: string
  value: string
  placeholder?: string
  onCommit: (text: string) => unknown
}
export const CommittedField = ({ label, value, placeholder, onCommit }: NameProps) => (
  <TextField
    fullWidth
    size="small"
    placeholder={placeholder}
    {...useCommittedText(value, onCommit)}
    slotProps={{ htmlInput: { 'aria-label': label } }}
    sx={compact}
  />
)

interface RowButtonProps {
  label: string
  tip?: string
  isOn?: boolean
  disabled?: boolean | undefined
  onClick: () => unknown
  children: ReactNode
}
export const RowButton = ({ label, tip = label, isOn, disabled, onClick, children }: RowButtonProps) => (
  <Tooltip title={tip} describeChild disableInteractive>
    <span>
      <IconButton
        size="small"
        aria-label={label}
        disabled={disabled}
        onClick={onClick}
        sx={{ '& svg': { fontSize: 17 }, ...(isOn && { color: 'primary.main' }) }}
      >
        {children}
      </IconButton>
    </span>
  </Tooltip>
)

interface NewEntryProps {
  /** "New group". */
  title: string
  placeholder: string
  before?: ReactNode
  after?: ReactNode
  onAdd: (name: string) => unknown
}
/** A button that becomes the line in which a new entry gets its name. */
export function NewEntryRow({ title, placeholder, before, after, onAdd }: NewEntryProps) {
  const [name, setName] = useState<string | null>(null)
  if (name === null)
    return (
      <Button startIcon={<Add />} onClick={() => setName('')} sx={{ mt: 1 }}>
        {title}
      </Button>
    )
  const add = () => {
    if (!name.trim()) return
    onAdd(name.trim())
    setName(null)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Enter') add()
    else if (event.key === 'Escape') setName(null)
    else return
    event.preventDefault()
    // The settings would close.
    event.stopPropagation()
  }
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, mt: 1 }}>
      {before}
      <TextField
        autoFocus
        size="small"
        placeholder={placeholder}
        value={name}
        onChange={({ target }) => setName(target.value)}
        onKeyDown={onKeyDown}
        slotProps={{ htmlInput: { 'aria-label': `${title} name` } }}
        sx={{ ...compact, flex: 1 }}
      />
      {after}
      <Button color="inherit" onClick={() => setName(null)}>
        Cancel
      </Button>
      <Button variant="contained" disableElevation disabled={!name.trim()} onClick={add}>
        Add
      </Button>
    </Box>
  )
}
