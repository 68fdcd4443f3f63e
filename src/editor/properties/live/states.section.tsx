import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'states',
  title: 'States',
  order: 19,
  isFor: ({ action, states }) => action?.actionId === 'vote' || states !== undefined,
  Section: lazy(() => import('./LayerStatesSection.tsx')),
} satisfies PropertySection
