import Divider from '@mui/material/Divider'
import MenuItem from '@mui/material/MenuItem'
import MenuList from '@mui/material/MenuList'
import Paper from '@mui/material/Paper'
import Popper from '@mui/material/Popper'
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import type { TextEdit } from '../../../ui/commands/command.ts'
import { editText } from '../../commands/textEditing.ts'
import { wordAtCaret } from './wordAtCaret.ts'
import { onKeys } from '../../../ui/keys/keyRouter.ts'

export interface TextMenuRequest {
  /** Null for words that are only selected. */
  field: HTMLElement | null
  x: number
  y: number
  timeStamp: number
}
interface Row {
  label: string
  run: () => unknown
  isOff?: boolean
  startsGroup?: boolean
}

const edit = (label: string, kind: TextEdit, more?: Partial<Row>): Row => ({
  label,
  run: () => editText(kind),
  ...more,
})
function editRows(field: HTMLElement | null): Row[] {
  if (!field) return [edit('Copy', 'copy')]
  const isOff = !getSelection()?.toString()
  return [
    edit('Undo', 'undo', { startsGroup: true }),
    edit('Redo', 'redo'),
    edit('Cut', 'cut', { isOff, startsGroup: true }),
    edit('Copy', 'copy', { isOff }),
    edit('Paste', 'paste'),
    edit('Select All', 'selectAll'),
  ]
}
async function listRows(field: HTMLElement | null): Promise<Row[]> {
  const word = field && wordAtCaret(field)
  const better = word ? await globalThis.desktopAPI!.suggestSpellings(word.text).catch(() => []) : []
  return [...better.map((label) => ({ label, run: () => word!.replaceWith(label) })), ...editRows(field)]
}

/** It never takes the focus: many fields end their editing when they lose it. */
export function TextMenu({ field, x, y, onClose }: TextMenuRequest & { onClose: () => void }) {
  const [rows, setRows] = useState<Row[] | null>(null)
  const [at, setAt] = useState(-1)
  const paper = useRef<HTMLDivElement>(null)
  const anchor = useMemo(() => ({ getBoundingClientRect: () => new DOMRect(x, y) }), [x, y])
  const choose = (row: Row | undefined) => {
    onClose()
    if (!row?.isOff) void row?.run()
  }
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    const isOwn = rows !== null && (step !== undefined || event.key === 'Enter' || event.key === 'Escape')
    if (rows && step) setAt((Math.max(at, -step) + step + rows.length) % rows.length)
    else choose(event.key === 'Enter' ? rows?.[at] : undefined)
    return isOwn
  })
  const onPress = useEffectEvent((event: Event) => {
    if (event.target instanceof Node && paper.current?.contains(event.target)) event.stopImmediatePropagation()
    else onClose()
  })
  useEffect(() => {
    const ended = new AbortController()
    const options = { capture: true, signal: ended.signal }
    void listRows(field).then(setRows)
    ended.signal.addEventListener('abort', onKeys('overlay', onKey))
    for (const name of ['pointerdown', 'wheel', 'blur']) addEventListener(name, onPress, options)
    return () => ended.abort()
  }, [field])
  if (!rows) return null
  return (
    <Popper open anchorEl={anchor} placement="bottom-start" role="presentation" sx={{ zIndex: 'tooltip' }}>
      <Paper
        ref={paper}
        variant="outlined"
        onMouseDown={(event) => event.preventDefault()}
        sx={{ minWidth: 160, boxShadow: 'var(--shadow-dropdown)' }}
      >
        <MenuList dense aria-label="Text" sx={{ py: 0.25 }}>
          {rows.flatMap((row, index) => [
            index > 0 && row.startsGroup && <Divider key={`line ${index}`} />,
            <MenuItem key={index} disabled={row.isOff} selected={index === at} onClick={() => choose(row)}>
              {row.label}
            </MenuItem>,
          ])}
        </MenuList>
      </Paper>
    </Popper>
  )
}
