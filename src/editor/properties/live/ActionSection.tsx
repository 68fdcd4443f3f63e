import CloseIcon from '@mui/icons-material/Close'
import type { LayerPatch } from '../../../hooks/editorStore/layerPatch.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import type { Layer, TextRecord } from '../../../layers/layer.ts'
import { ActionField, emptyAction } from '../../../ui/actions/ActionBindingRow.tsx'
import { FieldButton } from '../../../ui/fields/FieldButton.tsx'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import type { SectionProps } from '../section.ts'

const labelOf = (layer: Layer): TextRecord => ({
  ...createTextLayer(0, 0, 'Button', [], '#ffffff').text!,
  fontSize: Math.round(Math.min(64, layer.height * 0.4)),
  fontWeight: 600,
  align: 'center',
})

/** Makes a shape a button. */
export default function ActionSection({ layer, onChange, pushHistory }: SectionProps) {
  const write = (patch: LayerPatch) => {
    onChange(patch as Partial<Layer>)
    pushHistory()
  }
  const remove = layer.action && (
    <FieldButton
      name="Remove action"
      isDestructive
      onClick={() => write({ action: undefined, ...(layer.type === 'shape' && { text: undefined }) })}
    >
      <CloseIcon />
    </FieldButton>
  )
  return (
    <>
      <ActionField
        action={{ ...emptyAction, ...layer.action }}
        after={remove}
        onChange={(action) => write({ action, text: layer.text ?? labelOf(layer) })}
      />
      <Hint>{layer.action ? 'Try it in Interact mode (I).' : 'With an action, the shape becomes a button.'}</Hint>
    </>
  )
}
