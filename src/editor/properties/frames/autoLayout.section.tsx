import type { FrameRecord } from '../../../layers/layer.ts'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import type { PropertySection, SectionProps } from '../section.ts'
import { Pair } from '../SectionFrame.tsx'

const layouts = [
  ['free', 'Free'],
  ['auto-row', 'Row'],
  ['auto-column', 'Column'],
  ['auto-grid', 'Grid'],
] as const
const places = [
  ['start', 'Start'],
  ['center', 'Center'],
  ['end', 'End'],
] as const
const primaries = [...places, ['space-between', 'Space between'], ['space-around', 'Space around']] as const
const crosses = [...places, ['stretch', 'Stretch']] as const

function editsOf({ layer, onChange, pushHistory }: SectionProps) {
  const write = (patch: Partial<FrameRecord>) => onChange({ frame: { ...layer.frame!, ...patch } })
  const choose = (patch: Partial<FrameRecord>) => {
    write(patch)
    pushHistory()
  }
  return { frame: { ...layer.frame } as Partial<FrameRecord>, write, choose }
}

function Arrangement(props: SectionProps) {
  const { frame, write, choose } = editsOf(props)
  const { top = 0, right = 0, bottom = 0, left = 0 } = frame.padding ?? {}
  const { primary = 'start', cross = 'start' } = frame.alignment ?? {}
  return (
    <>
      <Pair>
        <NumberField
          label="Gap"
          value={frame.gap ?? 0}
          min={0}
          onChange={(gap) => write({ gap })}
          onCommit={props.pushHistory}
        />
        <NumberField
          label="Padding"
          value={[right, bottom, left].every((side) => side === top) ? top : 0}
          min={0}
          onChange={(all) => write({ padding: { top: all, right: all, bottom: all, left: all } })}
          onCommit={props.pushHistory}
        />
      </Pair>
      <SelectField
        label="Primary alignment"
        value={primary}
        options={primaries}
        onChange={(next) => choose({ alignment: { primary: next, cross } })}
      />
      <SelectField
        label="Cross alignment"
        value={cross}
        options={crosses}
        onChange={(next) => choose({ alignment: { primary, cross: next } })}
      />
    </>
  )
}

function AutoLayoutSection(props: SectionProps) {
  const { frame, write, choose } = editsOf(props)
  const { layout = 'free', cornerRadius = 0, clipChildren = true } = frame
  return (
    <>
      <SelectField label="Layout" value={layout} options={layouts} onChange={(next) => choose({ layout: next })} />
      {layout !== 'free' && <Arrangement {...props} />}
      <NumberField
        label="Corner radius"
        value={cornerRadius}
        min={0}
        onChange={(next) => write({ cornerRadius: next })}
        onCommit={props.pushHistory}
      />
      <InspectorCheckbox
        label="Clip children to bounds"
        checked={clipChildren}
        onChange={(isOn) => choose({ clipChildren: isOn })}
      />
    </>
  )
}

export default {
  key: 'auto-layout',
  title: 'Auto layout',
  order: 10,
  isOpenAtFirst: true,
  isFor: ({ type }) => type === 'frame',
  Section: AutoLayoutSection,
} satisfies PropertySection
