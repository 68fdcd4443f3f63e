import FormatAlignCenter from '@mui/icons-material/FormatAlignCenter'
import FormatAlignJustify from '@mui/icons-material/FormatAlignJustify'
import FormatAlignLeft from '@mui/icons-material/FormatAlignLeft'
import FormatAlignRight from '@mui/icons-material/FormatAlignRight'
import FormatBold from '@mui/icons-material/FormatBold'
import FormatItalic from '@mui/icons-material/FormatItalic'
import FormatLineSpacing from '@mui/icons-material/FormatLineSpacing'
import FormatListBulleted from '@mui/icons-material/FormatListBulleted'
import FormatListNumbered from '@mui/icons-material/FormatListNumbered'
import FormatUnderlined from '@mui/icons-material/FormatUnderlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import type { Editor } from '@tiptap/core'
import { useEditorState } from '@tiptap/react'
import { showKeys } from '../../ui/keys/chords.ts'
import {
  activeBlockStyle,
  applyBlockStyle,
  blockStyles,
  readToolbarFormatState,
} from '../../services/document/editor/blockStyles.ts'
import {
  highlightColor,
  highlightKeys,
  highlightLabel,
  highlightTypes,
  type HighlightType,
} from '../../services/document/highlights/highlightTypes.ts'
import { FontPicker } from '../../services/fonts/FontPicker.tsx'
import { setActiveHighlighter, useDocumentView } from '../documentView.ts'
import { highlightSelection } from '../page/Highlighter.tsx'
import { keepFocus, ToolbarGap, ToolbarRow, ToolButton, ToolChoice } from './toolbarParts.tsx'
import { ViewTools } from './ViewTools.tsx'

const numbers = (values: number[]) => values.map((value) => ({ value, label: String(value) }))
const fontSizes = numbers([12, 14, 16, 18, 20, 24, 28, 32, 40, 48])
const lineHeights = numbers([1, 1.15, 1.5, 2])
const alignments = [
  ['left', 'Align left', FormatAlignLeft],
  ['center', 'Align center', FormatAlignCenter],
  ['right', 'Align right', FormatAlignRight],
  ['justify', 'Justify', FormatAlignJustify],
] as const

function BlockStyleMenu({ editor }: { editor: Editor }) {
  const style = useEditorState({ editor, selector: () => activeBlockStyle(editor) })
  return (
    <ToolChoice
      label="Block style"
      width={116}
      value={style}
      options={blockStyles}
      onChange={(value) => applyBlockStyle(editor, value)}
    />
  )
}

function FormatTools({ editor }: { editor: Editor }) {
  const format = useEditorState({ editor, selector: () => readToolbarFormatState(editor) })
  const edit = () => editor.chain().focus()
  const setText = (attributes: object) => edit().setMark('textStyle', attributes).run()
  const setBlock = (attributes: object) =>
    edit().updateAttributes('paragraph', attributes).updateAttributes('heading', attributes).run()
  return (
    <>
      <BlockStyleMenu editor={editor} />
      <Box sx={{ width: 140, '& > button': { whiteSpace: 'nowrap', overflow: 'hidden' } }}>
        <FontPicker value={format.fontFamily} onChange={(fontFamily) => setText({ fontFamily })} />
      </Box>
      <ToolChoice
        label="Font size"
        value={format.fontSize}
        shown={format.fontSize}
        options={fontSizes}
        onChange={(size) => setText({ fontSize: `${size}px` })}
      />
      <ToolbarGap />
      <ToolButton label="Bold" Icon={FormatBold} isOn={format.isBold} onClick={() => edit().toggleBold().run()} />
      <ToolButton
        label="Italic"
        Icon={FormatItalic}
        isOn={format.isItalic}
        onClick={() => edit().toggleItalic().run()}
      />
      <ToolButton
        label="Underline"
        Icon={FormatUnderlined}
        isOn={format.isUnderline}
        onClick={() => edit().toggleUnderline().run()}
      />
      <ToolbarGap />
      {alignments.map(([textAlign, label, Icon]) => (
        <ToolButton
          key={textAlign}
          label={label}
          Icon={Icon}
          isOn={format.textAlign === textAlign}
          onClick={() => setBlock({ textAlign })}
        />
      ))}
      <ToolChoice
        label="Line spacing"
        value={format.lineHeight}
        shown={<FormatLineSpacing sx={{ fontSize: 18 }} />}
        options={lineHeights}
        onChange={(height) => setBlock({ lineHeight: String(height) })}
      />
      <ToolbarGap />
      <ToolButton
        label="Bulleted list"
        Icon={FormatListBulleted}
        isOn={format.isBulletList}
        onClick={() => edit().toggleBulletList().run()}
      />
      <ToolButton
        label="Numbered list"
        Icon={FormatListNumbered}
        isOn={format.isOrderedList}
        onClick={() => edit().toggleOrderedList().run()}
      />
    </>
  )
}

function HighlighterButton({ editor, tool }: { editor: Editor; tool: HighlightType }) {
  const isHeld = useDocumentView((view) => view.activeHighlighter === tool)
  const keys = highlightKeys[tool]
  const press = () => {
    if (editor.state.selection.empty) setActiveHighlighter(isHeld ? null : tool)
    else highlightSelection(editor, tool)
  }
  const color = highlightColor(tool)
  return (
    <Button
      size="small"
      color="inherit"
      aria-pressed={isHeld}
      aria-label={tool === 'remove' ? 'Eraser' : `Highlight as ${highlightLabel(tool)}`}
      title={keys && showKeys(keys.replaceAll('-', '+'))}
      onMouseDown={keepFocus}
      onClick={press}
      sx={{
        minWidth: 0,
        gap: 0.75,
        px: 1,
        ...(isHeld && { bgcolor: 'action.selected', boxShadow: `inset 0 0 0 1px ${color}` }),
      }}
    >
      <Box sx={{ width: 12, height: 12, borderRadius: '50%', bgcolor: color }} />
      {highlightLabel(tool)}
    </Button>
  )
}

export function ProseToolbar({ editor }: { editor: Editor }) {
  const isSourceShown = useDocumentView((view) => view.isSourceShown)
  return (
    <>
      <ToolbarRow label="Formatting">
        {!isSourceShown && <FormatTools editor={editor} />}
        <ViewTools sourceName="Markdown" />
      </ToolbarRow>
      {!isSourceShown && (
        <ToolbarRow label="Highlighter">
          <Typography variant="caption" sx={{ px: 0.75, color: 'text.secondary' }}>
            Highlight as
          </Typography>
          {highlightTypes.map((tool) => (
            <HighlighterButton key={tool} editor={editor} tool={tool} />
          ))}
        </ToolbarRow>
      )}
    </>
  )
}
