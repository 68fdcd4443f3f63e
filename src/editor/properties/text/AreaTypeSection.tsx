import { flattenPathData } from '../../../geometry/pathTools.ts'
import { boundsOfPoints } from '../../../geometry/transform.ts'
import { layoutFields, type TextAreaShape } from '../../../renderer/text/textLayout.ts'
import { CommitTextField } from '../../../ui/fields/CommitTextField.tsx'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { thenStep, type SectionProps } from '../section.ts'

const kinds = Object.entries({ ellipse: 'Ellipse', polygon: 'Polygon', star: 'Star', path: 'Custom path' })

const firstShapes: Record<string, Omit<TextAreaShape, 'kind'>> = {
  polygon: { sides: 6 },
  star: { points: 5, innerRadius: 0.5 },
  path: { pathData: 'M50 0 L100 50 L50 100 L0 50 Z', originalBounds: { width: 100, height: 100 } },
}

/** A path is stretched from the room that it takes to the text's box. */
function pathShape(pathData: string): Partial<TextAreaShape> {
  const { x, y, width, height } = boundsOfPoints(
    (flattenPathData(pathData) ?? []).map(([across, down]) => ({ x: across, y: down })),
  )
  return { pathData, ...(width > 0 && height > 0 && { originalBounds: { width: x + width, height: y + height } }) }
}

export default function AreaTypeSection({ layer, onTextChange, pushHistory }: SectionProps) {
  const { enabled = false, shape = { kind: 'ellipse' } } = layoutFields(layer.text!).area ?? {}
  const setShape = (next: TextAreaShape) => onTextChange({ area: { enabled: true, shape: next } })
  const write = (change: Partial<TextAreaShape>) => setShape({ ...shape, ...change })
  const count = (key: 'sides' | 'points', label: string) => (
    <NumberField
      label={label}
      min={3}
      max={24}
      value={shape[key] ?? firstShapes[shape.kind]![key]!}
      onChange={(value) => write({ [key]: Math.round(value) })}
      onCommit={pushHistory}
    />
  )
  return (
    <>
      <InspectorCheckbox
        label="Flow inside shape"
        checked={enabled}
        onChange={thenStep((isOn) => (isOn ? setShape(shape) : onTextChange({ area: undefined })))}
      />
      {enabled && (
        <>
          <SelectField
            label="Shape"
            title="Shape of the area"
            value={shape.kind}
            options={kinds}
            onChange={thenStep((kind: string) => setShape({ kind, ...firstShapes[kind] }))}
          />
          {shape.kind === 'polygon' && count('sides', 'Sides')}
          {shape.kind === 'star' && count('points', 'Points')}
          {shape.kind === 'star' && (
            <NumberField
              label="Inner Radius"
              min={0.05}
              max={0.95}
              step={0.05}
              decimals={2}
              value={shape.innerRadius ?? 0.5}
              onChange={(innerRadius) => write({ innerRadius })}
              onCommit={pushHistory}
            />
          )}
          {shape.kind === 'path' && (
            <CommitTextField
              label="SVG Path Data"
              multiline
              value={shape.pathData ?? ''}
              onChange={(pathData) => write(pathShape(pathData))}
              onCommit={pushHistory}
            />
          )}
          <Hint>Lines re-break to fit the shape at each height. Center align follows the shape most faithfully.</Hint>
        </>
      )}
    </>
  )
}
