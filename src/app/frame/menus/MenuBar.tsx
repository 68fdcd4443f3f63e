import MenuIcon from '@mui/icons-material/Menu'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import useMediaQuery from '@mui/material/useMediaQuery'
import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { appMenu } from '../../../../bridge/appMenu.ts'
import { findCommand, listCommands, runCommand, type ListedCommand } from '../../../ui/commands/registry.ts'
import { editText } from '../../commands/textEditing.ts'
import { isEditableTarget } from '../../../ui/keys/keyRouter.ts'
import { MenuPanel } from './MenuPanel.tsx'
import { shownEntries, type ShownEntry } from './menuModel.ts'
import { useMenuState } from './useMenuState.ts'

type TopMenu = ShownEntry & { kind: 'menu' }

/** The same menus in one button where the bar has no room for their names. */
function useMenus(): TopMenu[] {
  const isNarrow = useMediaQuery('(max-width: 1279px)')
  const state = useMenuState()
  const entries = shownEntries(appMenu, { find: findCommand, list: listCommands(), state }) as TopMenu[]
  return isNarrow ? [{ kind: 'menu', label: 'Menu', entries }] : entries
}

const buttonStyle = {
  height: 28,
  px: 1,
  borderRadius: 'var(--radius-sm)',
  fontSize: 'var(--font-size-md)',
  color: 'var(--text-secondary)',
  '&:hover, &[aria-expanded=true]': { bgcolor: 'var(--bg-surface)', color: 'var(--text-primary)' },
  '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: -2 },
} as const

export function MenuBar() {
  const menus = useMenus()
  const bar = useRef<HTMLDivElement>(null)
  const [open, setOpen] = useState<{ index: number; anchor: DOMRect; isTyping: boolean } | null>(null)
  /** Whoever had the cursor gets it back, before a command runs on it. */
  const returnsTo = useRef<HTMLElement | null>(null)
  const close = () => {
    setOpen(null)
    returnsTo.current?.focus()
  }
  const show = (index: number) => {
    const button = bar.current!.querySelectorAll('button')[(index + menus.length) % menus.length]!
    const anchor = button.getBoundingClientRect()
    setOpen({ index: (index + menus.length) % menus.length, anchor, isTyping: isEditableTarget(returnsTo.current) })
  }
  const run = (command: ListedCommand) => {
    const typing = isEditableTarget(returnsTo.current)
    close()
    // With the cursor in a text, it means the text, whatever is selected on the canvas.
    if (typing && command.inText) void editText(command.inText)
    else runCommand(command.id)
  }
  useEffect(() => {
    if (!open) return
    const onPress = (event: PointerEvent) => {
      if (!bar.current!.contains(event.target as Node)) setOpen(null)
    }
    const onResize = () => setOpen(null)
    window.addEventListener('pointerdown', onPress, true)
    window.addEventListener('resize', onResize)
    return () => {
      window.removeEventListener('pointerdown', onPress, true)
      window.removeEventListener('resize', onResize)
    }
  }, [open])
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const buttons = Array.from(bar.current!.querySelectorAll('button'))
    const at = buttons.indexOf(event.target as HTMLButtonElement)
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    if (at < 0) return
    if (step) buttons.at((at + step) % buttons.length)!.focus()
    else if (event.key === 'ArrowDown') buttons[at]!.click()
  }
  const shown = open && menus[open.index]
  return (
    <Box ref={bar} role="menubar" aria-label="Menu bar" onKeyDown={onKeyDown} sx={{ display: 'flex', flexShrink: 0 }}>
      {menus.map(({ label }, index) => (
        <ButtonBase
          key={label}
          disableRipple
          role="menuitem"
          aria-label={label}
          aria-haspopup="menu"
          aria-expanded={open?.index === index}
          tabIndex={index === 0 ? 0 : -1}
          onPointerDown={() => {
            if (!open) returnsTo.current = document.activeElement as HTMLElement | null
          }}
          onClick={(event) => {
            // Opened by key: the focus comes back to the button.
            if (event.detail === 0 && !open) returnsTo.current = event.currentTarget
            if (open?.index === index) close()
            else show(index)
          }}
          onPointerEnter={() => open && open.index !== index && show(index)}
          sx={buttonStyle}
        >
          {label === 'Menu' ? <MenuIcon sx={{ fontSize: 20 }} /> : label}
        </ButtonBase>
      ))}
      {shown && (
        <MenuPanel
          key={shown.label}
          label={shown.label}
          entries={shown.entries}
          anchor={open.anchor}
          actions={{ isTyping: open.isTyping, run, close, move: (step) => show(open.index + step) }}
        />
      )}
    </Box>
  )
}
