import type { ColorStop } from '../../../fills/fill.ts'
import type { MapStop } from '../../../fills/toneTables.ts'
import { GradientStopBar } from '../../../ui/colors/GradientStopBar.tsx'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import type { ToneEditorProps } from './toneChannels.tsx'

export { CurvesEditor } from './CurvesEditor.tsx'
export { LevelsEditor } from './LevelsEditor.tsx'
export type { ToneEditorProps }

const greys = [
  { position: 0, color: '#000000' },
  { position: 1, color: '#ffffff' },
]

export function GradientMapEditor({ values, onChange, onCommit }: ToneEditorProps) {
  const stored = (values['stops'] ?? []) as MapStop[]
  const stops = (stored.length > 1 ? stored : greys).map(({ position, ...stop }) => ({
    ...stop,
    offset: position,
    opacity: 1,
  }))
  const write = (next: ColorStop[]) =>
    onChange({ stops: next.map(({ offset, opacity: _none, ...stop }): MapStop => ({ position: offset, ...stop })) })
  const reverse = (reversed: boolean) => {
    onChange({ reversed })
    onCommit()
  }
  return (
    <>
      <GradientStopBar stops={stops} hasOpacity={false} onChange={write} onCommit={onCommit} />
      <Hint>
        {values['reversed']
          ? 'Highlights on the left, shadows on the right.'
          : 'Shadows on the left, highlights on the right.'}
      </Hint>
      <InspectorCheckbox label="Reverse" checked={values['reversed'] === true} onChange={reverse} />
    </>
  )
}
