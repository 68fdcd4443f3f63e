import { lazy } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { slideBuildStepCount } from '../../layers/buildSteps.ts'
import { motionMessage } from '../../motion/editing/messages.ts'
import type { PropertySection } from '../properties/section.ts'

function ClickCount() {
  const count = useEditorStore((state) => slideBuildStepCount(state.layers))
  return count > 0 && motionMessage('clicks', { count })
}

export default {
  key: 'build',
  title: 'Build',
  order: 85,
  servesSeveral: true,
  isFor: () => true,
  Summary: ClickCount,
  Section: lazy(() => import('./BuildSection.tsx')),
} satisfies PropertySection
