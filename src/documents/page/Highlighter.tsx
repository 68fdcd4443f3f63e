import Box from '@mui/material/Box'
import type { Editor } from '@tiptap/core'
import { useEffect, useRef } from 'react'
import { isInDialog, onKeys } from '../../ui/keys/keyRouter.ts'
import { nameOfKey } from '../../ui/keys/chords.ts'
import { toastService } from '../../services/app/toastService.ts'
import { applyHighlighterSelection } from '../../services/document/highlights/applyHighlighter.ts'
import {
  highlightColor,
  highlightLabel,
  highlightTypes,
  type HighlightType,
} from '../../services/document/highlights/highlightTypes.ts'
import { setActiveHighlighter, useDocumentView } from '../documentView.ts'

export function highlightSelection(editor: Editor, tool: HighlightType): void {
  const detection = applyHighlighterSelection(editor, tool)
  if (detection) toastService.info(detection.toastMessage)
}

/** The editor hears of the selection a moment after the button is let go. */
const selectionSettlesMs = 10
function useHighlighterTool(editor: Editor, tool: HighlightType | null): void {
  useEffect(() => {
    if (!tool) return undefined
    let timer: ReturnType<typeof setTimeout> | undefined
    const onRelease = ({ detail: clicks }: MouseEvent) => {
      const { anchorNode, focusNode, isCollapsed } = getSelection()!
      const isInText = !isCollapsed && [anchorNode, focusNode].some((node) => editor.view.dom.contains(node))
      clearTimeout(timer)
      // A double click may be on its way to be a triple one.
      if (isInText) timer = setTimeout(() => highlightSelection(editor, tool), clicks === 2 ? 350 : selectionSettlesMs)
    }
    const onPress = () => clearTimeout(timer)
    document.addEventListener('mouseup', onRelease)
    document.addEventListener('mousedown', onPress)
    return () => {
      clearTimeout(timer)
      document.removeEventListener('mouseup', onRelease)
      document.removeEventListener('mousedown', onPress)
    }
  }, [editor, tool])
}

function takeHighlighterKey(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey, target } = event
  const { activeHighlighter } = useDocumentView.getState()
  if (isInDialog(target)) return false
  // The text gets it too: it may close a menu there.
  if (key === 'Escape') setActiveHighlighter(null)
  if (nameOfKey(event) !== 'h' || !ctrlKey || metaKey || altKey) return false
  const tools = [null, ...highlightTypes]
  const next = tools.at((tools.indexOf(activeHighlighter) + (shiftKey ? -1 : 1)) % tools.length) ?? null
  setActiveHighlighter(next)
  toastService.info(next ? `Highlighter: ${highlightLabel(next)}` : 'Highlighter off')
  return true
}

const cursorPx = 24
function HighlighterCursor({ editor, tool }: { editor: Editor; tool: HighlightType }) {
  const marker = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const follow = ({ type, target, clientX, clientY }: MouseEvent) => {
      const isOverText = type === 'mousemove' && editor.view.dom.contains(target as Node)
      Object.assign(marker.current!.style, {
        display: isOverText ? 'block' : 'none',
        translate: `${clientX}px ${clientY}px`,
      })
    }
    document.addEventListener('mousemove', follow)
    document.addEventListener('mouseleave', follow)
    return () => {
      document.removeEventListener('mousemove', follow)
      document.removeEventListener('mouseleave', follow)
    }
  }, [editor])
  const color = tool === 'remove' ? '#9aa0a6' : highlightColor(tool)
  return (
    <Box
      ref={marker}
      data-state={tool === 'remove' ? 'erase' : 'highlight'}
      sx={{
        display: 'none',
        position: 'fixed',
        top: -cursorPx / 2,
        left: -cursorPx / 2,
        width: cursorPx,
        height: cursorPx,
        borderRadius: '50%',
        bgcolor: color,
        border: `1px solid color-mix(in srgb, ${color} 55%, black)`,
        opacity: 0.55,
        pointerEvents: 'none',
        zIndex: 'tooltip',
      }}
    />
  )
}

/** While a tool is held, whatever is selected with the pointer takes its colour. */
export function Highlighter({ editor }: { editor: Editor }) {
  const tool = useDocumentView((view) => view.activeHighlighter)
  useHighlighterTool(editor, tool)
  useEffect(() => onKeys('mode', takeHighlighterKey), [])
  return tool && <HighlighterCursor editor={editor} tool={tool} />
}
