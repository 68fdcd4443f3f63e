import { useEffect, useLayoutEffect, useRef, useState, type FocusEvent, type SyntheticEvent } from 'react'
import { combineMatrices, getLayerMatrix, layerPivot, applyMatrix } from '../../geometry/transform.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { layoutTextLayer } from '../../renderer/text/layoutTextLayer.ts'
import { getTextLayerCssStyle } from '../../renderer/text/textCss.ts'
import { getEffectiveFontSize, isTextLayer, textBoxInsets, type TextLayer } from '../../renderer/text/textLayout.ts'
import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'
import { LayerFrames } from './overlays/LayerFrames.tsx'
import { placeLayers } from './stage.ts'
import { isEditable, shownWords, typedPatch, type Languages } from './writeText.ts'

/** Going there doesn't end the typing: what is pressed there is meant for the text. */
const keepsEditing = [
  '.top-properties-bar',
  '.MuiPopover-root',
  '.MuiModal-root',
  '.MuiMenu-root',
  '[data-toolbar="floating"]',
  '[data-text-edit-overlay]',
  '[data-text-edit-richtext]',
].join()
const isKeepEditing = (element: EventTarget | null) => Boolean((element as Element | null)?.closest?.(keepsEditing))

function readLanguages(state: EditorState): Languages {
  const active = state.activeLanguageCode || 'en'
  const slide = state.slides.find(({ id }) => id === state.activeSlideId)
  return { active, primary: slide?.primaryLanguage || active }
}

/** The field lies exactly over the letters, turned and mirrored as they are. */
function fieldStyle(layer: TextLayer, layers: Layer[], words: string, zoom: number) {
  const placement = placeLayers(layers)
  const laid = placement.laidOut(layer)
  const holder = placement.holderMatrix(layer)
  const { inBox, onCanvas } = layerPivot(laid)
  const pivot = applyMatrix(holder, onCanvas)
  const [a, b, c, d] = combineMatrices(holder, getLayerMatrix(laid))
  const { inset } = textBoxInsets(layer)
  const { glyphOffset } = layoutTextLayer({ ...layer, text: { ...layer.text, content: words } })
  const { verticalAlign: _inPadding, ...look } = getTextLayerCssStyle(layer)
  // The picture leaves out the free space above the first line, which a page element always has.
  const start = inset.top + glyphOffset.y
  const lift = Math.min(0, start)
  return {
    ...look,
    textAlign: look.textAlign as 'left',
    left: (pivot.x - inBox.x) * zoom,
    top: (pivot.y - inBox.y + lift) * zoom,
    width: laid.width * zoom,
    // More words than the box holds are shown below it, as on the slide, and don't push the first ones away.
    minHeight: (laid.height - lift) * zoom,
    fieldSizing: 'content' as const,
    transform: `matrix(${a}, ${b}, ${c}, ${d}, 0, 0)`,
    transformOrigin: `${inBox.x * zoom}px ${(inBox.y - lift) * zoom}px`,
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

function writeWords(layerId: string, words: string): void {
  const state = useEditorStore.getState()
  const layer = state.layers.find(({ id }) => id === layerId)
  const patch = layer && typedPatch(layer, words, readLanguages(state))
  if (!patch) return
  state.updateLayer(layerId, patch)
  // No step ends while somebody types, and a crash must not take the words.
  state.triggerAutoSave()
}

function noteSelection({ id, text }: TextLayer, field: HTMLTextAreaElement): void {
  const { fontFamily, fontSize, fontWeight, fontStyle } = text
  useEditorStore.getState().setTextSelection({
    layerId: id,
    startIndex: field.selectionStart ?? 0,
    endIndex: field.selectionEnd ?? 0,
    granularity: 'character',
    formatting: {
      fontFamily: fontFamily || '',
      ...(typeof fontSize === 'number' && { fontSize }),
      fontWeight: Number(fontWeight) || 400,
      fontStyle: fontStyle === 'italic' ? 'italic' : 'normal',
    },
  })
}

const endEdit = () => useEditorStore.getState().endTextEdit()

function endUnlessKept(event: FocusEvent<HTMLTextAreaElement>): void {
  const field = event.currentTarget
  if (isKeepEditing(event.relatedTarget)) return
  // The element that takes the focus has it only then.
  requestAnimationFrame(() => {
    const { activeElement } = document
    if (field.isConnected && activeElement !== field && !isKeepEditing(activeElement)) endEdit()
  })
}

function Field({ layer }: { layer: TextLayer }) {
  const field = useRef<HTMLTextAreaElement>(null)
  const layers = useEditorStore((state) => state.layers)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const active = useEditorStore((state) => readLanguages(state).active)
  const primary = useEditorStore((state) => readLanguages(state).primary)
  /** A half-typed letter of an input method, which is no text yet. */
  const [composed, setComposed] = useState<string | null>(null)
  useFont(layer)
  useLayoutEffect(() => {
    field.current!.focus({ preventScroll: true })
    field.current!.select()
  }, [layer.id])
  const words = shownWords(layer.text, { active, primary })
  const { direction } = textBoxInsets(layer)
  const note = (event: SyntheticEvent<HTMLTextAreaElement>) => noteSelection(layer, event.currentTarget)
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

/** Where the words of the text that is being edited are typed. */
export function TextField() {
  const layer = useEditorStore((state) => state.layers.find(({ id }) => id === state.textEditTargetId))
  if (!layer || !isTextLayer(layer)) return null
  return (
    <>
      <LayerFrames layerIds={[layer.id]} mark="data-text-edit-frame" className="text-frame" />
      <Field key={layer.id} layer={layer} />
    </>
  )
}
