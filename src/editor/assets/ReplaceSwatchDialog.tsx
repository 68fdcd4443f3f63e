import { useState } from 'react'
import type { Swatch } from '../../fills/swatchRef.ts'
import type { SwatchScope } from '../../layers/swatches/swatchPanelLists.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { SegmentedControl, segmentsOf } from '../../ui/fields/SegmentedControl.tsx'
import { SwatchGrid } from './swatchLists.tsx'

interface Props {
  open: boolean
  target: Swatch
  candidates: readonly Swatch[]
  defaultScope: SwatchScope
  onCancel: () => void
  onConfirm: (choice: { scope: SwatchScope; replacementSwatchId: string }) => void
}
const scopes = segmentsOf({ slide: 'This slide', file: 'This file', project: 'Whole project' })

export function ReplaceSwatchDialog({ open, target, candidates, defaultScope, onCancel, onConfirm }: Props) {
  const [scope, setScope] = useState(defaultScope)
  const [chosen, setChosen] = useState<Swatch>()
  return (
    <DialogFrame
      open={open}
      title={`Replace “${target.name}”`}
      onClose={onCancel}
      contentSx={{ display: 'grid', gap: 2 }}
      status={chosen && <Hint>{`Selected: ${chosen.name}`}</Hint>}
      actions={
        <>
          <QuietButton onClick={onCancel}>Cancel</QuietButton>
          <MainButton disabled={!chosen} onClick={() => onConfirm({ scope, replacementSwatchId: chosen!.id })}>
            Replace
          </MainButton>
        </>
      }
    >
      <Section title="Scope">
        <SegmentedControl label="Scope" size="medium" value={scope} options={scopes} onChange={setScope} />
      </Section>
      <Section title="Replace with">
        <SwatchGrid
          swatches={candidates.filter(({ id, kind }) => kind === target.kind && id !== target.id)}
          emptyHint="No compatible swatches available"
          selectedId={chosen?.id}
          onApply={setChosen}
        />
      </Section>
    </DialogFrame>
  )
}
