import type { Stroke } from '../../../fills/fill.ts'
import { activeTrim } from '../../../geometry/shapePaths.ts'
import type { Layer } from '../../../layers/layer.ts'
import { strokeDash } from '../../../renderer/geometry/strokeSpec.ts'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { Pair } from '../SectionFrame.tsx'
import { textScopes } from '../layerPaint.ts'
import { lacksAnEdge, withEdgeFlipped, type ScopeFilter } from './strokeEdits.ts'
import { StrokeEdgesPicker } from './StrokeEdgesPicker.tsx'

export interface StrokeProps {
  layer: Layer
  stroke: Stroke
  /** Replaces the stroke, without an undo step. */
  onChange: (stroke: Stroke) => void
  pushHistory: () => void
  /** Of a text, whose list shows one side only: a stroke keeps to it. */
  scopeFilter?: ScopeFilter | undefined
}

const placements = [
  ['behind', 'Behind the fill'],
  ['front', 'In front of the fill'],
] as const
const joins = [
  ['round', 'Round'],
  ['miter', 'Sharp'],
  ['bevel', 'Cut'],
] as const
const caps = [
  ['round', 'Round'],
  ['butt', 'Flat'],
  ['square', 'Square'],
] as const

const isBoxLike = ({ type, shape }: Layer) =>
  type === 'frame' || (!!shape && ['rect', 'rounded-rect', 'square'].includes(shape.type) && !activeTrim(shape))

const editsOf = ({ stroke, onChange, pushHistory }: StrokeProps) => ({
  write: (patch: Partial<Stroke>) => onChange({ ...stroke, ...patch }),
  choose: (patch: Partial<Stroke>) => {
    onChange({ ...stroke, ...patch })
    pushHistory()
  },
})

function Dashes(props: StrokeProps) {
  const { stroke, pushHistory } = props
  const { write, choose } = editsOf(props)
  const dash = strokeDash(stroke)
  const firstLength = Math.max(6, Math.round(stroke.width * 3))
  return (
    <>
      <InspectorCheckbox
        label="Dashed"
        checked={dash !== null}
        onChange={(isOn) => choose({ dash: isOn ? { length: firstLength, gap: firstLength } : null })}
      />
      {dash && (
        <Pair>
          {(['length', 'gap'] as const).map((key) => (
            <NumberField
              key={key}
              label={`Dash ${key}`}
              shortLabel={key === 'gap' ? 'Gap' : 'Dash'}
              value={dash[key]}
              min={1}
              onChange={(value) => write({ dash: { ...dash, [key]: value } })}
              onCommit={pushHistory}
            />
          ))}
        </Pair>
      )}
    </>
  )
}

/** A group's stroke is a ring around its picture: it has neither corners nor dashes. */
function LineStyle(props: StrokeProps) {
  const { layer, stroke, onChange, pushHistory } = props
  const { choose } = editsOf(props)
  const hasEdges = isBoxLike(layer)
  return (
    <>
      <SelectField
        label="Corners"
        value={stroke.join ?? 'round'}
        options={joins}
        onChange={(join) => choose({ join })}
      />
      <SelectField label="Ends" value={stroke.cap ?? 'round'} options={caps} onChange={(cap) => choose({ cap })} />
      {!(hasEdges && lacksAnEdge(stroke.sides)) && <Dashes {...props} />}
      {hasEdges && (
        <StrokeEdgesPicker
          sides={stroke.sides}
          onFlip={(edge) => {
            onChange(withEdgeFlipped(stroke, edge))
            pushHistory()
          }}
        />
      )}
    </>
  )
}

/** What an opened row shows. */
export function StrokeDetails(props: StrokeProps) {
  const { layer, stroke, pushHistory, scopeFilter } = props
  const { write, choose } = editsOf(props)
  return (
    <>
      <Pair>
        <NumberField
          label="Stroke opacity"
          shortLabel="Opacity"
          endAdornment="%"
          value={Math.round((stroke.opacity ?? 1) * 100)}
          min={0}
          onChange={(percent) => write({ opacity: Math.min(100, percent) / 100 })}
          onCommit={pushHistory}
        />
        <NumberField
          label="Stroke offset"
          shortLabel="Offset"
          value={stroke.offset ?? 0}
          decimals={1}
          onChange={(offset) => write({ offset })}
          onCommit={pushHistory}
        />
      </Pair>
      {layer.type === 'text' && scopeFilter !== 'glyph' && (
        <SelectField
          label="Around"
          value={stroke.scope ?? 'glyph'}
          options={scopeFilter ? textScopes.filter(([scope]) => scope !== 'glyph') : textScopes}
          onChange={(scope) => choose({ scope })}
        />
      )}
      <SelectField
        label="Placement"
        value={stroke.placement === 'behind' ? 'behind' : 'front'}
        options={placements}
        onChange={(placement) => choose({ placement })}
      />
      {layer.type !== 'group' && <LineStyle {...props} />}
    </>
  )
}
