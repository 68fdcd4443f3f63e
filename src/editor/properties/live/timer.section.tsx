import { lazy } from 'react'
import { boundVariableOf } from '../../../layers/textBinding.ts'
import type { PropertySection } from '../section.ts'

export default {
  key: 'text-timer',
  title: 'Timer',
  order: 16,
  isOpenAtFirst: true,
  isFor: (layer) => layer.type === 'text' && boundVariableOf(layer)?.providerId === 'timer',
  Section: lazy(() => import('./TimerSection.tsx')),
} satisfies PropertySection
