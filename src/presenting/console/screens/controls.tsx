import Check from '@mui/icons-material/Check'
import type SvgIcon from '@mui/material/SvgIcon'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton, { type IconButtonProps } from '@mui/material/IconButton'
import ListSubheader from '@mui/material/ListSubheader'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import Tooltip from '@mui/material/Tooltip'
import { useState, type MouseEvent, type ReactNode } from 'react'
import { livePalette } from '../../../ui/theme/livePalette.ts'

export const focusRing = { '&:focus-visible': { outline: `2px solid ${livePalette.textPrimary}`, outlineOffset: 1 } }
export const oneLine = { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' } as const
export const caption = { fontSize: 12, color: 'text.secondary' } as const
/** Where what changes the screens must not have to be scrolled to. */
export const inLowWindow = '@media (max-height: 700px)'
export const centred = {
  height: '100%',
  display: 'grid',
  placeContent: 'center',
  justifyItems: 'center',
  p: 3,
  textAlign: 'center',
}
export const tileColumns = 'repeat(auto-fill, minmax(min(190px, 100%), 1fr))'

/** Its name is also its tooltip, unless it has another. */
export function IconAction(props: IconButtonProps & { label: string; tip?: string; Icon: typeof SvgIcon }) {
  const { label, tip = label, Icon, ...more } = props
  return (
    <Tooltip title={tip} describeChild disableInteractive>
      <span>
        <IconButton size="small" aria-label={label} {...more}>
          <Icon fontSize="small" />
        </IconButton>
      </span>
    </Tooltip>
  )
}

export interface Choice {
  label: string
  act?: () => unknown
  /** Shown in place of the menu that it is in. */
  more?: Entry[]
  note?: string | undefined
  isOn?: boolean
  isDisabled?: boolean
  isRisky?: boolean
  testId?: string
}
/** A text is a heading; false is left out. */
export type Entry = Choice | string | false
export type MenuPlace = HTMLElement | { left: number; top: number }

/** At the pointer; at the element when a key asked for it. */
export function placeOfMenu(event: MouseEvent<HTMLElement>): MenuPlace {
  event.preventDefault()
  return event.button === 2 ? { left: event.clientX, top: event.clientY } : event.currentTarget
}

function renderEntry(entry: Choice | string, key: number, choose: (choice: Choice) => void): ReactNode {
  if (typeof entry === 'string')
    return (
      <ListSubheader
        key={key}
        disableSticky
        sx={{
          ...oneLine,
          maxWidth: 320,
          bgcolor: 'transparent',
          fontSize: 11,
          lineHeight: '28px',
          textTransform: 'uppercase',
        }}
      >
        {entry}
      </ListSubheader>
    )
  const { label, note, more, isOn, isDisabled, isRisky, testId } = entry
  return (
    <MenuItem
      key={key}
      dense
      disabled={isDisabled ?? false}
      data-testid={testId}
      {...(isOn !== undefined && { role: 'menuitemradio', 'aria-checked': isOn })}
      {...(more && { 'aria-haspopup': 'menu' })}
      onClick={() => choose(entry)}
      sx={{ gap: 2, minWidth: 190, maxWidth: 340, ...(isRisky && { color: 'error.light' }) }}
    >
      <Box sx={{ flex: 1, whiteSpace: 'normal' }}>
        {label}
        {note && <Box sx={{ ...caption, fontSize: 11 }}>{note}</Box>}
      </Box>
      {isOn && <Check fontSize="small" color="primary" />}
      {more && <span aria-hidden>›</span>}
    </MenuItem>
  )
}

/** Show it only while it is open. */
export function ChoiceMenu({ place, entries, onClose }: { place: MenuPlace; entries: Entry[]; onClose: () => void }) {
  const [inner, setInner] = useState<Choice | null>(null)
  const anchor =
    'left' in place ? ({ anchorReference: 'anchorPosition', anchorPosition: place } as const) : { anchorEl: place }
  const choose = (choice: Choice) => {
    if (choice.more) return setInner(choice)
    onClose()
    void choice.act?.()
  }
  return (
    <Menu key={inner?.label} open {...anchor} transitionDuration={0} onClose={onClose}>
      {(inner?.more ?? entries).map((entry, key) => entry !== false && renderEntry(entry, key, choose))}
    </Menu>
  )
}

/** Answers how to open a menu, and the menu to show. Its entries are made when it opens. */
export function useChoiceMenu(
  entries: () => Entry[],
): [open: (event: MouseEvent<HTMLElement>) => void, menu: ReactNode] {
  const [place, setPlace] = useState<MenuPlace | null>(null)
  return [
    (event) => setPlace(placeOfMenu(event)),
    place && <ChoiceMenu place={place} entries={entries()} onClose={() => setPlace(null)} />,
  ]
}

interface ChipProps {
  /** What is chosen here. */
  name: string
  label: string
  tip?: string | undefined
  isWarning?: boolean | undefined
  testId?: string
  entries: () => Entry[]
}
/** A small choice that shows what is chosen. */
export function ChoiceChip({ name, label, tip = name, isWarning, testId, entries }: ChipProps) {
  const [open, menu] = useChoiceMenu(entries)
  return (
    <>
      <Tooltip title={tip} describeChild disableInteractive>
        <ButtonBase
          aria-label={`${name}: ${label}`}
          data-testid={testId}
          aria-haspopup="menu"
          onClick={open}
          className="nodrag"
          sx={{
            minWidth: 0,
            maxWidth: 190,
            height: 26,
            px: 1,
            gap: 0.5,
            fontSize: 12,
            color: isWarning ? 'warning.main' : 'text.primary',
            border: '1px solid var(--border-strong)',
            borderRadius: '13px',
            '&:hover': { bgcolor: 'action.hover' },
            ...focusRing,
          }}
        >
          <Box component="span" sx={oneLine}>
            {label}
          </Box>
          <Box component="span" aria-hidden sx={{ fontSize: 8, color: 'text.secondary' }}>
            ▼
          </Box>
        </ButtonBase>
      </Tooltip>
      {menu}
    </>
  )
}
