import { CommitTextField } from '../../../ui/fields/CommitTextField.tsx'
import { Pair } from '../../../ui/fields/fieldLayout.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { patched } from '../effects/editedLayer.ts'
import { thenStep, type SectionProps } from '../section.ts'

const shared = { center: 'Center', stretch: 'Stretch', scale: 'Scale' }
const across = Object.entries({ left: 'Left', right: 'Right', ...shared })
const down = Object.entries({ top: 'Top', bottom: 'Bottom', ...shared })
const limits = Object.entries({
  minWidth: 'Min Width',
  maxWidth: 'Max Width',
  minHeight: 'Min Height',
  maxHeight: 'Max Height',
})

/** How a layer follows when its frame, or the screen of a phone, has another size. */
export default function FluidLayoutSection({ layer, onChange, pushHistory }: SectionProps) {
  const constraints = { hMode: 'left', vMode: 'top', ...layer.constraints }
  const write = (change: Record<string, unknown>) => onChange({ constraints: patched(constraints, change) })
  const setLimit = (key: string, text: string) => {
    if (!text.trim()) write({ [key]: undefined })
    else if (Number.isFinite(Number(text)) && Number(text) >= 0) write({ [key]: Number(text) })
  }
  return (
    <>
      <SelectField
        label="Horizontal"
        value={constraints.hMode}
        options={across}
        onChange={thenStep((hMode: string) => write({ hMode }))}
      />
      <SelectField
        label="Vertical"
        value={constraints.vMode}
        options={down}
        onChange={thenStep((vMode: string) => write({ vMode }))}
      />
      <Pair>
        {limits.map(([key, label]) => (
          <CommitTextField
            key={key}
            label={label}
            isRightAligned
            value={String(constraints[key as 'hMode'] ?? '')}
            onChange={(text) => setLimit(key, text)}
            onCommit={pushHistory}
          />
        ))}
      </Pair>
    </>
  )
}
