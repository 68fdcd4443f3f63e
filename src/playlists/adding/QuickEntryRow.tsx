import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import MenuList from '@mui/material/MenuList'
import Paper from '@mui/material/Paper'
import TextField from '@mui/material/TextField'
import { useState, type KeyboardEvent } from 'react'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { Badge } from '../parts.tsx'
import { OriginOf } from './PickerLists.tsx'
import {
  quickEntryOptions,
  readCommand,
  runQuickEntry,
  type QuickEntry,
  type QuickEntryHandlers,
} from './quickEntry.ts'

const optionId = (index: number) => `quick-entry-option-${index}`

function OptionText({ option }: { option: QuickEntry }) {
  if (option.kind !== 'file') return 'title' in option && `Add "${option.title}" as ${option.kind}`
  return (
    <>
      <Box sx={{ flex: 1, overflow: 'hidden', textOverflow: 'ellipsis' }}>{option.file.name}</Box>
      <OriginOf file={option.file} />
      <Badge>{option.file.isSong ? 'Song' : 'Presentation'}</Badge>
    </>
  )
}

interface OptionsProps {
  options: QuickEntry[]
  highlighted: number
  highlight: (index: number) => void
  take: (option: QuickEntry) => void
}
const Options = ({ options, highlighted, highlight, take }: OptionsProps) => (
  <Paper
    // The field keeps the focus.
    onMouseDown={(event) => event.preventDefault()}
    sx={{ position: 'absolute', inset: 'auto 0 100%', mb: 0.5, zIndex: 1, border: '1px solid var(--border-default)' }}
  >
    <MenuList role="listbox" id="quick-entry-options" aria-label="What to add" sx={{ py: 0.25 }}>
      {options.map((option, index) => (
        <MenuItem
          key={index}
          id={optionId(index)}
          role="option"
          selected={index === highlighted}
          aria-selected={index === highlighted}
          onMouseMove={() => highlight(index)}
          onClick={() => take(option)}
          sx={{ gap: 1 }}
        >
          <OptionText option={option} />
        </MenuItem>
      ))}
    </MenuList>
  </Paper>
)

/** Adds rows as fast as their titles can be typed. */
export function QuickEntryRow({ autoFocus, ...handlers }: QuickEntryHandlers & { autoFocus: boolean }) {
  useLibraryRevision()
  const [{ text, highlighted }, setTyped] = useState({ text: '', highlighted: 0 })
  const [hasFocus, setFocus] = useState(false)
  const options = hasFocus ? quickEntryOptions(text) : []
  const type = (next: string) => setTyped({ text: next, highlighted: 0 })
  const highlight = (index: number) => setTyped({ text, highlighted: Math.max(0, Math.min(options.length - 1, index)) })
  const take = (entry: QuickEntry | null) => {
    type('')
    if (entry) void runQuickEntry(entry, handlers)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (step) highlight(highlighted + step)
    else if (event.key === 'Enter' && !event.nativeEvent.isComposing) take(options[highlighted] ?? readCommand(text))
    else if (event.key === 'Escape') {
      type('')
      event.currentTarget.closest<HTMLElement>('[role=dialog]')?.focus()
    } else return
    event.preventDefault()
    event.stopPropagation()
  }
  const combobox = {
    role: 'combobox',
    'aria-label': 'Type an item to add',
    'aria-expanded': options.length > 0,
    ...(options.length && { 'aria-controls': 'quick-entry-options', 'aria-activedescendant': optionId(highlighted) }),
  }
  return (
    <Box sx={{ position: 'relative', flex: 1 }}>
      {options.length > 0 && <Options {...{ options, highlighted, highlight, take }} />}
      <TextField
        fullWidth
        autoFocus={autoFocus}
        autoComplete="off"
        placeholder="Add Item"
        value={text}
        onChange={({ target }) => type(target.value)}
        onFocus={() => setFocus(true)}
        onBlur={() => setFocus(false)}
        slotProps={{ htmlInput: { ...combobox, onKeyDown } }}
      />
    </Box>
  )
}
