import Box from '@mui/material/Box'
import Divider from '@mui/material/Divider'
import { useLayoutEffect, useRef, useState, type FocusEvent, type KeyboardEvent } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { CommandRow, SubMenuRow, type MenuActions } from './MenuRows.tsx'
import type { ShownEntry } from './menuModel.ts'

interface PanelProps {
  label: string
  entries: ShownEntry[]
  anchor: DOMRect
  takesFocus?: boolean
  /** Given for a menu inside another: back to the entry that opened it. */
  back?: () => void
  actions: MenuActions
}
const edgePx = 8

/** Beside or below its anchor, but always inside the window. */
function usePlace(anchor: DOMRect, isInner: boolean, takesFocus: boolean) {
  const panel = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState<{ left: number; top: number } | null>(null)
  useLayoutEffect(() => {
    const { offsetWidth: width, offsetHeight: height } = panel.current!
    const wanted = isInner ? anchor.right - 2 : anchor.left
    const isOut = wanted + width > innerWidth - edgePx
    const left = !isOut ? wanted : isInner ? anchor.left - width + 2 : innerWidth - edgePx - width
    // One that is too long scrolls: moved up, it would cover the bar that it hangs from.
    const top = isInner ? Math.min(anchor.top - 5, innerHeight - edgePx - height) : anchor.bottom + 2
    setPlace({ left: Math.max(edgePx, left), top: Math.max(edgePx, top) })
  }, [anchor, isInner])
  const isPlaced = place !== null
  useLayoutEffect(() => {
    // A hidden row takes no focus.
    if (isPlaced && takesFocus)
      panel.current!.querySelector<HTMLElement>('[role^=menuitem]')?.focus({ preventScroll: true })
  }, [isPlaced, takesFocus])
  return { panel, place }
}

/** Up, down, first, last, or the next row with this first letter. */
function focusByKey(panel: HTMLElement, key: string): boolean {
  const rows = Array.from(panel.querySelectorAll<HTMLElement>(':scope > [role^=menuitem]'))
  const at = rows.indexOf(document.activeElement as HTMLElement)
  const startsWithKey = (row: HTMLElement) => row.textContent!.toLowerCase().startsWith(key.toLowerCase())
  const byName: Record<string, HTMLElement | undefined> = {
    ArrowDown: rows[(at + 1) % rows.length],
    ArrowUp: rows.at(at <= 0 ? -1 : at - 1),
    Home: rows[0],
    End: rows.at(-1),
  }
  const byLetter = () => [...rows.slice(at + 1), ...rows.slice(0, at + 1)].find(startsWithKey)
  const next = byName[key] ?? (key.length === 1 && key !== ' ' ? byLetter() : undefined)
  next?.focus()
  return next !== undefined
}

interface Inner {
  entry: ShownEntry & { kind: 'menu' }
  row: HTMLElement
  takesFocus: boolean
}

export function MenuPanel({ label, entries, anchor, takesFocus = true, back, actions }: PanelProps) {
  const { panel, place } = usePlace(anchor, back !== undefined, takesFocus)
  const [inner, setInner] = useState<Inner | null>(null)
  const state = useEditorStore()
  const leaveInner = () => {
    inner?.row.focus()
    setInner(null)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // Panels lie inside each other: the innermost answers.
    event.stopPropagation()
    const row = event.target as HTMLElement
    const opensMenu = row.getAttribute('aria-haspopup') === 'menu'
    if (event.key === 'Escape') (back ?? actions.close)()
    else if (event.key === 'Tab') actions.close()
    else if (event.key === 'ArrowLeft') (back ?? (() => actions.move(-1)))()
    else if (event.key === 'ArrowRight' && !opensMenu) actions.move(1)
    else if (event.key === 'ArrowRight' || event.key === 'Enter' || event.key === ' ') row.click()
    else if (!focusByKey(panel.current!, event.key)) return
    event.preventDefault()
  }
  const onFocus = (event: FocusEvent<HTMLElement>) => {
    // On another row: what the last one opened is no longer wanted.
    if (inner && event.target !== inner.row && event.target.parentElement === panel.current) setInner(null)
  }
  return (
    <Box
      ref={panel}
      role="menu"
      aria-label={label}
      onKeyDown={onKeyDown}
      onFocus={onFocus}
      sx={{
        position: 'fixed',
        zIndex: 'modal',
        left: place?.left ?? 0,
        top: place?.top ?? 0,
        visibility: place ? 'visible' : 'hidden',
        minWidth: 200,
        maxHeight: `calc(100vh - ${edgePx + (back ? edgePx : anchor.bottom + 2)}px)`,
        overflowY: 'auto',
        py: '4px',
        color: 'var(--text-primary)',
        bgcolor: 'var(--bg-paper)',
        border: '1px solid var(--border-default)',
        borderRadius: 'var(--radius-lg)',
        boxShadow: 'var(--shadow-dropdown)',
      }}
    >
      {entries.map((entry, index) => {
        if (entry.kind === 'line') return <Divider key={`line-${index}`} role="separator" sx={{ my: '4px' }} />
        if (entry.kind === 'command')
          return <CommandRow key={entry.command.id} {...entry} state={state} actions={actions} />
        const open = (row: HTMLElement, focuses: boolean) => setInner({ entry, row, takesFocus: focuses })
        return <SubMenuRow key={entry.label} label={entry.label} isOpen={inner?.entry === entry} open={open} />
      })}
      {inner && (
        <MenuPanel
          key={inner.entry.label}
          label={inner.entry.label}
          entries={inner.entry.entries}
          anchor={inner.row.getBoundingClientRect()}
          takesFocus={inner.takesFocus}
          back={leaveInner}
          actions={actions}
        />
      )}
    </Box>
  )
}
