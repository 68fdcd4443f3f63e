import AutoAwesomeOutlined from '@mui/icons-material/AutoAwesomeOutlined'
import type { ColorStop } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { overlayStopsOf, type OverlayStop } from '../../../layers/overlayStyles.ts'
import { GradientStopBar } from '../../../ui/colors/GradientStopBar.tsx'
import { AddMenuButton } from '../../../ui/fields/AddMenuButton.tsx'
import { RowCard, useExpandedRows } from '../../../ui/fields/RowCard.tsx'
import { currentLayer } from './editedLayer.ts'
import { ParamControls, type EditorProps } from './ParamControls.tsx'
import {
  createLayerStyleDefaults,
  enabledField,
  removeLayerStyle,
  getLayerStyleOpacity,
  hasLayerStyle,
  shownStyles,
  styleKindsFor,
  styleLabels,
  styleParams,
  withLayerStyle,
  type LayerStyleKind,
} from './styleKinds.ts'

const pushHistory = () => useEditorStore.getState().pushHistory()
const changeStyles = (layer: Layer, change: (effects: Layer['effects']) => Layer['effects']) =>
  useEditorStore.getState().updateLayer(layer.id, { effects: change(currentLayer(layer).effects) })

function OverlayStops({ values, onChange, onCommit }: EditorProps) {
  const stops = overlayStopsOf(values).map(({ location, ...stop }) => ({ ...stop, offset: location / 100, opacity: 1 }))
  const stored = ({ offset, opacity: _none, ...stop }: ColorStop): OverlayStop => ({
    ...stop,
    location: Math.round(offset * 100),
  })
  return (
    <GradientStopBar
      stops={stops}
      hasOpacity={false}
      onChange={(next) => onChange({ gradientOverlayColors: next.map(stored) })}
      onCommit={onCommit}
    />
  )
}

interface RowProps {
  layer: Layer
  kind: LayerStyleKind
  isFlat: boolean
  isExpanded: boolean
  onToggleExpanded: () => void
}

function LayerStyleRow({ layer, kind, ...card }: RowProps) {
  const values = shownStyles(layer.effects)
  const isVisible = !!values[enabledField(kind)]
  const onChange = (patch: Record<string, unknown>) =>
    changeStyles(layer, (effects) => withLayerStyle(effects, kind, patch))
  const show = (isOn: boolean) => {
    // A stroke without a colour is not drawn.
    const isBlank = kind === 'stroke' && !values['stroke'] && !values['strokeColorRef']
    onChange({ ...(isBlank && createLayerStyleDefaults(kind)), [enabledField(kind)]: isOn })
    pushHistory()
  }
  const erase = () => {
    changeStyles(layer, (effects) => removeLayerStyle(effects, kind))
    pushHistory()
  }
  const editor = { values, onChange, onCommit: pushHistory }
  return (
    <RowCard
      {...{ ...card, isVisible }}
      label={styleLabels[kind]}
      menuLabel="Style"
      icon={<AutoAwesomeOutlined />}
      summary={`${Math.round(getLayerStyleOpacity(values, kind) * 100)}%`}
      onToggleVisibility={() => show(!isVisible)}
      onDelete={erase}
    >
      {kind === 'gradientOverlay' && <OverlayStops {...editor} />}
      <ParamControls
        {...editor}
        params={styleParams[kind]}
        values={{ gradientOverlayType: 'linear', ...values }}
        onSetNone={() => show(false)}
      />
    </RowCard>
  )
}

/** The rows of a layer's styles, and the button that adds one. `isFlat` as in a tree. */
export function useLayerStyleRows(layer: Layer, isFlat = false) {
  const expanded = useExpandedRows()
  const kinds = styleKindsFor(layer)
  const present = kinds.filter((kind) => hasLayerStyle(shownStyles(layer.effects), kind))
  const add = (kind: LayerStyleKind) => {
    changeStyles(layer, (effects) => withLayerStyle(effects, kind, createLayerStyleDefaults(kind)))
    pushHistory()
    expanded.open(kind)
  }
  const offers = kinds
    .filter((kind) => !present.includes(kind))
    .map((kind) => ({ key: kind, label: styleLabels[kind], choose: () => add(kind) }))
  return {
    rows: present.map((kind) => <LayerStyleRow key={kind} {...{ layer, kind, isFlat }} {...expanded.propsOf(kind)} />),
    addButton: <AddMenuButton label="Add style" rows={offers} />,
  }
}

export default function LayerStylesSection({ layer }: { layer: Layer }) {
  const { rows, addButton } = useLayerStyleRows(layer)
  return (
    <>
      {rows}
      {addButton}
    </>
  )
}
