import type { ReactNode } from 'react'
import { createSwatch } from '../../fills/swatches.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { EditedBuild } from '../../motion/editing/buildParams.ts'
import { defaultButtonLabel, type InheritanceNote } from '../../motion/editing/labels.ts'
import {
  currentLookOf,
  describeTextBuild,
  lookCategories,
  lookName,
  lookRefKey,
  lookValueOf,
  type LookRef,
} from '../../motion/editing/looks.ts'
import { textBuildPresetTable } from '../../motion/textBuildPresets.ts'
import { toastService } from '../../services/app/toastService.ts'
import { PresetPicker } from '../../ui/presets/PresetPicker.tsx'
import type { Preset } from '../../ui/presets/presetStore.ts'
import { useLooks } from './motionScopes.ts'

interface Props {
  value: EditedBuild | undefined
  picked: LookRef | undefined
  inherit: InheritanceNote | undefined
  /** Null is the choice to inherit. */
  onPick: (ref: LookRef | null) => void
  trailing?: ReactNode
}

function saveLook(name: string, build: EditedBuild | undefined): void {
  if (!build || build.type === 'none' || !textBuildPresetTable.has(build.type))
    return toastService.info('Choose a Look or build a motion first, then save it.')
  const state = useEditorStore.getState()
  const swatch = createSwatch(
    { kind: 'animation', name, value: lookValueOf(build) },
    { editable: true, replaceable: true },
    state.swatches,
  )
  state.addSwatch({ ...swatch, pinned: true })
  toastService.success(`“${name}” is saved in this project.`)
}

/** Says which Look a build is, picks another, and saves the build as one. */
export function LookField({ value, picked, inherit, onPick, trailing }: Props) {
  const { userLooks, allLooks } = useLooks()
  const current = currentLookOf(value, allLooks)
  const builtIn = lookCategories.flatMap(({ label, refs }) =>
    refs.map((ref) => ({
      id: lookRefKey(ref),
      name: lookName(ref, allLooks),
      category: label,
      value: ref,
      isBuiltIn: true,
    })),
  )
  const presets: Preset<LookRef | null>[] = [
    ...(inherit
      ? [{ id: 'inherit', name: defaultButtonLabel(inherit), category: 'Default', value: null, isBuiltIn: true }]
      : []),
    ...builtIn,
    ...userLooks.map(({ id, name }) => ({ id, name, value: { kind: 'swatch' as const, id } })),
  ]
  return (
    <PresetPicker
      label="Look"
      presets={presets}
      activeId={value ? current && lookRefKey(current) : 'inherit'}
      valueLabel={describeTextBuild({ value, allLooks, picked, inherit })}
      userCategory="This project"
      saveLabel="Save as a Look"
      namePlaceholder="Look name…"
      trailing={trailing}
      onApply={(preset) => onPick(preset.value)}
      onSave={(name) => saveLook(name, value)}
      onDelete={(id) => useEditorStore.getState().deleteSwatch(id)}
    />
  )
}
