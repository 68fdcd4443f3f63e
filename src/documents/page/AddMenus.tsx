import Add from '@mui/icons-material/Add'
import ImageOutlined from '@mui/icons-material/ImageOutlined'
import LabelOutlined from '@mui/icons-material/LabelOutlined'
import Language from '@mui/icons-material/Language'
import MenuBookOutlined from '@mui/icons-material/MenuBookOutlined'
import MovieOutlined from '@mui/icons-material/MovieOutlined'
import MusicNote from '@mui/icons-material/MusicNote'
import Splitscreen from '@mui/icons-material/Splitscreen'
import Button from '@mui/material/Button'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemIcon from '@mui/material/ListItemIcon'
import ListItemText from '@mui/material/ListItemText'
import Paper from '@mui/material/Paper'
import Popper, { type PopperProps } from '@mui/material/Popper'
import Typography from '@mui/material/Typography'
import type { Editor } from '@tiptap/core'
import type { Selection } from '@tiptap/pm/state'
import { useEditorState } from '@tiptap/react'
import { useEffect, useMemo, useState, type ReactNode } from 'react'
import {
  commandsFor,
  runSlashRow,
  selectSlashRow,
  slashMenuOf,
  type SlashCommand,
  type SlashQuery,
} from '../../services/document/editor/slashCommands.ts'
import type { EditorSession } from '../session/editorSession.ts'

const icons = {
  scripture: MenuBookOutlined,
  photo: ImageOutlined,
  video: MovieOutlined,
  website: Language,
  slideBreak: Splitscreen,
  sectionLabel: LabelOutlined,
  chord: MusicNote,
}

interface AtTextProps extends Pick<PopperProps, 'placement'> {
  editor: Editor
  pos: number
  offset: [along: number, away: number]
  children: ReactNode
}
/** Beside a place in the text, which keeps the cursor whatever is pressed here. */
function AtText({ editor, pos, offset, placement, children }: AtTextProps) {
  const anchor = useMemo(() => {
    const getBoundingClientRect = () => {
      if (editor.isDestroyed || pos > editor.state.doc.content.size) return new DOMRect()
      const { left, top, bottom } = editor.view.coordsAtPos(pos)
      return new DOMRect(left, top, 0, bottom - top)
    }
    return { getBoundingClientRect, contextElement: editor.view.dom }
  }, [editor, pos])
  return (
    <Popper
      open
      anchorEl={anchor}
      placement={placement}
      modifiers={[{ name: 'offset', options: { offset } }]}
      onMouseDown={(press) => press.preventDefault()}
      sx={{ zIndex: 'modal' }}
    >
      {children}
    </Popper>
  )
}

interface CommandListProps {
  commands: readonly SlashCommand[]
  selected?: number
  describe?: (command: SlashCommand) => string
  onHover?: (index: number) => void
  onChoose: (index: number) => void
  footer?: string
}
function CommandList({ commands, selected, describe, onHover, onChoose, footer }: CommandListProps) {
  return (
    <Paper role="listbox" aria-label="Add to the document" elevation={8} sx={{ minWidth: 260, maxWidth: 340, py: 0.5 }}>
      {commands.map((command, index) => {
        const Icon = icons[command.id]
        return (
          <ListItemButton
            key={command.id}
            dense
            role="option"
            aria-label={command.label}
            aria-selected={index === selected}
            selected={index === selected}
            onMouseMove={() => index !== selected && onHover?.(index)}
            onClick={() => onChoose(index)}
          >
            <ListItemIcon sx={{ minWidth: 34 }}>
              <Icon fontSize="small" />
            </ListItemIcon>
            <ListItemText
              primary={command.label}
              secondary={describe?.(command) ?? command.description}
              sx={{ my: 0 }}
            />
          </ListItemButton>
        )
      })}
      {footer && (
        <Typography variant="caption" component="p" sx={{ px: 2, pt: 0.5, color: 'text.secondary' }}>
          {footer}
        </Typography>
      )}
    </Paper>
  )
}

function secondLine({ items, arg, hasArg }: SlashQuery, { description, argHint }: SlashCommand): string {
  if (items.length > 1 || !argHint) return description
  return hasArg ? arg || argHint : `${description} — e.g. ${argHint}`
}

export function SlashCommandMenu({ session: { editor, runCommand } }: { session: EditorSession }) {
  const menu = useEditorState({ editor, selector: () => slashMenuOf(editor.state) })
  if (!menu) return null
  return (
    <AtText editor={editor} pos={menu.from} placement="bottom-start" offset={[0, 6]}>
      <CommandList
        commands={menu.items}
        selected={menu.selected}
        describe={(command) => secondLine(menu, command)}
        onHover={(index) => selectSlashRow(editor, index)}
        onChoose={(index) => runSlashRow(editor, index, runCommand)}
        footer="↑↓ to choose · Enter to insert · Esc to dismiss"
      />
    </AtText>
  )
}

/** Something can be added where the cursor stands at the end of a line. */
function addBubbleEligibility({ $from, empty }: Selection): boolean {
  const isAtEnd = empty && $from.parent.isTextblock && $from.parentOffset === $from.parent.content.size
  return isAtEnd && !$from.parent.type.spec.code
}
/** The cursor's position while something can be added there. */
function addBubblePosition({ state, isFocused, isEditable }: Editor): number | null {
  const isShown = addBubbleEligibility(state.selection) && isFocused && isEditable && !slashMenuOf(state)
  return isShown ? state.selection.from : null
}

/** From a key until the pointer moves. */
function useIsTyping(editor: Editor): boolean {
  const [isTyping, setTyping] = useState(false)
  useEffect(() => {
    const listening = new AbortController()
    const { signal } = listening
    editor.view.dom.addEventListener('keydown', () => setTyping(true), { signal })
    // Text that moves under a resting pointer counts as a move too.
    addEventListener('mousemove', ({ movementX, movementY }) => (movementX || movementY) && setTyping(false), {
      signal,
    })
    return () => listening.abort()
  }, [editor])
  return isTyping
}

function AddList({ session }: { session: EditorSession }) {
  const [isOpen, setOpen] = useState(false)
  const commands = commandsFor(session.surface)
  const choose = (index: number) => {
    const { id } = commands[index]!
    setOpen(false)
    if (id !== 'website') return session.runCommand(id, '')
    // It needs an address, which is typed behind the command.
    const space = session.editor.state.selection.$from.parentOffset ? ' ' : ''
    for (const text of [`${space}/`, 'website ']) session.editor.commands.insertContent({ type: 'text', text })
  }
  if (isOpen) return <CommandList commands={commands} onChoose={choose} />
  return (
    <Button
      size="small"
      variant="outlined"
      startIcon={<Add />}
      onClick={() => setOpen(true)}
      sx={{ py: 0, color: '#1a5fc4', borderColor: '#9db8e0', '&, &:hover': { bgcolor: '#ffffff' } }}
    >
      Add
    </Button>
  )
}

export function AddBubble({ session }: { session: EditorSession }) {
  const { editor } = session
  const pos = useEditorState({ editor, selector: () => addBubblePosition(editor) })
  const isTyping = useIsTyping(editor)
  if (pos === null || isTyping) return null
  return (
    <AtText editor={editor} pos={pos} placement="top-start" offset={[0, 8]}>
      <AddList key={pos} session={session} />
    </AtText>
  )
}
