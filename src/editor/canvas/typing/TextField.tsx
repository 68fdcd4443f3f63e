import { useEffect, useLayoutEffect, useRef, useState, type SyntheticEvent } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { layoutTextLayer } from '../../../renderer/text/layoutTextLayer.ts'
import { getTextLayerCssStyle } from '../../../renderer/text/textCss.ts'
import { getEffectiveFontSize, textBoxInsets, type TextLayer } from '../../../renderer/text/textLayout.ts'
import { ensureFontReady } from '../../../services/fonts/fontReadiness.ts'
import { layerFramePlacement } from '../layerFramePlacement.ts'
import { endEdit, endUnlessKept, formatSelection, noteSelection, readLanguages, writeWords } from './textBox.ts'
import { isEditable, shownWords } from './writeText.ts'

/** The field lies exactly over the letters, turned and mirrored as they are. */
function fieldStyle(layer: TextLayer, layers: Layer[], words: string, zoom: number) {
  const { inset } = textBoxInsets(layer)
  const { glyphOffset } = layoutTextLayer({ ...layer, text: { ...layer.text, content: words } })
  const { verticalAlign: _inPadding, ...look } = getTextLayerCssStyle(layer)
  // The picture leaves out the free space above the first line, which a page element always has.
  const start = inset.top + glyphOffset.y
  const lift = Math.min(0, start)
  const { height, ...box } = layerFramePlacement(layer, layers, zoom, lift)
  return {
    ...look,
    ...box,
    textAlign: look.textAlign as 'left',
    // More words than the box holds are shown below it, as on the slide, and don't push the first ones away.
    minHeight: height - lift * zoom,
    fieldSizing: 'content' as const,
    fontSize: getEffectiveFontSize(layer.text) * zoom,
    fontStyle: layer.text.fontStyle ?? 'normal',
    letterSpacing: (layer.text.letterSpacing ?? 0) * zoom,
    padding: [start - lift, inset.right, inset.bottom, inset.left].map((side) => `${side * zoom}px`).join(' '),
  }
}

/** Draws the field again once the letters' font is there. */
function useFont(layer: TextLayer): void {
  const [, redraw] = useState(0)
  const { fontFamily, fontWeight = 400, fontStyle } = layer.text
  useEffect(() => {
    let isCurrent = true
    const style = fontStyle === 'italic' ? 'italic' : 'normal'
    void ensureFontReady(fontFamily, fontWeight, style).then(() => isCurrent && redraw((count) => count + 1))
    return () => {
      isCurrent = false
    }
  }, [layer.id, fontFamily, fontWeight, fontStyle])
}

function useFormatWishes(layerId: string): void {
  const wanted = useEditorStore((state) => state.editorFormatCommand)
  useEffect(() => {
    if (!wanted) return
    useEditorStore.getState().setEditorFormatCommand(null)
    formatSelection(layerId, wanted)
  }, [layerId, wanted])
}

/** For words in several languages, and for letters that are drawn in another way than they are typed. */
export function TextField({ layer }: { layer: TextLayer }) {
  const field = useRef<HTMLTextAreaElement>(null)
  const layers = useEditorStore((state) => state.layers)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const active = useEditorStore((state) => readLanguages(state).active)
  const primary = useEditorStore((state) => readLanguages(state).primary)
  /** A half-typed letter of an input method, which is no text yet. */
  const [composed, setComposed] = useState<string | null>(null)
  useFont(layer)
  useFormatWishes(layer.id)
  useLayoutEffect(() => {
    field.current!.focus({ preventScroll: true })
    field.current!.select()
  }, [layer.id])
  const words = shownWords(layer.text, { active, primary })
  const { direction } = textBoxInsets(layer)
  const note = ({ currentTarget: { selectionStart, selectionEnd } }: SyntheticEvent<HTMLTextAreaElement>) =>
    noteSelection(layer, selectionStart ?? 0, selectionEnd ?? 0)
  return (
    <textarea
      ref={field}
      data-text-edit-overlay=""
      aria-label="Text on the slide"
      value={composed ?? words}
      readOnly={!isEditable(layer.text.content)}
      dir={direction}
      lang={layer.text['locale'] as string | undefined}
      spellCheck={false}
      autoCorrect="off"
      autoCapitalize="off"
      style={fieldStyle(layer, layers, words, zoom)}
      onChange={({ currentTarget: { value } }) => {
        if (composed === null) writeWords(layer.id, value)
        else setComposed(value)
      }}
      onCompositionStart={({ currentTarget: { value } }) => setComposed(value)}
      onCompositionEnd={({ currentTarget: { value } }) => {
        setComposed(null)
        writeWords(layer.id, value)
      }}
      onSelect={note}
      onKeyDown={(event) => {
        if (event.key === 'Escape' && !event.nativeEvent.isComposing) endEdit()
      }}
      onBlur={endUnlessKept}
    />
  )
}
