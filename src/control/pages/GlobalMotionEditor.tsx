import { useState } from 'react'
import { MotionEditorPopover } from '../../editor/index.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

const { getState } = useEditorStore
const bands = [
  { value: 'slide', label: 'Slides' },
  { value: 'background', label: 'Backgrounds' },
  { value: 'overlay', label: 'Overlays' },
] as const
type Band = (typeof bands)[number]['value']

/** How everything changes that says nothing else. */
export function GlobalMotionEditor({ onClose }: { onClose: () => void }) {
  const [band, setBand] = useState<Band>('slide')
  const transition = useEditorStore((state) => state.ctrlGlobalTransitions[band])
  const build = useEditorStore((state) => state.ctrlGlobalTextBuild) ?? undefined
  return (
    <MotionEditorPopover
      scopeLabel={`Global · ${bands.find(({ value }) => value === band)!.label}`}
      onClose={onClose}
      bandSelector={{ options: bands, value: band, onChange: (to) => setBand(to as Band) }}
      value={transition}
      canClear
      onCommit={(chosen) => getState().ctrlSetGlobalTransition(band, chosen)}
      alternateMode={{ value: build, canClear: true, onCommit: (chosen) => getState().ctrlSetGlobalTextBuild(chosen) }}
    />
  )
}
