import Box from '@mui/material/Box'
import { angle, color, percent, pixels, toggle, type EffectParamDef } from '../../../fills/effectParams.ts'
import { generateUuid } from '../../../model/ids.ts'
import { shadowOffset, type ShadowEntry } from '../../../model/layerShadows.ts'
import { Caption, Hint, stackLook } from '../../../ui/fields/fieldLayout.tsx'
import { RowCard, useExpandedRows } from '../../../ui/fields/RowCard.tsx'
import { useListDrag } from '../../../ui/fields/useListDrag.ts'
import { currentLayer } from '../../properties/effects/editedLayer.ts'
import { ParamControls } from '../../properties/effects/ParamControls.tsx'
import { fillsOf } from '../../properties/layerPaint.ts'
import type { SectionProps } from '../../properties/section.ts'
import { AddButton } from '../../properties/SectionFrame.tsx'
import { scopedShadowList, type ShadowSide } from './scopedShadows.ts'

const seed = { color: '#000000', blur: 10, angle: 90, distance: 6, opacity: 0.6 }
const params: EffectParamDef[] = [
  color('color', 'Color', seed.color),
  pixels('blur', 'Blur', seed.blur),
  pixels('distance', 'Distance', seed.distance),
  angle('angle', 'Angle', seed.angle),
  { ...percent('opacity', 'Opacity', seed.opacity), shownTimes: 100 },
  toggle('inner', 'Inside', false),
]

/** An angle or a distance alone would overrule an offset given by X and Y. */
function byAngle(shadow: ShadowEntry) {
  const { x, y } = shadowOffset(shadow)
  return { angle: shadow.angle ?? (Math.atan2(y, x) * 180) / Math.PI, distance: shadow.distance ?? Math.hypot(x, y) }
}

function ShadowList({ side, layer, onChange, pushHistory }: SectionProps & { side: ShadowSide }) {
  const expanded = useExpandedRows()
  const write = (change: (list: ReturnType<typeof scopedShadowList>) => Record<string, unknown>, commit = true) => {
    onChange({ effects: change(scopedShadowList(currentLayer(layer).effects, side)) })
    if (commit) pushHistory()
  }
  const dragOf = useListDrag({
    onMove: (moved, target) => write((list) => list.reorderShadow(moved, target), false),
    onEnd: pushHistory,
  })
  const add = () => {
    const id = generateUuid()
    write((list) => list.addShadow(id, seed))
    expanded.open(id)
  }
  const rowOf = (shadow: ShadowEntry) => {
    const { id, enabled, inner } = shadow
    return (
      <RowCard
        key={id}
        {...expanded.propsOf(id)}
        label={inner ? 'Inner shadow' : 'Shadow'}
        menuLabel="Shadow"
        summary={`${Math.round(shadow.blur ?? 0)} px`}
        drag={dragOf(id)}
        isVisible={enabled}
        onToggleVisibility={() => write((list) => list.updateShadow(id, { enabled: !enabled }))}
        onDuplicate={() => write((list) => list.duplicateShadow(id))}
        onDelete={() => write((list) => list.removeShadow(id))}
      >
        <ParamControls
          params={params}
          values={{ ...shadow, ...byAngle(shadow) }}
          onChange={(patch) => write((list) => list.updateShadow(id, { ...byAngle(shadow), ...patch }), false)}
          onCommit={pushHistory}
        />
      </RowCard>
    )
  }
  const name = side === 'glyph' ? 'letters' : 'box'
  return (
    <Box role="group" aria-label={`Shadows of the ${name}`} sx={stackLook}>
      <Caption>{`Of the ${name}`}</Caption>
      {scopedShadowList(layer.effects, side).shadows.toReversed().map(rowOf)}
      <AddButton name={`Add a shadow to the ${name}`} onClick={add}>
        Shadow
      </AddButton>
    </Box>
  )
}

/** A text may throw several shadows, and so may what is painted behind it. */
export default function TextShadowsSection(props: SectionProps) {
  const { layer } = props
  const hasBox =
    fillsOf(layer).some(({ scope = 'glyph' }) => scope !== 'glyph') ||
    scopedShadowList(layer.effects, 'box').shadows.length > 0
  return (
    <>
      <ShadowList side="glyph" {...props} />
      {hasBox ? (
        <ShadowList side="box" {...props} />
      ) : (
        <Hint>A fill that applies to the text box can throw a shadow too.</Hint>
      )}
    </>
  )
}
