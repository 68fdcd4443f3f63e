import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'background',
  title: 'Background',
  order: 13,
  isOpenAtFirst: true,
  isFor: ({ type, action }) => type === 'frame' || (type === 'shape' && action !== undefined),
  Section: lazy(() => import('./LayerBackgroundSection.tsx')),
} satisfies PropertySection
