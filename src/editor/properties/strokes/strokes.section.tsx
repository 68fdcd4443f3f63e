import { useEffect, useEffectEvent, useState } from 'react'
import type { BoxAdjust, FillScope, Stroke } from '../../../fills/fill.ts'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import type { PropertySection, SectionProps } from '../section.ts'
import { AddButton } from '../SectionFrame.tsx'
import {
  buildStrokesPatch,
  canHaveStrokes,
  duplicatedStroke,
  getLayerStrokes,
  isInScope,
  movedStroke,
  nextStroke,
  stackingOf,
  withStacking,
  type ScopeFilter,
} from './strokeEdits.ts'
import { StrokeRow } from './StrokeRow.tsx'

const stackings = [
  ['concentric', 'From edge'],
  ['outward', 'Stacked outward'],
] as const

/** The id of the stroke whose row is being dragged, until the pointer is let go anywhere. */
function useDraggedStroke(onEnd: () => void) {
  const [draggedId, setDraggedId] = useState<string | null>(null)
  const end = useEffectEvent(() => {
    setDraggedId(null)
    onEnd()
  })
  useEffect(() => {
    if (draggedId === null) return
    const watch = new AbortController()
    for (const name of ['pointerup', 'pointercancel', 'blur'])
      window.addEventListener(name, () => end(), { signal: watch.signal })
    return () => watch.abort()
  }, [draggedId])
  return [draggedId, setDraggedId] as const
}

export interface StrokesPanelProps extends SectionProps {
  /** Shows the strokes of a text's letters only, or those of its box only. */
  scopeFilter?: ScopeFilter
  /** Without a button of its own: the host adds a stroke by the function that it is handed. */
  embedded?: boolean
  onRegisterAdd?: (add: () => void) => void
  /** What a new stroke of a text's box lies on, and how far beyond it. */
  seedScope?: FillScope
  seedAdjust?: BoxAdjust | undefined
}

function StrokeRows(props: StrokesPanelProps & { openId: string | null; onOpen: (id: string | null) => void }) {
  const { layer, onChange, pushHistory, openId, onOpen, scopeFilter } = props
  const [draggedId, setDraggedId] = useDraggedStroke(pushHistory)
  const strokes = getLayerStrokes(layer)
  const shown = [...strokes.keys()].filter((at) => isInScope(strokes[at]!, scopeFilter))
  const draggedAt = strokes.findIndex(({ id }) => id === draggedId)
  const downwards = stackingOf(layer) === 'outward' ? 1 : -1
  const write = (next: Stroke[]) => onChange(buildStrokesPatch(layer, next))
  const choose = (next: Stroke[]) => {
    write(next)
    pushHistory()
  }
  const gripOf = (at: number, row: number) => ({
    place: downwards > 0 ? shown.length - row : row + 1,
    count: shown.length,
    onDragStart: () => setDraggedId(strokes[at]!.id),
    onStep: (rows: number) => {
      const to = shown[row + rows * downwards]
      if (to !== undefined) choose(movedStroke(strokes, at, to))
    },
  })
  const rows = shown.map((at, row) => (
    <StrokeRow
      key={strokes[at]!.id}
      {...{ layer, stroke: strokes[at]!, pushHistory, scopeFilter }}
      onChange={(next) => write(strokes.with(at, next))}
      grip={shown.length > 1 ? gripOf(at, row) : null}
      isDragged={at === draggedAt}
      onDragOver={() => draggedAt >= 0 && at !== draggedAt && write(movedStroke(strokes, draggedAt, at))}
      isOpen={strokes[at]!.id === openId}
      onToggleOpen={() => onOpen(strokes[at]!.id === openId ? null : strokes[at]!.id)}
      onDuplicate={() => choose(duplicatedStroke(strokes, at))}
      onDelete={() => choose(strokes.toSpliced(at, 1))}
    />
  ))
  return downwards > 0 ? rows : rows.toReversed()
}

export function StrokesPanel(props: StrokesPanelProps) {
  const { layer, onChange, pushHistory, scopeFilter, embedded, onRegisterAdd, seedScope = 'box', seedAdjust } = props
  const [openId, setOpenId] = useState<string | null>(null)
  const add = () => {
    const ofBox = { scope: seedScope, ...(seedAdjust && { adjust: seedAdjust }) }
    const stroke = nextStroke(layer, scopeFilter === 'box' ? ofBox : {})
    setOpenId(stroke.id)
    onChange(buildStrokesPatch(layer, [...getLayerStrokes(layer), stroke]))
    pushHistory()
  }
  const addLater = useEffectEvent(add)
  useEffect(() => onRegisterAdd?.(() => addLater()), [onRegisterAdd])
  const stack = (stacking: string) => {
    onChange(withStacking(layer, stacking))
    pushHistory()
  }
  return (
    <>
      {getLayerStrokes(layer).filter((stroke) => isInScope(stroke, scopeFilter)).length > 1 && (
        <SelectField label="Stacking" value={stackingOf(layer)} options={stackings} onChange={stack} />
      )}
      <StrokeRows {...props} openId={openId} onOpen={setOpenId} />
      {!embedded && (
        <AddButton name="Add stroke" onClick={add}>
          Stroke
        </AddButton>
      )}
    </>
  )
}

/** The strokes of a text's box stand beside the colour of the box. */
const OwnStrokes = (props: SectionProps) => (
  <StrokesPanel {...props} {...(props.layer.type === 'text' && { scopeFilter: 'glyph' })} />
)

export default {
  key: 'strokes',
  title: 'Strokes',
  order: 22,
  isOpenAtFirst: true,
  isFor: canHaveStrokes,
  Section: OwnStrokes,
} satisfies PropertySection
