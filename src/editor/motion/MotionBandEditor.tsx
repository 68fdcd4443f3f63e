import type { ReactNode } from 'react'
import type { BuildParams } from '../../motion/buildCharacteristics.ts'
import { resolveBuild, withKeys, type EditedBuild } from '../../motion/editing/buildParams.ts'
import type { InheritanceNote } from '../../motion/editing/labels.ts'
import { currentLookOf, resolveLook, type LookRef } from '../../motion/editing/looks.ts'
import { motionMessage } from '../../motion/editing/messages.ts'
import { newMotionSeed } from '../../motion/editing/throughout.ts'
import { isPlayableTextBuild } from '../../motion/resolveTextBuild.ts'
import { getEffectiveFontSize, type TextLayer } from '../../renderer/text/textLayout.ts'
import { Disclosure, Hint } from '../../ui/fields/fieldLayout.tsx'
import { SegmentedControl } from '../../ui/fields/SegmentedControl.tsx'
import { optionsOf, SelectField } from '../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../ui/fields/InspectorCheckbox.tsx'
import { LookField } from './LookField.tsx'
import { useLooks } from './motionScopes.ts'
import { useStyledUnitBuilds } from './preview/MotionBuildPreview.tsx'
import { countBuildUnits } from './preview/previewModel.ts'
import { SideEditor } from './rows/SideEditor.tsx'

const pieces = optionsOf({ block: 'Block', line: 'Line', word: 'Word', char: 'Letter' })
const orders = optionsOf<string>({
  forward: 'First to last',
  reverse: 'Last to first',
  center: 'From the middle',
  edges: 'From the ends',
  random: 'Random',
})
const pivots = optionsOf<string>({ center: 'Center', top: 'Top', bottom: 'Bottom', left: 'Left', right: 'Right' })
const masks = optionsOf<string>({ none: 'None', line: 'Each line', box: 'Whole text' })

function PieceOptions({ build, choose }: { build: EditedBuild; choose: (patch: BuildParams) => void }) {
  const { order = 'forward', pivot = 'center', mask = 'none', motionBlur } = resolveBuild(build).characteristics
  const unless = (value: string, usual: string) => (value === usual ? undefined : value)
  return (
    <Disclosure title="Order, pivot and mask">
      <SelectField
        label="Order"
        value={order}
        options={orders}
        onChange={(next) =>
          choose({ 'c.order': unless(next, 'forward'), 'c.seed': next === 'random' ? newMotionSeed() : undefined })
        }
      />
      <SelectField
        label="Pivot"
        value={pivot}
        options={pivots}
        onChange={(next) => choose({ 'c.pivot': unless(next, 'center') })}
      />
      <SelectField
        label="Mask"
        value={mask}
        options={masks}
        onChange={(next) => choose({ 'c.mask': unless(next, 'none') })}
      />
      <InspectorCheckbox
        label="Motion blur"
        checked={!!motionBlur}
        onChange={(isOn) =>
          choose({ 'c.motionBlur.shutterDeg': isOn ? 180 : undefined, 'c.motionBlur.samples': isOn ? 6 : undefined })
        }
      />
    </Disclosure>
  )
}

interface RowsProps {
  /** The text whose pieces are counted. */
  layer: TextLayer
  onChange: (build: EditedBuild, commit: boolean) => void
  onCommit: () => void
}

function BuildRows({ build, layer, onChange, onCommit }: RowsProps & { build: EditedBuild }) {
  useStyledUnitBuilds()
  const { allLooks } = useLooks()
  const { granularity } = resolveBuild(build)
  const current = currentLookOf(build, allLooks)
  const write = (params: BuildParams, commit: boolean) => onChange({ ...build, params }, commit)
  const choose = (patch: BuildParams) => write(withKeys(build.params, patch), true)
  const sides = {
    build,
    look: current && resolveLook(current, allLooks)?.params,
    count: countBuildUnits(layer, granularity),
    emPx: getEffectiveFontSize(layer.text),
    onChange: write,
    onCommit,
  }
  const options = pieces.map(([value, label]) => ({
    value,
    label,
    title: motionMessage('pieces', { count: countBuildUnits(layer, value) }),
  }))
  return (
    <>
      <SegmentedControl<string>
        label="Moves by"
        value={granularity}
        options={options}
        onChange={(next) => choose({ 'c.granularity': next })}
      />
      <PieceOptions build={build} choose={choose} />
      <SideEditor side="in" {...sides} />
      <SideEditor side="out" {...sides} />
    </>
  )
}

interface Props extends RowsProps {
  value: EditedBuild | undefined
  picked: LookRef | undefined
  inherit: InheritanceNote | undefined
  onPick: (ref: LookRef | null) => void
  /** Beside the Look. */
  action?: ReactNode
}

/** All of one build: its Look, its pieces, its way in and its way out. */
export function MotionBandEditor({ value, picked, inherit, onPick, action, ...rows }: Props) {
  const build = resolveBuild(value)
  return (
    <>
      <LookField {...{ value, picked, inherit, onPick }} trailing={action} />
      {!build.known && (
        <Hint>{`“${build.preset}” isn’t a motion this version knows — it stays and plays as a still here.`}</Hint>
      )}
      {value && isPlayableTextBuild(build) && <BuildRows build={value} {...rows} />}
    </>
  )
}
