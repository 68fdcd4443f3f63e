import type { Layer } from '../../layers/layer.ts'
import { ambientMotionPresetTable } from '../../motion/ambientMotion.ts'
import { describeTextBuild } from '../../motion/editing/looks.ts'
import { motionOf } from '../../motion/editing/throughout.ts'
import { useLooks, useMotionDefaults } from './motionScopes.ts'

export default function MotionSummary({ layer }: { layer: Layer }) {
  const { allLooks } = useLooks()
  const { buildDefault } = useMotionDefaults()
  if (layer.type !== 'text') return ambientMotionPresetTable.get(motionOf(layer)?.preset ?? '')?.label
  return describeTextBuild({ value: layer.textBuild, allLooks, inherit: buildDefault })
}
