import Box from '@mui/material/Box'
import ListSubheader from '@mui/material/ListSubheader'
import MenuItem from '@mui/material/MenuItem'
import MenuList from '@mui/material/MenuList'
import Popover from '@mui/material/Popover'
import { useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { fieldLook, inputLook } from './fieldLook.ts'

export interface MenuRow {
  key: string
  label: string
  hint?: string | undefined
  icon?: ReactNode
  trailing?: ReactNode
  isChosen?: boolean
  /** Why it can't be chosen. */
  refusal?: string | undefined
  /** For a row that changes the menu itself. */
  staysOpen?: boolean
  choose: () => void
}
export interface MenuGroup {
  header?: string | undefined
  rows: MenuRow[]
}
interface Props {
  anchor: HTMLElement
  name: string
  placeholder: string
  /** `first` is what Enter takes, where that is not the top row. */
  search: (query: string) => { groups: MenuGroup[]; first?: MenuRow | undefined }
  nothingFound: (query: string) => string
  onClose: () => void
}

const headerLook = {
  position: 'static',
  bgcolor: 'transparent',
  lineHeight: '26px',
  fontSize: 'var(--font-size-xs)',
  textTransform: 'uppercase',
}
const rowLook = { gap: 1, '& > svg': { fontSize: 17, color: 'text.secondary' } }

function rowOf(row: MenuRow, choose: (row: MenuRow) => void) {
  return (
    <MenuItem
      key={row.key}
      aria-label={row.label}
      selected={row.isChosen}
      disabled={!!row.refusal}
      onClick={() => choose(row)}
      sx={rowLook}
    >
      {row.icon}
      {/* A row that is switched off takes no pointer, so its words must, or nobody would learn why. */}
      <Box title={row.refusal} sx={{ flex: 1, minWidth: 0, pointerEvents: 'auto' }}>
        <Box sx={{ overflow: 'hidden', textOverflow: 'ellipsis' }}>{row.label}</Box>
        {row.hint && <Box sx={{ fontSize: 'var(--font-size-xs)', color: 'text.secondary' }}>{row.hint}</Box>}
      </Box>
      {row.trailing}
    </MenuItem>
  )
}

/** A menu that begins with a search field. It exists only while it is open, so each opening starts without a query. */
export function SearchMenu({ anchor, name, placeholder, search, nothingFound, onClose }: Props) {
  const [query, setQuery] = useState('')
  const [field, setField] = useState<HTMLInputElement | null>(null)
  const list = useRef<HTMLUListElement>(null)
  const found = search(query)
  const groups = found.groups.filter(({ rows }) => rows.length)
  const choose = (row: MenuRow) => {
    if (row.refusal) return
    // The pressed row may vanish, and the keys would go to the editor behind the menu.
    if (row.staysOpen) field?.focus()
    else onClose()
    row.choose()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const first = found.first ?? groups[0]?.rows[0]
    if (event.key === 'Enter' && first) choose(first)
    else if (event.key === 'ArrowDown') list.current?.querySelector<HTMLElement>('[role=menuitem]')?.focus()
    else return
    event.preventDefault()
  }
  return (
    <Popover
      open
      anchorEl={anchor}
      transitionDuration={0}
      onClose={onClose}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
      slotProps={{ paper: { role: 'dialog', 'aria-label': name, tabIndex: -1 } }}
    >
      <Box
        sx={{
          display: 'flex',
          flexDirection: 'column',
          width: Math.max(240, anchor.offsetWidth),
          height: 'auto',
          maxHeight: 380,
        }}
      >
        <Box sx={{ ...fieldLook, flexShrink: 0, m: 1, mb: 0.5 }}>
          <Box
            component="input"
            ref={setField}
            autoFocus
            aria-label={placeholder}
            placeholder={placeholder}
            value={query}
            onChange={({ currentTarget }) => setQuery(currentTarget.value)}
            onKeyDown={onKeyDown}
            sx={inputLook}
          />
        </Box>
        <MenuList ref={list} dense aria-label={name} sx={{ overflowY: 'auto', pt: 0 }}>
          {groups.flatMap(({ header, rows }) => [
            header && (
              <ListSubheader key={`${header} ${rows[0]!.key}`} sx={headerLook}>
                {header}
              </ListSubheader>
            ),
            ...rows.map((row) => rowOf(row, choose)),
          ])}
          {!groups.length && <MenuItem disabled>{nothingFound(query.trim())}</MenuItem>}
        </MenuList>
      </Box>
    </Popover>
  )
}
