import type { ComponentType } from 'react'
import {
  adjustmentIds,
  getAdjustment,
  withAdjustment,
  type Adjustment,
  type AdjustmentId,
} from '../../../layers/adjustments.ts'
import type { SectionProps } from '../section.ts'
import { adjustmentIcons } from './adjustmentIcons.tsx'
import { adjustmentKinds, startAdjustment } from './adjustmentKinds.ts'
import { AdjustmentPicker } from './AdjustmentPicker.tsx'
import { RowCard, useExpandedRows } from '../../../ui/fields/RowCard.tsx'
import { CurvesEditor } from './CurvesEditor.tsx'
import { currentLayer, patched } from './editedLayer.ts'
import { ParamControls } from './ParamControls.tsx'
import { GradientMapEditor, LevelsEditor, type ToneEditorProps } from './toneEditors.tsx'

const editors: Partial<Record<AdjustmentId, ComponentType<ToneEditorProps>>> = {
  levels: LevelsEditor,
  curves: CurvesEditor,
  gradientMap: GradientMapEditor,
}

export default function AdjustmentsSection({ layer, onChange, pushHistory }: SectionProps) {
  const expanded = useExpandedRows()
  const write = (id: AdjustmentId, adjustment: Adjustment | null) => {
    onChange(withAdjustment(currentLayer(layer), id, adjustment))
    pushHistory()
  }
  const addAdjustment = (id: AdjustmentId) => {
    write(id, startAdjustment(id, getAdjustment(layer, id)))
    expanded.open(id)
  }
  const rowOf = (id: AdjustmentId) => {
    const values = getAdjustment(layer, id)
    if (!values) return null
    const { label, params } = adjustmentKinds[id]
    const Editor = editors[id]
    const change = (patch: Adjustment) => {
      const now = currentLayer(layer)
      onChange(withAdjustment(now, id, patched(getAdjustment(now, id), { ...patch, enabled: true })))
    }
    const editor = { values, onChange: change, onCommit: pushHistory }
    const onToggle = (enabled: boolean) => write(id, { ...startAdjustment(id), ...values, enabled })
    return (
      <RowCard
        key={id}
        label={label}
        menuLabel="Adjustment"
        icon={adjustmentIcons[id]}
        isVisible={!!values.enabled}
        onToggleVisibility={() => onToggle(!values.enabled)}
        onDelete={() => write(id, null)}
        {...expanded.propsOf(id)}
      >
        {Editor ? <Editor layerId={layer.id} {...editor} /> : <ParamControls params={params} {...editor} />}
      </RowCard>
    )
  }
  return (
    <>
      {adjustmentIds.map(rowOf)}
      <AdjustmentPicker
        offered={adjustmentIds.filter((id) => !getAdjustment(layer, id)?.enabled)}
        onSelect={addAdjustment}
      />
    </>
  )
}
