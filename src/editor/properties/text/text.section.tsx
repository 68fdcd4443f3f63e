import { lazy } from 'react'
import type { PropertySection } from '../section.ts'

export default {
  key: 'text',
  title: 'Text',
  order: 15,
  isOpenAtFirst: true,
  isFor: ({ type }) => type === 'text',
  Section: lazy(() => import('./TextSection.tsx')),
} satisfies PropertySection
