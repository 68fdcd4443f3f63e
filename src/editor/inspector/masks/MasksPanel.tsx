import ContentPaste from '@mui/icons-material/ContentPaste'
import { contentSize } from '../../../hooks/editorStore/maskEdits.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { AddMenuButton } from '../../../ui/fields/AddMenuButton.tsx'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { useExpandedRows } from '../../../ui/fields/RowCard.tsx'
import { moveEntry, useListDrag } from '../../../ui/fields/useListDrag.ts'
import { currentLayer } from '../../properties/effects/editedLayer.ts'
import { pickMedia } from '../../properties/pickMedia.ts'
import type { SectionProps } from '../../properties/section.ts'
import { beginPainting, maskIcons, MaskRow } from './MaskRow.tsx'

const { getState } = useEditorStore
/** A menu of hundreds would help nobody. */
const mostOutlines = 12

function addPainted({ id }: Layer): string {
  const maskId = getState().addBrushMaskV2(id)
  getState().setMaskBrushSettings({ mode: 'hide' })
  beginPainting(id, maskId)
  return maskId
}
function addGradient(layer: Layer): string | null {
  const { width, height } = contentSize(getState, layer)
  const ends = { start: { x: width / 2, y: 0 }, end: { x: width / 2, y: height } }
  return getState().addGradientMaskV2(layer.id, { type: 'linear', ...ends, startValue: 1, endValue: 0 })
}
async function addImage({ id }: Layer): Promise<string | null> {
  const picked = await pickMedia('image')
  return picked && getState().addTextureMaskV2(id, picked.src, picked.assetHash)
}

function AddMaskButton({ layer, onAdded }: { layer: Layer; onAdded: (maskId: string) => void }) {
  const hasCopy = useEditorStore((state) => state.copiedMask !== null)
  const outlines = useEditorStore((state) => state.layers)
    .filter(({ id, type, tier }) => id !== layer.id && (type === 'shape' || type === 'vector') && tier !== 'background')
    .toSorted((one, other) => Math.abs(one.zIndex - layer.zIndex) - Math.abs(other.zIndex - layer.zIndex))
  const row = (
    key: string,
    label: string,
    icon: React.ReactNode,
    add: (layer: Layer) => Promise<string | null> | string | null,
  ) => ({
    key,
    label,
    icon,
    choose: async () => {
      const maskId = await add(layer)
      if (maskId) onAdded(maskId)
    },
  })
  const rows = [
    row('brush', 'Painted mask', maskIcons.brush, addPainted),
    row('gradient', 'Gradient mask', maskIcons.gradient, addGradient),
    row('texture', 'Image mask…', maskIcons.texture, addImage),
    row('ink', 'Ink bleed', maskIcons['ink-bleed'], ({ id }) => getState().addInkBleedMaskV2(id)),
    ...outlines
      .slice(0, mostOutlines)
      .map((shape) =>
        row(shape.id, `Shape of “${shape.name}”`, maskIcons.shape, ({ id }) => getState().addShapeMaskV2(id, shape.id)),
      ),
    ...(hasCopy ? [row('paste', 'Paste mask', <ContentPaste />, ({ id }) => getState().pasteMaskV2(id))] : []),
  ]
  return <AddMenuButton label="Add mask" rows={rows} />
}

/** What hides parts of a layer. The last to act stands on top. */
export default function MasksPanel({ layer, onChange, pushHistory }: SectionProps) {
  const expanded = useExpandedRows()
  const dragOf = useListDrag({
    onMove: (movedId, targetId) => onChange({ masks: moveEntry(currentLayer(layer).masks ?? [], movedId, targetId) }),
    onEnd: pushHistory,
  })
  const { masks = [] } = layer
  return (
    <>
      {masks.toReversed().map((mask) => (
        <MaskRow
          key={mask.id}
          layer={layer}
          mask={mask}
          card={{ ...expanded.propsOf(mask.id), drag: dragOf(mask.id) }}
        />
      ))}
      {!masks.length && <Hint>A mask hides parts of the layer without erasing them.</Hint>}
      <AddMaskButton layer={layer} onAdded={expanded.open} />
    </>
  )
}
