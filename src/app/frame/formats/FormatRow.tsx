import Check from '@mui/icons-material/Check'
import Crop from '@mui/icons-material/Crop'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import Tune from '@mui/icons-material/Tune'
import Box from '@mui/material/Box'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { CanvasFormat } from '../../../model/canvasFormats.ts'
import { ChoiceRow, type ChoiceAction } from '../../../ui/menus/ChoiceRow.tsx'
import { FormatShape } from '../../../ui/formats/FormatShape.tsx'

interface NameFieldProps {
  name: string
  problemOf: (name: string) => string | null
  /** Null when the user thought better of it. */
  onEnd: (name: string | null) => void
}
function NameField({ name, problemOf, onEnd }: NameFieldProps) {
  const [text, setText] = useState(name)
  const [problem, setProblem] = useState<string | null>(null)
  const commit = () => {
    const found = problemOf(text)
    if (found) setProblem(found)
    else onEnd(text.trim())
  }
  return (
    <TextField
      autoFocus
      fullWidth
      value={text}
      error={problem !== null}
      helperText={problem}
      slotProps={{ htmlInput: { 'aria-label': 'Name of the format', maxLength: 40 } }}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => {
        setText(target.value)
        setProblem(null)
      }}
      onBlur={() => (problemOf(text) ? onEnd(null) : commit())}
      onKeyDown={(event) => {
        // The menu around it closes with Escape and moves with arrows.
        event.stopPropagation()
        if (event.key === 'Enter') commit()
        if (event.key === 'Escape') onEnd(null)
      }}
    />
  )
}

interface FormatRowProps {
  format: CanvasFormat
  isActive?: boolean
  pick: () => void
  rename?: ((name: string) => void) | undefined
  nameProblem?: (name: string) => string | null
  remove?: (() => void) | undefined
  /** Adds it in a way that the user chooses. */
  adapt?: () => void
  mask?: (() => void) | undefined
}
const noProblem = () => null

export function FormatRow({
  format,
  isActive,
  pick,
  rename,
  nameProblem = noProblem,
  remove,
  adapt,
  mask,
}: FormatRowProps) {
  const [isNaming, setNaming] = useState(false)
  const { label, width, height, ratio } = format
  const endNaming = (name: string | null) => {
    setNaming(false)
    if (name && name !== label) rename!(name)
  }
  const actions: ChoiceAction[] = [
    ...(adapt ? [{ label: `Add ${label} with options…`, icon: <Tune sx={{ fontSize: 17 }} />, run: adapt }] : []),
    ...(mask ? [{ label: 'Choose a mask…', icon: <Crop sx={{ fontSize: 17 }} />, run: mask }] : []),
    ...(rename
      ? [{ label: `Rename ${label}`, icon: <EditOutlined sx={{ fontSize: 17 }} />, run: () => setNaming(true) }]
      : []),
    ...(remove ? [{ label: `Delete ${label}`, icon: <DeleteOutlined sx={{ fontSize: 17 }} />, run: remove }] : []),
  ]
  const editor = isNaming && (
    <Box sx={{ flex: 1, p: 0.75 }}>
      <NameField name={label} problemOf={nameProblem} onEnd={endNaming} />
    </Box>
  )
  return (
    <ChoiceRow isActive={isActive} pick={pick} actions={actions} editor={editor || undefined}>
      {isActive ? <Check sx={{ fontSize: 18, color: 'var(--accent-main)' }} /> : <FormatShape format={format} />}
      <Box component="span" sx={{ minWidth: 0 }}>
        <Box
          component="span"
          sx={{ display: 'block', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}
        >
          {label}
        </Box>
        <Box
          component="span"
          sx={{ display: 'block', fontSize: 'var(--font-size-xs)', color: 'var(--text-secondary)' }}
        >
          {`${width} × ${height}${ratio ? ` (${ratio})` : ''}`}
        </Box>
      </Box>
    </ChoiceRow>
  )
}
