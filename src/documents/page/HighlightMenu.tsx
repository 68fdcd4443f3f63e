import Divider from '@mui/material/Divider'
import ListSubheader from '@mui/material/ListSubheader'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import { snapToWordBoundary } from '../../services/document/editor/textDrag.ts'
import { applyHighlighterSelection, retagHighlight } from '../../services/document/highlights/applyHighlighter.ts'
import { highlightAt, type HighlightRun } from '../../services/document/highlights/highlightRuns.ts'
import { withIntent } from '../../services/document/highlights/highlightTag.ts'
import { mapHighlightTypeToSlideRole } from '../../services/document/highlights/highlightTypes.ts'
import { listDesignRoles } from '../../services/projectFolder/library/roles/rolesRegistry.ts'

interface Opened {
  run: HighlightRun
  pos: number
  at: { left: number; top: number }
}

/** Opens with the other mouse button on a highlight. */
export function HighlightMenu({ editor }: { editor: Editor }) {
  const [opened, setOpened] = useState<Opened | null>(null)
  useEffect(() => {
    const { dom } = editor.view
    const open = (event: MouseEvent) => {
      const at = { left: event.clientX, top: event.clientY }
      const pos = editor.view.posAtCoords(at)?.pos ?? editor.state.selection.from
      const run = highlightAt(editor.state.doc, pos)
      if (!run) return
      event.preventDefault()
      event.stopPropagation()
      setOpened({ run, pos, at })
    }
    dom.addEventListener('contextmenu', open)
    return () => dom.removeEventListener('contextmenu', open)
  }, [editor])
  if (!opened) return null
  const { run, pos, at } = opened
  const item = (label: string, action: () => unknown, key = label) => (
    <MenuItem
      key={key}
      dense
      onClick={() => {
        setOpened(null)
        action()
      }}
    >
      {label}
    </MenuItem>
  )
  const again = { kind: 'settle', range: run, role: mapHighlightTypeToSlideRole(run.type) } as const
  const remove = () => editor.commands.setTextSelection(run) && applyHighlighterSelection(editor, 'remove')
  return (
    <Menu
      open
      anchorReference="anchorPosition"
      anchorPosition={at}
      onClose={() => setOpened(null)}
      sx={{ maxHeight: 440 }}
    >
      {run.type !== 'note' &&
        item('Make its slides again', () => editor.view.dispatch(withIntent(editor.state.tr, again)))}
      {run.type !== 'note' &&
        item('Start a new slide here', () => editor.commands.insertSlideBreak(snapToWordBoundary(editor.state, pos)))}
      {item('Remove highlight', remove)}
      <Divider />
      <ListSubheader sx={{ lineHeight: '28px', bgcolor: 'transparent', position: 'static' }}>Change to</ListSubheader>
      {listDesignRoles()
        .filter(({ id }) => id !== 'broadcast-mask')
        .map(({ id, label }) => item(label, () => retagHighlight(editor, run, id), id))}
    </Menu>
  )
}
