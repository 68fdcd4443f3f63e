import type { Layer } from '../../layers/layer.ts'
import { buildNoticeFor, styledUnitStats } from '../../renderer/builds/plates/bakeLog.ts'
import { setStyledUnitBuilds } from '../../renderer/builds/styledUnitSwitch.ts'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { formatNumber } from '../../ui/fields/numbers.ts'
import { InspectorCheckbox } from '../../ui/fields/InspectorCheckbox.tsx'
import { useStyledUnitBuilds } from './preview/MotionBuildPreview.tsx'

function lastBakeLine(): string | undefined {
  const bake = styledUnitStats.bakes.findLast(({ cacheHit }) => !cacheHit)
  if (!bake) return undefined
  const frames = styledUnitStats.frames.at(-1)
  const gpu = bake.gpuMs === null ? '' : ` / ${formatNumber(bake.gpuMs, 1)} ms GPU`
  return [
    `Last bake: ${bake.units} ${bake.granularity === 'char' ? 'letters' : `${bake.granularity}s`}`,
    `${formatNumber(bake.cpuMs, 1)} ms CPU${gpu}`,
    `${formatNumber(bake.plateMB, 1)} MB`,
    ...(frames ? [`build frames p95 ${formatNumber(frames.p95Ms, 1)} ms`] : []),
  ].join(' · ')
}

/** For a text whose outline, shadow or gradient keeps it in one piece. */
export function StyledUnitsHint({ layer }: { layer: Pick<Layer, 'id' | 'name'> }) {
  const isOn = useStyledUnitBuilds()
  const label = isOn
    ? 'Per-letter styled effects (experimental) is on'
    : 'Outline, shadow and gradient build as one block — try per-letter (experimental)'
  const statistics = isOn && lastBakeLine()
  const notice = isOn && buildNoticeFor(layer.id)
  return (
    <>
      <InspectorCheckbox
        label={label}
        name="Experimental: per-letter styled effects"
        checked={isOn}
        onChange={setStyledUnitBuilds}
      />
      {notice && <Hint isWarning>{`"${layer.name}" ${notice}`}</Hint>}
      {statistics && <Hint>{statistics}</Hint>}
    </>
  )
}
