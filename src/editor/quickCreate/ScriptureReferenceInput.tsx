import Autocomplete from '@mui/material/Autocomplete'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { useMemo, useState, type KeyboardEvent } from 'react'
import {
  parseBibleBookPrefix,
  parsePassageReference,
  suggestScriptureReferences,
} from '../../content/scripture/references.ts'
import { listScriptureTranslations } from '../../services/scripture/scriptureService.ts'
import type { PassageLookup } from './usePassageLookup.ts'

/** What a space means: the colon after a chapter, or the rest of a book's name. Null: just a space. */
function afterSpace(value: string, [first]: readonly string[]): string | null {
  const prefix = parseBibleBookPrefix(value)
  if (prefix) return /^\d+$/.test(prefix.rest) ? `${value.trim()}:` : null
  // "Song of", "First John" and "II Kings" go on after their space.
  const goesOn = /^(i+|first|second|third|song( of)?)$/i.test(value.trim())
  return first && value.trim() && !/\d/.test(value) && !goesOn ? `${first} ` : null
}

interface Props {
  value: string
  onChange: (text: string) => void
  lookup: PassageLookup
}

/** A reference that completes itself, and the translation that it is looked up in. */
export function ScriptureReferenceInput({ value, onChange, lookup }: Props) {
  const suggestions = useMemo(() => (value.trim() ? suggestScriptureReferences(value) : []), [value])
  const [isOpen, setOpen] = useState(false)
  const [isChoosing, setChoosing] = useState(false)
  const onKeyDown = (event: KeyboardEvent & { defaultMuiPrevented?: boolean }) => {
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') setChoosing(true)
    const isAtEnd = (event.target as HTMLInputElement).selectionStart === value.length
    const completed = event.key === ' ' && isAtEnd ? afterSpace(value, suggestions) : null
    if (completed) {
      event.preventDefault()
      onChange(completed)
    }
    if (event.key !== 'Enter' || event.ctrlKey || event.metaKey) return
    event.preventDefault()
    if (isChoosing) return
    event.defaultMuiPrevented = true
    if (!parsePassageReference(value)) return change(suggestions[0] ?? value, true)
    setOpen(false)
    lookup.askNow()
  }
  const change = (text: string, isPicked: boolean) => {
    setChoosing(false)
    onChange(isPicked && parseBibleBookPrefix(text)?.rest === '' ? `${text} ` : text)
  }
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 130px', gap: 1.5 }}>
      <Autocomplete
        freeSolo
        autoHighlight
        disableClearable
        size="small"
        // Once the reference is whole, the list would only cover the passage.
        open={isOpen && suggestions.length > 0 && (isChoosing || !parsePassageReference(value))}
        onOpen={() => setOpen(true)}
        onClose={() => setOpen(false)}
        options={suggestions}
        filterOptions={(all) => all}
        value={value}
        inputValue={value}
        onKeyDown={onKeyDown}
        onInputChange={(_event, text, reason) => reason === 'input' && change(text, false)}
        onChange={(_event, text) => change(text, true)}
        slotProps={{ listbox: { sx: { maxHeight: 180 } } }}
        renderInput={(field) => (
          <Box sx={{ position: 'relative' }}>
            <TextField {...field} autoFocus label="Reference" placeholder="John 3:16" />
            {lookup.isPending && (
              <CircularProgress
                size={16}
                aria-label="Looking up…"
                sx={{ position: 'absolute', right: 12, top: 'calc(50% - 8px)' }}
              />
            )}
          </Box>
        )}
      />
      <TextField
        select
        size="small"
        label="Translation"
        value={lookup.translation ?? ''}
        onChange={(event) => lookup.setTranslation(event.target.value)}
        slotProps={{ select: { renderValue: String } }}
      >
        {listScriptureTranslations().map(({ code, name, available, worksOffline }) => (
          <MenuItem key={code} value={code} disabled={!available}>
            {`${code} · ${name}${worksOffline ? ' · offline' : ''}`}
          </MenuItem>
        ))}
      </TextField>
    </Box>
  )
}
