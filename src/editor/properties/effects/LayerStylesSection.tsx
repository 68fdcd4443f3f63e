import MenuItem from '@mui/material/MenuItem'
import { layerStyles } from '../../layers/layerStyles.ts'
import type { SectionProps } from '../section.ts'
import { AddButton } from './AddButton.tsx'
import { AdjustmentRow, useExpandedRows } from './AdjustmentRow.tsx'
import { currentLayer } from './editedLayer.ts'
import { ParamControls } from './ParamControls.tsx'
import {
  createLayerStyleDefaults,
  enabledField,
  eraseLayerStyle,
  getLayerStyleOpacity,
  hasLayerStyle,
  shownStyles,
  styleKindsFor,
  styleParams,
  withLayerStyle,
  type LayerStyleKind,
} from './styleKinds.ts'

type RowProps = SectionProps & { kind: LayerStyleKind; isExpanded: boolean; onExpand: () => void }

function LayerStyleRow({ layer, kind, onChange, pushHistory, isExpanded, onExpand }: RowProps) {
  const values = shownStyles(layer.effects)
  const change = (patch: Record<string, unknown>) =>
    onChange({ effects: withLayerStyle(currentLayer(layer).effects, kind, patch) })
  const toggle = (isOn: boolean) => {
    // A stroke without a colour is not drawn.
    const isBlank = kind === 'stroke' && !values['stroke'] && !values['strokeColorRef']
    change({ ...(isBlank && createLayerStyleDefaults(kind)), [enabledField(kind)]: isOn })
    pushHistory()
  }
  const erase = () => {
    onChange({ effects: eraseLayerStyle(layer.effects, kind) })
    pushHistory()
  }
  return (
    <AdjustmentRow
      label={layerStyles[kind]}
      note={`${Math.round(getLayerStyleOpacity(values, kind) * 100)}%`}
      enabled={!!values[enabledField(kind)]}
      onToggle={toggle}
      onDelete={erase}
      {...{ isExpanded, onExpand }}
    >
      <ParamControls params={styleParams[kind]} values={values} onChange={change} onCommit={pushHistory} />
    </AdjustmentRow>
  )
}

export default function LayerStylesSection(props: SectionProps) {
  const { layer, onChange, pushHistory } = props
  const expanded = useExpandedRows()
  const kinds = styleKindsFor(layer)
  const present = kinds.filter((kind) => hasLayerStyle(shownStyles(layer.effects), kind))
  const add = (kind: LayerStyleKind) => {
    onChange({ effects: withLayerStyle(layer.effects, kind, createLayerStyleDefaults(kind)) })
    pushHistory()
    expanded.open(kind)
  }
  const rows = (close: () => void) =>
    kinds.map((kind) => (
      <MenuItem
        key={kind}
        disabled={present.includes(kind)}
        onClick={() => {
          close()
          add(kind)
        }}
      >
        {layerStyles[kind]}
      </MenuItem>
    ))
  return (
    <>
      {present.map((kind) => (
        <LayerStyleRow key={kind} kind={kind} {...props} {...expanded.propsOf(kind)} />
      ))}
      <AddButton label="Add style" rows={rows} />
    </>
  )
}
